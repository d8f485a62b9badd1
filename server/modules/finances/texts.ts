import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  collected: ['The check is marked as collected', 'تم تحديد الشيك كمحصّل'],
  canceled: ['Canceled successfully', 'تم الإلغاء بنجاح'],
  namesakes: [
    'Several customers have this name. Please give the ID or the code',
    'يوجد أكثر من عميل بهذا الاسم. يرجى كتابة الرقم أو الكود',
  ],
})

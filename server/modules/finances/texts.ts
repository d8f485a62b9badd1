/*
 * Words two success messages, each in English and then in Arabic.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  collected: ['The check is marked as collected', 'تم تحديد الشيك كمحصّل'],
  canceled: ['Canceled successfully', 'تم الإلغاء بنجاح'],
})

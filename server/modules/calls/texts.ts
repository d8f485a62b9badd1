/*
 * Holds the messages of the calls module and the labels of its fields, each as an English text
 * followed by the Arabic one. Names in braces are gaps that the code using a message fills in, so
 * both languages must keep the same ones.
 */
import { defineTexts, type Words } from '../../core/texts'

/**
 * The visit check fills `too_far` with two distances in meters: the rounded distance from the
 * customer and the permitted one.
 */
export const texts = defineTexts({
  no_position: [
    'A visit needs your location. Allow access to it and save again.',
    'تحتاج الزيارة إلى موقعك. يرجى السماح بالوصول إليه ثم الحفظ مرة أخرى.',
  ],
  too_far: [
    'You are {meters} m from the customer. A visit is recorded within {most} m.',
    'تبعد عن العميل {meters} م. تُسجَّل الزيارة في حدود {most} م.',
  ],
  handed_over: [
    '{member} has assigned you action #{id} with {customer}',
    'أسند إليك {member} الإجراء رقم #{id} مع {customer}',
  ],
  order_stays: [
    'This sales order belongs to somebody else, and you may not change it',
    'أمر المبيعات هذا يخص شخصًا آخر، وليست لديك صلاحية تعديله',
  ],
  room_taken: ['This meeting room is already taken at that time', 'غرفة الاجتماعات محجوزة في هذا الوقت'],
  room_taken_since: [
    'An earlier meeting would take place after all, and its room is taken by now. Please give that meeting another room or time first',
    'سيُعقد بذلك اجتماع سابق كان مؤجلًا، وقد حُجزت غرفته في هذه الأثناء. يرجى اختيار غرفة أو موعد آخر لذلك الاجتماع أولًا',
  ],
  order_of_another: ['This sales order belongs to another customer.', 'أمر المبيعات هذا يخص عميلًا آخر.'],
})

/**
 * Any string is accepted as a key here, so the compiler does not notice a misspelled field name.
 */
export const fieldNames: Record<string, Words> = {
  result: ['Result', 'النتيجة'],
  result_data: ['Details of the Result', 'تفاصيل النتيجة'],
  forecasted_sales: ['Forecasted Sales', 'المبيعات المتوقعة'],
  delivery_at: ['Follow-up Date', 'موعد المتابعة'],
  participants_ids: ['Participants', 'المشاركون'],
}

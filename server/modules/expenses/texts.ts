/*
 * Holds the messages about expenses and the names of two fields, each in English first and Arabic
 * second. The {id} in the approval message is filled in when the notification is sent.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  waits_for_approval: ['Expense #{id} is waiting for your approval', 'المصروف رقم {id} في انتظار موافقتك'],
  category_stays: ['A category that has expenses cannot be moved', 'لا يمكن نقل فئة مسجلة عليها مصروفات'],
  inactive: ['{field}: the selected one is not active', '{field}: الفئة المختارة غير نشطة'],
  other_category: ['The subcategory does not belong to the selected category', 'الفئة الفرعية لا تتبع الفئة المختارة'],
})

export const fieldNames = defineTexts({
  subcategory_id: ['Subcategory', 'الفئة الفرعية'],
  expense_member_id: ['Spent By', 'القائم بالصرف'],
})

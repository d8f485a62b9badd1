/*
 * Holds the messages of the customers module in both languages, and names for two fields. Other
 * code refers to a message by its key, as the rules do when they return `texts.location_locked` as
 * the fault of a field.
 */
import { defineTexts, type Words } from '../../core/texts'

/**
 * English stands first and Arabic second. Words in braces are placeholders, so both versions of a
 * message must keep the same ones: `given_one` needs `{member}` and `{name}`, `given_many` needs
 * `{member}` and `{count}`.
 */
export const texts = defineTexts({
  has_login: ['This customer can already log in', 'هذا العميل لديه حساب دخول بالفعل'],
  class_in_use: ['Customers use this entry, so it cannot be moved', 'هذا العنصر مستخدم لدى عملاء، ولا يمكن نقله'],
  location_locked: [
    'Only the owner can change a location that has been set',
    'لا يمكن تغيير الموقع بعد تحديده إلا بواسطة المالك',
  ],
  other_province: ['{field} does not lie in the selected province', 'قيمة حقل {field} لا تتبع المحافظة المختارة'],
  of_another_member: [
    '{field} is already in use for a customer of another member',
    'قيمة حقل {field} مستخدمة بالفعل لدى عميل يتابعه عضو آخر',
  ],
  not_looked_after: [
    'This is for customers whom you or your team look after.',
    'هذا متاح للعملاء الذين تتابعهم أنت أو فريقك.',
  ],
  one_number: ['{field}: only one number can be kept here', '{field}: يمكن حفظ رقم واحد فقط هنا'],
  repeated_in_file: ['{field} already stands in an earlier row', 'قيمة حقل {field} مكررة في صف سابق'],
  of_other_customer: ['{field} already belongs to customer {id}', 'قيمة حقل {field} مستخدمة لدى العميل رقم {id}'],
  no_customers: ['None of your customers is in this range', 'لا يوجد أي من عملائك في هذا النطاق'],
  being_reassigned: ['Customers being reassigned: {count}', 'جارٍ إعادة تخصيص العملاء، وعددهم: {count}'],
  given_one: ['{member} has given you the customer {name}', 'أسند إليك {member} العميل {name}'],
  given_many: ['{member} has given you {count} customers', 'أسند إليك {member} عملاء، وعددهم {count}'],
  reassigned: ['Customers reassigned: {count}', 'تمت إعادة تخصيص العملاء، وعددهم: {count}'],
})

/**
 * The keys lack the `_id` of the columns `sub_status_id` and `sub_kind_id`.
 */
export const fieldNames: Record<string, Words> = {
  sub_status: ['Customer Sub-Status', 'الحالة الفرعية للعميل'],
  sub_kind: ['Customer Sub-Kind', 'النمط الفرعي للعميل'],
}

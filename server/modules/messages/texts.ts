/*
 * Holds the wording of the answers and errors, each in English and then Arabic. Names in braces
 * are filled in by the callers, so they must be the same in both languages and match the keys
 * given there: mailTo passes `count` and `without`, faultOfAddresses passes `address`.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  too_many: [
    'You cannot send to more than {most} customers at a time',
    'لا يمكن الإرسال إلى أكثر من {most} عميل في المرة الواحدة',
  ],
  nobody: ['None of these customers can be reached this way', 'لا يمكن الوصول إلى أي من هؤلاء العملاء بهذه الطريقة'],
  on_the_way: ['The message is on its way. Customers: {count}', 'الرسالة قيد الإرسال. عدد العملاء: {count}'],
  some_left_out: [
    'The message is on its way. Customers: {count}. Left out for lack of an email address: {without}',
    'الرسالة قيد الإرسال. عدد العملاء: {count}. المستبعدون لعدم وجود بريد إلكتروني: {without}',
  ],
  not_an_address: ['"{address}" is not an email address', '"{address}" ليس عنوان بريد إلكتروني'],
  no_sms_provider: [
    'The SMS was logged but not sent: no SMS provider has been set up in the settings',
    'تم تسجيل الرسالة النصية دون إرسالها: لم يتم إعداد مزود رسائل نصية في الإعدادات',
  ],
})

/**
 * The key is the name of the field as requests send it.
 */
export const fieldNames = defineTexts({ customer_ids: ['Customers', 'العملاء'] })

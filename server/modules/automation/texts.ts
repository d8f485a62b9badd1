/*
 * Holds messages and field names in two languages, each pair with English first and Arabic second.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  no_customer: ['The payment has no customer with a phone number', 'لا يوجد لهذه الدفعة عميل له رقم هاتف'],
  no_content: ['The message has no content', 'الرسالة بلا محتوى'],
})

export const fieldNames = defineTexts({
  cc: ['Cc', 'Cc'],
  bcc: ['Bcc', 'Bcc'],
  chat: ['Chat', 'المحادثة'],
  reply_to: ['Reply To', 'الرد إلى'],
  trigger_event: ['Event', 'الحدث'],
})

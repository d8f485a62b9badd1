/*
 * Defines the messages about undelivered mail, each as an English and an Arabic text in that
 * order; `{reason}` is a place that `tellOwner` fills in.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  second_factor_unsent: [
    'Login codes are sent by email, and an email to you could not be sent. Please check the email provider first',
    'تُرسل رموز الدخول بالبريد الإلكتروني، وتعذر إرسال رسالة إليك. يرجى مراجعة مزود البريد أولًا',
  ],
  mails_do_not_leave: [
    'Emails could not be sent for more than half an hour. Please check the email provider: {reason}',
    'تعذر إرسال رسائل البريد الإلكتروني منذ أكثر من نصف ساعة. يرجى مراجعة مزود البريد: {reason}',
  ],
})

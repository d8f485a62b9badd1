import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  second_factor_unsent: [
    'Login codes are sent by email, and an email to you could not be sent. Please check the email provider first',
    'تُرسل رموز الدخول بالبريد الإلكتروني، وتعذر إرسال رسالة إليك. يرجى مراجعة مزود البريد أولًا',
  ],
})

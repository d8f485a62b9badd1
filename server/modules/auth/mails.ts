/*
 * Writes the mails that carry a reset link, an invitation or a login code, and hands them to the
 * outbox. `sendSecret` picks the wording by kind and language and puts the secret into a small
 * HTML body. The id it returns lets the caller tie a stored code to its mail, as the password
 * reset does.
 */
import { escapeHtml } from '@contract/markup'
import type { Context } from '../../core/context'
import { sendAll } from '../../core/outbox'

/**
 * The periods named here are only words. The real expiry is stored with the code, so a change to
 * one needs the other.
 */
const texts = {
  password: {
    en: ['Reset your password', 'Open this link within an hour to choose a new password:'],
    ar: ['إعادة تعيين كلمة المرور', 'افتح هذا الرابط خلال ساعة لاختيار كلمة مرور جديدة:'],
  },
  invitation: {
    en: ['You are invited', 'Open this link within 7 days to choose your password. Then you can log in:'],
    ar: ['لديك دعوة للانضمام', 'افتح هذا الرابط خلال 7 أيام لاختيار كلمة المرور، ثم يمكنك تسجيل الدخول:'],
  },
  second_factor: {
    en: ['Your login code', 'Enter this code within 10 minutes to log in:'],
    ar: ['رمز تسجيل الدخول', 'أدخل هذا الرمز خلال 10 دقائق لتسجيل الدخول:'],
  },
  ignore: {
    en: 'If you did not expect this email, you can ignore it.',
    ar: 'إذا لم تكن تتوقع هذه الرسالة، يمكنك تجاهلها.',
  },
}

/** Mails a link or code in the language that the receiver has just used. Answers the id of the mail in the outbox. */
export const sendSecret = async (
  context: Context,
  { first_name, email }: { first_name: string; email: string },
  kind: 'password' | 'invitation' | 'second_factor',
  content: string,
) => {
  const { locale, tenant } = context
  const [subject, explanation] = texts[kind][locale]
  const shown = kind === 'second_factor' ? `<strong>${content}</strong>` : `<a href="${content}">${content}</a>`
  // The body is HTML, so the name is escaped. The span keeps a link or code running left to right
  // inside an Arabic mail.
  const paragraphs = [escapeHtml(first_name), explanation, `<span dir="ltr">${shown}</span>`, texts.ignore[locale]]
  const body = `<div dir="${locale === 'ar' ? 'rtl' : 'ltr'}">${paragraphs.map(text => `<p>${text}</p>`).join('')}</div>`
  const { ids } = await sendAll(context, 'mail', [{ to: email, subject: `${tenant.name}: ${subject}`, body }])
  return ids[0]
}

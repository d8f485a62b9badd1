/*
 * Holds back a change of settings until a trial mail has gone out to the user who makes it. It
 * first decides, inside a transaction, whether the change touches the delivery of login codes, and
 * sends the mail after that transaction. A failed trial ends in a 422 refusal with the reason.
 */
import type { SettingDefinition } from '@contract/settings'
import { transaction, type Context } from '../../core/context'
import { tryMail } from '../../core/outbox'
import { Refusal } from '../../core/refusal'
import { carriesMail, mailCarrier } from './mail-providers'
import { texts } from './texts'
import { settingValue } from './values'

const trialMail = {
  en: [
    'Login codes reach you',
    'With two-factor login, everyone who logs in gets a code by email, just as you got this one.',
  ],
  ar: [
    'رموز الدخول تصل إليك',
    'مع التحقق بخطوتين يصل إلى كل من يسجل الدخول رمز بالبريد الإلكتروني كما وصلتك هذه الرسالة.',
  ],
}

/**
 * If login codes cannot be delivered, nobody can log in. So a test mail must first reach the member who switches them
 * on, or who changes how mails leave while they are on.
 */
export const requireWorkingMail = async (context: Context, defined: SettingDefinition) => {
  const { user, tenant, locale } = context
  const { group, key, cast } = defined
  const { value } = context.body
  const switchesOn = group === 'security' && key === 'two_fa_disabled' && !cast!(value)
  if (value === undefined) return
  // Switching on matters only while the factor is still off, so saving `false` again sends no
  // further mail. Other settings matter only while it is on and `carriesMail` agrees.
  const isConcerned = await transaction(context, async inside => {
    const isOff = await settingValue<boolean>(inside, 'security', 'two_fa_disabled')
    return switchesOn ? isOff : !isOff && (await carriesMail(inside, defined))
  })
  if (!isConcerned) return
  const [subject, text] = trialMail[locale]
  const html = `<p dir="${locale === 'ar' ? 'rtl' : 'ltr'}">${text}</p>`
  const mail = { to: user!.email!, subject: `${tenant.name}: ${subject}`, html }
  // A changed mail setting is tried with its new value, `null` becoming an empty string.
  const error = await tryMail(
    context,
    mail,
    switchesOn ? undefined : scope => mailCarrier(scope, { [key]: value ?? '' }),
  )
  if (error) throw new Refusal(422, texts.second_factor_unsent, { mail: { text: error } })
}

import type { SettingDefinition } from '@contract/settings'
import { transaction, type Context } from '../../core/context'
import { tryMail } from '../../core/outbox'
import { Refusal } from '../../core/refusal'
import { texts } from './texts'
import { settingValue } from './values'

const trialMail = {
  en: ['Two-factor login is on', 'From now on, everyone who logs in gets a code by email, just as you got this one.'],
  ar: [
    'تم تفعيل التحقق بخطوتين',
    'من الآن فصاعدًا يصل إلى كل من يسجل الدخول رمز بالبريد الإلكتروني كما وصلتك هذه الرسالة.',
  ],
}

/**
 * If login codes cannot be delivered, nobody can log in. So a test mail must first reach the member who switches them
 * on.
 */
export const requireWorkingMail = async (context: Context, { group, key, cast }: SettingDefinition) => {
  const { body, user, tenant, locale } = context
  if (group !== 'security' || key !== 'two_fa_disabled' || body.value === undefined || cast!(body.value)) return
  if (!(await transaction(context, inside => settingValue<boolean>(inside, group, key)))) return
  const [subject, text] = trialMail[locale]
  const html = `<p dir="${locale === 'ar' ? 'rtl' : 'ltr'}">${text}</p>`
  const error = await tryMail(context, { to: user!.email!, subject: `${tenant.name}: ${subject}`, html })
  if (error) throw new Refusal(422, texts.second_factor_unsent, { mail: { text: error } })
}

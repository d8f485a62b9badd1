import type { ActionKind, EventTriggerAction, MailDetails, SmsDetails, WhatsappDetails } from '@contract/automation'
import { required } from '@vuelidate/validators'
import useVuelidate, { type ValidationArgs } from '@vuelidate/core'
import type { Ref } from 'vue'
import type { FieldState } from '@/components/page/ValidateInput.vue'
import { t } from '@/core/i18n'

/** The initial details of each action. */
export const blankDetails: Record<ActionKind, () => EventTriggerAction['details']> = {
  mail: (): MailDetails => ({ to: [''], subject: '', body: '' }),
  sms: (): SmsDetails => ({ phone_number: '', subject: '', content: '' }),
  'member-whatsapp': (): WhatsappDetails => ({ chat: '', is_phone_number: false }),
}

/** Makes options for a select from message keys by value. */
export const optionsOf = (labels: Record<string, string | { label: string }> = {}) =>
  Object.entries(labels).map(([value, entry]) => ({ value, label: t(typeof entry === 'string' ? entry : entry.label) }))

/** Makes these fields required. The rules become part of the event's form. */
export const useRequired = <Values extends object>(
  values: Ref<Values>,
  fields: (keyof Values & string)[],
  more: ValidationArgs = {},
) => {
  const rules = { ...Object.fromEntries(fields.map(field => [field, { required }])), ...more }
  return useVuelidate(rules, values as Ref) as unknown as Ref<Record<keyof Values, FieldState | undefined>>
}

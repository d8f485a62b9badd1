/*
 * Holds what differs between writing a mail and an SMS, and builds the composition form from it.
 * The chosen way decides the key of the text field, and with it the name under which the text is
 * sent.
 */
import { required } from '@vuelidate/validators'
import { formFields } from '@/components/form/fields'
import { useRecordForm, type FormEmit } from '@/components/form/use-record-form'
import type { AnyRecord } from '@/core/crud'

/** Names and texts of the two ways to write to customers. */
export const ways = {
  mail: {
    text: 'message',
    subjectTip: 'shared.enter_mail_subject',
    searchTip: 'shared.search_customers_to_proceed_and_send_mail',
    found: 'shared.valid_customers_to_mail',
    write: 'shared.create_mail',
  },
  sms: {
    text: 'content',
    subjectTip: 'shared.enter_sms_subject',
    searchTip: 'shared.search_customers_to_proceed_and_send_sms',
    found: 'shared.valid_customers_to_sms',
    write: 'shared.create_sms',
  },
}

export type Way = keyof typeof ways

export type Send = (payload: AnyRecord) => Promise<unknown>

/** The form for a subject and a text. */
export const useComposition = (way: Way, send: Send, emit: FormEmit) => {
  // For `mail` the text goes out as `message`, for `sms` as `content`.
  const { text, subjectTip } = ways[way]
  const fields = formFields([
    { key: 'subject', label: 'shared.subject', placeholder: subjectTip, rules: { required } },
    {
      key: text,
      label: 'shared.message',
      placeholder: 'shared.enter_your_message_here',
      rows: 5,
      clearable: false,
      rules: { required },
    },
  ])
  // Nothing is stored, so `get` resolves with an empty record, and creating and updating both
  // simply send.
  return useRecordForm({ actions: { create: send, get: async () => ({}), update: send }, fields, emit })
}

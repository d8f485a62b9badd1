import { appRegistry, type AppKey } from './apps'

interface Placeholder {
  key: string
  label: string
}

interface EventSource {
  label: string
  /** The company needs one of these apps. */
  apps: AppKey[]
  /** The message key of each event. */
  events: Record<string, string>
  /** Placeholders for a text. They are filled in when it is sent. */
  variables?: Placeholder[]
  /** Placeholders that can be used as a phone number. */
  recipients?: Placeholder[]
}

export const amountVariable = '{{amount}}'
export const customerPhone = '@@customer-phone_number'

const sources = {
  'crm-lead': { label: 'crm.leads', apps: [appRegistry.CRM.key], events: { created: 'shared.created' } },
  'scheduled-payment': {
    label: 'shared.scheduled_payment',
    apps: [appRegistry.CRM.key, appRegistry.Invoices.key],
    events: { completed: 'shared.completed' },
    variables: [{ key: amountVariable, label: 'shared.payment_amount' }],
    recipients: [{ key: customerPhone, label: 'shared.customer_phone' }],
  },
  'hr-employee-attendance': {
    label: 'hr.employee_attendance',
    apps: [appRegistry.HR.key],
    events: { checked_in: 'hr.checked_in', checked_out: 'hr.checked_out' },
  },
} satisfies Record<string, EventSource>

export type SourceKey = keyof typeof sources

/** The kinds of records whose changes can start an automation. */
export const eventTriggerTypes: Record<SourceKey, EventSource> = sources

/** The actions that it can then run. */
export const eventActionTypes = {
  mail: { label: 'shared.mail', events: { send: 'shared.send_mail' } },
  sms: { label: 'shared.sms', events: { send: 'shared.send_sms' } },
  'member-whatsapp': { label: 'shared.member_whatsapp', events: { send: 'shared.send_message' } },
}

export type ActionKind = keyof typeof eventActionTypes

/** The most addresses in each list of a mail. */
export const mostAddresses = 5

export interface MailDetails {
  to: string[]
  cc?: string[]
  bcc?: string[]
  from?: string
  from_name?: string
  reply_to?: string
  subject: string
  body: string
}

export interface SmsDetails {
  phone_number: string
  subject: string
  content: string
}

export interface WhatsappChat {
  id: string | number
  name: string
}

export interface WhatsappDetails {
  chat: WhatsappChat | string
  is_phone_number: boolean
  content?: string
}

export interface EventTriggerAction {
  order: number
  trigger?: ActionKind
  trigger_event?: string
  details?: MailDetails | SmsDetails | WhatsappDetails
}

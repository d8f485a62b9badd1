const saleResults = [
  'interested_and_book',
  'request_invoice',
  'request_quotation',
  'quotation_follow',
  'rfc',
  'interested',
  'delivered',
  'resell',
] as const

const followUpResults = [
  'call_back',
  'request_more_info',
  'scheduled_follow_up',
  'recommend_we_call_someone_else',
  'tender',
  'request_shipping',
  'visit',
  'request_preview',
  'request_presentation',
  'postponed',
  'probable',
  'action_completed',
  'request_meeting',
  'custom_needs',
  'request_sample',
] as const

const closingResults = [
  'not_interested',
  'canceled',
  'no_answer',
  'wrong_phone_number',
  'busy',
  'contract_fulfilled',
  'potential_competitor',
  'request_transfer',
  'install_date_request',
  'closed',
] as const

/** The possible results of a call, visit or meeting. */
export const callResults = [...saleResults, ...followUpResults, ...closingResults] as const

export type CallResult = (typeof callResults)[number]

const otherLabels: Partial<Record<CallResult, string>> = {
  interested: 'crm.interested_but_waiting',
  visit: 'crm.request_visit',
  custom_needs: 'shared.custom_needs',
  request_sample: 'shared.request_sample',
  canceled: 'shared.canceled',
  busy: 'shared.busy',
  request_transfer: 'shared.request_transfer',
}

const optionOf = (value: CallResult) => ({ label: otherLabels[value] ?? `crm.${value}`, value })
const separator = { label: '----------' }

/** The results for a select. Labels are message keys. Rows without a value are headings. */
export const callResultOptions: { label: string; value?: CallResult }[] = [
  { label: 'shared.please_select' },
  ...saleResults.map(optionOf),
  separator,
  ...followUpResults.map(optionOf),
  separator,
  ...closingResults.map(optionOf),
]

/** The message key of a result. An empty text if it is not a result. */
export const callResultLabel = (result?: string | null) =>
  callResultOptions.find(({ value }) => value === (result ?? undefined))?.label ?? ''

const noInterestReasons = ['high_price', 'no_needs', 'satisfied_with_current_vendor', 'not_existed_feature'] as const

const cancellationReasons = [
  'less_cash',
  'delay_of_delivery',
  'bad_support',
  'bad_quality',
  'change_min',
  'high_price',
] as const

export const actionTypes = ['call', 'visit', 'meeting'] as const

export type ActionType = (typeof actionTypes)[number]

/** The group of named records with the types of visits. */
export const visitTypeGroup = 'crm_call-visit_type'

/** The map shows only this number of latest visits. */
export const mostVisitsOnMap = 1000

export interface ResultData {
  text?: string
  date?: string
  reason?: string
}

/** What can be noted with a result: a text with this label, a date, or one of these reasons. */
export const resultDetails: Partial<Record<CallResult, { text?: string; date?: true; reason?: readonly string[] }>> = {
  interested_and_book: { text: 'crm.invoice_no' },
  not_interested: { text: 'crm.details', reason: noInterestReasons },
  request_more_info: { text: 'crm.details' },
  recommend_we_call_someone_else: { text: 'crm.details' },
  scheduled_follow_up: { text: 'crm.details', date: true },
  call_back: { date: true },
  canceled: { reason: cancellationReasons },
}

/** These results lead to a quotation. All others lead to an invoice. */
export const quotationResults: CallResult[] = ['request_quotation', 'quotation_follow']

/** Where customers and leads come from. These names are stored as they are, whatever the language. */
export const marketingSources = [
  'Google',
  'Facebook',
  'Instagram',
  'Linkedin',
  'TikTok',
  'WhatsApp',
  'Public Relations',
  'Email',
  'SMS',
  'Olx',
  'Website',
  'Direct Marketing',
  'Messenger',
  'Twitter',
  'SnapChat',
  'Telegram',
  'Sales Group',
  'Workshop',
  'Showrooms/Store',
  'Property Finder',
  'Aqarmap',
  'Contracts',
  'Invitation',
  'Recommendation',
  'Hotline',
  'Other',
] as const

export const costingTypes = ['organic', 'sponsored'] as const

/** The steps of a customer on the way to a sale. The way through a contract has no fifth step. */
export const progressSteps = {
  contacting: 1,
  negotiating: 2,
  potential_client: 3,
  rfc: 3,
  request_quotation: 4,
  contract_fulfilled: 4,
  request_invoice: 5,
  interested_and_book: 6,
} as const

type Progress = keyof typeof progressSteps

export const stepOf = (result: CallResult): Progress =>
  result in progressSteps
    ? (result as Progress)
    : closingResults.some(one => one === result)
      ? 'contacting'
      : 'negotiating'

/** The highest step that was reached by these results, and on which way. The oldest result comes first. */
export const progressOf = (results: CallResult[]) => {
  const steps = results.map(stepOf)
  if (!steps.length) return { crm_progress: null, crm_progress_type: null }
  const crm_progress = steps.reduce((best, step) => (progressSteps[step] >= progressSteps[best] ? step : best))
  const byContract =
    steps.some(step => step === 'rfc' || step === 'contract_fulfilled') && !crm_progress.startsWith('request_')
  return { crm_progress, crm_progress_type: byContract ? ('contract' as const) : ('invoice' as const) }
}

/** Labels are message keys. */
export const pendingClosedOptions = () =>
  (['pending', 'closed'] as const).map(value => ({ label: `shared.${value}`, value }))

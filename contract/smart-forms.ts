/** A text in each language. It may be empty. */
export interface SfsText {
  ar: string
  en: string
}

export const sfsFieldTypes = [
  'text',
  'number',
  'email',
  'url',
  'phone_number',
  'checkbox',
  'date',
  'rating',
  'select',
  'files',
] as const
type SfsFieldType = (typeof sfsFieldTypes)[number]

export interface SfsSelectOption {
  /** The text that people see. */
  key: string
  /** The value that an answer stores. */
  value: string
}

export interface SfsFormProperty {
  /** The key of its answer. */
  id: string
  label: SfsText
  type: SfsFieldType
  is_required?: boolean
  hidden?: boolean
  hide_label?: boolean
  multi_lines?: boolean
  /** The most characters of a text, or the highest value of a number. */
  max_length?: number | null
  show_length_limit?: boolean
  placeholder?: SfsText
  help_tip?: SfsText
  prefill_value?: string
  is_switch?: boolean
  selectable?: SfsSelectOption[]
  files_limit?: number
  /** File types, separated by commas. */
  files_mimes?: string
  /** A block without an answer, such as a heading. */
  is_block?: boolean
}

export const sfsFormTexts = [
  'title',
  'description',
  'submit',
  'refill_text',
  'submitted_text',
  'closed_text',
  'max_submissions_text',
] as const
export type SfsFormTranslation = Record<(typeof sfsFormTexts)[number], string>

export const sfsLocales = ['en', 'ar'] as const

export const sfsWidths = ['centered', 'full'] as const

export const longestVideoUrl = 190

export const sfsLeadFields = [
  'name',
  'contact_name',
  'contact_email',
  'contact_phone_country',
  'contact_phone_number',
  'referral',
  'notes',
] as const
export type SfsLeadField = (typeof sfsLeadFields)[number]

/** Where the value for a field of a lead comes from: an answer in the form, or a fixed text. */
export interface SfsLeadParameter {
  type: 'field' | 'static'
  value?: string
}

export interface SfsAction {
  type: 'tenant_lead'
  active: boolean
  data: { parameters?: Partial<Record<SfsLeadField, SfsLeadParameter>> }
}

/** For files, their ids. */
export type SfsAnswer = string | number | boolean | number[] | null
export type SfsAnswers = Record<string, SfsAnswer>

export const isText = (type: SfsFieldType) => ['text', 'email', 'url', 'phone_number'].includes(type)

export const sfsFilesLimit = ({ files_limit }: SfsFormProperty) => files_limit ?? 1

/** An unticked box and a rating of zero count as answers. */
const isMissing = (answer: unknown) =>
  answer === undefined ||
  answer === null ||
  (typeof answer === 'string' && !answer.trim()) ||
  (Array.isArray(answer) && !answer.length)

const longestAnswer = 65_535

const isMoment = (answer: unknown) => typeof answer === 'string' && answer.length < 100 && !isNaN(Date.parse(answer))

const isRating = (answer: unknown) =>
  typeof answer === 'number' && answer >= 0 && answer <= 5 && Number.isInteger(answer * 2)

const areFiles = (answer: unknown, limit: number) =>
  Array.isArray(answer) && answer.length <= limit && answer.every(id => Number.isInteger(id) && id > 0)

const fits = (property: SfsFormProperty, answer: unknown) => {
  switch (property.type) {
    case 'number':
      return typeof answer === 'number' && Number.isFinite(answer) && answer <= (property.max_length ?? Infinity)
    case 'checkbox':
      return typeof answer === 'boolean'
    case 'date':
      return isMoment(answer)
    case 'rating':
      return isRating(answer)
    case 'select':
      return !!property.selectable?.some(({ value }) => value === answer)
    case 'files':
      return areFiles(answer, sfsFilesLimit(property))
    default:
      return typeof answer === 'string'
  }
}

/**
 * The mistake in the answer to a field. The page checks each answer before sending it, and the server checks it again.
 */
export const faultOfAnswer = (property: SfsFormProperty, answer: unknown) => {
  if (isMissing(answer)) return property.is_required ? 'required' : undefined
  if (!fits(property, answer)) return 'wrong'
  const longest = Math.min(property.max_length ?? longestAnswer, longestAnswer)
  return isText(property.type) && (answer as string).length > longest ? 'too_long' : undefined
}

const readPrefill = ({ type, selectable }: SfsFormProperty, text: string): unknown => {
  if (type === 'number' || type === 'rating') return text.trim() ? Number(text) : undefined
  if (type === 'checkbox') return ['true', '1'].includes(text.trim().toLowerCase())
  if (type === 'select') return selectable?.find(({ key, value }) => [key, value].includes(text.trim()))?.value
  return text
}

/**
 * The initial answer of a field, if its prefilled text fits the field's type. For a hidden field it is the only
 * possible answer.
 */
export const firstAnswer = (property: SfsFormProperty): SfsAnswer | undefined => {
  if (!property.prefill_value || property.type === 'files') return undefined
  const answer = readPrefill(property, property.prefill_value)
  return isMissing(answer) || faultOfAnswer(property, answer) ? undefined : (answer as SfsAnswer)
}

/** The initial answers of a form. */
export const firstAnswers = (properties: SfsFormProperty[]): SfsAnswers =>
  Object.fromEntries(
    properties.flatMap(property => {
      const answer = firstAnswer(property)
      return answer === undefined ? [] : [[property.id, answer]]
    }),
  )

export const optionLabel = ({ selectable }: SfsFormProperty, answer: unknown) =>
  selectable?.find(({ value }) => value === answer)?.key

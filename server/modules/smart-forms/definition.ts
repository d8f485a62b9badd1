/*
 * Turns the body of a save request into the fields, actions and texts of a form, finds faults in
 * them, and works out which fields and options a form has now or had earlier. Reading is lenient:
 * a text of the wrong type becomes an empty string, and the check that follows reports what cannot
 * be accepted. Present fields are in `properties` and dropped ones in `former`; merging both keeps
 * answers to dropped fields and options readable.
 */
import {
  longestVideoUrl,
  sfsFieldTypes,
  sfsFormTexts,
  sfsLeadFields,
  sfsLocales,
  type SfsAction,
  type SfsFormProperty,
  type SfsFormTranslation,
  type SfsText,
} from '@contract/smart-forms'
import { isTruthy } from '@contract/values'
import { randomUUID } from 'node:crypto'
import { asList, asNumber, asObject } from '../../core/query'
import type { FieldErrors } from '../../core/refusal'
import type { FormerProperty, FormRow } from './tables'
import { texts } from './texts'

const asWritten = (value: unknown) => (typeof value === 'string' ? value : '')

/**
 * Both languages are set even if only one was sent or the value is no object at all.
 */
const inBoth = (value: unknown): SfsText => {
  const { ar, en } = asObject(value)
  return { ar: asWritten(ar), en: asWritten(en) }
}

/**
 * Rounds down, so 12.7 becomes 12. What cannot be read as a number becomes null.
 */
const wholeNumber = (value: unknown) => {
  const number = asNumber(value)
  return number === undefined ? null : Math.floor(number)
}

/**
 * The type demands a reader for each property in the contract, so a new one there does not compile
 * until it is added here. Names without a reader are not stored.
 */
const propertyReaders: { [Name in keyof SfsFormProperty]-?: (value: unknown) => unknown } = {
  id: asWritten,
  label: inBoth,
  type: asWritten,
  is_required: isTruthy,
  hidden: isTruthy,
  hide_label: isTruthy,
  multi_lines: isTruthy,
  max_length: wholeNumber,
  show_length_limit: isTruthy,
  placeholder: inBoth,
  help_tip: inBoth,
  prefill_value: asWritten,
  is_switch: isTruthy,
  selectable: options =>
    asList(options)
      .map(asObject)
      .map(({ key, value }) => ({ key: asWritten(key), value: asWritten(value) })),
  // A field for files takes at least one: 0 and -3 become 1, and 2.9 becomes 2.
  files_limit: value => Math.max(1, wholeNumber(value) ?? 1),
  files_mimes: asWritten,
  is_block: isTruthy,
}

/** Properties that were not sent stay undefined. */
const readProperty = (given: unknown) => {
  const sent = asObject(given)
  const read = Object.entries(propertyReaders).flatMap(([name, reader]) =>
    sent[name] === undefined ? [] : [[name, reader(sent[name])]],
  )
  // The label is set even if it was not sent, because the messages about wrong answers contain it.
  const property = { label: inBoth(sent.label), ...Object.fromEntries(read) } as SfsFormProperty
  // Answers are stored under this id. A field sent back without its id therefore counts as a new
  // one, and the field it was before counts as dropped.
  return { ...property, id: property.id || randomUUID() }
}

const readAction = (given: unknown): SfsAction => {
  const { type, active, data } = asObject(given)
  const sent = asObject(asObject(data).parameters)
  // A parameter without a type is left out, and each type but 'static' becomes 'field'. Values
  // become strings, so 5 is stored as '5'.
  const parameters = sfsLeadFields.flatMap(name => {
    const { type, value } = asObject(sent[name])
    const kind = type === 'static' ? 'static' : 'field'
    return type ? [[name, { type: kind, ...(value !== undefined && value !== null && { value: String(value) }) }]] : []
  })
  return {
    type: type as 'tenant_lead',
    active: isTruthy(active),
    data: parameters.length ? { parameters: Object.fromEntries(parameters) } : {},
  }
}

/**
 * Missing texts become empty strings. The result replaces all translations, so sending only one
 * language empties the other, which the check then refuses.
 */
const readTranslations = (given: unknown) =>
  Object.fromEntries(
    sfsLocales.map(locale => {
      const texts = asObject(asObject(given)[locale])
      return [locale, Object.fromEntries(sfsFormTexts.map(name => [name, asWritten(texts[name])]))]
    }),
  ) as Record<keyof SfsText, SfsFormTranslation>

/** Reads the lists and texts of a form. What was not sent stays. */
export const readDefinition = ({ properties, actions, translations }: Record<string, unknown>): Partial<FormRow> => ({
  ...(properties !== undefined && { properties: asList(properties).map(readProperty) }),
  ...(actions !== undefined && { actions: asList(actions).map(readAction) }),
  ...(translations !== undefined && { translations: readTranslations(translations) }),
})

/**
 * Ids serve as keys of plain objects, such as the answers and the errors. Names that objects
 * inherit, such as `constructor`, would seem to be present in each of them.
 */
const isKey = (id: string) => /^[\w-]{1,64}$/.test(id) && !(id in Object.prototype)

/** Answers are stored by the ids of their fields and read by the fields' types, so neither can change. */
const faultOfProperties = (properties: SfsFormProperty[], before?: FormRow) => {
  if (!properties.length) return texts.no_fields
  // Includes dropped fields, so an id can come back only with its old type: after a 'number' field
  // named `size` was removed, a 'text' field with that id is refused.
  const known = before ? wholeProperties(before) : []
  const sound = properties.every(
    ({ id, type }) =>
      isKey(id) && sfsFieldTypes.includes(type) && (known.find(property => property.id === id)?.type ?? type) === type,
  )
  return sound && new Set(properties.map(({ id }) => id)).size === properties.length ? undefined : 'wrong'
}

/**
 * Expects the whole form as it will be after saving, not only the changes, because missing fields
 * or texts count as empty and are refused.
 */
export const faultsOfDefinition = (form: Partial<FormRow>, before?: FormRow): FieldErrors => {
  const written = Object.values(form.translations ?? readTranslations({})).flatMap(locale => Object.values(locale))
  const ofProperties = faultOfProperties(form.properties ?? [], before)
  return {
    ...(written.some(text => !text.trim()) && { translations: texts.no_text }),
    ...(ofProperties && { properties: ofProperties }),
    ...(form.actions?.some(({ type }) => type !== 'tenant_lead') && { actions: 'wrong' }),
    ...((form.video_url?.length ?? 0) > longestVideoUrl && { video_url: 'too_long' }),
  }
}

type Kept = Pick<FormRow, 'properties' | 'former'>

const optionsOf = ({ selectable = [] }: Partial<SfsFormProperty> = {}) => selectable

/** All fields and options that a form has now or had earlier. The present ones come first. */
export const wholeProperties = ({ properties, former }: Kept): FormerProperty[] => {
  // For a field that still exists, `former` holds only its dropped options. Such entries are
  // merged into the field and taken out of this map, so the fields left in it are those removed
  // entirely.
  const gone = new Map(former.map(property => [property.id, property]))
  const present = properties.map(property => {
    const dropped = optionsOf(gone.get(property.id))
    gone.delete(property.id)
    return dropped.length ? { ...property, selectable: [...optionsOf(property), ...dropped] } : property
  })
  return [...present, ...gone.values()]
}

/** The fields for reading answers. Removed fields are included only if they have any. */
export const readableProperties = (form: Kept): SfsFormProperty[] => {
  const present = new Set(form.properties.map(({ id }) => id))
  return wholeProperties(form).flatMap(({ answered, ...property }) =>
    answered || present.has(property.id) ? property : [],
  )
}

/** The fields and options of a form that its new version no longer has. */
export const droppedFrom = (form: Kept, properties: SfsFormProperty[]): FormerProperty[] =>
  wholeProperties(form).flatMap(property => {
    const now = properties.find(({ id }) => id === property.id)
    if (!now) return property
    const kept = new Set(optionsOf(now).map(({ value }) => value))
    const selectable = optionsOf(property).filter(({ value }) => !kept.has(value))
    return selectable.length ? { ...property, selectable } : []
  })

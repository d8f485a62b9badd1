import type { AnyRecord } from '@/core/crud'
import { isPlainObject } from '@/core/helpers/copy'
import { locale, t } from '@/core/i18n'
import { agreed } from '@/core/stores/dialogs'
import { isSameWork } from '@/core/unsaved'
import { targetOf, type CrudFormField } from './fields'

const own = 'custom.'

/** The company's own fields are compared one by one, because the server keeps those that are not sent. */
export const splitCustom = ({ custom, ...record }: AnyRecord): AnyRecord =>
  isPlainObject(custom)
    ? { ...record, ...Object.fromEntries(Object.entries(custom).map(([name, value]) => [own + name, value])) }
    : { ...record, ...(custom !== undefined && { custom }) }

export const joinCustom = (record: AnyRecord): AnyRecord => {
  const [customs, others] = [true, false].map(wanted =>
    Object.entries(record).filter(([name]) => name.startsWith(own) === wanted),
  )
  const custom = Object.fromEntries(customs.map(([name, value]) => [name.slice(own.length), value]))
  return { ...Object.fromEntries(others), ...(customs.length && { custom }) }
}

/** A chosen record counts as unchanged while its id is the same. Lines of a document are compared completely. */
const asChosen = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(entry => (isPlainObject(entry) ? chosenIn(entry) : entry))
  if (!isPlainObject(value)) return value
  return value.id ? value.id : chosenIn(value)
}
const chosenIn = (record: AnyRecord) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, asChosen(value)]))

/** The values that differ between two states of a record. */
export const changedBetween = (before: AnyRecord, after: AnyRecord) =>
  [...new Set([...Object.keys(before), ...Object.keys(after)])].filter(
    name => !isSameWork(asChosen(before[name]), asChosen(after[name])),
  )

/**
 * Which of the user's changes conflict with those of others. If somebody has changed the currency, all amounts
 * conflict, because they mean something else.
 */
export const clashesOf = (mine: AnyRecord, before: AnyRecord, after: AnyRecord) => {
  const theirs = changedBetween(before, after)
  if (theirs.includes('currency') || (theirs.length && 'currency' in mine)) return theirs
  return theirs.filter(name => name in mine && !isSameWork(asChosen(mine[name]), asChosen(after[name])))
}

const labelOf = (fields: CrudFormField[], name: string) => {
  const own = fields.find(field => targetOf(field) === name)?.label
  const shared = `shared.${name}`
  return own ? t(own) : t(shared) === shared ? undefined : t(shared)
}

/**
 * Shows what others have changed while the form was open. Asks whether to continue with their version or with what was
 * typed.
 */
export const prefersNewer = (fields: CrudFormField[], clashes: string[]) => {
  const labels = [...new Set(clashes.flatMap(name => labelOf(fields, name) ?? []))]
  return agreed({
    type: 'warning',
    title: t('shared.changed_by_others'),
    record: new Intl.ListFormat(locale.value).format(labels),
    content: t('shared.changed_by_others_question'),
    positiveText: t('shared.load_newer_state'),
    negativeText: t('shared.keep_editing'),
  })
}

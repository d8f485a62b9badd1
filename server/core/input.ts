import { getTableColumns, getTableName, is, SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { Parser } from 'htmlparser2'
import sanitizeHtml from 'sanitize-html'
import { allowedAttributes, allowedTags, cleanStyle } from '@contract/markup'
import { westernDigits } from '@contract/values'
import { among, markOf } from './columns'
import { readOnce, type Context } from './context'
import { asDay, asMoment, noonOf } from './dates'
import { asList, asNumber, asObject } from './query'
import { invalid, type FieldErrors } from './refusal'
import { fieldLabel } from './texts'

// Turns what a request has sent into values that the columns of a table can store, and refuses all else.

const allowedMarkup: sanitizeHtml.IOptions = {
  allowedTags,
  allowedAttributes: { '*': allowedAttributes },
  parseStyleAttributes: false,
  transformTags: {
    '*': (tagName, { style, ...attribs }) => ({
      tagName,
      attribs: style ? { ...attribs, style: cleanStyle(style) } : attribs,
    }),
  },
  allowedSchemesByTag: { img: ['http', 'https', 'data', 'blob'] },
}

const wrong = Symbol('wrong')
const tooLong = Symbol('too long')

const longestText = 65_535
const longestEmail = 254
/** Tags, attributes and texts between them, which all take their time. A table of a thousand rows has some 100,000. */
const mostMarkup = 200_000
/** In an address, the cleaner cuts out one comment after the other, and copies the rest each time. */
const weightOfComment = 1000
/** Cleaning takes longer the deeper tags are nested. Browsers nest them no deeper. */
const deepest = 512

/** Reads the text as the cleaner will, but only until it has found too much. That takes a small part of the time. */
const hasTooMuchMarkup = (text: string) => {
  let found = 0
  let depth = 0
  const count = (weight = 1) => {
    found += weight
    if (found > mostMarkup || depth > deepest) throw tooLong
  }
  const reader = new Parser({
    onopentag: () => {
      depth++
      count()
    },
    onclosetag: () => void depth--,
    onattribute: (_, value) => count(1 + weightOfComment * (value.split('<!--').length - 1)),
    ontext: () => count(),
  })
  try {
    reader.end(text)
    return false
  } catch (reason) {
    if (reason === tooLong) return true
    throw reason
  }
}

const readHtml = (text: string) => (hasTooMuchMarkup(text) ? tooLong : sanitizeHtml(text, allowedMarkup))

export const isEmail = (text: string) =>
  text.length <= longestEmail && /^[^\s@<>"]+@[^\s@<>"][^\s@<>".]*\.[^\s@<>"]+$/.test(text)

const readText = (column: PgColumn, value: unknown) => {
  if (typeof value === 'object') return wrong
  const text = String(value).trim()
  const { kind } = markOf(column)
  if (kind === 'code') return text.length > longestText ? tooLong : westernDigits(text)
  if (kind === 'email') return isEmail(text) ? text.toLowerCase() : wrong
  if (kind === 'html') return readHtml(text)
  if (kind !== 'longText' && text.length > longestText) return tooLong
  return column.enumValues?.length && !column.enumValues.includes(text) ? wrong : text
}

const readJson = (column: PgColumn, value: unknown) => {
  const { kind } = markOf(column)
  if (kind === 'list') return asList(value)
  if (kind !== 'localText') return typeof value === 'string' && /^\s*[[{]/.test(value) ? asObject(value) : value
  const { ar, en } = typeof value === 'string' && !/^\s*{/.test(value) ? { ar: value, en: value } : asObject(value)
  const texts = [ar, en].map(text => (typeof text === 'string' ? text.trim() : ''))
  if (texts.some(text => text.length > longestText)) return tooLong
  return texts[0] || texts[1] ? { ar: texts[0] || texts[1], en: texts[1] || texts[0] } : null
}

const wordsFor = (key: 'yes' | 'no', ...others: string[]) =>
  new Set([...others, fieldLabel('en', key), fieldLabel('ar', key)].map(word => word.toLowerCase()))
const [yes, no] = [wordsFor('yes', 'true', '1', 'on'), wordsFor('no', 'false', '0', 'off')]

/** Programs, forms and spreadsheets write yes and no in several ways. Any other word is neither. */
const readFlag = (value: unknown) => {
  if (typeof value === 'boolean' || typeof value === 'number') return Boolean(value)
  const word = typeof value === 'string' ? westernDigits(value).trim().toLowerCase() : ''
  return yes.has(word) || (no.has(word) ? false : wrong)
}

/** Whether this number fits into a column, so that it can be stored there or compared with it. */
export const holdsNumber = (column: PgColumn, number: number) => {
  const type = column.getSQLType()
  if (type === 'integer') return Number.isInteger(number) && Math.abs(number) <= 2147483647
  const [, digits, decimals] = /^numeric\((\d+), (\d+)\)$/.exec(type) ?? []
  return Number.isFinite(number) && (!digits || Math.abs(number) < 10 ** (Number(digits) - Number(decimals)))
}

const readers: Record<string, (column: PgColumn, value: unknown, context: Context) => unknown> = {
  string: (column, value, context) =>
    column.columnType === 'PgDateString' ? (asDay(value, context) ?? wrong) : readText(column, value),
  number: (column, value) => {
    const number = asNumber(value)
    return number !== undefined && holdsNumber(column, number) ? number : wrong
  },
  boolean: (_, value) => readFlag(value),
  date: (_, value, context) => asMoment(value, context) ?? wrong,
  json: readJson,
}

type Values = Record<string, unknown>

/** Those of the ids that exist. What was found once in a transaction is not looked for again. */
const existing = async ({ db }: Context, target: PgTable, ids: unknown[]) => {
  const found = await readOnce(db, `ids of ${getTableName(target)}`, async () => new Set<unknown>())
  const sought = [...new Set(ids)].filter(id => !found.has(id))
  const { id } = getTableColumns(target)
  if (sought.length) for (const row of await db.select({ id }).from(target).where(among(id, sought))) found.add(row.id)
  return found
}

/** Which of these rows refer to a record that does not exist, and by which field. Needs one query per column. */
export const missingReferences = async (context: Context, table: PgTable, rows: Values[]) => {
  const missing: [index: number, field: string][] = []
  for (const [field, column] of Object.entries(getTableColumns(table))) {
    const target = markOf(column).refersTo?.()
    const named = target ? rows.flatMap(row => row[field] ?? []) : []
    if (!target || !named.length) continue
    const found = await existing(context, target, named)
    rows.forEach((row, index) => {
      if (row[field] !== undefined && row[field] !== null && !found.has(row[field])) missing.push([index, field])
    })
  }
  return missing
}

/** Turns a day into noon of that day. If the caller sends the day that is stored already, the stored moment stays. */
const readNoon = async (context: Context, value: unknown, before: unknown) => {
  const day = asDay(value, context)
  if (!day) return wrong
  return before instanceof Date && asDay(before.toISOString(), context) === day ? before : noonOf(context, day)
}

interface Reading {
  /** Fields that are not sent keep their values. */
  partial?: boolean
  /** The row that is changed. */
  before?: Values
}

/** Turns texts into values of the columns' types. `null` and an empty text clear a field. */
export const readValues = async (
  context: Context,
  table: PgTable,
  fields: readonly string[],
  body: Values,
  { partial, before }: Reading = {},
) => {
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const values: Values = {}
  const errors: FieldErrors = {}
  for (const field of fields) {
    const column = columns[field]
    const given = body[field]
    if (given === undefined && partial) continue
    const empty = given === undefined || given === null || given === ''
    const value = empty
      ? null
      : markOf(column).kind === 'noon'
        ? await readNoon(context, given, before?.[field])
        : readers[column.dataType](column, given, context)
    if (value === wrong) errors[field] = 'wrong'
    else if (value === tooLong) errors[field] = 'too_long'
    else if (value === null || value === '') {
      if (!column.notNull) values[field] = null
      else if (!column.hasDefault) errors[field] = 'required'
      else if (!is(column.default, SQL)) values[field] = column.default
    } else values[field] = value
  }
  return { values, errors }
}

/** Reads the same fields of many rows and checks all their references together. Wrong fields are named like `items.3.quantity`. */
export const readRows = async (
  context: Context,
  table: PgTable,
  fields: readonly string[],
  /** The list, or else each of its rows. */
  name: string | ((index: number) => string),
  rows: Values[],
) => {
  const nameOf = typeof name === 'string' ? (index: number) => `${name}.${index}` : name
  const errors: FieldErrors = {}
  const read: Values[] = []
  for (const [index, row] of rows.entries()) {
    const { values, errors: wrong } = await readValues(context, table, fields, row)
    for (const [field, text] of Object.entries(wrong)) errors[`${nameOf(index)}.${field}`] = text
    read.push(values)
  }
  for (const [index, field] of await missingReferences(context, table, read))
    errors[`${nameOf(index)}.${field}`] = 'missing_record'
  if (Object.keys(errors).length) throw invalid(errors)
  return read
}

/** Reads the named fields of a request and checks their references. One refusal names all wrong fields. */
export const readInput = async (
  context: Context,
  table: PgTable,
  fields: readonly string[],
  body: Values,
  { errors = {}, ...reading }: Reading & { errors?: FieldErrors } = {},
) => {
  const { values, errors: unreadable } = await readValues(context, table, fields, body, reading)
  Object.assign(errors, unreadable)
  for (const [, field] of await missingReferences(context, table, [values])) errors[field] = 'missing_record'
  if (Object.keys(errors).length) throw invalid(errors)
  return values
}

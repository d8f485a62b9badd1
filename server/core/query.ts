import { readNumber } from '@contract/values'
import { invalid, Refusal } from './refusal'
import { SentFile } from './sent-file'

export type Query = Record<string, any>

export const mostFields = 20_000
const longestName = 500
const deepestName = 10
/** Skipped places of a list take memory too. */
const mostGaps = 200_000
const deepestJson = 64
/**
 * A text can contain millions of empty lists or small objects, which would take seconds to create. A document of 5,000
 * lines has a few for each.
 */
const mostContainers = 50_000

/** A field with such a name would break the object's conversion to text or number, or would change all objects. */
const isReserved = (name: string) => name in Object.prototype || name === 'prototype'

/**
 * Leaves out null characters, which the database cannot store, and replaces half an emoji, which remains where a program
 * has cut a text. Every text of a request passes here, so nothing behind has to think of them.
 */
export const storable = (text: string) => text.replaceAll('\0', '').toWellFormed()

/** The beginning of a text, not cut within an emoji. */
export const beginningOf = (text: string, length: number) => text.slice(0, length).replace(/\p{Surrogate}$/u, '')

const isPlace = (part: string) => /^\d{1,4}$/.test(part)

/** Reads `a[]=1&a[]=2` as a list and `a[b][c]=d` as nested objects. Reserved names are dropped. */
export const readQuery = (parameters: Iterable<[string, any]>): Query => {
  const query: Query = {}
  let fields = 0
  let gaps = 0
  for (const [given, value] of parameters) {
    const name = storable(given)
    if (++fields > mostFields || name.length > longestName) throw new Refusal(413, 'too_much')
    const path = [name.split('[', 1)[0], ...[...name.matchAll(/\[([^[\]]*)\]/g)].map(match => match[1])]
    if (path.length > deepestName) throw new Refusal(413, 'too_much')
    if (path.some(isReserved)) continue
    let place: any = query
    path.forEach((part, depth) => {
      const last = depth === path.length - 1
      // A list accepts neither `length` nor a very high index: it would seem to hold billions of entries.
      const key = Array.isArray(place) && !isPlace(part) ? place.length : part
      if (Array.isArray(place)) gaps += Math.max(0, Number(key) - place.length)
      if (gaps > mostGaps) throw new Refusal(413, 'too_much')
      if (last) place[key] = typeof value === 'string' ? storable(value) : value
      else place = place[key] ??= path[depth + 1] === '' || isPlace(path[depth + 1]) ? [] : {}
      if (typeof place !== 'object' || place === null || place instanceof SentFile) place = {}
    })
  }
  return query
}

/** Changes what JSON.parse has made in place, because building it anew takes longer than parsing. */
const cleaned = (value: unknown, depth = 0): unknown => {
  if (typeof value === 'string') return storable(value)
  if (!value || typeof value !== 'object') return value
  if (depth > deepestJson) throw new Refusal(413, 'too_much')
  if (Array.isArray(value)) {
    for (const [place, entry] of value.entries()) value[place] = cleaned(entry, depth + 1)
    return value
  }
  const fields = value as Query
  const names = Object.keys(fields)
  if (names.length > mostFields) throw new Refusal(413, 'too_much')
  for (const given of names) {
    const name = storable(given)
    const entry = fields[given]
    if (name !== given || isReserved(name)) delete fields[given]
    if (!isReserved(name)) fields[name] = cleaned(entry, depth + 1)
  }
  return fields
}

const countContainers = (text: string) => {
  let count = 0
  for (const sign of '[{') for (let at = text.indexOf(sign); at >= 0; at = text.indexOf(sign, at + 1)) count++
  return count
}

/** JSON from outside, without reserved names. */
export const parseJson = (text: string) => {
  if (countContainers(text) > mostContainers) throw new Refusal(413, 'too_much')
  return cleaned(JSON.parse(text)) as any
}

/** Most entries of a list, since each may cost queries. An endpoint allows more by `longerLists`. */
const longestList = 1000

/** Refuses a list that is longer than this, and lists that together hold more than twenty times as much. */
export const countEntries = (body: unknown, longer: Record<string, number> = {}) => {
  let left = 20 * Math.max(longestList, ...Object.values(longer))
  const count = (value: unknown, name: string) => {
    if (!value || typeof value !== 'object' || value instanceof SentFile) return
    const isList = Array.isArray(value)
    if (isList && (value.length > (longer[name] ?? longestList) || (left -= value.length) < 0))
      throw invalid({ [name]: 'too_many_entries' })
    for (const [key, entry] of Object.entries(value)) count(entry, isList ? name : key)
  }
  count(body, '')
}

/** Parses JSON that came in a text field. Its lists have not been counted yet. */
export const parseField = (text: string, longer?: Record<string, number>) => {
  const value = parseJson(text)
  countEntries(value, longer)
  return value
}

const json = (value: unknown) => {
  if (typeof value !== 'string' || !/^\s*[[{]/.test(value)) return value
  try {
    return parseField(value)
  } catch (error) {
    if (error instanceof Refusal) throw error
    return value
  }
}

const entriesOf = (value: unknown) => {
  if (value === undefined || value === null || value === '') return []
  if (typeof value === 'object') return Object.values(value).filter(entry => entry !== '' && entry !== null)
  return typeof value === 'string' && value.includes(',') ? value.split(',') : [value]
}

/** A list in any form: a repeated field, JSON text, values separated by commas, or a single value. */
export const asList = (value: unknown): any[] => {
  const entries = entriesOf(json(value))
  // Lists that came as lists have been counted already.
  if (entries.length > longestList && !Array.isArray(value)) throw new Refusal(413, 'too_much')
  return entries.map(json)
}

/** Names, each of which may contain commas. So a text is one name, and several come as a list. */
export const asNames = (value: unknown): any[] =>
  typeof value === 'string' && value.includes(',') && !/^\s*[[{]/.test(value) ? [value] : asList(value)

export const asIds = (value: unknown) =>
  asList(value)
    .map(entry => Number(typeof entry === 'object' ? entry.id : entry))
    .filter(Number.isInteger)

/** The text without blanks around it; an empty text for anything that is not a text. */
export const asText = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** The words of a search. Only the first few count, because each becomes a condition. */
export const asWords = (value: unknown) =>
  String(value ?? '')
    .trim()
    .split(/\s+/, 8)
    .filter(Boolean)

/** The id of a record; undefined if the value cannot be one. */
export const asId = (value: unknown) => {
  const id = Number(value)
  return Number.isInteger(id) && id > 0 && id < 2 ** 31 ? id : undefined
}

export const asObject = (value: unknown): Record<string, any> => {
  const read = json(value)
  return read && typeof read === 'object' && !Array.isArray(read) ? read : {}
}

export const asNumber = readNumber

/** Reads an ISO text or the browser's long English date text, if its year has at most four digits. */
export const asDate = (value: unknown) => {
  if (value === '' || value === null || value === undefined) return undefined
  if (typeof value === 'string' && value.length > 200) return undefined
  const moment = new Date(typeof value === 'string' ? value.replace(/ \(.*\)$/, '') : (value as number))
  return moment.getUTCFullYear() > 1 && moment.getUTCFullYear() <= 9999 ? moment : undefined
}

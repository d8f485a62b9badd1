export type Query = Record<string, any>

const isPlace = (part: string) => /^\d{1,4}$/.test(part)

/** Reads `a[]=1&a[]=2` as a list and `a[b][c]=d` as nested objects; names that would reach an object's prototype are dropped. */
export const readQuery = (parameters: Iterable<[string, any]>): Query => {
  const query: Query = {}
  for (const [name, value] of parameters) {
    const path = [name.split('[', 1)[0], ...[...name.matchAll(/\[([^\]]*)\]/g)].map(match => match[1])]
    if (path.some(part => ['__proto__', 'constructor', 'prototype'].includes(part))) continue
    let place: any = query
    path.forEach((part, depth) => {
      const last = depth === path.length - 1
      // A list takes no `length` and no far place: it would seem to hold billions of entries.
      const key = Array.isArray(place) && !isPlace(part) ? place.length : part
      if (last) place[key] = value
      else place = place[key] ??= path[depth + 1] === '' || isPlace(path[depth + 1]) ? [] : {}
      if (typeof place !== 'object' || place === null) place = {}
    })
  }
  return query
}

const json = (value: unknown) => {
  if (typeof value !== 'string' || !/^\s*[[{]/.test(value)) return value
  try {
    return JSON.parse(value)
  } catch {
    return value
  }
}

/** A list however it was sent: repeated, as JSON text, with commas or alone. */
export const asList = (value: unknown): any[] => {
  const read = json(value)
  if (read === undefined || read === null || read === '') return []
  if (Array.isArray(read)) return read.filter(entry => entry !== '' && entry !== null).map(json)
  if (typeof read === 'object') return Object.values(read)
  return typeof read === 'string' && read.includes(',') ? read.split(',') : [read]
}

export const asIds = (value: unknown) =>
  asList(value)
    .map(entry => Number(typeof entry === 'object' ? entry.id : entry))
    .filter(Number.isInteger)

/** A record's id; nothing for what can be none. */
export const asId = (value: unknown) => {
  const id = Number(value)
  return Number.isInteger(id) && id > 0 && id < 2 ** 31 ? id : undefined
}

export const asObject = (value: unknown): Record<string, any> => {
  const read = json(value)
  return read && typeof read === 'object' && !Array.isArray(read) ? read : {}
}

export const asNumber = (value: unknown) =>
  value === '' || value === null || value === undefined || !Number.isFinite(Number(value)) ? undefined : Number(value)

/** ISO text or the browser's long English date text. */
export const asDate = (value: unknown) => {
  if (value === '' || value === null || value === undefined) return undefined
  const moment = new Date(typeof value === 'string' ? value.replace(/ \(.*\)$/, '') : (value as number))
  return Number.isNaN(moment.getTime()) ? undefined : moment
}

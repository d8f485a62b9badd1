import { toRaw } from 'vue'

export const isPlainObject = (value: unknown): value is Record<string, any> =>
  Boolean(value) && typeof value === 'object' && Object.getPrototypeOf(toRaw(value)) === Object.prototype

/** A copy that shares no list or plain object with the original. `copies` remembers the copy of each object. */
export const copyOf = <T>(given: T, copies?: WeakMap<object, unknown>): T => {
  const value = toRaw(given)
  if (Array.isArray(value)) return value.map(entry => copyOf(entry, copies)) as T
  if (!isPlainObject(value)) return value
  const copy = Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, copyOf(entry, copies)]))
  copies?.set(value, copy)
  return copy as T
}

/** The value at a path such as `user.name`. */
export const valueAt = (record: unknown, path: string): any =>
  path.split('.').reduce<any>((found, part) => found?.[part], record)

const idOf = (entry: unknown) => (isPlainObject(entry) ? entry.id : undefined)

const upToDateList = (before: unknown[], now: unknown[]) => {
  const known = new Map(before.map(entry => [idOf(entry), entry]))
  const entries = now.map((entry, place) => {
    const id = idOf(entry)
    const former = id === undefined ? before[place] : known.get(id)
    // Each row can replace only one, because some lists contain records of several kinds with the same id.
    if (id !== undefined) known.delete(id)
    return upToDate(former, entry)
  })
  return entries.length === before.length && entries.every((entry, place) => entry === before[place]) ? before : entries
}

/**
 * Puts newly read data into the existing objects. So only what has changed is drawn again, and references to a record
 * stay valid, for example in a list of ticked rows.
 */
export const upToDate = <T>(before: unknown, now: T): T => {
  if (Array.isArray(before) && Array.isArray(now)) return upToDateList(before, now) as T
  if (!isPlainObject(before) || !isPlainObject(now) || idOf(before) !== idOf(now)) return now
  for (const name of Object.keys(before)) if (!(name in now)) delete before[name]
  for (const [name, value] of Object.entries(now)) {
    const next = upToDate(before[name], value)
    if (next !== before[name]) before[name] = next
  }
  return before as T
}

import { toRaw } from 'vue'

/** A copy that shares no list or plain object with the value it was taken from. */
export const copyOf = <T>(given: T): T => {
  const value = toRaw(given)
  if (Array.isArray(value)) return value.map(copyOf) as T
  if (!value || typeof value !== 'object' || Object.getPrototypeOf(value) !== Object.prototype) return value
  return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, copyOf(entry)])) as T
}

/** The entry at a dotted path, as `user.name`. */
export const valueAt = (record: unknown, path: string): any =>
  path.split('.').reduce<any>((found, part) => found?.[part], record)

import { toRaw } from 'vue'

export const isPlainObject = (value: unknown): value is Record<string, any> =>
  Boolean(value) && typeof value === 'object' && Object.getPrototypeOf(toRaw(value)) === Object.prototype

/**
 * A copy that shares no list or plain object with the value it was taken from. Given a map, it remembers there what each
 * object was copied to.
 */
export const copyOf = <T>(given: T, copies?: WeakMap<object, unknown>): T => {
  const value = toRaw(given)
  if (Array.isArray(value)) return value.map(entry => copyOf(entry, copies)) as T
  if (!isPlainObject(value)) return value
  const copy = Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, copyOf(entry, copies)]))
  copies?.set(value, copy)
  return copy as T
}

/** The entry at a dotted path, as `user.name`. */
export const valueAt = (record: unknown, path: string): any =>
  path.split('.').reduce<any>((found, part) => found?.[part], record)

import { toRaw } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { copyOf, isPlainObject } from '@/core/helpers/copy'
import { isSameWork } from '@/core/unsaved'

/**
 * Keeps the values as they are sent. What it answers puts into the saved values whatever has been changed since, field by
 * field. Rows stay the objects that they are, so that nobody loses the cell in which he is typing, and get their ids.
 */
export const typedSince = (values: AnyRecord) => {
  const copies = new WeakMap<object, unknown>()
  const sentValues = copyOf(values, copies)

  const mergeInto = (now: AnyRecord, sent: AnyRecord, saved: AnyRecord) => {
    for (const key of Object.keys(saved)) now[key] = merge(sent[key], now[key], saved[key])
    return now
  }

  const mergeRows = (sent: any[], now: any[], saved: any[]) => {
    const ids = new Set(sent.map(row => row?.id))
    const byId = new Map(saved.map(row => [row?.id, row]))
    // New rows are known by their order, unless the server has left some out.
    const [added, stored] = [sent.filter(row => !row?.id), saved.filter(row => !ids.has(row?.id))]
    const savedOf = (row: AnyRecord) =>
      row.id ? byId.get(row.id) : added.length === stored.length ? stored[added.indexOf(row)] : undefined
    return now.map(row => {
      const before = isPlainObject(row) && (copies.get(toRaw(row)) as AnyRecord | undefined)
      const after = before && savedOf(before)
      return after ? mergeInto(row, before, after) : row
    })
  }

  const merge = (sent: any, now: any, saved: any): any => {
    if (isSameWork(sent, now)) return saved
    if ([sent, now, saved].every(Array.isArray)) return mergeRows(sent, now, saved)
    // Another record that was picked is no edit of the former one.
    const isEdited = [sent, now, saved].every(isPlainObject) && sent.id === now.id
    return isEdited ? mergeInto(now, sent, saved) : now
  }

  return (now: AnyRecord, saved: AnyRecord): AnyRecord =>
    Object.fromEntries(Object.keys(now).map(key => [key, merge(sentValues[key], now[key], saved[key])]))
}

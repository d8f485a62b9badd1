import { toRaw } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { copyOf, isPlainObject } from '@/core/helpers/copy'
import { isSameWork } from '@/core/unsaved'

/**
 * Remembers the values that are being sent. The returned function adds to the saved values everything that was changed
 * since, field by field. Rows remain the same objects, so that the user stays in the cell in which he is typing; new
 * rows get their ids.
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
    // New rows are matched by their order, unless the server has left some out.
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
    // If another record was chosen, that is not a change within the old one.
    const isEdited = [sent, now, saved].every(isPlainObject) && sent.id === now.id
    return isEdited ? mergeInto(now, sent, saved) : now
  }

  return (now: AnyRecord, saved: AnyRecord): AnyRecord =>
    Object.fromEntries(Object.keys(now).map(key => [key, merge(sentValues[key], now[key], saved[key])]))
}

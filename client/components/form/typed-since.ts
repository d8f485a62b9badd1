import { toRaw } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { copyOf, isPlainObject } from '@/core/helpers/copy'
import { isSameWork } from '@/core/unsaved'

/** A new row has no id yet, or one that its form has made up. */
const isNew = (row: AnyRecord | undefined) => typeof row?.id !== 'number'

/**
 * Remembers the values that are being sent. The returned function adds to the saved values everything that was changed
 * since, field by field. Rows remain the same objects in any case, so that the user stays in the cell in which he is
 * typing; new rows get their ids. Those that wait for somebody to type in them were not sent.
 */
export const typedSince = (values: AnyRecord, waits: (row: AnyRecord) => boolean = () => false) => {
  const copies = new WeakMap<object, unknown>()
  const sentValues = copyOf(values, copies)

  /** What somebody has typed since stays. If he has typed nothing, the object gets exactly what was saved. */
  const mergeInto = (now: AnyRecord, sent: AnyRecord, saved: AnyRecord, isSame = false) => {
    if (isSame) for (const key of Object.keys(now)) if (!(key in saved)) delete now[key]
    for (const key of Object.keys(saved)) now[key] = merge(sent[key], now[key], saved[key])
    return now
  }

  const mergeRows = (sent: any[], now: any[], saved: any[], isSame: boolean) => {
    const ids = new Set(sent.map(row => row?.id))
    const byId = new Map(saved.map(row => [row?.id, row]))
    // New rows are matched by their order, unless the server has left some out.
    const isWaiting = (row: AnyRecord) => isNew(row) && isPlainObject(row) && waits(row)
    const [added, stored] = [sent.filter(row => isNew(row) && !isWaiting(row)), saved.filter(row => !ids.has(row?.id))]
    const savedOf = (row: AnyRecord) =>
      !isNew(row) ? byId.get(row.id) : added.length === stored.length ? stored[added.indexOf(row)] : undefined
    const merged = new Map<unknown, unknown>()
    const rows = now.map(row => {
      const before = isPlainObject(row) && (copies.get(toRaw(row)) as AnyRecord | undefined)
      const after = before && savedOf(before)
      if (!isPlainObject(after)) return row
      merged.set(after, mergeInto(row, before as AnyRecord, after, isSame))
      return row
    })
    return isSame ? [...saved.map(row => merged.get(row) ?? row), ...now.filter(isWaiting)] : rows
  }

  const merge = (sent: any, now: any, saved: any): any => {
    const isSame = isSameWork(sent, now)
    if ([sent, now, saved].every(Array.isArray)) return mergeRows(sent, now, saved, isSame)
    // If another record was chosen, that is not a change within the old one.
    const isOne = sent?.id === now?.id && (!isSame || isNew(now) || now.id === saved?.id)
    const isEdited = isOne && [sent, now, saved].every(isPlainObject)
    if (isEdited) return mergeInto(now, sent, saved, isSame)
    return isSame ? saved : now
  }

  return (now: AnyRecord, saved: AnyRecord): AnyRecord =>
    Object.fromEntries(Object.keys(now).map(key => [key, merge(sentValues[key], now[key], saved[key])]))
}

import type { AnyRecord } from '@/core/crud'
import { t } from '@/core/i18n'

/**
 * Writes a record as lines of "label: value". Keys and values are translated if `labels`, the namespace or `shared` has
 * a text for them.
 */
export const detailLines = (record: AnyRecord, labels: Record<string, string> = {}, namespace?: string) => {
  const named = (word: string) => {
    if (Object.hasOwn(labels, word)) return t(labels[word])
    const key = [namespace, 'shared'].map(space => `${space}.${word}`).find(key => t(key) !== key)
    return key ? t(key) : word
  }
  const textOf = (value: unknown) =>
    typeof value === 'boolean' ? t(value ? 'shared.yes' : 'shared.no') : named(String(value))
  return Object.entries(record)
    .filter(([, value]) => value !== null && value !== undefined)
    .map(([key, value]) => `${named(key)}: ${textOf(value)}\n`)
    .join('')
}

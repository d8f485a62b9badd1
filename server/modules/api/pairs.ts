import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asList, asObject } from '../../core/query'
import { seal, unseal } from '../../core/sealed'
import { apiProviderEvents, type Pair, type SealedPairs } from './tables'

/** Reads a list of names and values. Rows without a name were left empty in the form. */
export const readPairs = (sent: unknown): Pair[] =>
  asList(sent)
    .map(asObject)
    .map(({ key, value }) => ({ key: String(key ?? '').trim(), value: String(value ?? '').trim() }))
    .filter(({ key }) => key)

export const sealPairs = (pairs: Pair[]): SealedPairs => (pairs.length ? { sealed: seal(pairs) } : [])

export const openPairs = (stored: SealedPairs): Pair[] =>
  'sealed' in stored ? ((unseal(stored.sealed) as Pair[] | null) ?? []) : []

/** Only for data from before 2026-12-30: encrypts fixed fields that are stored as plain text. */
export const sealOlderFields = async ({ db }: Context) => {
  for (const { id, fields } of await db.select().from(apiProviderEvents)) {
    if ('sealed' in fields.manual) continue
    const manual = sealPairs(readPairs(fields.manual))
    await db
      .update(apiProviderEvents)
      .set({ fields: { ...fields, manual } })
      .where(eq(apiProviderEvents.id, id))
  }
}

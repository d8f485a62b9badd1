import { asList, asObject } from '../../core/query'
import { seal, unseal } from '../../core/sealed'
import type { Pair, SealedPairs } from './tables'

/** What was sent as a list of names and values; rows without a name were left empty. */
export const readPairs = (sent: unknown): Pair[] =>
  asList(sent)
    .map(asObject)
    .map(({ key, value }) => ({ key: String(key ?? '').trim(), value: String(value ?? '').trim() }))
    .filter(({ key }) => key)

export const sealPairs = (pairs: Pair[]): SealedPairs => (pairs.length ? { sealed: seal(pairs) } : [])

export const openPairs = (stored: SealedPairs): Pair[] =>
  'sealed' in stored ? ((unseal(stored.sealed) as Pair[] | null) ?? []) : []

import { priceAtRate, type RatedTerms } from '@contract/item-pricing'
import { toRaw } from 'vue'
import { useSettingsStore } from '@/core/stores/settings'

interface Source {
  /** In the company's currency. */
  price: number
  /** What another document asks, in its currency. */
  agreed?: { currency?: string | null; amount: number }
}

/** Where the fields of a line have their amounts from, and what was filled in for it. */
const proposals = new WeakMap<object, Record<string, Source & { proposed: number }>>()

type Priced<Field extends string> = { [Name in Field]?: number | string | null }

const fillIn = <Field extends string>(line: Priced<Field>, field: Field, source: Source, terms: RatedTerms) => {
  const { price, agreed } = source
  const proposed = agreed && agreed.currency === terms.currency ? agreed.amount : priceAtRate(price, terms)
  line[field] = proposed
  proposals.set(toRaw(line), { ...proposals.get(toRaw(line)), [field]: { price, agreed, proposed } })
}

/** Fills in a price of the catalog, which is in the company's currency, in that of the document. */
export const proposePrice = <Field extends string>(
  line: Priced<Field>,
  field: Field,
  price: number,
  terms: RatedTerms,
) => fillIn(line, field, { price }, terms)

/**
 * Fills in what another document asks, whose terms are `from`, in the currency of this one. In the currency in which they
 * were agreed, such prices stay the same at any rate.
 */
export const adoptPrices = <Field extends string>(
  lines: Priced<Field>[],
  field: Field,
  from: RatedTerms,
  to: RatedTerms,
) => {
  if (!(from.currency_rate > 0)) return
  const inBase = { currency: useSettingsStore().currency, currency_rate: 1 / from.currency_rate }
  for (const line of lines) {
    const amount = Number(line[field] ?? 0)
    if (!amount) continue
    fillIn(line, field, { price: priceAtRate(amount, inBase), agreed: { currency: from.currency, amount } }, to)
  }
}

/** Call it when a document is stored. From then on its prices stay the same at any rate. */
export const keepPrices = (lines: object[]) => lines.forEach(line => proposals.delete(toRaw(line)))

/**
 * Prices that were filled in follow another currency or rate. Those that somebody has typed stay, and so do those of a stored
 * document: returns their lines.
 */
export const renewPrices = <Field extends string, Line extends Priced<Field>>(
  lines: Line[],
  field: Field,
  terms: RatedTerms,
) =>
  lines.filter(line => {
    const known = proposals.get(toRaw(line))?.[field]
    if (!known || line[field] !== known.proposed) return true
    fillIn(line, field, known, terms)
    return false
  })

import { priceAtRate, type RatedTerms } from '@contract/item-pricing'
import { toRaw } from 'vue'

/** What lines have taken from the catalog since their form was opened. */
const proposals = new WeakMap<object, { price: number; proposed: number }>()

type Priced<Field extends string> = { [Name in Field]?: number | string | null }

/** Fills in a price of the catalog, which is in the company's currency, in that of the document. */
export const proposePrice = <Field extends string>(
  line: Priced<Field>,
  field: Field,
  price: number,
  terms: RatedTerms,
) => {
  const proposed = priceAtRate(price, terms)
  line[field] = proposed
  proposals.set(toRaw(line), { price, proposed })
}

/** Proposed prices follow another currency or rate. Those that somebody has typed stay, and so do those of a stored document. */
export const renewPrices = <Field extends string>(lines: Priced<Field>[], field: Field, terms: RatedTerms) => {
  for (const line of lines) {
    const known = proposals.get(toRaw(line))
    if (known && line[field] === known.proposed) proposePrice(line, field, known.price, terms)
  }
}

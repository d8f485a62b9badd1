/** Taxes that a buyer withholds from his payment, depending on what was sold. */
export const extraTaxRates = { supplies: 0.01, services: 0.03, freelancing: 0.05 }

export type ExtraTax = keyof typeof extraTaxRates

export const extraTaxes = Object.keys(extraTaxRates) as [ExtraTax, ...ExtraTax[]]

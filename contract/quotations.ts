import type { PermissionKey } from './apps'
import { invoiceLineFigures, invoiceTotals } from './invoices'
import { roundMoney } from './money'
import { numberOrZero } from './values'

// prettier-ignore
export const quotationStatuses = [
  'pending', 'accepted', 'refused', 'processing', 'probable', 'partly_executed', 'waiting', 'completed',
] as const
export type QuotationStatus = (typeof quotationStatuses)[number]

/** Statuses that come after an acceptance, so its date is kept. */
export const statusesAfterAcceptance: QuotationStatus[] = ['accepted', 'processing', 'partly_executed', 'completed']

/** The offer is in attached files, or in a table of lines. */
export const quotationTypes = ['attachment', 'items'] as const

/** How taxes and discounts are entered for each line. */
export const quotationRateTypes = ['no', 'percentage', 'flat_rate'] as const
export type QuotationRateType = (typeof quotationRateTypes)[number]

/** The groups of named records from which these fields are chosen. */
export const quotationGroups = { refuse_reason: 'customer_quotation-refuse_reason', tag: 'customer_quotation-tag' }

export const quotationStages = ['create', 'pricing', 'approve'] as const
export type QuotationStage = (typeof quotationStages)[number]

interface Mover {
  isOwner: boolean
  can: (...keys: PermissionKey[]) => boolean
}

/**
 * Whoever may set prices may also send a quotation on for approval. Taking it back from there needs the right to
 * approve.
 */
export const mayMoveToStage = (from: QuotationStage, to: QuotationStage, { isOwner, can }: Mover) => {
  if (isOwner) return true
  const prices = can('crm_quotation_stage_pricing', 'quotations_quotation_stage_pricing')
  if (to === 'approve') return prices
  if (to === 'create') return prices && from !== 'approve'
  return from !== 'approve' || can('crm_quotation_stage_approve', 'quotations_quotation_stage_approve')
}

/** While a quotation is being approved, only who may take it back from there changes what it offers. */
export const isOfferClosed = (stage: QuotationStage, mover: Mover) =>
  stage === 'approve' && !mayMoveToStage(stage, 'pricing', mover)

/** The values of a quotation that apply to all its lines. */
export interface QuotationTerms {
  currency?: string | null
  tax_type: QuotationRateType
  discount_type: QuotationRateType
  extra_tax?: string | null
}

type Entered = number | null

/** The values that are entered for a line, in the quotation's currency. */
export interface QuotationLineEntry {
  quantity?: Entered
  price?: Entered
  discount_value?: Entered
  tax_value?: Entered
  tax_included?: boolean
}

/** Orders and invoices can have a tax only as a percentage. */
export const asDocumentTerms = ({ currency, tax_type, discount_type, extra_tax }: QuotationTerms) => ({
  currency,
  discount_type,
  extra_tax,
  tax_type: tax_type === 'no' ? ('no' as const) : ('percentage' as const),
})

const pricing = (terms: QuotationTerms) => ({ ...asDocumentTerms(terms), currency_rate: 1 })

/** Converts a line for an order or invoice. A fixed tax becomes a percentage with the same result. */
export const asDocumentLine = (line: QuotationLineEntry, terms: QuotationTerms) => {
  const untaxed = {
    quantity: numberOrZero(line.quantity),
    currency_price: numberOrZero(line.price),
    discount_value: terms.discount_type === 'no' ? 0 : numberOrZero(line.discount_value),
  }
  const tax = terms.tax_type === 'no' ? 0 : numberOrZero(line.tax_value)
  const tax_included = terms.tax_type !== 'no' && Boolean(line.tax_included)
  if (terms.tax_type !== 'flat_rate') return { ...untaxed, tax_included, tax_value: tax }
  const net = invoiceLineFigures(untaxed, pricing(terms)).amount - (tax_included ? tax : 0)
  return { ...untaxed, tax_included, tax_value: net > 0 ? (tax / net) * 100 : 0 }
}

/** Works out a line from its entries. `total_price` is after the discount and before tax. */
export const quotationLineFigures = (line: QuotationLineEntry, terms: QuotationTerms) => {
  const { amount, discount_amount, tax_amount } = invoiceLineFigures(asDocumentLine(line, terms), pricing(terms))
  return { total_price: amount, discount_amount, tax_amount }
}

/**
 * total = subtotal − discount + tax − withheld tax. The totals are worked out like those of an invoice, so that an
 * order or invoice created from a quotation has the same total as the offer.
 */
export const quotationTotals = (lines: QuotationLineEntry[], terms: QuotationTerms) => {
  const { amounts, extra_tax_value } = invoiceTotals(
    lines.map(line => asDocumentLine(line, terms)),
    pricing(terms),
  )
  return {
    subtotal: roundMoney(amounts.subtotal + amounts.discount, terms.currency),
    discount_amount: amounts.discount,
    tax_amount: amounts.taxes,
    extra_tax_value,
    extra_tax_amount: amounts.extra_tax_amount,
    total: amounts.total,
  }
}

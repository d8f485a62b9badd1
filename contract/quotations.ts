import type { PermissionKey } from './apps'
import { invoiceLineFigures, invoiceTotals } from './invoices'
import { roundMoney } from './money'
import { numberOrZero } from './values'

// prettier-ignore
export const quotationStatuses = [
  'pending', 'accepted', 'refused', 'processing', 'probable', 'partly_executed', 'waiting', 'completed',
] as const
export type QuotationStatus = (typeof quotationStatuses)[number]

/** What follows an acceptance, and so keeps its date. */
export const statusesAfterAcceptance: QuotationStatus[] = ['accepted', 'processing', 'partly_executed', 'completed']

/** The offer stands in the attached files, or in a table of lines. */
export const quotationTypes = ['attachment', 'items'] as const

/** How the lines' taxes, and their discounts, are entered. */
export const quotationRateTypes = ['no', 'percentage', 'flat_rate'] as const
export type QuotationRateType = (typeof quotationRateTypes)[number]

/** The named records that these fields take their values from. */
export const quotationGroups = { refuse_reason: 'customer_quotation-refuse_reason', tag: 'customer_quotation-tag' }

export const quotationStages = ['create', 'pricing', 'approve'] as const
export type QuotationStage = (typeof quotationStages)[number]

/** Who prices also sends on for approval; the right to approve is what takes a quotation back from there. */
export const mayMoveToStage = (
  from: QuotationStage,
  to: QuotationStage,
  { isOwner, can }: { isOwner: boolean; can: (...keys: PermissionKey[]) => boolean },
) => {
  if (isOwner) return true
  const prices = can('crm_quotation_stage_pricing', 'quotations_quotation_stage_pricing')
  if (to === 'approve') return prices
  if (to === 'create') return prices && from !== 'approve'
  return from !== 'approve' || can('crm_quotation_stage_approve', 'quotations_quotation_stage_approve')
}

/** What a quotation says about all of its lines. */
export interface QuotationTerms {
  currency?: string | null
  tax_type: QuotationRateType
  discount_type: QuotationRateType
  extra_tax?: string | null
}

type Entered = number | null

/** What is entered of a line, in the quotation's currency. */
export interface QuotationLineEntry {
  quantity?: Entered
  price?: Entered
  discount_value?: Entered
  tax_value?: Entered
  tax_included?: boolean
}

/** Orders and invoices know a tax only as a percentage. */
export const asDocumentTerms = ({ currency, tax_type, discount_type, extra_tax }: QuotationTerms) => ({
  currency,
  discount_type,
  extra_tax,
  tax_type: tax_type === 'no' ? ('no' as const) : ('percentage' as const),
})

const pricing = (terms: QuotationTerms) => ({ ...asDocumentTerms(terms), currency_rate: 1 })

/** A line as orders and invoices take it: a flat tax becomes the percentage that comes to the same. */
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

/** What follows from a line's entries. Its `total_price` is after the discount and before tax. */
export const quotationLineFigures = (line: QuotationLineEntry, terms: QuotationTerms) => {
  const { amount, discount_amount, tax_amount } = invoiceLineFigures(asDocumentLine(line, terms), pricing(terms))
  return { total_price: amount, discount_amount, tax_amount }
}

/**
 * total = subtotal − discount + tax − withheld tax. They are worked out as an invoice's are, so that the order and the
 * invoice that are made of a quotation come to what was offered.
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

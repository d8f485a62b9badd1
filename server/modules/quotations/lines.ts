/*
 * Prepares, checks and prices the lines of a quotation. Values are first brought to their stored
 * form, then tested one by one, and faultsOfLines compares them with the discount and tax terms of
 * the quotation. priceQuotation writes the figures into the lines themselves and returns the
 * totals for the quotation's own row.
 */
import { roundMoney } from '@contract/money'
import { quotationLineFigures, quotationTotals } from '@contract/quotations'
import { exactSum, valueCasts } from '@contract/values'
import { linesOf, type Line } from '../../core/lines'
import { asObject } from '../../core/query'
import type { FieldErrors } from '../../core/refusal'
import { texts as salesTexts } from '../sales'
import { quotationItems, type QuotationRow } from './tables'
import { texts } from './texts'

export type QuotationLine = Line<typeof quotationItems>

/**
 * The same list drives the casting and the test for negative values, so a field that is added here
 * gets both.
 */
const amounts = ['price', 'cost', 'discount_value', 'tax_value', 'unit_capacity', 'unit_amount'] as const

/**
 * Keeps plain values as text and drops nulls, lists and nested objects: { a: 'Oak', b: {} }
 * becomes { a: 'Oak' }.
 */
const textsOf = (given: unknown) =>
  Object.fromEntries(
    Object.entries(asObject(given)).flatMap(([id, text]) =>
      text === null || typeof text === 'object' ? [] : [[id, String(text)]],
    ),
  )

export const quotationLines = linesOf(quotationItems, 'quotation_id', {
  fields: [...amounts, 'item_id', 'name', 'description', 'code', 'brand', 'quantity', 'tax_included', 'extra_data'],
  complete(_context, line) {
    // Uses the values as they will be stored, so that saving a quotation again never changes its price.
    for (const field of amounts) line[field] = valueCasts.number(line[field], 4)
    line.quantity = valueCasts.number(line.quantity, 3)
    line.extra_data = textsOf(line.extra_data)
  },
  check(_context, line) {
    const errors: FieldErrors = {}
    for (const field of amounts) if (line[field] < 0) errors[field] = 'not_negative'
    if (line.quantity < 1) errors.quantity = texts.at_least_one
    return errors
  },
})

/** Finds mistakes in lines, depending on the terms of their quotation. */
export const faultsOfLines = (quotation: QuotationRow, lines: QuotationLine[]) => {
  const errors: FieldErrors = {}
  for (const [index, line] of lines.entries()) {
    // What the discount leaves of the line. A flat discount of 201 on 2 × 100 leaves -1 and is
    // refused. A flat tax that is included must be less than the rest, so 200 of tax within 200 is
    // refused, while a tax on top only needs a rest above zero.
    const left = exactSum([line.price * line.quantity, -quotationLineFigures(line, quotation).discount_amount])
    const hasFlatTax = quotation.tax_type === 'flat_rate' && line.tax_value > 0
    if (left < 0) errors[`items.${index}.discount_value`] = salesTexts.discount_above_line
    else if (hasFlatTax && left <= (line.tax_included ? line.tax_value : 0))
      errors[`items.${index}.tax_value`] = texts.nothing_to_tax
  }
  return errors
}

/**
 * Works out the lines and returns the quotation's totals. A quotation that consists of attached files has only a price.
 */
export const priceQuotation = (quotation: QuotationRow, lines: QuotationLine[]) => {
  for (const line of lines) Object.assign(line, quotationLineFigures(line, quotation))
  // The totals read the figures that were just assigned to the lines, so the loop has to come
  // first.
  const { total, ...figures } = quotationTotals(lines, quotation)
  if (quotation.type === 'items') return { ...figures, price: total }
  const price = roundMoney(quotation.price, quotation.currency)
  return { ...figures, subtotal: price, price }
}

/*
 * Checks quotation totals and stage moves against tables of worked cases. Each totals case lays
 * its differences over one shared line and over terms without tax or discount. The moves are tried
 * for every pair of different stages and joined into one string, so their order counts.
 */
import { expect, test } from 'vitest'
import { mayMoveToStage, quotationStages, quotationTotals, type QuotationTerms } from './quotations'

const line = { quantity: 3, price: 100, discount_value: 10, tax_value: 14 }

// Flat values count once per line, not per unit: 300 − 10 + 14 = 304, although the quantity is 3.
test.each<[Partial<QuotationTerms>, object, number[]]>([
  [{}, { tax_included: true }, [300, 0, 0, 0, 300]],
  [{ discount_type: 'percentage', tax_type: 'percentage' }, {}, [300, 30, 37.8, 0, 307.8]],
  [{ discount_type: 'flat_rate', tax_type: 'flat_rate' }, {}, [300, 10, 14, 0, 304]],
  [{ tax_type: 'percentage' }, { tax_included: true }, [263.16, 0, 36.84, 0, 300]],
  [{ tax_type: 'flat_rate' }, { tax_included: true }, [286, 0, 14, 0, 300]],
  [{ discount_type: 'percentage', tax_type: 'percentage', extra_tax: 'services' }, {}, [300, 30, 37.8, 8.1, 299.7]],
  [{ currency: 'OMR', tax_type: 'percentage' }, { price: 1.111 }, [3.333, 0, 0.467, 0, 3.8]],
])('the totals under %o with %o', (terms, entered, expected) => {
  const totals = quotationTotals([{ ...line, ...entered }], { tax_type: 'no', discount_type: 'no', ...terms })
  const { subtotal, discount_amount, tax_amount, extra_tax_amount, total } = totals
  expect([subtotal, discount_amount, tax_amount, extra_tax_amount, total]).toEqual(expected)
})

test.each([
  ['no right', 'create>pricing'],
  ['crm_quotation_stage_pricing', 'create>pricing create>approve pricing>create pricing>approve'],
  ['quotations_quotation_stage_approve', 'create>pricing approve>pricing'],
])('the stages that open with %s', (key, expected) => {
  // One matching key is enough, because the rule passes two alternative rights in a single call.
  const can = (...keys: string[]) => keys.includes(key)
  const moves = quotationStages.flatMap(from =>
    quotationStages
      .filter(to => to !== from && mayMoveToStage(from, to, { isOwner: false, can }))
      .map(to => `${from}>${to}`),
  )
  expect(moves.join(' ')).toBe(expected)
})

/*
 * Fixes which fields a purchase line takes, how its numbers are cut and checked, and how line
 * amounts and document totals are worked out. documentLines hands the field list and hooks to
 * linesOf, completeLines fills amounts, names and costs into the lines, and completeTotals works
 * out the document from them. Both write into the objects they are given and return nothing.
 * faultsOfTotals reads finished totals, so it belongs after completeTotals.
 */
import { roundMoney } from '@contract/money'
import { purchaseLineAmounts, purchaseTotals } from '@contract/purchases'
import { valueCasts } from '@contract/values'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { linesOf, type Line } from '../../core/lines'
import { faultsOfNegatives, type FieldErrors } from '../../core/refusal'
import { baseCurrency } from '../common/exchange-rates'
import { items } from '../items/tables'
import type { DocumentRow, LineTable } from './tables'
import { texts } from './texts'

export type PurchaseLine = Line<LineTable>

/** Cuts numbers to the decimals that will be stored, so that totals are worked out from the stored values. */
const cutToStored = <Name extends string>(values: Record<Name, number>, names: Name[], decimals = 4) => {
  for (const name of names) values[name] = valueCasts.number(values[name], decimals)
}

const checkLine = (_: Context, line: PurchaseLine) => {
  const { total_amount, discount_amount } = purchaseLineAmounts(line)
  const errors: FieldErrors = {}
  if (!line.item_id && !line.name) errors.item_id = 'required'
  // The difference is cut to four decimals first, so that floating-point noise does not refuse a
  // discount that equals the amount: 10 off a line of 10 passes, 11 is refused.
  if (valueCasts.number(discount_amount - total_amount, 4) > 0) errors.discount_value = texts.discount_too_high
  if (line.percentage_tax && line.tax_value > 100) errors.tax_value = texts.above_hundred
  return { ...errors, ...faultsOfNegatives(line, ['price', 'quantity', 'discount_value', 'tax_value']) }
}

/**
 * The lines of orders, invoices and returns all go through here, and their tables share the parent
 * column name invoice_id. With knownBy, lines sent without ids keep their stored rows, told apart
 * by item and price.
 */
export const documentLines = (table: LineTable) =>
  linesOf(table, 'invoice_id', {
    fields: [
      'item_id',
      'name',
      'description',
      'expires_at',
      'price',
      'quantity',
      'percentage_discount',
      'discount_value',
      'percentage_tax',
      'tax_value',
    ],
    required: true,
    knownBy: { record: ['item_id'], price: 'price' },
    complete(_, line: PurchaseLine) {
      cutToStored(line, ['price', 'discount_value', 'tax_value'])
      cutToStored(line, ['quantity'], 3)
    },
    check: checkLine,
  })

export const itemsOf = async ({ db }: Context, lines: Pick<PurchaseLine, 'item_id'>[]) => {
  const ids = lines.flatMap(line => line.item_id ?? [])
  return new Map((await db.select().from(items).where(among(items.id, ids))).map(item => [item.id, item]))
}

export const completeLines = async (context: Context, { currency_rate: rate }: DocumentRow, lines: PurchaseLine[]) => {
  const catalogue = await itemsOf(context, lines)
  for (const line of lines) {
    const item = catalogue.get(line.item_id ?? 0)
    const cost = item?.cost ?? 0
    const amounts = purchaseLineAmounts(line, rate)
    cutToStored(amounts, Object.keys(amounts) as (keyof typeof amounts)[])
    // A name typed on the line wins over that of the item.
    Object.assign(line, amounts, { name: line.name || item?.name, cost, currency_cost: cost })
  }
}

/** Works out a document's totals. Amounts that somebody has typed are rounded to what can be paid. */
export const completeTotals = async (context: Context, document: DocumentRow, lines: PurchaseLine[]) => {
  // A value that is a percentage is no amount of money and keeps its decimals: 12.345 % must not
  // lose one just because the currency has two.
  const inMoney = [
    'shipping_cost',
    'other_cost',
    ...(document.percentage_discount ? [] : (['discount_value'] as const)),
    ...(document.percentage_adv_payment ? [] : (['adv_payment_value'] as const)),
  ] as const
  for (const name of inMoney) document[name] = roundMoney(document[name], document.currency)
  Object.assign(document, purchaseTotals(document, lines, await baseCurrency(context)))
}

export const faultsOfTotals = (document: DocumentRow) => {
  const errors: FieldErrors = {}
  if (document.subtotal < 1) errors.subtotal = texts.subtotal_too_low
  if (document.total_discount > document.subtotal) errors.discount_value = texts.discount_too_high
  // A total below zero counts as zero here, so that with a total of -5 an advance of 0 raises no
  // error of its own.
  if (document.adv_payment_amount > Math.max(document.total, 0)) errors.adv_payment_value = texts.advance_too_high
  return {
    ...errors,
    ...faultsOfNegatives(document, ['discount_value', 'shipping_cost', 'other_cost', 'adv_payment_value']),
  }
}

import type { LeftOfSale } from '@contract/invoice-returns'
import { commissionOn } from '@contract/item-pricing'
import { costAtRate, invoiceLineFigures, lowersPriceOnly, netPricesOf, totalFields } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { roundMoney, spreadMoney } from '@contract/money'
import { exactSum, isTruthy, sumOf, valueCasts } from '@contract/values'
import { and, desc, eq, lte, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { linesOf, type Line } from '../../core/lines'
import { asId } from '../../core/query'
import type { FieldErrors } from '../../core/refusal'
import { baseCurrency } from '../common/exchange-rates'
import { items } from '../items/tables'
import { costOfLine } from '../sales'
import { salesOrderItems } from '../sales/tables'
import { isSale } from './sums'
import { invoiceItems, invoices, type InvoiceRow } from './tables'
import { tieLines } from './ties'

// The lines of a document, and the totals that they come to.

export type InvoiceLine = Line<typeof invoiceItems>

export const invoiceReference = (id: number) => ({ type: modelClass.invoice, id })

/** The entries have as many decimals as the columns, so that stored entries always give the stored totals again. */
const entries = { quantity: 3, currency_price: 10, currency_cost: 10, tax_value: 10, discount_value: 10 } as const

/** Lines whose cost is taken from the catalog. */
const uncosted = new WeakSet<object>()
/** Lines of which nobody has said whether their goods come back. */
const undecided = new WeakSet<object>()

export const invoiceLines = linesOf(invoiceItems, 'invoice_id', {
  fields: [
    'item_id',
    'name',
    'description',
    'tax_included',
    'is_excess',
    ...(Object.keys(entries) as (keyof typeof entries)[]),
  ],
  required: true,
  knownBy: { record: ['item_id'], price: 'currency_price' },
  complete(_context, line, sent) {
    for (const [field, decimals] of Object.entries(entries) as [keyof typeof entries, number][])
      line[field] = valueCasts.number(line[field], decimals)
    // What has lowered a price only has no cost of its own.
    if ((sent.currency_cost ?? null) === null || line.is_price_only) uncosted.add(line)
    if ((sent.goods_come_back ?? null) === null) undecided.add(line)
    else line.is_price_only = !isTruthy(sent.goods_come_back)
    // An unknown id is not refused: another line may have taken the place of that one since.
    for (const name of ['order_line_id', 'sale_line_id'] as const) line[name] = asId(sent[name]) ?? line[name] ?? null
    // Whoever says nothing may mean the parts of a repair.
    line.service_order_id = sent.service_order_id === undefined ? undefined! : (asId(sent.service_order_id) ?? null)
    // The cost must use the document's present exchange rate, not the one stored with the line.
    delete (line as Partial<InvoiceLine>).currency_rate
  },
  check(_context, line, sent) {
    const errors: FieldErrors = {}
    for (const field of Object.keys(entries) as (keyof typeof entries)[])
      if (line[field] < 0) errors[field] = 'not_negative'
    if (!(line.quantity > 0)) errors.quantity = 'above_zero'
    if (!line.name && !line.item_id) errors.item_id = 'required'
    if (sent.service_order_id && !line.service_order_id) errors.service_order_id = 'wrong'
    return errors
  },
})

const completeFromCatalog = async ({ db }: Context, lines: InvoiceLine[], rate: number) => {
  const open = lines.filter(line => line.item_id && (!line.name || uncosted.has(line)))
  const ids = open.map(line => line.item_id)
  const catalog = new Map(
    (open.length ? await db.select().from(items).where(among(items.id, ids)) : []).map(item => [item.id, item]),
  )
  for (const line of open) {
    const { name, avg_cost, cost } = catalog.get(line.item_id!)!
    line.name ||= name
    if (uncosted.has(line)) line.currency_cost = costAtRate({ currency_cost: avg_cost ?? cost, currency_rate: 1 }, rate)
  }
}

/**
 * What was paid for one piece of each item, in the company's currency: what the invoice says to which a note belongs, or
 * else the customer's latest invoice with that item.
 */
export const lastPaid = async (
  { db }: Context,
  { reference_id, customer_id, invoice_date }: Pick<InvoiceRow, 'reference_id' | 'customer_id' | 'invoice_date'>,
  ids: number[],
) => {
  const sale = reference_id
    ? eq(invoices.id, reference_id)
    : and(eq(invoices.customer_id, customer_id ?? 0), lte(invoices.invoice_date, invoice_date))
  const price = sql`${invoiceItems.net_amount} / ${invoiceItems.quantity}`.mapWith(Number)
  const sold = ids.length
    ? await db
        .selectDistinctOn([invoiceItems.item_id], {
          item_id: invoiceItems.item_id,
          price,
        })
        .from(invoiceItems)
        .innerJoin(invoices, and(eq(invoices.id, invoiceItems.invoice_id), isSale, sale))
        .where(among(invoiceItems.item_id, ids))
        .orderBy(invoiceItems.item_id, desc(invoices.invoice_date), desc(invoices.id), price)
    : []
  return new Map(sold.map(({ item_id, price }) => [item_id, price]))
}

/**
 * Whether the goods of a credit note come back, where nobody has said so. A line that comes to as much as before stays as
 * it was.
 */
const completePriceOnly = async (context: Context, note: InvoiceRow & { left?: LeftOfSale }, lines: InvoiceLine[]) => {
  const isNote = note.type === 'credit_note_invoice'
  const open = lines.filter(line => undecided.has(line))
  const paid = await lastPaid(context, note, isNote ? open.flatMap(line => line.item_id ?? []) : [])
  const prices = netPricesOf(lines, note)
  lines.forEach((line, index) => {
    const amount = valueCasts.number(invoiceLineFigures(line, note).currency_amount, 4)
    const own = note.left?.lines.find(({ id }) => id === line.sale_line_id)
    const most = own ? own.paid * note.currency_rate : (paid.get(line.item_id) ?? 0)
    if (!isNote) line.is_price_only = false
    else if (undecided.has(line) && !(line.id && amount === line.currency_amount))
      line.is_price_only = lowersPriceOnly(prices[index] * note.currency_rate, most)
    if (line.is_price_only) line.currency_cost = 0
  })
}

/**
 * On an order's invoice the seller earns at the rates of his order, whatever the items have come to give since. What the
 * order did not have earns what its item gives now.
 */
const giveCommissions = async ({ db }: Context, invoice: InvoiceRow, lines: InvoiceLine[], base: string) => {
  const { type, sales_order_id } = invoice
  const earning = type === 'invoices' && sales_order_id ? lines.filter(line => line.item_id) : []
  const ids = earning.map(line => line.item_id)
  const catalog = ids.length ? await db.select().from(items).where(among(items.id, ids)) : []
  const ordered = ids.length
    ? await db
        .select()
        .from(salesOrderItems)
        .where(and(eq(salesOrderItems.order_id, sales_order_id!), among(salesOrderItems.item_id, ids)))
    : []
  for (const line of lines) {
    const item = earning.includes(line) && catalog.find(({ id }) => id === line.item_id)
    const own = ordered.filter(({ id, item_id }) =>
      line.order_line_id ? id === line.order_line_id : item_id === line.item_id,
    )
    Object.assign(line, { order_id: sales_order_id, commission: 0 })
    if (!item) continue
    const unit = commissionOn(
      { ...item, commission_rate: 1 },
      { quantity: sumOf(own, 'quantity'), amount: sumOf(own, 'total_amount') },
    )
    const commission_rate = unit ? sumOf(own, 'commission') / unit : item.commission_rate
    line.commission = roundMoney(commissionOn({ ...item, commission_rate }, { ...line, amount: line.net_amount }), base)
  }
}

/** Works out the lines and returns the document's totals, whatever totals the form has sent. */
export const priceInvoice = async (
  context: Context,
  invoice: InvoiceRow & { left?: LeftOfSale },
  lines: InvoiceLine[],
) => {
  const [base, rate] = [await baseCurrency(context), invoice.currency_rate]
  await completeFromCatalog(context, lines, rate)
  for (const line of lines) line.currency_cost = costAtRate(line, rate)
  await tieLines(context, invoice, lines)
  await completePriceOnly(context, invoice, lines)
  const totals = totalFields(lines, invoice, amount => roundMoney(amount, base))
  const figures = lines.map(line => invoiceLineFigures(line, invoice))
  const share = (total: number, by: 'amount' | 'tax_amount') =>
    spreadMoney(
      total,
      figures.map(line => line[by]),
      base,
    )
  const nets = share(totals.subtotal - totals.total_discount_amount, 'amount')
  const taxes = share(totals.taxes, 'tax_amount')
  lines.forEach((line, index) => {
    const stored = Object.entries(figures[index]).map(([name, figure]) => [name, valueCasts.number(figure, 4) || 0])
    Object.assign(line, Object.fromEntries(stored), {
      currency_rate: rate,
      net_amount: nets[index],
      net_tax: taxes[index],
    })
  })
  await giveCommissions(context, invoice, lines, base)
  // With the decimals of the lines, so that the profits of items and of invoices add up to the same.
  return { ...totals, total_cost: exactSum(lines.map(costOfLine)) }
}

/*
 * Fills a sample company with about a year of purchases by posting to the application's own
 * endpoints as different members. One loop takes each purchase from order through goods received
 * and invoice to payment, and some begin with a request. Single cases follow: extra costs, a
 * return, freight, a half delivery, drafts and an open request. The steps depend on each other
 * through ids and dates, so their order matters. Days are counted back from today, and a smaller
 * number is later.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import { invoiceForPart, linesToReceive, termsForPart } from '@contract/purchases'
import type { Seeding } from '../../core/seeding'
import { bankAccounts } from '../books/tables'
import { rateOn } from '../common/exchange-rates'
import { items } from '../items/tables'
import { warehouses } from '../stock/tables'
import { suppliers } from '../suppliers/tables'
import { transactionsPath } from '../warehouses'
import { base } from './documents'
import type { PmsInvoice, PmsPurchaseOrder } from './record'

type Quantities = Record<string, number>

/**
 * A typical purchase from each supplier, in the same order as the suppliers. It is repeated three or four times a year
 * and replaces what was sold.
 */
const baskets: Quantities[] = [
  { 'LAP-14': 12, 'LAP-15': 3, 'KBD-01': 55, 'MON-24': 55 },
  { 'PAP-A4': 260, 'PEN-BL': 85, 'FIL-LV': 420 },
  { 'PRN-LS': 18, 'TNR-85': 150 },
  { 'CHR-ER': 80, 'DSK-14': 42 },
  { 'COF-1K': 100, 'TEA-10': 200, 'SAN-5L': 100 },
]

/**
 * How many days ago, which supplier, and which part has been paid. Older purchases that are not fully paid are overdue.
 */
const purchases: [days: number, supplier: number, paid: number][] = [
  [330, 0, 1],
  [322, 1, 1],
  [301, 2, 1],
  [290, 3, 1],
  [272, 4, 1],
  [225, 0, 1],
  [221, 1, 1],
  [196, 2, 1],
  [182, 3, 1],
  [160, 4, 1],
  [121, 0, 1],
  [112, 1, 0.9],
  [86, 2, 0.8],
  [72, 4, 0.5],
  [51, 3, 0.75],
  [0, 1, 0],
]

const buying: PermissionKey[] = [
  'pms_invoices_view',
  'pms_invoices_create',
  'pms_invoices_update',
  'pms_supplier_payments_view',
  'pms_purchase_orders_view',
  'pms_purchase_orders_create',
  'pms_purchase_orders_update',
  'pms_bounce_invoices_view',
  'pms_bounce_invoices_create',
  'pms_bounce_invoices_update',
  'pms_view_requests',
  'pms_view_reports',
  'pms_view_others_reports',
]
/** The storekeeper's tasks: requests for goods, and the orders for them. */
const supplying: PermissionKey[] = [
  'pms_view_requests',
  'pms_create_requests',
  'pms_update_requests',
  'pms_purchase_orders_view',
  'pms_purchase_orders_create',
  'pms_purchase_orders_update',
]

/**
 * The rights are granted first because the later calls act as these members. Tarek requests and
 * receives goods, Omar approves, and Youssef orders, enters invoices and pays.
 */
export const sample = async ({ context, db, as, grant, memberId, daysAgo, random, branches }: Seeding) => {
  await grant('youssef', { pms: buying })
  await grant('tarek', { pms: supplying })

  const catalog = new Map((await db.select().from(items)).map(item => [item.code, item]))
  // Baskets and purchases name a supplier by position, so the order by id must be stable. Position
  // 5, used for freight, needs a sixth supplier and has no basket.
  const sellers = await db.select().from(suppliers).orderBy(suppliers.id)
  const warehouse_id = (await db.select().from(warehouses)).find(({ code }) => code === 'CAI')!.id
  const bank = (await db.select().from(bankAccounts)).find(({ currency }) => currency === 'EGP')!
  const on = (days: number) => ({ on: daysAgo(days), branch: branches[0] })
  const youssef = (days: number) => as('youssef', on(days))

  // The fields that orders, invoices and returns share. The exchange rate is that of the
  // document's own day, so an invoice can have another rate than its order.
  const head = async (seller: number, days: number) => {
    const { id, currency } = sellers[seller]
    const currency_rate = (await rateOn(context, currency, daysAgo(days)))!
    return { supplier_id: id, start_date: daysAgo(days), currency, currency_rate, due_days: 30, is_draft: false }
  }
  const linesOf = (quantities: Quantities) =>
    Object.entries(quantities).map(([code, quantity]) => ({ item_id: catalog.get(code)!.id, quantity }))

  const request = async (days: number, quantities: Quantities, notes: string, approved = true) => {
    const body = { type: 'product', notes, items: linesOf(quantities), approvers_ids: [await memberId('omar')] }
    const { id, approval } = await as('tarek', on(days)).post(`${base}/requests`, body)
    if (approved) await as('omar', on(days)).put(`modules/common/resources/approvals/${approval.id}/approve`)
    return id as number
  }

  // Orders the supplier's whole basket at a price near cost, converted to his currency. With a
  // cost of 1,000, a draw of 0.5 and a rate of 50, the price is 1,000 * 0.98 / 50 = 19.6. Goods
  // tracked by expiration get a date 540 days after the order instead of tax.
  const order = async (seller: number, days: number, more: object = {}) => {
    const terms = await head(seller, days)
    const { currency, currency_rate: rate } = terms
    const lines = Object.entries(baskets[seller]).map(([code, quantity]) => {
      const { id, cost, tracking_method } = catalog.get(code)!
      return {
        item_id: id,
        quantity,
        price: roundMoney((cost * (0.95 + random() * 0.06)) / rate, currency),
        ...(tracking_method === 'expiration'
          ? { expires_at: daysAgo(days - 540) }
          : { percentage_tax: true, tax_value: 14 }),
        ...(seller === 1 && { percentage_discount: true, discount_value: 3 }),
      }
    })
    // Delivery is planned six days after the order. The extra fields come last so that they can
    // override the terms, as is_draft does for the draft order.
    return youssef(days).post<PmsPurchaseOrder>(`${base}/purchase-orders`, {
      ...terms,
      items: lines,
      delivery_date: daysAgo(days - 6),
      shipping_cost: seller === 1 ? 0 : Math.round(1500 / rate),
      ...more,
    })
  }

  // Receives a part of the order and returns the id of the receiving note. Quantities are rounded
  // up: half of 12, 3 and 55 gives 6, 2 and 28. A part below 1 leaves the order shipped instead of
  // arrived.
  const receive = async (from: PmsPurchaseOrder, days: number, part = 1) => {
    const lines = linesToReceive(from).map(({ item, quantity, expires_at }) => ({
      id: item.id,
      quantity: Math.ceil(quantity * part),
      expires_at,
    }))
    const reference = { reference_type: from.model_name, reference_id: from.id }
    const note = { type: 'receiving_note', warehouse_id, ...reference, items: lines }
    const tracked = part < 1 ? { stage: 'shipped' } : { stage: 'arrived', delivered_at: daysAgo(days) }
    await youssef(days).put(`${base}/purchase-orders/${from.id}`, tracked)
    return (await as('tarek', on(days)).post(transactionsPath, note)).id as number
  }

  /** Enters the invoice for received goods. Without it, their value would count as profit. */
  const bill = async (seller: number, from: PmsPurchaseOrder, note: number, days: number, part = 1) => {
    // Rounds up in the same way as receive, so that the invoice covers the quantities on the note.
    // Both must be called with the same part.
    const goods = from.items.map(line => ({ item_id: line.item_id!, quantity: Math.ceil(line.quantity * part) }))
    const { items, terms } = invoiceForPart(from, goods)
    return youssef(days).post<PmsInvoice>(`${base}/invoices`, {
      ...(await head(seller, days)),
      ...terms,
      delivered_at: daysAgo(days),
      invoice_number: `${seller + 1}-${2400 + from.id * 37}`,
      payment_type: 'money_transfer',
      reference_type: modelClass.wsmTransaction,
      reference_id: note,
      items: items.map(({ line, terms }) => ({ item_id: line.item_id, ...terms })),
    })
  }

  // The part is a share of the invoice's total: 0.9 of 1,000 pays 900.
  const pay = (invoice: PmsInvoice, days: number, part: number) =>
    youssef(days).post('modules/general-finances/payments', {
      type: 'pms_invoices',
      payable_id: invoice.id,
      amount: invoice.total * part,
      paid_at: daysAgo(days),
      method: 'money_transfer',
      bank_account_id: bank.id,
    })

  // Filled in the order of the purchases, and read by position further down. Adding a purchase
  // before those positions would change which invoices are picked.
  const billed: { invoice: PmsInvoice; note: number }[] = []
  for (const [index, [days, seller, paid]] of purchases.entries()) {
    // Each fourth purchase, from the first on, starts with a request. The first one is requested
    // 338 days ago, ordered 336, received and billed 330, and paid 305 days ago.
    const request_id = index % 4 ? null : await request(days + 8, baskets[seller], 'Stock is running low')
    const ordered = await order(seller, days + 6, { request_id })
    const note = await receive(ordered, days)
    const invoice = await bill(seller, ordered, note, days)
    // A paid part of 0 skips the payment. For today's purchase, its date would lie 25 days in the
    // future.
    if (paid) await pay(invoice, days - 25, paid)
    billed.push({ invoice, note })
  }

  // The purchase of 86 days ago from the third supplier; the costs are added six days later.
  const imported = billed[12].invoice
  await youssef(80).post(`${base}/invoices/${imported.id}/settlement`, { other_cost: 650, currency: 'EGP' })

  const { invoice, note } = billed[14]
  // The basket of this supplier lists the chairs first, so they are the invoice's first line.
  const [chairs] = invoice.items
  const notes = 'كرسيان وصلا بعيوب تصنيع'
  await youssef(47).post(`${base}/bounce-invoices`, {
    ...(await head(3, 47)),
    notes,
    items: [{ item_id: chairs.item_id, ...termsForPart(chairs, 2) }],
  })
  // The document above covers the money side of the return. This note takes the two chairs out of
  // stock and points to the note that brought them in.
  await as('tarek', on(47)).post(transactionsPath, {
    type: 'return_note',
    warehouse_id,
    related_id: note,
    notes,
    items: [{ id: chairs.item_id, quantity: 2 }],
  })

  // The line has a name but no item, so nothing is received for it. The 15 days replace the 30
  // that head sets.
  const freight = async (days: number, price: number, is_draft: boolean) =>
    youssef(days).post<PmsInvoice>(`${base}/invoices`, {
      ...(await head(5, days)),
      due_days: 15,
      payment_type: 'cash',
      extra_tax: 'services',
      is_draft,
      items: [{ name: 'نقل بضائع إلى الإسكندرية', quantity: 1, price, percentage_tax: true, tax_value: 14 }],
    })
  await pay(await freight(18, 2800, false), 0, 1)
  await freight(2, 1900, true)

  // Half of this order is received and billed, and the invoice stays unpaid.
  const urgent = await order(0, 22, { priority: 'urgent' })
  await bill(0, urgent, await receive(urgent, 14, 0.5), 14, 0.5)
  await order(2, 3, { priority: 'top_urgent' })
  await order(4, 1, { is_draft: true })
  await request(4, { 'PAP-A4': 40, 'FIL-LV': 60 }, 'لموسم المدارس')
  // The last argument leaves out the approval, so this request is still waiting for one.
  await request(1, { 'LAP-15': 4, 'MON-24': 4 }, 'For the Heliopolis shop', false)
}

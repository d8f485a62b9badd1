/*
 * Fills a tenant with sample invoices, returns, a credit note, a quotation and a draft. It first
 * grants permissions and stores the invoice settings, then reads the warehouses, items, orders and
 * customers, which must therefore exist already. The documents are not written at once: each is
 * queued with its age in days, and the last loop runs the queue from the oldest to the newest.
 * Entries share the variable `owing`, which one order's entry sets and a later return reads.
 */
import { priceFor } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import type { Seeding } from '../../core/seeding'
import { shortCustomer, type ShortCustomer } from '../customers'
import { itemRecord } from '../items'
import { orderRecord } from '../sales'
import { warehouses } from '../stock/tables'
import { cancelInvoice, invoicesPath } from './invoices'
import type { Invoice } from './record'

const terms = {
  en: 'Goods can be returned within 14 days, unused and in their packaging.',
  ar: 'يمكن إرجاع البضاعة خلال 14 يومًا دون استخدام وفي عبوتها الأصلية.',
}
const day = 86_400_000

export const sample = async ({ context, db, as, grant, memberId, daysAgo, branches }: Seeding) => {
  await grant('youssef', { invoices: ['invoices_view_reports', 'invoices_view_others_reports'] })
  await grant('mona', { invoices: ['invoices_view_reports'] })
  await grant('karim', { invoices: [] })
  // He delivers the goods that others have invoiced.
  await grant('tarek', { invoices: [] })

  for (const [key, value] of Object.entries({
    issuer_name: context.tenant.name,
    issuer_email: 'billing@demo.example',
    phone_number: '+20 2 2345 6789',
    issuer_address: '12 Tahrir Street, Dokki',
    issuer_city: 'Giza',
    vat_no: '100-234-567',
    default_vat_ratio: 14,
    terms,
  }))
    await as('omar').post('modules/settings', { group: 'invoices', key, value })

  const store = new Map((await db.select().from(warehouses)).map(({ code, id }) => [code, id]))
  const catalog = new Map((await itemRecord.select(context, undefined)).map(item => [item.code, item]))
  // Narrow enough that a listed customer, the customer of an order and the `invoiceable` of a
  // stored invoice all fit.
  type Buyer = Pick<ShortCustomer, 'id' | 'address' | 'member_id' | 'category_id'> & {
    primary_contact: { email: string | null; contact_phone: unknown } | null
  }

  // Posts through the endpoint with the clock set back by `days`. The payment period ends 30 days
  // after the document: at 52 days it ended 22 days ago, at 10 days it ends in 20 days. `values`
  // is spread last, so it replaces any default. Without a buyer the client is anonymous.
  const write = (days: number, buyer: Buyer | null, values: object, branch = 0) =>
    as('omar', { on: daysAgo(days, 13), branch: branches[branch] }).post<Invoice>(invoicesPath, {
      is_draft: false,
      tax_value: 14,
      terms,
      pay_starts_at: daysAgo(days),
      pay_ends_at: daysAgo(days - 30),
      warehouse_id: store.get(branch ? 'ALX' : 'CAI'),
      validate_wsm_stock: true,
      client_type: buyer ? 'customer' : 'anonymous',
      invoiceable_id: buyer?.id,
      to_address: buyer?.address,
      to_email: buyer?.primary_contact?.email,
      to_phone: buyer?.primary_contact?.contact_phone,
      ...values,
    })
  const lines = (buyer: Buyer | null, basket: Record<string, number>) =>
    Object.entries(basket).map(([code, quantity]) => {
      // Every code in a basket must exist in the catalog; an unknown one fails on the next line.
      const item = catalog.get(code)!
      return { item_id: item.id, quantity, currency_price: priceFor(item, buyer?.category_id), tax_value: 14 }
    })

  /** Documents get their numbers in the order of writing, so they are written day by day. */
  const diary: [days: number, work: (days: number) => Promise<unknown>][] = []
  // Only queues the work, so nothing queued here has run before the loop at the end.
  const on = (...entry: (typeof diary)[number]) => diary.push(entry)

  const sell = (days: number, buyer: Buyer, basket: Record<string, number>, values = {}, branch = 0) => {
    const sale = { items: lines(buyer, basket), due_date: daysAgo(days - 30), member_id: buyer.member_id }
    return write(days, buyer, { ...sale, ...values }, branch)
  }
  /** The default is one piece of the invoice's last line. */
  const takeBack = (
    days: number,
    { id, invoiceable, member_id, discount_type, extra_tax, items }: Invoice,
    values = {},
  ) =>
    write(days, invoiceable, {
      type: 'bounce_invoice',
      reference_id: id,
      member_id,
      discount_type,
      extra_tax,
      items: [{ ...items.at(-1), quantity: 1 }],
      ...values,
    })

  // An order is invoiced on the same day. The newest order has no invoice yet.
  let owing: Invoice
  const orders = await orderRecord.select(context, undefined)
  // Sorts a copy, because `sort` would reorder `orders` itself.
  const [newest] = [...orders].sort((one, other) => other.created_at.getTime() - one.created_at.getTime())
  for (const order of orders.filter(order => order !== newest)) {
    const { payment_type, pay_starts_at, pay_ends_at, discount_type, tax_type, tax_value, currency, currency_rate } =
      order
    // Subtracts whole day numbers, not times. An order from 23:00 UTC counts as one day old at
    // 01:00 UTC, although only two hours have passed.
    on(Math.floor(daysAgo(0).getTime() / day) - Math.floor(order.created_at.getTime() / day), async days => {
      const invoice = await write(days, order.customer, {
        payment_type,
        pay_starts_at,
        pay_ends_at,
        discount_type,
        tax_type,
        tax_value,
        currency,
        currency_rate,
        targetable_type: modelClass.salesOrder,
        targetable_id: order.id,
        template_id: 18,
        // The monthly service is paid when it is billed.
        ...(order.is_renewal && { paid_amount: order.currency_sales }),
        items: order.items.map(({ id: _, currency_cost: _cost, ...line }) => line),
      })
      // Each match replaces the one before, so the latest such invoice remains. With more than 10
      // days it is written before the return queued for day 10, which needs it; at least one order
      // must qualify.
      if (payment_type === 'installment' && !order.is_renewal && days > 10) owing = invoice
    })
  }

  const buyers = await shortCustomer.select(context, undefined)
  const [a, b, c, d] = buyers
  const lateDelivery = { name: 'خصم لتأخر التوريد', quantity: 1, currency_price: 300, tax_value: 14 }
  on(140, days => sell(days, c, { 'MON-24': 2 }, { po: 'PO-7741' }, 1))
  // Karim works in Alexandria.
  const karim = await memberId('karim')
  // If Karim has a single customer, that one serves for both names. He must have at least one.
  const [first, second = first] = buyers.filter(buyer => buyer.member_id === karim)
  on(52, days => sell(days, first, { 'MON-24': 1, 'KBD-01': 1 }, { payment_type: 'cash' }, 1))
  on(20, days => sell(days, second, { 'PAP-A4': 10 }, { paid_amount: 500 }, 1))
  on(2, days => sell(days, second, { 'TNR-85': 2 }, {}, 1))
  // The return is dated 68 - 8 = 60 days ago. It belongs to the same entry because it needs the id
  // and lines of the stored invoice.
  on(68, async days => {
    const invoice = await sell(days, a, { 'CHR-ER': 4, 'DSK-14': 2 }, { paid_amount: 5000, extra_tax: 'supplies' })
    await takeBack(days - 8, invoice)
  })
  on(41, async days => {
    const invoice = await sell(days, b, { 'PRN-LS': 1, 'TNR-85': 3 }, { currency_shipping_cost: 150 })
    await takeBack(days - 8, invoice, { type: 'credit_note_invoice', items: [lateDelivery] })
  })
  // `owing` is read when the entry runs, not when it is queued; at this point it is still unset.
  on(10, days => takeBack(days, owing))
  on(0, days => write(days, null, { payment_type: 'cash', items: lines(null, { 'PAP-A4': 3, 'PEN-BL': 2 }) }, 1))
  on(6, days =>
    sell(days, d, { 'LAP-14': 1, 'SRV-IN': 1 }, { total_discount_type: 'percentage', total_discount_value: 5 }),
  )
  on(4, days => sell(days, b, { 'DSK-14': 6, 'CHR-ER': 6 }, { type: 'quotations' }))
  on(3, async days => {
    const { id } = await sell(days, c, { 'KBD-01': 2 })
    await as('omar', { on: daysAgo(days, 15) }).run(context => cancelInvoice(context, id))
  })
  on(1, days => sell(days, a, { 'COF-1K': 4, 'TEA-10': 6 }, { is_draft: true }))

  // Each document is awaited before the next, which keeps the numbers in order. The sort is
  // stable, so entries of the same day run in the order in which they were queued.
  for (const [days, work] of diary.sort(([older], [newer]) => newer - older)) await work(days)
}

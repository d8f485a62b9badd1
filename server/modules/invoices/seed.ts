import { priceFor } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import type { Seeding } from '../../core/seeding'
import { shortCustomer, type ShortCustomer } from '../customers/record'
import { itemRecord } from '../items/record'
import { orderRecord } from '../sales'
import { salesOrders } from '../sales/tables'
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

  for (const [key, value] of Object.entries({
    ...{ issuer_name: context.tenant.name, issuer_email: 'billing@demo.example', phone_number: '+20 2 2345 6789' },
    ...{ issuer_address: '12 Tahrir Street, Dokki', issuer_city: 'Giza', vat_no: '100-234-567' },
    ...{ default_vat_ratio: 14, terms },
  }))
    await as('omar').post('modules/settings', { group: 'invoices', key, value })

  const store = new Map((await db.select().from(warehouses)).map(({ code, id }) => [code, id]))
  const catalog = new Map((await itemRecord.select(context, undefined)).map(item => [item.code, item]))
  type Buyer = Pick<ShortCustomer, 'id' | 'address' | 'member_id' | 'category_id'> & {
    primary_contact: { email: string | null; contact_phone: unknown } | null
  }

  const write = (days: number, buyer: Buyer | null, values: object, branch = 0) =>
    as('omar', { on: daysAgo(days, 13), branch: branches[branch] }).post<Invoice>(invoicesPath, {
      ...{ is_draft: false, tax_value: 14, terms, pay_starts_at: daysAgo(days), pay_ends_at: daysAgo(days - 30) },
      ...{ warehouse_id: store.get(branch ? 'ALX' : 'CAI'), validate_wsm_stock: true },
      ...{ client_type: buyer ? 'customer' : 'anonymous', invoiceable_id: buyer?.id, to_address: buyer?.address },
      ...{ to_email: buyer?.primary_contact?.email, to_phone: buyer?.primary_contact?.contact_phone },
      ...values,
    })
  const lines = (buyer: Buyer | null, basket: Record<string, number>) =>
    Object.entries(basket).map(([code, quantity]) => {
      const item = catalog.get(code)!
      return { item_id: item.id, quantity, currency_price: priceFor(item, buyer?.category_id), tax_value: 14 }
    })

  // The last days' orders are still to be invoiced, and so is one in seven of the older ones.
  const orders = await orderRecord.select(context, undefined, [salesOrders.created_at.getSQL()])
  const invoiced: [days: number, invoice: Invoice][] = []
  for (const [index, order] of orders.entries()) {
    const days = Math.round((Date.now() - order.created_at.getTime()) / day) - 1
    if (days < 12 || index % 7 === 6) continue
    const { payment_type, pay_starts_at, pay_ends_at, discount_type, tax_type, currency, currency_rate } = order
    const invoice = await write(days, order.customer, {
      ...{ payment_type, pay_starts_at, pay_ends_at, discount_type, tax_type, currency, currency_rate },
      ...{ targetable_type: modelClass.salesOrder, targetable_id: order.id, template_id: 18 },
      items: order.items.map(({ id: _, currency_cost: _cost, ...line }) => line),
    })
    invoiced.push([days, invoice])
  }

  const [a, b, c, d] = await shortCustomer.select(context, undefined)
  const sell = async (days: number, buyer: Buyer, basket: Record<string, number>, values = {}, branch = 0) =>
    write(
      days,
      buyer,
      { items: lines(buyer, basket), due_date: daysAgo(days - 30), member_id: buyer.member_id, ...values },
      branch,
    )
  const takeBack = (days: number, invoice: Invoice, values: object) =>
    write(days, invoice.invoiceable, {
      ...{ type: 'bounce_invoice', reference_id: invoice.id, discount_type: invoice.discount_type },
      member_id: invoice.member_id,
      ...values,
    })
  const lastOf = ({ items }: Invoice) => [{ ...items.at(-1), quantity: 1 }]

  await sell(140, c, { 'MON-24': 2 }, { po: 'PO-7741' }, 1)
  const chairs = await sell(68, a, { 'CHR-ER': 4, 'DSK-14': 2 }, { paid_amount: 5000, extra_tax: 'supplies' })
  await takeBack(60, chairs, { items: lastOf(chairs), extra_tax: 'supplies' })
  const printers = await sell(41, b, { 'PRN-LS': 1, 'TNR-85': 3 }, { currency_shipping_cost: 150 })
  await takeBack(33, printers, {
    type: 'credit_note_invoice',
    items: [{ name: 'خصم لتأخر التوريد', quantity: 1, currency_price: 300, tax_value: 14 }],
  })
  const [days, owing] = invoiced.findLast(([, { balance }]) => balance!.due > 0)!
  await takeBack(days - 4, owing, { items: lastOf(owing) })

  await write(9, null, { payment_type: 'cash', items: lines(null, { 'PAP-A4': 3, 'PEN-BL': 2 }) }, 1)
  await sell(6, d, { 'LAP-14': 1, 'SRV-IN': 1 }, { total_discount_type: 'percentage', total_discount_value: 5 })
  await sell(4, b, { 'DSK-14': 6, 'CHR-ER': 6 }, { type: 'quotations' })
  const mistaken = await sell(3, c, { 'KBD-01': 2 })
  await as('omar').run(context => cancelInvoice(context, mistaken.id))
  await sell(1, a, { 'COF-1K': 4, 'TEA-10': 6 }, { is_draft: true, member_id: await memberId('karim') })
}

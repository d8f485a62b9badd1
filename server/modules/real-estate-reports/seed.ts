/*
 * Fills the demo company with rented offices and with calls about units. The rentals run in a
 * fixed order: an order and its subscription for each tenant, then one renewal run, then an
 * invoice for each order that belongs to the subscriptions. Nearly everything is posted as a
 * member at a past moment, so the records pass through the normal endpoints. The units and
 * customers must exist already.
 */
import { modelClass } from '@contract/models'
import { and, eq, lt, or, sql } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { callsPath } from '../calls'
import { customers } from '../customers/tables'
import { invoicesPath } from '../invoices'
import { realEstateItems as units } from '../real-estates/tables'
import { orderRecord, ordersPath, renewSubscriptions } from '../sales'
import { salesOrders } from '../sales/tables'

const offices = ['NH-1', 'NH-2', 'NH-3']

/** Three offices are rented for three months, and some calls were about units. */
export const sample = async ({ context, db, as, memberId, daysAgo, branches }: Seeding) => {
  const known = new Map((await db.select().from(units)).map(unit => [unit.code, unit]))
  // The limit ties each tenant to one office by index. Customers newer than 90 days are passed
  // over, since the first rental starts 74 days ago.
  const tenants = await db
    .select()
    .from(customers)
    .where(and(eq(customers.country_code, 'EG'), lt(customers.created_at, daysAgo(90))))
    .orderBy(customers.id)
    .limit(offices.length)

  const omar = (days: number) => as('omar', { on: daysAgo(days, 12), branch: branches[0] })
  const subscriptions: number[] = []
  for (const [index, tenant] of tenants.entries()) {
    const office = known.get(offices[index])!
    const days = 74 - index * 4
    const order = await omar(days).post(ordersPath, {
      customer_id: tenant.id,
      tax_type: 'percentage',
      tax_value: 14,
      items: [
        {
          itemizable_type: modelClass.realEstateItem,
          itemizable_id: office.id,
          quantity: 1,
          currency_price: office.price,
          tax_value: 14,
        },
      ],
    })
    // The first term starts 74 days ago and ends at daysAgo(-17), which is 17 days ahead, so the
    // rental is still running.
    const term = {
      order_id: order.id,
      starts_at: daysAgo(days),
      ends_at: daysAgo(days - 91),
      invoice_period: 'monthly',
    }
    subscriptions.push((await omar(days).post('modules/common/sales/subscriptions', term)).id)
  }
  // Must come before the orders are read below, so that those made by the renewal get invoices
  // too.
  await omar(0).run(renewSubscriptions)

  const ofOffices = or(...subscriptions.map(id => eq(salesOrders.subscription_id, id)))
  const rents = await orderRecord.select(context, ofOffices, [sql`${salesOrders.created_at}`])
  // Each invoice carries the date of its order. The line's id and currency_cost belong to the
  // order and are not passed on.
  for (const { id, customer, items, tax_type, tax_value, created_at } of rents)
    await as('omar', { on: created_at, branch: branches[0] }).post(invoicesPath, {
      is_draft: false,
      client_type: 'customer',
      invoiceable_id: customer!.id,
      to_address: customer!.address,
      targetable_type: modelClass.salesOrder,
      targetable_id: id,
      tax_type,
      tax_value,
      items: items.map(({ id: _, currency_cost: _cost, ...line }) => line),
    })

  const talks = [
    { by: 'karim', days: 21, codes: ['PC-102', 'PC-203'], result: 'interested' },
    { by: 'sara', days: 12, codes: ['PC-T'], result: 'request_more_info' },
    { by: 'karim', days: 5, codes: ['ZM-14'], result: 'interested' },
    { by: 'sara', days: 0, codes: ['NH-4', 'NH-5'], result: 'interested' },
  ] as const
  for (const { by, days, codes, result } of talks) {
    const [customer] = await db
      .select()
      .from(customers)
      .where(eq(customers.member_id, await memberId(by)))
      .orderBy(customers.id)
      .limit(1)
    // The project comes from the first code alone, so the codes of one talk should share a
    // project.
    const { project_id } = known.get(codes[0])!
    await as(by, { on: daysAgo(days, 11) }).post(callsPath, {
      customer_id: customer.id,
      result,
      duration: 240,
      real_estate_project_id: project_id,
      real_estate_item_ids: codes.map(code => known.get(code)!.id),
    })
  }
}

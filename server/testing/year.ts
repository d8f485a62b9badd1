/*
 * Builds one company with a whole year of sales data and returns its records together with the
 * helpers that made them. People, customers and past dates are written directly to the tables,
 * while items, orders and invoices go through the API as a given member. Order matters: customers
 * need the members' ids, documents need customers and items, and the recorded calls come last
 * because they refer to two of the orders. Amounts are chosen so that totals can be checked by
 * hand, so a changed figure also changes the sums in the comments beside it.
 */
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import { areas } from '../modules/common/tables'
import { customerCategories, customers } from '../modules/customers/tables'
import { saveInstallment } from '../modules/payments'
import { salesOrders } from '../modules/sales/tables'
import { teamMembers, teams } from '../modules/team/tables'
import type { Caller } from './company'
import { company } from './suite'
import { noon, yearActivities } from './year-activities'

const resources = 'modules/common/resources'

/**
 * Posts as the given caller and stops the setup at the first answer that is no success, so that
 * later steps never build on a record that was not made.
 */
const stored = async (caller: Caller, path: string, values: object) => {
  const { body } = await caller.post(path, values)
  expect(body).toMatchObject({ status: 'success' })
  return body.data
}

/**
 * The discount is part of the amount, not an addition to it. To give one, the third element has to
 * be filled as well.
 */
type Installment = [amount: number, day: string, paid?: 'paid', discount?: number]

/**
 * The year 2024 of a small company, on which all reports must agree. Mona leads Karim; Sara is in nobody's team. A
 * chair costs 60, a desk 300, and a dollar is worth 50. The figures for orders and invoices stand beside them here,
 * those for calls, leads, plans and targets in `year-activities.ts`.
 */
export const businessYear = async () => {
  const here = await company()
  const { owner } = here
  const seller = () =>
    here.member({
      apps: ['crm', 'invoices'],
      keys: ['crm_view_reports', 'invoices_view_reports', 'common_sales_orders_view', 'common_sales_orders_create'],
    })
  // The three are made one after the other, with the same apps and keys. What sets them apart is
  // their place in the teams below.
  const [mona, karim, sara] = [await seller(), await seller(), await seller()]

  const { lotus, palm, cedar, olive, dokki, wholesale } = await asOwner(here, async ({ db }) => {
    const [leaders] = await db.insert(teams).values({ name: 'Leaders' }).returning()
    // Mona leads Karim only through this parent: his team lies below hers. Sara gets no row in
    // teamMembers at all.
    const [field] = await db.insert(teams).values({ name: 'Field', parent_id: leaders.id }).returning()
    await db.insert(teamMembers).values([
      { team_id: leaders.id, member_id: mona.id },
      { team_id: field.id, member_id: karim.id },
    ])
    const [dokki] = await db
      .insert(areas)
      .values({ name: { en: 'Dokki', ar: 'الدقي' }, country_code: 'EG' })
      .returning()
    const [wholesale] = await db
      .insert(customerCategories)
      .values({ name: { en: 'Wholesale', ar: 'جملة' } })
      .returning()
    // The creation day decides whether a customer is new in 2024, so Lotus, from October 2023, is
    // not. The values in more come last and replace the defaults, as with the country of Cedar.
    const customer = (company_name: string, member_id: number, day: string, more = {}) => ({
      company_name,
      member_id,
      country_code: 'EG',
      referral: 'Google',
      created_at: new Date(noon(day)),
      ...more,
    })
    // 3 customers are new (Mona sees 2) and cost 300 (220). Olive is never contacted and buys nothing.
    const [lotus, palm, cedar, olive] = await db
      .insert(customers)
      .values([
        customer('Lotus', karim.id, '2023-10-01', {
          area_id: dokki.id,
          category_id: wholesale.id,
          tax_card_number: '123',
          class: 'A',
          marketing_provider: 'Beacon',
          campaign_name: 'Autumn',
          cost: 70,
        }),
        customer('Palm', sara.id, '2024-05-01', {
          referral: 'Email',
          marketing_provider: 'Beacon',
          campaign_name: 'Spring',
          cost: 80,
        }),
        customer('Cedar', mona.id, '2024-08-01', { country_code: 'JO', currency: 'USD', cost: 200 }),
        customer('Olive', karim.id, '2024-02-01', { marketing_provider: 'Horizon', campaign_name: 'Spring', cost: 20 }),
      ])
      .returning()
    return { lotus, palm, cedar, olive, dokki, wholesale }
  })
  const chair = await stored(owner, `${resources}/items`, { name: 'Chair', price: 100, cost: 60 })
  const desk = await stored(owner, `${resources}/items`, { name: 'Desk', price: 500, cost: 300 })
  // The rate starts long before the first document, so that it covers every dollar document of the
  // year.
  const dollar = { from_currency: 'USD', to_currency: 'EGP', rate: 50, starts_at: '2020-01-01' }
  await stored(owner, `${resources}/currency-exchange-rates`, dollar)

  // The price is in the currency of the document, and tax_value is a percentage that is zero
  // unless given. The chair and desk prices of the items are not used here, so each call states
  // its own.
  const line = (item: { id: number }, quantity: number, currency_price: number, tax_value = 0) => ({
    item_id: item.id,
    itemizable_type: modelClass.item,
    itemizable_id: item.id,
    quantity,
    currency_price,
    tax_value,
  })
  const order = async (member: Caller, day: string, values: object) => {
    const made = await stored(member, `${resources}/sales-orders`, {
      tax_type: 'percentage',
      payment_type: 'installment',
      ...values,
    })
    // The order is moved to its day afterwards, directly in the table. Without this step it would
    // not lie on the day that the figures for 2024 expect.
    await asOwner(here, ({ db }) =>
      db
        .update(salesOrders)
        .set({ created_at: new Date(noon(day)) })
        .where(eq(salesOrders.id, made.id)),
    )
    return made
  }
  // The values come last, so a caller can turn the final invoice into a draft or give it another
  // type.
  const invoice = (member: Caller, day: string, values: object) =>
    stored(member, 'modules/invoices/invoices', { is_draft: false, invoice_date: noon(day), ...values })
  // Works for orders and invoices alike, since the model_name of the record tells to which kind
  // the installments belong.
  const plan = ({ id, model_name: type }: { id: number; model_name: string }, ...installments: Installment[]) =>
    asOwner(here, async context => {
      for (const [amount, day, paid, discount] of installments) {
        const pay_at = new Date(noon(day))
        // Without 'paid' this is undefined, and spreading it adds nothing, so the installment
        // stays open. A paid one is completed on the very day it was due.
        const completion = paid && ({ status: 'completed', completed_at: pay_at } as const)
        await saveInstallment(context, { type, id }, { amount, discount: discount ?? 0, pay_at, ...completion })
      }
    })

  // 300 from the year before, of which 50 are paid in this year.
  const old = await invoice(karim, '2023-11-01', {
    customer_id: lotus.id,
    items: [line(chair, 3, 100)],
    due_date: '2023-12-31',
  })
  await plan(old, [50, '2024-01-05', 'paid'])

  // 1,140 are ordered and invoiced, and 228 are returned. One payment has a discount, and one is made in the next year.
  const chairs = { customer_id: lotus.id, items: [line(chair, 10, 100, 14)] }
  // 10 chairs at 100 are 1,000, and 14 % tax makes 1,140. The installments below add up to the
  // same: 400 + 440 + 300. The return of 2 chairs is 200 plus 28 tax. Drafts and quotations
  // further down reuse these values.
  const invoicedOrder = await order(karim, '2024-03-01', chairs)
  await plan(invoicedOrder, [400, '2024-03-15', 'paid', 10], [440, '2024-12-01'], [300, '2025-01-10', 'paid'])
  const ofOrder = await invoice(karim, '2024-03-02', { ...chairs, sales_order_id: invoicedOrder.id })
  await invoice(karim, '2024-04-01', {
    type: 'bounce_invoice',
    reference_id: ofOrder.id,
    customer_id: lotus.id,
    items: [line(chair, 2, 100, 14)],
  })

  // Orders without an invoice: 500, which are paid, and 10 dollars, which are not due yet.
  const paidOrder = await order(sara, '2024-05-10', { customer_id: palm.id, items: [line(desk, 1, 500)] })
  await plan(paidOrder, [500, '2024-05-10', 'paid'])
  const dollarOrder = await order(mona, '2024-08-20', {
    customer_id: cedar.id,
    currency: 'USD',
    items: [line(desk, 1, 10)],
  })
  await plan(dollarOrder, [10, '2090-01-01'])

  // 1,500 less 10 % plus 140 tax is 1,490.
  const discounted = await invoice(sara, '2024-06-01', {
    customer_id: palm.id,
    due_date: '2024-07-01',
    total_discount_type: 'percentage',
    total_discount_value: 10,
    items: [line(desk, 2, 500, 14), line(chair, 5, 100)],
  })
  // The tax is 14 % of the desks' 1,000 before the discount; the chairs carry none. After this
  // payment 1,000 of the 1,490 stay open, due since July.
  await plan(discounted, [490, '2024-06-20', 'paid'])

  // 33.33 dollars are 1,666.50.
  const inDollars = await invoice(mona, '2024-09-01', {
    customer_id: cedar.id,
    currency: 'USD',
    items: [line(desk, 3, 11.11)],
  })
  // Both parts are in dollars and add up to 33.33, of which 20 are not due for a long time.
  await plan(inDollars, [13.33, '2024-09-05', 'paid'], [20, '2090-01-01'])

  // 100 in cash, from a customer without a record.
  await invoice(karim, '2024-11-11', { client_type: 'anonymous', payment_type: 'cash', items: [line(chair, 1, 100)] })

  // None of these counts as a sale.
  await invoice(karim, '2024-12-01', { ...chairs, is_draft: true })
  await invoice(karim, '2024-12-02', { ...chairs, type: 'quotations' })
  // Here the invoice is first made as a final one and then deleted by the owner, so a report that
  // still counts it would be 1,140 too high.
  await owner.delete(`modules/invoices/invoices/${(await invoice(karim, '2024-12-03', chairs)).id}`)

  const people = { mona, karim, sara, lotus, palm, cedar, olive }
  // Runs after the orders exist, because it links calls to these two and writes the call's id back
  // to them.
  const calls = await asOwner(here, context => yearActivities(context, { ...people, invoicedOrder, paidOrder }))

  return {
    ...here,
    here,
    ...people,
    dokki,
    wholesale,
    chair,
    desk,
    calls,
    orders: { invoicedOrder, paidOrder, dollarOrder },
    /** Makes a line for further documents. */
    line,
    order,
    invoice,
    plan,
  }
}

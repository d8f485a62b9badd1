/*
 * Makes invoices and carries each on through payments, returns, credit notes or cancellation, and
 * also moves money between tills. A sale comes first, and the later calls take it as their
 * argument. Where the rest is to be paid, the amount is asked for only after the returns and notes
 * are in, because they change it.
 */
import type { Trade } from '../company'
import { day, moment } from '../dates'

const finances = 'modules/general-finances'

/** Invoices in pounds and dollars, with what comes after them. */
export const selling: Trade = company => {
  const { owner, customers, tills, sell, takeBack, receive, stillDue, accountOf, lamps, desks } = company
  const { ahmed, basma, carla, dina } = customers
  const discounted = { discount_value: 12.5 }
  const inDollars = { currency: 'USD' }
  const spend = (till: { id: number }, amount: number, days: number, more: object) =>
    owner.post(`${finances}/expenses`, { amount, paid_at: moment(days), treasury_id: till.id, ...more })

  return {
    'a sale is paid in part and on account, and goods come back': async () => {
      const sale = await sell(ahmed, -30, [lamps(10)])
      await receive(sale, 1000, -20)
      // The revenue and the later expense both name this customer's account instead of the sale,
      // so that money moves on account in both directions.
      const ga_account_code = await accountOf(ahmed.company_name, ahmed)
      const onAccount = { amount: 3000, paid_at: moment(-15), ga_account_code, treasury_id: tills.pounds.id }
      await owner.post(`${finances}/revenues`, onAccount)
      await takeBack(sale, [lamps(3)])
      await spend(tills.pounds, 500, -1, { ga_account_code })
    },
    'credit notes for goods and for a price, then the rest is paid': async () => {
      const sale = await sell(basma, -9, [desks(3, 999.99, discounted), lamps(7, 250, discounted)])
      // The first note takes back one of three desks at its full price. The second names all seven
      // lamps but at 20 instead of 250, so it lowers a price and returns no goods.
      await takeBack(sale, [desks(1, 999.99, discounted)], 'credit_note_invoice')
      await takeBack(sale, [lamps(7, 20)], 'credit_note_invoice')
      await receive(sale, await stillDue(sale), -1)
    },
    'a discount on the whole, with shipping and a further tax, paid by a check under way': async () => {
      const sale = await sell(dina, -5, [lamps(4)], {
        total_discount_type: 'flat_rate',
        total_discount_value: 100,
        currency_shipping_cost: 50,
        extra_tax: 'supplies',
      })
      // The check was handed over three days ago but falls due in nine, so it is still being
      // collected.
      await receive(sale, 300, -3, {
        method: 'check',
        check_status: 'under_collect',
        due_date: day(9),
        details: { check_number: '7' },
      })
    },
    'a canceled sale': async () => {
      const sale = await sell(dina, -5, [lamps(4)])
      await owner.delete(`modules/invoices/invoices/${sale.id}`)
    },
    'a draft': () => sell(ahmed, -1, [lamps(1)], { is_draft: true }),
    'a sale in dollars is paid in parts, and goods come back': async () => {
      const sale = await sell(carla, -40, [lamps(7, 6.66)], inDollars)
      // Names the dollar till. The next step leaves the till out, and so pays dollars into the one
      // with pounds.
      await receive(sale, 20, -5, { treasury_id: tills.dollars.id })
      await takeBack(sale, [lamps(2, 6.66)])
      // Seven at 6.66 less two taken back and 20 paid: the rest is asked for, not worked out here.
      await receive(sale, await stillDue(sale), -1, { treasury_id: tills.dollars.id })
    },
    'dollars are paid into the till with pounds': async () =>
      receive(await sell(carla, -35, [lamps(3, 7.77)], inDollars), 10, -4),
    'a sale at a typed rate': () => sell(carla, -20, [lamps(1, 9.99)], { currency: 'USD', currency_rate: 52.5 }),
    'an expense in dollars': () => spend(tills.dollars, 110, -8, { notes: 'Licence' }),
    'dollars move to another till, and into pounds': async () => {
      const { pounds, dollars, otherDollars } = tills
      // A move is entered as an expense of the dollar till on the account of the other till. The
      // first stays in dollars; the second crosses into pounds.
      for (const [to, amount] of [
        [otherDollars, 90],
        [pounds, 50],
      ])
        await spend(dollars, amount, -6, { ga_account_code: await accountOf(to.name, to), notes: 'Moved' })
    },
  }
}

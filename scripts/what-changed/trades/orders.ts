/*
 * Enters sales orders for goods and flats, some with scheduled payments, an invoice or a lease.
 * Each order is posted first, and what follows takes its id from the answer. A flat has to exist
 * as an item before it can be ordered, and ordered before it can be let.
 */
import { modelClass } from '../../../contract/models'
import type { Trade } from '../company'
import { monthly } from '../dates'

const subscriptions = 'modules/common/sales/subscriptions'

/** Sales orders of goods and of real estate, with their advances and leases. */
export const ordering: Trade = ({ owner, customers, lamp, desk, lamps, sell, order, installment }) => {
  const { ahmed, basma, carla, dina, gamal } = customers
  const goods = (item: { id: number }, quantity: number, currency_price: number) => ({
    itemizable_type: modelClass.item,
    itemizable_id: item.id,
    quantity,
    currency_price,
  })
  /** A new flat that somebody orders. */
  const orderFlat = async (customer: { id: number }, code: string, price: number, is_rent: boolean) => {
    const described = { code, price, type: 'flat', parent_type: 'project', payment_type: 'cash', is_rent }
    const flat = await owner.post('modules/real-estates/items', described)
    // The type stands after the spread so that it replaces the class for goods; otherwise the
    // flat's id would be sent as that of an ordinary item.
    const ordered = { ...goods(flat, 1, price), itemizable_type: modelClass.realEstateItem }
    return order(owner, customer, [ordered])
  }
  // Callers give the first day of a month and, by date 0, the last day of another. From
  // `monthly(-3, 1)` to `monthly(9, 0)` is twelve whole months, and from `monthly(-7, 1)` to
  // `monthly(-1, 0)` six that are over.
  const lease = ({ id }: { id: number }, from: string, until: string) =>
    owner.post(subscriptions, { order_id: id, starts_at: from, ends_at: until, invoice_period: 'monthly' })

  return {
    'an order with an advance, and a second one': async () => {
      // The parts add up to the whole order: 400 and 600 are four lamps at 250. In the dollar
      // order, 12 and 22 are four at 8.5.
      const parts = [installment(400, -9), installment(600, 20)]
      const { model_name, id } = await order(owner, gamal, [goods(lamp, 4, 250)], { scheduled_payments: parts })
      const second = { payable_type: model_name, payable_id: id, amount: 150, status: 'completed' }
      await owner.post('modules/common/sales/scheduled-payments', second)
    },
    'a cash order': () => order(owner, gamal, [goods(desk, 1, 900)], { payment_type: 'cash' }),
    'an order of which a part is invoiced': async () => {
      // Two of the six lamps are invoiced, and `sales_order_id` links that invoice to the order.
      const { id } = await order(owner, dina, [goods(lamp, 6, 240)])
      await sell(dina, -4, [lamps(2, 240)], { sales_order_id: id })
    },
    'an order in dollars with an advance': () =>
      order(owner, carla, [goods(lamp, 4, 8.5)], {
        currency: 'USD',
        scheduled_payments: [installment(12, -9), installment(22, 20)],
      }),
    'a flat is sold': () => orderFlat(basma, 'W-1', 900_000, false),
    'a flat is let for a year': async () =>
      lease(await orderFlat(ahmed, 'W-2', 5000, true), monthly(-3, 1), monthly(9, 0)),
    'a lease has ended': async () => lease(await orderFlat(dina, 'W-3', 3000, true), monthly(-7, 1), monthly(-1, 0)),
  }
}

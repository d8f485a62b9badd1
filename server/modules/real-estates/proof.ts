/*
 * Describes trade in units for a proof, and the rule that must hold whatever happens in it. The
 * rule is a query for units with more taken at the same time than their stock, so it holds as long
 * as no row is found. The actions create units, sell, let, reserve, invoice and delete them with
 * picked values, and most of them start from a record that an earlier action made.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineProof, rowsOf } from '../../testing/proof'
import { ordersOfUnits } from './left'

export default defineProof({
  invariants: {
    'of no unit more is sold or let at the same time than there are': context =>
      rowsOf(
        context,
        sql`select unit.id from real_estate_items unit join (${ordersOfUnits().totals(context)}) taken on unit_id = unit.id
          where taken.quantity > unit.stock`,
      ),
  },
  paths: {
    units: 'modules/real-estates/items',
    unitContracts: 'modules/crm/contracts',
    unitTerms: 'modules/common/sales/subscriptions',
  },
  trade: ({ send, on, pick, figure, money, soldLine, customers }) => {
    // A quantity of 2 is more than a unit with a stock of 1 has, so some of these orders have to
    // be refused.
    const line = ({ id, price }: any) => ({
      itemizable_type: modelClass.realEstateItem,
      itemizable_id: id,
      quantity: pick([1, 1, 2]),
      currency_price: price * pick([1, 1.1]),
      tax_value: pick([0, 14]),
    })
    // A day has 864e5 milliseconds. The first ten characters of the ISO form are the date in UTC.
    const day = (days: number) => new Date(Date.now() + days * 864e5).toISOString().slice(0, 10)
    const term = () => {
      const first = pick([-20, 0, 11, 30])
      // The picks make leases that are over, running or still to come. From day -20, 10 days end
      // at day -10 and 30 days end at day 10. A lease from day 11 then begins right after the
      // latter, and one from day 0 overlaps it.
      return { starts_at: day(first), ends_at: day(first + pick([10, 30, 60])), invoice_period: 'full' }
    }
    return [
      () => send('post', 'units', [], { code: 'A', price: figure(9000), stock: pick([1, 3]) }),
      on('units', unit =>
        send('post', 'orders', [], {
          ...money(),
          customer_id: pick(customers).id,
          tax_type: 'percentage',
          items: pick([[line(unit)], [soldLine(), line(unit)]]),
          subscription: pick([undefined, term()]),
        }),
      ),
      on('units', ({ id }) =>
        send('post', 'unitContracts', [], {
          type: 'real_estate_down_payment',
          customer_id: pick(customers).id,
          real_estate_item_ids: [id],
        }),
      ),
      on('unitContracts', ({ id }) => send('delete', 'unitContracts', [id])),
      on(
        'orders',
        ({ subscription_id: id }) => send('put', 'unitTerms', [id], term()),
        order => order.subscription_id,
      ),
      // Flats are billed under another name, and come back by return or credit note.
      on('orders', ({ id: sales_order_id, customer_id: invoiceable_id, currency, currency_rate, items, ...order }) =>
        send('post', 'invoices', [], {
          sales_order_id,
          invoiceable_id,
          currency,
          currency_rate,
          tax_type: order.tax_type,
          is_draft: false,
          items: items.map(({ id: order_line_id, name, item_id, quantity, currency_price, tax_value }: any) => ({
            order_line_id,
            name: item_id ? name : `${name} with garden`,
            item_id,
            quantity,
            currency_price,
            tax_value,
          })),
        }),
      ),
      on('unitTerms', ({ id }) => send('delete', 'unitTerms', [id])),
      on('units', ({ id }) => send('delete', 'units', [id])),
      on('units', ({ id }) => send('put', 'units', [id, 'stock'], { value: pick([0, 1, 2]) })),
    ]
  },
})

import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'

export default defineProof({
  invariants: {
    'of no unit more is sold than there are': none(sql`
      select unit.id from real_estate_items unit where stock < (
        select sum(quantity) from sales_order_items line join sales_orders deal on deal.id = line.order_id
        where itemizable_type = ${modelClass.realEstateItem} and itemizable_id = unit.id and subscription_id is null)`),
  },
  paths: { units: 'modules/real-estates/items' },
  trade: ({ send, on, pick, figure, money, soldLine, customers }) => {
    const line = ({ id, price }: any) => ({
      itemizable_type: modelClass.realEstateItem,
      itemizable_id: id,
      quantity: pick([1, 1, 2]),
      currency_price: price * pick([1, 1.1]),
      tax_value: pick([0, 14]),
    })
    return [
      () => send('post', 'units', [], { code: 'A', price: figure(9000), stock: pick([1, 3]) }),
      on('units', unit =>
        send('post', 'orders', [], {
          ...money(),
          customer_id: pick(customers).id,
          tax_type: 'percentage',
          items: pick([[line(unit)], [soldLine(), line(unit)]]),
        }),
      ),
      on('units', ({ id }) => send('put', 'units', [id, 'stock'], { value: pick([0, 1, 2]) })),
    ]
  },
})

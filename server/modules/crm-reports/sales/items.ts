import { sql } from 'drizzle-orm'
import { itemCategories } from '../../items/tables'
import { settingValue } from '../../settings/values'
import { crmFigures, crmReport } from '../frame'
import { namesOf } from '../lookups'
import { besideCommission, measures } from '../measures'
import { profitMeasures } from '../shapes'
import { totals } from '../totals'

/** A free line has no item, so it is identified by its name. */
const item = ['item_id', 'item_name'] as const
const sold = { total_quantity: measures.quantity, total_price: measures.sales }

export const itemsSales = crmReport(
  'items-sales',
  async scope => {
    const all = totals(scope, item, {
      total_quantity: besideCommission('quantity'),
      total_price: besideCommission('sales'),
      total_commission: measures.commission,
    })
    // Only companies that pay commissions by item see them here. For others, what only came back would be a row of zeros.
    if ((await settingValue(scope.context, 'crm', 'commission_method')) === 'item') return all
    return sql<(typeof all)['_']['type']>`select * from (${all}) items where total_quantity <> 0 or total_price <> 0`
  },
  { sort: ['total_price', 'item_name', 'item_id', 'total_quantity', 'total_commission'], unnamed: 'item_name' },
)

export const itemsNetProfit = crmReport(
  'items-net-profit',
  scope => {
    const { total_sales: total_price, ...earned } = profitMeasures
    return totals(scope, item, { ...sold, total_price, ...earned })
  },
  { sort: ['net_profit', 'item_name', 'item_id', 'total_price', 'total_cost'], unnamed: 'item_name' },
)

export const itemCategoriesSales = crmReport(
  'item-categories-sales',
  scope =>
    totals(scope, { category_id: 'item_category_id' }, { ...sold, total_collection: measures.collection }, group => {
      const category_name = namesOf(itemCategories, group.category_id)
      return { category_name, category: sql<string | null>`${category_name} ->> ${scope.context.locale}::text` }
    }),
  { sort: ['total_price', 'category', 'category_id', 'total_quantity', 'total_collection'], unnamed: 'category' },
)

interface ItemMonth {
  item_id: number | null
  item_name: string
  create_month: string
  total_price: number
}

/** A page contains a number of items with all their months, so that no curve is cut. */
export const itemsMonthlySales = crmFigures('items-monthly-sales', async scope => {
  const months = totals(
    scope,
    { item_id: 'item_id', item_name: 'item_name', create_month: 'month' },
    { total_price: measures.sales },
  )
  const page = await scope.page(
    sql<Omit<ItemMonth, 'create_month'> & { months: ItemMonth[] }>`
      select item_id, item_name, sum(total_price) as total_price, jsonb_agg(sold order by create_month) as months
      from (${months}) sold group by 1, 2`,
    { sort: ['total_price', 'item_name', 'item_id'] },
  )
  return { ...page, data: page.data.flatMap(({ months }) => months) }
})

/*
 * Times a page of 20 planned items among 2,000, each with 24 months of amounts.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

export default defineBench(async ({ owner, fill, figure }) => {
  const { id } = (await owner.post('modules/common/resources/items', { name: 'Desk', price: 10 })).body.data
  await fill(
    sql`insert into planned_items (item_id, member_id, start_year) select ${id}, ${owner.id}, 2025 from generate_series(1, 2000)`,
    sql`insert into planned_amounts (planned_item_id, year, month, sales_planned_amount)
      select id, year, month, 5 from planned_items, generate_series(2025, 2026) year, generate_series(1, 12) month`,
  )
  // The baseline reads 480 rows, 20 items times 24 months, because a request for 2026 also loads
  // the amounts of 2025.
  await figure("20 items with a year's months", () => owner.get('modules/opsi/items?year=2026&per_page=20'), {
    baseline: sql`select * from planned_amounts order by planned_item_id limit 480`,
    atMost: 50,
  })
})

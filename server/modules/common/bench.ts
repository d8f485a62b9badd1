/*
 * Fills the table with 100,000 areas and measures one page of the list, with its relations, beside
 * a plain query for the same slice.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

export default defineBench(async ({ owner, fill, figure }) => {
  await fill(sql`
    insert into areas (name, country_code)
    select jsonb_build_object('en', 'Area ' || n, 'ar', 'منطقة ' || n), (array['EG', 'SA', 'AE', 'JO'])[n % 4 + 1]
    from generate_series(1, 100000) n`)

  // Page 40 follows 39 pages of 20, and 39 × 20 = 780 is the offset of the baseline.
  await figure(
    'A page of 20 out of 100,000 areas, with relations',
    () => owner.get('modules/common/resources/areas?per_page=20&page=40'),
    { baseline: sql`select * from areas order by id desc limit 20 offset 780` },
  )
})

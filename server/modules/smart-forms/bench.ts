/*
 * Measures the form endpoints on a large and a small form with bulk data. The forms are made
 * through the API, their rows are inserted with SQL, and then each figure times a request, in
 * places against plain queries for comparable data. The fill has to come first, since the figures
 * depend on the row counts.
 */
import { sfsFormTexts } from '@contract/smart-forms'
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'
import { formsPath } from './forms'

export default defineBench(async ({ owner, fill, figure }) => {
  const texts = Object.fromEntries(sfsFormTexts.map(name => [name, 'Survey']))
  const answers = [
    ['stars', 'rating'],
    ['source', 'select'],
    ['wish', 'text'],
  ]
  const properties = answers.map(([id, type]) => ({
    id,
    type,
    label: { en: id, ar: id },
    selectable: [{ key: 'Fair', value: 'fair' }],
  }))
  const make = async () =>
    (await owner.post(formsPath, { translations: { en: texts, ar: texts }, properties, actions: [] })).body.data
  const [large, small] = [await make(), await make()]
  // Row 7 gets 7 % 11 / 2.0 = 3.5 stars, so ratings run from 0 to 5 in halves. At five minutes
  // apart, 100,000 rows reach back about 347 days and 10,000 about 35.
  const submissions = (form: number, count: number) => sql`
    insert into sfs_submissions (form_id, data, created_at, updated_at)
    select ${form}, jsonb_build_object('stars', n % 11 / 2.0, 'source', 'fair', 'wish', 'Wish ' || n % 500), at, at
    from generate_series(1, ${sql.raw(String(count))}) n, lateral (select now() - n * interval '5 minutes' as at) moment`
  // The join has no condition, so each form gets 366 days of views, today included.
  await fill(
    submissions(large.id, 100_000),
    submissions(small.id, 10_000),
    sql`insert into sfs_form_views (form_id, day, total)
      select id, current_date - n, n % 50 from sfs_forms, generate_series(0, 365) n`,
  )

  // Page 40 at 20 a page skips 39 * 20 = 780 rows, which is the offset in the baseline.
  await figure(
    '20 of 100,000 submissions',
    () => owner.get(`${formsPath}/${large.id}/submissions?per_page=20&page=40`),
    {
      baseline: sql`select * from sfs_submissions where form_id = ${large.id} order by id desc limit 20 offset 780`,
      atMost: 50,
    },
  )
  const data = { stars: 4.5, source: 'fair', wish: 'More colors' }
  // The header changes with the run, so the runs do not arrive as one and the same browser.
  await figure(
    'Sending one',
    run => owner.post(`modules/sfs/public/forms/${large.slug}`, { data }, { 'client-browser': String(run) }),
    { atMost: 50 },
  )
  await figure('The list of forms', () => owner.get(formsPath), { atMost: 100 })
  await figure(
    'A summary of 10,000 submissions',
    () => owner.get(`modules/sfs/reports/form-summary?form_id=${small.id}`),
    {
      baseline: sql`select data from sfs_submissions where form_id = ${small.id} order by id`,
      atMostTimes: 1.5,
      atMost: 1000,
    },
  )
  // The first two queries cover all time, the last two the current month by day.
  await figure('The overview', () => owner.get('modules/sfs/reports/overview'), {
    baseline: [
      sql`select count(*) from sfs_submissions where form_id in (select id from sfs_forms)`,
      sql`select sum(total) from sfs_form_views`,
      sql`select to_char(created_at, 'MM-DD'), count(*) from sfs_submissions
        where created_at >= date_trunc('month', now()) group by 1`,
      sql`select day, sum(total) from sfs_form_views where day >= date_trunc('month', now()) group by 1`,
    ],
    atMostTimes: 1.5,
    atMost: 1000,
  })
})

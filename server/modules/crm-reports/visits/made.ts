/*
 * Reports on recorded visits: the latest ones for a map, a timeline with their outcomes, and the
 * catalogue items viewed. The map and the timeline both start from `visits` and select
 * `visitColumns`, whose ids `people` then turns into a customer and a representative. The
 * catalogue report starts from the actions of the scope itself and does not ask for visits alone.
 */
import { mostVisitsOnMap, type CallResult, type ResultData } from '@contract/crm'
import { sql } from 'drizzle-orm'
import type { GeoPoint } from '../../../core/places'
import { completeRows, one, only, record } from '../../../core/record'
import type { ReportScope } from '../../../core/report-scope'
import { actions, callRecord } from '../../calls'
import { calls, catalogueViews } from '../../calls/tables'
import { customers } from '../../customers/tables'
import { items } from '../../items/tables'
import { shortMember } from '../../team/members'
import { resultWords } from '../calls/result-words'
import { crmFigures, crmReport } from '../frame'

const visits = (scope: ReportScope) => actions(scope.asking({ is_visit: 1 }))

interface Visit {
  id: number
  created_at: string
  customer_id: number
  representative_id: number
}
/**
 * The aliases matter: `people` looks up `customer_id` and `representative_id`, and the timeline
 * sorts by `created_at` and `id`. The source must be visible as `actions` in the query.
 */
const visitColumns = sql`call_id as id, date as created_at, actions.customer_id, actions.member_id as representative_id`

const people = {
  customer: one('customer_id', () => only(record(customers), ['id', 'company_name', 'location'])),
  representative: one('representative_id', () => shortMember),
}

/** The latest visits to customers whose location is known. */
export const visitMap = crmFigures('visit-map', async scope => {
  // The comparison with an empty text also drops customers whose location is null, as null is
  // never unequal to anything in SQL. The call id settles equal dates, so the limit cuts at the
  // same place each time.
  const found = await scope.rows(sql<Visit>`
    select ${visitColumns} from ${visits(scope)}
    where customer_id in (select ${customers.id} from ${customers} where ${customers.location} <> '')
    order by date desc, call_id desc limit ${mostVisitsOnMap}`)
  // Each lookup resolves to an array with an entry for each row, so `[number]` picks the type of a
  // single entry.
  type People = { [Name in keyof typeof people]: Awaited<ReturnType<(typeof people)[Name]>>[number] }
  return (await completeRows(scope.context, people, found)) as (Visit & People)[]
})

interface Outcome {
  result: CallResult
  result_data: ResultData
  location: GeoPoint | null
  notes: string | null
  /** In seconds. */
  duration: number
}

export const visitTimeline = crmReport(
  'visit-timeline',
  scope => sql<Visit & Outcome>`
    select ${visitColumns}, actions.result, actions.location, actions.duration, ${calls.result_data}, ${calls.notes}
    from ${visits(scope)} join ${calls} on ${calls.id} = call_id`,
  {
    sort: ['created_at', 'id'],
    perPage: 20,
    fields: { ...people, call_catalogue_views: callRecord.fields.call_catalogue_views },
    sheet: [
      { key: 'id' },
      { key: 'created_at', label: 'date' },
      { key: 'customer' },
      { key: 'representative' },
      { key: 'result', states: resultWords },
      { key: 'result_data.text', label: 'details' },
      {
        key: 'duration',
        label: { en: 'Duration (minutes)', ar: 'المدة (دقيقة)' },
        // Rounds to the nearest minute: 89 seconds become 1, 90 become 2, and anything under 30
        // becomes 0.
        value: ({ duration }) => Math.round(duration / 60),
      },
      { key: 'location', value: ({ location }) => location && `${location.lat},${location.lng}` },
      { key: 'call_catalogue_views.item', label: 'item_catalogue' },
      { key: 'notes' },
    ],
  },
)

interface Viewed {
  customer_id: number
  customer_name: string
  call_id: number
  item_id: number
  item_name: string
  views: number
  seconds: number
}

/**
 * One row for each item in each call. An item viewed twice in a call, for 20 and 40 seconds, gives
 * 2 views and 60 seconds. The inner joins leave out calls without views.
 */
export const visitsCatalogueViews = crmReport(
  'visits-catalogue-views',
  scope => sql<Viewed>`
    select customer_id, customer_name, call_id, item_id, ${items.name} as item_name,
      count(*) as views, sum(seconds) as seconds
    from ${actions(scope)} join ${catalogueViews} using (call_id) join ${items} on ${items.id} = item_id
    group by 1, 2, 3, 4, 5`,
  { sort: ['customer_id', 'call_id', 'item_id'], ascending: true },
)

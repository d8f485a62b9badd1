/*
 * Checks that different reports give the same total for the same measure. One business year and
 * its expenses are stored when the module loads, and the tests only read them. Each entry of the
 * table becomes one test, which adds up the figures of its sources once as the owner and once as a
 * team leader. A source is a report and a path within its answer: one function walks through the
 * pages, the other collects the figures along the path.
 */
import { exactSum } from '@contract/values'
import { expect, test } from 'vitest'
import type { Caller } from '../../testing/company'
import { businessYear } from '../../testing/year'
import { yearExpenses } from '../../testing/year-expenses'

const year = await businessYear()
await yearExpenses(year)

/**
 * The figures at a path within an answer. `*` stands for every entry, `a+b` for both fields, `[a]` for entries that
 * have `a`.
 */
const figuresAt = (value: any, [step, ...further]: string[]): unknown[] => {
  // The path is used up, so this is the figure itself. It may be undefined, which totalOf rejects.
  if (step === undefined) return [value]
  // A condition takes up a step without going deeper. An entry with 0, false or null there adds no
  // figure, which is not the same as an undefined one.
  if (step.startsWith('[')) return value[step.slice(1, -1)] ? figuresAt(value, further) : []
  // `*` works for arrays and for objects with names as keys. With two entries in the list,
  // `data.*.a+b` gives four figures.
  const inner = step === '*' ? Object.values(value) : step.split('+').map(name => value[name])
  return inner.flatMap(entry => figuresAt(entry, further))
}

/** Adds up all pages. They are so small that every report has several. */
const totalOf = async (caller: Caller, period: string, source: string) => {
  // The first space ends the report, so neither part may contain one: `dashboard calls.*.total`
  // becomes `dashboard` and `calls.*.total`.
  const [report, place] = source.split(' ')
  const path = report.startsWith('modules/') ? report : `modules/crm/reports/${report}`
  const figures: unknown[] = []
  // `last` starts at 1 and can only grow through an answer, so a source without pages is read
  // exactly once.
  for (let page = 1, last = 1; page <= last; page++) {
    const { status, body } = await caller.get(`${path}?${period}&per_page=1&page=${page}`)
    expect(status, report).toBe(200)
    // What stands before `data.` leads to the page count: `reports.data.*.total` gives `reports`,
    // while `data.*.total` gives an empty string and so the body itself.
    const [list] = place.split(/\.?data\./)
    // Figures beside the list, such as `totals.total_collection`, come with every page. They must
    // leave `last` at 1, or they would be added once for each page.
    if (place.includes('data.')) last = (list ? body[list] : body).last_page
    figures.push(...figuresAt(body, place.split('.')))
  }
  // A field that an answer does not have fails here, with its source named, instead of spoiling
  // the sum.
  expect(figures, source).not.toContain(undefined)
  return exactSum(figures)
}

/**
 * Owner and leader are the expected totals. The period is a query string; without it, the test
 * asks for the whole of 2024.
 */
type Agreement = [measure: string, owner: number, leader: number, sources: string[], period?: string]

const march = 'month=2024-03-15'

// prettier-ignore
const agreements: Agreement[] = [
  ['sales', 2140, 1640, [
    'dashboard salesStatistics.*.sales_amount',
    'member-statistics reports.data.*.first_sales+sales_orders_sum_sales',
    'member-statistics salesStatistics.sales_amount',
    'member-client-sales reports.data.*.total_sales_item_amount',
    'area-sales-statistics records.data.*.total_sales',
    'country-sales-statistics records.data.*.total_sales',
    'client-category-sales reports.data.*.total_sales',
    'client-marketing-agency-sales reports.data.*.total_sales_item_amount',
    'sources-sales reports.*.amount',
    'industry-sales sales.*.total_sales',
    'item-categories-sales data.*.total_price',
    'members-monthly-sales sales.*.*.amount',
    'monthly-sales-compare sales.*.total',
    'target-progress data.*.sales_amount',
    'client-call-sales reports.data.*.sale_items_amount',
    'items-sales data.*.total_price',
  ]],
  ['collection', 890, 390, [
    'member-statistics reports.data.*.first_collection+completed_scheduled_payments_sum_amount',
    'member-statistics totals.total_collection',
    'member-client-sales agencyCollections.*.total_sales_collection',
    'area-sales-statistics callsCollection.*.total_collection',
    'country-sales-statistics callsCollection.*.total_collection',
    'client-category-sales payments.*.total_collection',
    'client-marketing-agency-sales agencyCollections.*.total_sales_collection',
    'sources-sales reports.*.total_collection',
    'industry-sales collection.*.total_collection',
    'item-categories-sales data.*.total_collection',
    'members-monthly-sales collection.*.*.amount',
    'monthly-sales-compare collection.*.total',
    'target-progress data.*.collection_amount',
  ]],
  ['cost', 1080, 780, [
    'dashboard salesStatistics.*.total_cost',
    ...['members', 'clients', 'items'].map(by => `${by}-net-profit data.*.total_cost`),
  ]],
  ['sales without tax', 1800, 1300, [
    ...['members', 'clients'].map(by => `${by}-net-profit data.*.total_sales`),
    'items-net-profit data.*.total_price',
  ]],
  ['profit', 720, 520, [
    'dashboard salesStatistics.*.profit',
    ...['members', 'clients', 'items'].map(by => `${by}-net-profit data.*.net_profit`),
  ]],
  ['what is due', 712, 712, [
    'dashboard salesStatistics.*.due_amount',
    'member-client-sales reports.data.*.total_sales_due_amount',
    'sales-order-source-analytics reports.data.*.total_sales_due_amount',
    'client-call-sales reports.data.*.sales_remaining',
  ]],
  ['what is overdue', 212, 212, ['dashboard salesOverDueCollection', 'client-overdue reports.data.*.total_overdue']],
  ['actions', 8, 5, [
    'dashboard calls.*.total',
    'member-statistics reports.data.*.crm_calls_count+crm_visits_count',
    'area-call-statistics records.data.*.crm_call_actions_count+crm_call_visit_count',
    'call-results reports.*.calls',
    'call-sources *.calls',
    'target-progress data.*.total_calls',
  ]],
  ['new clients', 3, 2, [
    'dashboard clients.*.total',
    'client-status company_states.*.total',
    'client-status crm_progress.*.total',
    'country-clients data.*.total',
    'clients-evaluation *.*.clients_count',
  ]],
  ['the cost of leads', 450, 370, [
    'dashboard leads.*.total_cost',
    'sources-sales leadsReports.*.amount',
    'area-sales-statistics leads.*.total_cost',
    'leads-campaign-sales costs.*.amount',
  ]],
  ['delayed actions', 2, 1, ['member-delayed-actions *', 'modules/crm/delayed-actions total']],
  ['planned visits', 6, 4, [
    'planned-visit-coverage *.total_visits',
    'area-planned-visits-coverage comparisons.*.total_visits',
    'member-visit-overview visitPlanStatistics.*.total_visits',
  ], march],
  ['those that were made', 2, 2, [
    'planned-visit-coverage *.[is_completed].total_visits',
    'area-planned-visits-coverage comparisons.*.[is_visited].total_visits',
    'member-visit-overview visitPlanStatistics.*.[is_visited].total_visits',
  ], march],
  ['expenses', 1000.75, 500.75, [
    ...['categories', 'members', 'customers'].map(by => `expense-${by} reports.data.*.total`),
    'monthly-sales-compare expenses.*.total',
  ]],
]

// The entry is spread into arguments, and the title takes the first three in order. The rest
// parameter gathers them again.
test.each(agreements)('all reports agree on %s: %d for the owner, %d for a team leader', async (...agreement) => {
  const [, all, ofTeam, sources, period = 'date_range[]=2024-01-01&date_range[]=2024-12-31'] = agreement
  // All sums are collected before the comparison, so a failure shows each source that differs and
  // not just the first.
  const found: Record<string, number[]> = {}
  for (const source of sources)
    found[source] = [await totalOf(year.owner, period, source), await totalOf(year.mona, period, source)]
  // The same pair is expected of each source, for instance [2140, 1640] for everything listed
  // under sales.
  expect(found).toEqual(Object.fromEntries(sources.map(source => [source, [all, ofTeam]])))
})

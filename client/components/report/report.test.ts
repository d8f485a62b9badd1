/*
 * Checks reports from the request to the drawn table, with a fake server in place of the real one.
 * `openReport` makes the bare state of a report and `openPage` draws a whole page around it; both
 * hand back `asked`, the list of parameters that reached the server, so that tests can judge
 * requests by number, order and content. `shown` turns a drawn table into lines of text for the
 * pivot and band tables, which share the `sales` entries. The remaining tests call plain functions
 * for periods, branches, exported tables, chart runs and routes. Expected texts are message keys,
 * not translations.
 */
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { runOf } from '@/components/charts/builders'
import { tableOfColumns } from '@/components/export/table'
import {
  branchFilter,
  dateRangeFilter,
  monthFilter,
  needed,
  textFilter,
  yearFilter,
} from '@/components/filter/catalogue'
import type { Columns } from '@/components/list/columns'
import { transport } from '@/core/http'
import { installMixin } from '@/core/mixin'
import { reportPages } from '@/core/router/report-pages'
import { useAuthStore } from '@/core/stores/auth'
import { useBranchStore } from '@/core/stores/branch'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import BandTable from './BandTable.vue'
import { branchOf, periodOf } from './period'
import PivotTable from './PivotTable.vue'
import ReportPage from './ReportPage.vue'
import { useReport, type ReportOptions } from './use-report'

/**
 * The parameters are noted before `answer` runs, so a request that fails is in `asked` too. The
 * spy gives the same result for whichever right is asked about.
 */
const openReport = (answer: (params: any) => unknown, options?: Partial<ReportOptions<any>>, allowed = true) => {
  const asked: any[] = []
  fakeServer({ 'GET sales': ({ params }: any) => (asked.push(params), answer(params)) })
  vi.spyOn(useAuthStore(), '$can').mockReturnValue(allowed)
  return { asked, report: useReport('sales', { can: 'crm_view_reports', ...options }) }
}
/**
 * The only row has the page number as its id, so the rows tell which page was answered.
 */
const page = (current_page: number) => ({ data: [{ id: current_page }], current_page, last_page: 3 })

// The paginator is what surrounds the rows if it has a `current_page`, otherwise the answer's
// `pagination`. A bare array has neither, so its last page is undefined while its rows are still
// found.
test.each([
  [undefined, page(1), 3],
  ['records', { records: page(1), total: 5 }, 3],
  [undefined, { data: [{ id: 1 }], pagination: { last_page: 3 } }, 3],
  [undefined, [{ id: 1 }], undefined],
])('finds rows and pages under %s of %j', async (rows, answer, pages) => {
  const { report } = openReport(() => answer, { rows })
  await report.load()
  expect([report.rows, report.pagination?.last_page]).toEqual([[{ id: 1 }], pages])
})

// Loading stores the parameters in `askedWith`. The watcher compares the changed week with them,
// finds them equal and does not load again.
test('a parameter that changes just before the first request does not bring a second one', async () => {
  const week = ref(1)
  const { report, asked } = openReport(() => [], { params: () => ({ week: week.value }) })
  week.value = 2
  await report.load()
  expect(asked).toHaveLength(1)
})

// The parts follow the order of the filters, and the text filter adds nothing. Months count from
// 0, so month 0 becomes 01. A range with an empty end gets "from" instead of a second date.
test.each([
  [{}, 'shared.date_range: shared.all_time'],
  [{ date_range: ['2026-01-31T12:00:00', '2026-03-01T12:00:00'] }, 'shared.date_range: 2026/01/31 - 2026/03/01'],
  [{ date_range: ['2026-01-31T12:00:00', null] }, 'shared.date_range: shared.from 2026/01/31'],
  [{ month: { month: 0, year: 2026 }, year: 2025 }, 'shared.month: 2026/01 · shared.year: 2025'],
])('asked with %j it says that it covers "%s"', (answered, text) =>
  expect(periodOf([textFilter('name', 'name'), dateRangeFilter(), monthFilter(), yearFilter()], answered)).toBe(text),
)

// Ids are compared as texts, so "2" finds the branch with the number 2. Without an id the name
// comes from the filter's placeholder, here the working branch.
test('it names its branch, also while the filter is folded and has loaded nothing', () => {
  useBranchStore().known = [{ id: 2, name: 'Alexandria' }]
  useBranchStore().setLocalBranch({ id: 1, name: 'Cairo' })
  expect(['all', '2', undefined].map(branch_id => branchOf([branchFilter()], { branch_id }))).toEqual([
    'shared.branch: shared.all_branches',
    'shared.branch: Alexandria',
    'shared.branch: Cairo',
  ])
})

// Loading ends quietly without the right, but a download rejects, so a caller has to handle that.
test('without the right nothing is asked for or exported', async () => {
  const { report, asked } = openReport(() => [], {}, false)
  await report.load()
  await expect(report.download({ export: true })).rejects.toThrow()
  expect(asked).toEqual([])
})

// Page 3 is loaded first so that a return to page 1 is visible in the next two requests. The tick
// lets the watcher of the parameters ask before the filter changes again.
test('sorts and switches begin at page 1, and a failure keeps the answer with the filters that it belongs to', async () => {
  const detailed = ref(false)
  const answer = (params: any) => (params.area === 'lost' ? Promise.reject(failure(500)) : page(params.page))
  const { report, asked } = openReport(answer, { params: () => ({ detailed: detailed.value }) })
  await report.filter({ area: 'Giza' })
  await report.load(3)
  await report.sortBy({ key: 'total', descending: true })
  detailed.value = true
  await nextTick()
  await report.filter({ area: 'lost' })
  await vi.waitFor(() => expect(report.failed).toBe(true))
  // The slice leaves out the first request, made by the filter, and the last one, which fails.
  expect(asked.slice(1, 4)).toEqual([
    { page: 3, area: 'Giza', detailed: false },
    { page: 1, area: 'Giza', detailed: false, sort_by: 'total', sort_desc: 'desc' },
    { page: 1, area: 'Giza', detailed: true, sort_by: 'total', sort_desc: 'desc' },
  ])
  // The failed request throws before the state is replaced. So `answered` still says Giza, and it
  // includes the switch but neither page nor order.
  expect([report.rows, report.answered]).toEqual([[{ id: 1 }], { area: 'Giza', detailed: true }])
})

/**
 * The report is made during the component's setup, so its watchers belong to the page, and
 * `opened` has a value only after mounting. The given props come last and can replace the columns.
 */
const openPage = async (props: object, slots?: object) => {
  let opened!: ReturnType<typeof openReport>
  const Page = defineComponent(() => {
    opened = openReport(({ page: number }) => page(number ?? 1))
    return () =>
      h(ReportPage as any, { report: opened.report, columns: [{ key: 'id', title: 'id' }], ...props }, slots as any)
  })
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: Page }] })
  const { root } = mount(Page, {}, {}, router, installMixin)
  await vi.waitFor(() => expect(opened.report.loading).toBe(false))
  return { ...opened, root }
}

// Without a filter for branches, the page asks for all of them. An empty required filter or
// `manual` holds back the opening request.
test.each([
  [{ filters: [{ ...textFilter('area', 'area'), default: 'Giza' }] }, [{ page: 1, branch_id: 'all', area: 'Giza' }]],
  // With a filter for branches, the working branch is used until another one is chosen.
  [{ filters: [textFilter('branch_id', 'branch')] }, [{ page: 1, branch_id: null }]],
  [{ filters: [needed(textFilter('area', 'area'))] }, []],
  [{ filters: [textFilter('area', 'area')], manual: true }, []],
])('a page with %j opens by asking for %j', async (props, requests) =>
  expect((await openPage(props)).asked).toEqual(requests),
)

// The inputs stand in the order of the filters, so index 1 is the name. The required area stays
// empty, and a second report with the same path takes the place of the reloaded page.
test('what was chosen before a required filter is still there after a reload', async () => {
  const filters = [needed(textFilter('area', 'area')), textFilter('name', 'name')]
  const { root, report } = await openPage({ filters })
  const input = root.querySelectorAll('input')[1]
  input.value = 'Nile'
  input.dispatchEvent(new Event('input', { bubbles: true }))
  await vi.waitFor(() => expect(report.payout.name).toBe('Nile'))
  await nextTick()
  dispatchEvent(new PopStateEvent('popstate'))
  expect(useReport('sales', { can: 'crm_view_reports' }).payout).toEqual({ area: null, name: 'Nile' })
})

// The paper is sought in the whole document, because the preview need not be inside the page's
// root.
test('a body of its own is told when it stands on paper', async () => {
  const body = ({ print }: { print: boolean }) => (print ? 'on paper' : 'on the screen')
  const { root } = await openPage({ export: { pdf: 'preview' } }, { default: body })
  root.querySelector<HTMLElement>('.buttons button')!.click()
  await vi.waitFor(() => expect(document.querySelector('.report-paper')?.textContent).toContain('on paper'))
})

test('the spreadsheet is asked for by the filters, and saved under its name', async () => {
  const { root, asked } = await openPage({
    filters: [{ ...textFilter('area', 'area'), default: 'Giza' }],
    export: { button: 'sales.xlsx' },
  })
  const saved = vi.spyOn(transport, 'saveFile').mockResolvedValue()
  root.querySelector<HTMLElement>('.buttons button')!.click()
  await vi.waitFor(() => expect(saved).toHaveBeenCalledWith(expect.anything(), 'sales (Quorvantis).xlsx'))
  // Entry 0 is the request that opened the page; the export is the second one.
  expect(asked[1]).toEqual({ page: 1, export: true, branch_id: 'all', area: 'Giza' })
})

/**
 * Mona's entries are not adjacent, which tests the grouping, and 0.1 + 0.2 tests that the sum is
 * shown as 0.3 despite floating point.
 */
const sales = [
  { member: 'Mona', month: 1, total: 0.1 },
  { member: 'Karim', month: 2, total: 5 },
  { member: 'Mona', month: 1, total: 0.2 },
  { member: 'Mona', month: 3, total: 7 },
]
const shown = (component: any, props: Record<string, unknown>) => {
  const { root } = mount(component, props)
  return [...root.querySelectorAll('tbody tr, tfoot tr')].map(row =>
    [...row.children].map(cell => cell.textContent!.trim()).join('|'),
  )
}

// Month 3 is not among the fixed columns, so Mona's 7 is missing from her total and from the last
// row: 0.3 + 5 = 5.3.
test('a pivot table adds up what it shows, down and across', () => {
  const fixed = [1, 2].map(key => ({ key, title: String(key) }))
  const axes = { rows: { key: 'member' }, columns: { key: 'month', fixed }, measures: [{ key: 'total' }] }
  expect(shown(PivotTable, { entries: sales, title: 'shared.member', ...axes })).toEqual([
    'Mona|0.3|--|0.3',
    'Karim|--|5|5',
    'shared.total|0.3|5|5.3',
  ])
})

const columns: Columns<(typeof sales)[number]> = [
  { key: 'member', title: 'shared.member' },
  { key: 'month', title: 'shared.month', group: 'shared.sales', kind: 'number' },
  { key: 'total', title: 'shared.amount', group: 'shared.sales', kind: 'amount', sum: true },
]

// The member's cell spans its band, so later lines lack it. Mona's spans 4 rows: three entries and
// their sum, 0.1 + 0.2 + 7 = 7.3. The last line adds both bands.
test('a band holds the rows of its member and their sum', () => {
  const rows = ['Mona|1|0.1', '1|0.2', '3|7', 'shared.total|7.3', 'Karim|2|5', 'shared.total|5', 'shared.total||12.3']
  expect(shown(BandTable, { rows: sales, by: 'member', columns })).toEqual(rows)
  expect(document.querySelector('td[rowspan]')!.getAttribute('rowspan')).toBe('4')
})

// The two grouped columns share a head above their own, while the member's head spans both lines.
// Only the column with `sum` gets a total, 0.1 + 5 = 5.1; the month's stays empty.
test('a table leaves with its heads, and with numbers for amounts', () =>
  expect(tableOfColumns(columns, sales.slice(0, 2))).toMatchObject({
    columns: [
      [{ rowSpan: 2 }, { content: 'shared.sales', colSpan: 2 }],
      [{ content: 'shared.month' }, { content: 'shared.amount' }],
    ],
    rows: [
      ['Mona', 1, 0.1],
      ['Karim', 2, 5],
      ['shared.total', '', 5.1],
    ],
    counts: [0, 1],
  }))

// The late hour of the first day must not cost the last one: counting in whole steps from 23:00
// would pass midnight of March 1. The leap day is included.
test('a run has both its ends', () => {
  expect(runOf('month', '2024-11-30', '2025-01-01')).toEqual(['2024-11', '2024-12', '2025-01'])
  expect(runOf('day', '2024-02-28T23:00', '2024-03-01', 'D')).toEqual(['28', '29', '1'])
})

// Names join the prefix and the path with underscores. The parameter `:kind` stays in the path but
// is left out of the name, and the menu uses that name as its key.
test('a line declares a report with its route and its entries in the menu', () => {
  const load = async () => ({ default: {} })
  const entries = [{ label: 'shared.treasury', params: { kind: 'treasury' } }]
  const { routes, menu } = reportPages(
    'gf',
    { can: 'gf_view_reports' },
    { 'treasury-statement': load, 'wallets/:kind': [load, { entries }] },
  )
  expect(routes).toMatchObject([
    {
      path: 'reports/treasury-statement',
      name: 'gf_reports_treasury_statement',
      title: 'gf.reports_treasury_statement',
      permissions: ['gf_view_reports'],
    },
    { path: 'reports/wallets/:kind', name: 'gf_reports_wallets' },
  ])
  expect(menu.children).toMatchObject([
    { key: 'gf_reports_treasury_statement' },
    { key: 'gf_reports_wallets', ...entries[0] },
  ])
})

/*
 * Crosses call results with either agencies or members, as a list of cells for the page and as a
 * table for a spreadsheet. The choice of columns is made once, when the report is defined. `grid`
 * reads the cells and the customer count of each column, and `sheet` starts from the same `grid`
 * and turns its rows so that a result becomes one line. The customers in the total line are read
 * apart, because a customer with several results would be added up more than once.
 */
import { callResults } from '@contract/crm'
import { sumOf } from '@contract/values'
import type { SQL } from 'drizzle-orm'
import type { ReportScope } from '../../../core/report-scope'
import { knownLabel } from '../../../core/texts'
import { memberName } from '../../team/member-name'
import { crmFigures } from '../frame'
import { measures } from '../measures'
import { overall, totals } from '../totals'
import { resultWords } from './result-words'

interface Entry {
  result: string
  total: number
  total_clients: number
  marketing_provider?: string | null
  representative_id?: number
  representative_name?: string
}

/**
 * Keys are the field names in the answer, values the dimensions that `totals` groups by.
 */
const dimensions = { marketing_provider: 'marketing_provider', representative_id: 'member_id' }
const total_clients = measures.contacted

/** How many actions and customers had each result, for each agency or member. */
export const resultGrid = <Slug extends string>(slug: Slug, across: keyof typeof dimensions) => {
  const column = { [across]: dimensions[across] }
  const ofMembers = across === 'representative_id'
  const heading = ofMembers ? 'representative_name' : across

  const grid = async (scope: ReportScope) => {
    const entries = totals(
      scope,
      { ...column, result: 'result' },
      { total: measures.actions, total_clients },
      (group: Record<string, SQL>) => Object.fromEntries(ofMembers ? [[heading, memberName(group[across])]] : []),
    )
    return {
      reports: await scope.sorted(entries as SQL as SQL<Entry>, { sort: [heading, across, 'result'], ascending: true }),
      /** A customer with several results counts only once here. */
      totalCustomers: await scope.keyed(
        totals(scope, column, { total_clients }) as SQL as SQL<Pick<Entry, typeof across | 'total_clients'>>,
        across,
      ),
    }
  }

  /** The same grid as on the page, but with separate columns for actions and customers. */
  const sheet = async (scope: ReportScope) => {
    const { reports, totalCustomers } = await grid(scope)
    const everybody = await overall(scope, { total_clients })
    // The rows are sorted by heading first, so the columns of the sheet follow that order. A null
    // key gets a column of its own.
    const heads = new Map(reports.map(entry => [entry[across], entry[heading]]))
    type Key = Entry[typeof across]
    // Null is a real column (no agency) and undefined means all columns, so `key` must not be
    // tested for truth.
    const of = (result?: string, key?: Key) =>
      reports.filter(entry => (!result || entry.result === result) && (key === undefined || entry[across] === key))
    const customersOf = (key?: Key) => (key === undefined ? everybody : totalCustomers[key ?? '']).total_clients
    const line = (result?: string) => ({
      result: result ?? 'total',
      counts: [...heads.keys(), undefined].map(key => ({
        actions: sumOf(of(result, key), 'total'),
        customers: result ? sumOf(of(result, key), 'total_clients') : customersOf(key),
      })),
    })

    const word = (name: string) => knownLabel(scope.context.locale, name)!
    // `place` is the position in `counts`, so both lists must keep the order of `heads` with the
    // total last. Two members give six columns here: two for each member and two for the total.
    const columns = [...heads.values(), word('total')].flatMap((head, place) => {
      const name = head ?? word('unknown')
      const group = { en: name, ar: name }
      return (['actions', 'customers'] as const).map(key => ({
        key,
        group,
        value: (row: ReturnType<typeof line>) => row.counts[place][key],
      }))
    })
    return {
      columns: [{ key: 'result' as const, states: resultWords }, ...columns],
      rows: [...callResults.filter(result => of(result).length).map(line), line()],
    }
  }

  return crmFigures(slug, grid, { sheet })
}

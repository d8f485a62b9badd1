import { and, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { asNames } from './query'
import type { ReportScope } from './report-scope'

/** A subquery that can follow `from` or `join` directly. Its columns are fields of this object. */
export type Fact<Columns> = SQL & { readonly [Name in keyof Columns]: SQL }

/** The columns of a query that returns these values under their names. */
export const namedColumns = (columns: Record<string, SQLWrapper>) =>
  sql.join(
    Object.entries(columns).map(([field, value]) => sql`${value} as ${sql.identifier(field)}`),
    sql`, `,
  )

/**
 * Rows for reports to group: one for each record that the caller may see and asks for. A source is everything that
 * follows `from`; if there are several, the fact has the rows of all of them. The database works out only the columns and
 * left joins that a report uses, so use left joins even for rows that always exist. With several sources it does so only if
 * each column has the same type in all of them.
 */
export const fact = <Columns extends Record<string, SQLWrapper>>(name: string, columns: Columns, ...sources: SQL[]) => {
  const alias = sql.identifier(name)
  const fields = Object.keys(columns).map(field => [field, sql`${alias}.${sql.identifier(field)}`])
  const rows = sources.map(source => sql`select ${namedColumns(columns)} from ${source}`)
  const subquery = sql`(${sql.join(rows, sql` union all `)}) ${alias}`
  return Object.assign(subquery, Object.fromEntries(fields)) as Fact<Columns>
}

/** Returns nothing if the report's query does not ask for this filter. */
type Filter<Subject> = (scope: ReportScope, subject: Subject) => SQL | undefined

const filtersJoinedBy =
  (join: typeof and) =>
  <Subject = void>(...filters: Filter<Subject>[]) =>
    Object.assign(
      (scope: ReportScope, subject: Subject) => join(...filters.map(filter => filter(scope, subject))) ?? sql`true`,
      { add: (filter: Filter<Subject>) => void filters.push(filter) },
    )

/** Filters that several facts share. Apps further up `add` their own. A row must pass all of them. */
export const factFilters = filtersJoinedBy(and)

/** The same, but a row needs to pass only one of them. */
export const alternativeFilters = filtersJoinedBy(or)

/** Rows that have the value which the caller has chosen, for a field that is worked out. */
export const chosenAs = ({ context }: ReportScope, field: string, value: SQLWrapper) => {
  const chosen = asNames(context.query[field])
    .map(String)
    .filter(entry => entry !== 'all')
  return chosen.length ? sql`${value} in ${chosen}` : undefined
}

/** A moment for facts: the moment itself, and its day and month ("2026-03") on the caller's calendar. */
export const factDates = (scope: ReportScope, moment: SQLWrapper) => ({
  date: moment,
  day: sql`${scope.local(moment)}::date`,
  month: sql`to_char(${scope.local(moment)}, 'YYYY-MM')`,
})

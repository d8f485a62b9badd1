import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { ReportScope } from '../../core/report-scope'
import { customerDimensions } from '../customers'
import { customers } from '../customers/tables'
import type { Measure } from './measures'

type Named = 'customer_name' | 'item_name' | 'day' | 'month' | 'status' | 'action_type' | 'payment_type'
type Flag = `is_${string}` | `has_${string}`

/** The name of a column that all the facts have, or a value worked out from their columns. */
export type Dimension = string | ((fact: Record<string, SQL>) => SQL)

type ValueOf<D> = D extends (fact: never) => SQL<infer Value>
  ? Value
  : D extends `${string}_id`
    ? number | null
    : D extends Flag
      ? boolean
      : D extends Named
        ? string
        : string | null

type Dimensions = readonly string[] | Record<string, Dimension>

type Keys<By> = By extends readonly (infer Name extends string)[]
  ? { [K in Name]: ValueOf<K> }
  : { -readonly [K in keyof By]: ValueOf<By[K]> }

type Group<By, Measures> = Keys<By> & Record<keyof Measures, number>
type Values<Columns> = { [K in keyof Columns]: Columns[K] extends SQL<infer Value> ? Value : never }

const itemDimensions: unknown[] = ['item_id', 'item_name', 'item_category_id', 'line_id']

const columnOf = (fact: SQL, dimension: Dimension) => {
  const columns = fact as unknown as Record<string, SQL>
  const column = typeof dimension === 'string' ? columns[dimension] : dimension(columns)
  if (!column) throw new Error(`A fact has no column ${dimension}`)
  return column
}

const list = (parts: SQL[]) => sql.join(parts, sql`, `)
const groupBy = (keys: SQL[]) => (keys.length ? sql`group by ${list(keys)}` : undefined)
const named = (value: SQL, name: string) => sql`${value} as ${sql.identifier(name)}`

/**
 * If `customer_id` is among the dimensions, other properties of the customer do not divide the groups further. So they
 * are looked up afterwards, once for each group.
 */
const partedByCustomer = (all: [string, Dimension][]) => {
  const [customerKey] = all.find(([, dimension]) => dimension === 'customer_id') ?? []
  const columns: Record<string, SQLWrapper | undefined> = customerKey ? customerDimensions : {}
  const column = (dimension: Dimension) => (typeof dimension === 'string' ? columns[dimension] : undefined)
  return {
    customerKey,
    dimensions: all.filter(([, dimension]) => !column(dimension)),
    ofCustomer: all.flatMap(([name, dimension]): [string, SQL][] =>
      column(dimension) ? [[name, sql`${column(dimension)}`]] : [],
    ),
  }
}

/**
 * Shows measures side by side, from any facts. A group has a row if one of its measures is not 0. Records without the
 * dimension form a group too. Without dimensions there is exactly one row. `more` adds columns, such as names.
 *
 *     totals(scope, ['member_id'], { total_sales: measures.sales }, group => ({ name: memberName(group.member_id) }))
 *     totals(scope, { create_month: 'month' }, { amount: measures.collection })
 */
export const totals = <
  const By extends Dimensions,
  Measures extends Record<string, Measure>,
  More extends Record<string, SQL> = Record<never, never>,
>(
  scope: ReportScope,
  by: By,
  measures: Measures,
  more?: (group: Record<keyof Group<By, Measures>, SQL>) => More,
) => {
  const { dimensions, customerKey, ofCustomer } = partedByCustomer(
    Array.isArray(by) ? by.map(name => [name, name]) : Object.entries(by),
  )
  const figures = Object.entries(measures)
  const byItem = dimensions.some(([, dimension]) => itemDimensions.includes(dimension))
  const places = dimensions.map((_, index) => sql.raw(String(index + 1)))

  const parts = [...new Set(figures.map(([, { source }]) => source))].map(source => {
    const fact = source(scope, { byItem })
    const columns = [
      ...dimensions.map(([name, dimension]) => named(columnOf(fact, dimension), name)),
      ...figures.map(([name, measure]) => named(measure.source === source ? measure.total(fact) : sql`0`, name)),
    ]
    const finer = figures.flatMap(([, { per, source: own }]) => (per && own === source ? columnOf(fact, per) : []))
    return sql`select ${list(columns)} from ${fact} ${groupBy([...places, ...finer])}`
  })
  const inPieces = parts.length > 1 || figures.some(([, { per }]) => per)
  // Reports on customers or items have their own order, and sorting so many rows here would be wasted.
  const inOrder = places.length && !customerKey && !byItem ? sql`order by ${list(places)}` : undefined
  // Dividing orders into shares leaves tiny amounts far below a cent.
  const whole = (name: string) =>
    sql`round(coalesce(${inPieces ? sql`sum(${sql.identifier(name)})` : sql.identifier(name)}, 0)::numeric, 6)`
  const added = list([
    ...dimensions.map(([name]) => sql`${sql.identifier(name)}`),
    ...figures.map(([name]) => named(whole(name), name)),
  ])

  const group: Record<string, SQL> = Object.fromEntries([
    ...[...dimensions, ...figures].map(([name]) => [name, sql`totals.${sql.identifier(name)}`]),
    ...ofCustomer,
  ])
  const further = [...ofCustomer, ...Object.entries(more?.(group as never) ?? {})].map(([name, value]) =>
    named(value, name),
  )
  const anyFigure = sql.join(
    figures.map(([name]) => sql`${group[name]} <> 0`),
    sql` or `,
  )
  return sql<Group<By, Measures> & Values<More>>`
    select ${list([sql`totals.*`, ...further])}
    from (select ${added} from (${sql.join(parts, sql` union all `)}) parts ${groupBy(inPieces ? places : [])} ${inOrder}) totals
    ${customerKey ? sql`left join ${customers} on ${customers.id} = ${group[customerKey]}` : undefined}
    ${dimensions.length ? sql`where ${anyFigure}` : undefined}`
}

/** One row with the measures for all records together. */
export const overall = <Measures extends Record<string, Measure>>(scope: ReportScope, measures: Measures) =>
  scope.row(totals(scope, [], measures)) as Promise<Record<keyof Measures, number>>

/** Returns the name of a group, as `memberName` does. The default is the value of the dimension itself. */
export type NameOf = (key: SQL) => SQL<string | null>

/**
 * One measure for each group, by the group's name, the highest first. Charts use this form. Groups with the same name
 * are added up.
 */
export const totalsByName = async (scope: ReportScope, dimension: Dimension, value: Measure, nameOf?: NameOf) => {
  const groups = totals(scope, { id: dimension }, { value }, ({ id }) => ({ name: nameOf?.(id) ?? id }))
  return scope.map(sql<{ key: unknown; value: number }>`
    select coalesce(name::text, '') as key, sum(value) as value from (${groups}) groups group by 1 order by 2 desc, 1`)
}

/**
 * One measure by days or months for each name. The parameters name the two fields. Groups with the same name are added
 * up.
 */
export const runsByName = async <When extends string, Amount extends string>(
  scope: ReportScope,
  dimension: Dimension,
  value: Measure,
  run: { each: 'day' | 'month'; fields: [When, Amount]; nameOf?: NameOf },
) => {
  const groups = totals(scope, { id: dimension, time: run.each }, { value }, ({ id }) => ({
    name: run.nameOf?.(id) ?? id,
  }))
  const [when, amount] = run.fields
  return scope.map(sql<{ key: unknown; value: (Record<When, string> & Record<Amount, number>)[] }>`
    select key, jsonb_agg(jsonb_build_object(${when}::text, time, ${amount}::text, value) order by time) as value
    from (select coalesce(name::text, '') as key, time, sum(value) as value from (${groups}) groups group by 1, 2) runs
    group by 1 order by sum(value) desc, 1`)
}

import { plainLetters } from '@contract/letters'
import { isTruthy } from '@contract/values'
import { and, gte, inArray, isNull, lte, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { markOf } from '../columns'
import type { Context } from '../context'
import { asBorder, asDay } from '../dates'
import { holdsNumber } from '../input'
import { asList, asNames } from '../query'
import { contains, plainOf } from '../search'

// Conditions for what a query asks of a list. What asks for nothing gives no condition.

/** Texts that people have written, rather than one of some fixed words. */
export const holdsNames = (column: PgColumn) =>
  column.columnType === 'PgText' && !column.enumValues?.length && !markOf(column).kind

/** The column has one of these values. */
export const equals = (column: PgColumn, value: unknown): SQL | undefined => {
  const values = holdsNames(column) ? asNames(value) : asList(value)
  const read = column.dataType === 'boolean' ? values.map(isTruthy) : values
  if (column.dataType === 'number' && read.some(entry => !holdsNumber(column, Number(entry)))) return sql`false`
  return read.length ? inArray(column, read) : undefined
}

const textsOf = (column: PgColumn) =>
  markOf(column).kind === 'localText' ? [sql`(${column}->>'en')`, sql`(${column}->>'ar')`] : [sql`${column}::text`]

/** One of the columns contains this text. */
export const matches = (columns: PgColumn[], text: unknown): SQL | undefined => {
  if (typeof text !== 'string' || !text.trim()) return undefined
  return or(...columns.flatMap(textsOf).map(value => contains(value, text)))
}

/**
 * For sorting: true unless one of the columns is exactly this text, however its letters are typed. So whoever types a whole
 * code gets that record first.
 */
export const isOther = (columns: PgColumn[], text: unknown) => {
  const typed = typeof text === 'string' ? plainLetters(text.trim()) : ''
  const same = columns.flatMap(textsOf).map(value => sql`${plainOf(value)} = ${typed}`)
  return sql<boolean>`(${or(...same) ?? sql`false`}) is not true`
}

/**
 * Finds records by the texts of another one that they name: `byTextOf(orders.customer_id, [customers.company_name])`
 * finds orders by their customer's name.
 */
export const byTextOf = (reference: PgColumn, columns: PgColumn[]) => (text: unknown) => {
  const found = matches(columns, text)
  return found && sql`${reference} in (select id from ${columns[0].table} where ${found})`
}

/** The first and the last moment or day of a range, as this column stores them. */
const bordersOf = ({ columnType }: PgColumn, value: unknown, context: Context) =>
  asList(value).map((border, index) =>
    columnType === 'PgDateString' ? asDay(border, context) : asBorder(border, context, index > 0),
  )

/** The column lies between two moments or days, including the last one. A single one is the beginning. */
export const during = (column: PgColumn, value: unknown, context: Context): SQL | undefined => {
  const [from, to] = bordersOf(column, value, context)
  return and(from ? gte(column, from) : undefined, to ? lte(column, to) : undefined)
}

/** What lasts from one column to the other does so at some time of the range. Without an end it still goes on. */
export const running = (start: PgColumn, end: PgColumn, value: unknown, context: Context): SQL | undefined => {
  const [from, to] = bordersOf(start, value, context)
  const lasts = from ? or(gte(end, from), end.notNull ? undefined : isNull(end)) : undefined
  return and(lasts, to ? lte(start, to) : undefined)
}

/** The branch that the query asks for, or otherwise the one of the request's header. "all" stands for every branch. */
export const inWorkingBranch = ({ query, branch }: Context, column?: PgColumn) => {
  const wanted = column && (query.branch_id || branch)
  return wanted && wanted !== 'all' ? equals(column, wanted) : undefined
}

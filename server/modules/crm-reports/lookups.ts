import { sql, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import type { LocalText } from '../../core/columns'

/** For use inside a query: the name of an area, category or the like, in both languages. */
export const namesOf = (table: PgTable & Record<'id' | 'name', PgColumn>, id: SQLWrapper) =>
  sql<LocalText | null>`(select ${table.name} from ${table} where ${table.id} = ${id})`

export const fieldsOf = <Row, Field extends keyof Row>(row: Row, ...fields: Field[]) =>
  Object.fromEntries(fields.map(field => [field, row[field]])) as Pick<Row, Field>

/**
 * Makes an object of rows by the value of one column, with some of their figures. The row without a value gets the key
 * `without`.
 */
export const lookup = <Row, Field extends keyof Row>(rows: Row[], key: keyof Row, fields: Field[], without = '') =>
  Object.fromEntries(rows.map(row => [String(row[key] || without), fieldsOf(row, ...fields)]))

import { sql, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import type { LocalText } from '../../core/columns'

/** The name in both languages of an area, a category or the like, inside a query. */
export const namesOf = (table: PgTable & Record<'id' | 'name', PgColumn>, id: SQLWrapper) =>
  sql<LocalText | null>`(select ${table.name} from ${table} where ${table.id} = ${id})`

export const fieldsOf = <Row, Field extends keyof Row>(row: Row, ...fields: Field[]) =>
  Object.fromEntries(fields.map(field => [field, row[field]])) as Pick<Row, Field>

/** Some figures of each row by one of its columns; the row without a value stands under `without`. */
export const lookup = <Row, Field extends keyof Row>(rows: Row[], key: keyof Row, fields: Field[], without = '') =>
  Object.fromEntries(rows.map(row => [String(row[key] || without), fieldsOf(row, ...fields)]))

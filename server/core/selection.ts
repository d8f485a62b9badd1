import { getTableColumns, is, sql, type SQL, type Table } from 'drizzle-orm'
import { PgColumn, PgDialect } from 'drizzle-orm/pg-core'

interface Selecting extends Pick<PgDialect, 'sqlToQuery'> {
  buildSelection(fields: { field: unknown }[], options?: { isSingleTable?: boolean }): SQL
}

/** The columns of a table for `select`, with or without the table's name before each. */
const written = { withTable: new WeakMap<Table, SQL>(), alone: new WeakMap<Table, SQL>() }

const isWhole = (fields: { field: unknown }[], table: Table) => {
  const columns = Object.values(getTableColumns(table))
  return fields.length === columns.length && columns.every((column, index) => column === fields[index].field)
}

/**
 * The query builder would put the column list of a table together again for each query, which takes longer than the
 * rest of its work. This keeps the lists.
 */
export const keepingSelections = (dialect: PgDialect) => {
  const own = dialect as unknown as Selecting
  const build = own.buildSelection.bind(dialect)
  own.buildSelection = (fields, options) => {
    const column = fields[0]?.field
    if (!is(column, PgColumn) || !isWhole(fields, column.table)) return build(fields, options)
    const kept = options?.isSingleTable ? written.alone : written.withTable
    const known = kept.get(column.table) ?? sql.raw(own.sqlToQuery(build(fields, options)).sql)
    kept.set(column.table, known)
    return known
  }
  return dialect
}

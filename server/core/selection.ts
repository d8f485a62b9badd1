import { getTableColumns, is, sql, Table, type SQL } from 'drizzle-orm'
import { PgColumn, PgDialect } from 'drizzle-orm/pg-core'

type Fields = { path?: string[]; field: unknown }[]

interface Selecting extends Pick<PgDialect, 'sqlToQuery'> {
  buildSelection(fields: Fields, options?: { isSingleTable?: boolean }): SQL
  buildSelectQuery(config: { table: unknown; fields: object; fieldsFlat?: Fields; joins?: unknown[] }): SQL
}

/** The columns of a table for `select`, with or without the table's name before each. */
const written = { withTable: new WeakMap<Table, SQL>(), alone: new WeakMap<Table, SQL>() }

const isWhole = (fields: unknown[], table: Table) => {
  const columns = Object.values(getTableColumns(table))
  return fields.length === columns.length && columns.every((column, index) => column === fields[index])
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
    if (
      !is(column, PgColumn) ||
      !isWhole(
        fields.map(({ field }) => field),
        column.table,
      )
    )
      return build(fields, options)
    const kept = options?.isSingleTable ? written.alone : written.withTable
    const known = kept.get(column.table) ?? sql.raw(own.sqlToQuery(build(fields, options)).sql)
    kept.set(column.table, known)
    return known
  }

  // Given one by one, each column would also be looked up in the table to which it belongs.
  const buildQuery = own.buildSelectQuery.bind(dialect)
  own.buildSelectQuery = config => {
    const { table, fields, joins } = config
    const known = !joins?.length && is(table, Table) ? written.alone.get(table) : undefined
    const isKnown = known && isWhole(Object.values(fields), table as Table)
    return buildQuery(isKnown ? { ...config, fieldsFlat: [{ path: [], field: known }] } : config)
  }
  return dialect
}

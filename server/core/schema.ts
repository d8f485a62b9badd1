import { getTableName, is, SQL } from 'drizzle-orm'
import { getTableConfig, PgDialect, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import { createHash } from 'node:crypto'
import { markOf, tables } from './columns'

/** The database role for requests. It sees and changes only the current tenant's rows. */
export const role = 'quorvantis_app'

const dialect = new PgDialect()
const digest = (text: string) => createHash('sha256').update(text).digest('hex')

const valueText = (value: unknown) => {
  if (value === undefined) return undefined
  if (is(value, SQL)) return dialect.sqlToQuery(value.inlineParams()).sql
  return `'${(typeof value === 'object' ? JSON.stringify(value) : String(value)).replaceAll("'", "''")}'`
}

const longestName = 63

/** The database would cut a long name, and two cut names might be equal. */
const fitted = (name: string) =>
  name.length > longestName ? `${name.slice(0, longestName - 9)}_${digest(name).slice(0, 8)}` : name

const indexName = (table: string, columns: string[], unique: boolean) =>
  `${table}_${columns.join('_')}${unique ? '_unique' : ''}`
const referenceName = (table: string, column: string) => `${table}_${column}_exists`

/** Whether the suite has made this index or reference, and not a database administrator. */
const isCalled = (name: string, full: string) => [fitted(full), full.slice(0, longestName)].includes(name)
export const isOwnIndex = (found: { table: string; name: string; columns: string[]; unique: boolean }) =>
  isCalled(found.name, indexName(found.table, found.columns, found.unique))
export const isOwnReference = (found: { table: string; name: string; column: string }) =>
  isCalled(found.name, referenceName(found.table, found.column))

const columnShape = (column: PgColumn) => {
  const { kind, olderRows } = markOf(column)
  const type = column.getSQLType().replace(', ', ',')
  const freeText = type === 'text' && !column.enumValues?.length && kind !== 'email'
  return {
    name: column.name,
    type,
    kind,
    required: column.notNull,
    counted: Boolean(column.generatedIdentity),
    default: valueText(column.default),
    /** The value for rows that have none yet. */
    older: valueText(olderRows),
    /** The smallest valid value of a required text. Amounts and references have none. */
    blank: freeText ? "''" : undefined,
  }
}

const tableShape = (table: PgTable) => {
  const { name, columns } = getTableConfig(table)
  const { central, indexes = [], unique = [], rules = [] } = tables.get(table)!
  const references = columns.flatMap(column => {
    const { refersTo, onDelete } = markOf(column)
    if (!refersTo) return []
    const target = refersTo()
    return {
      name: fitted(referenceName(name, column.name)),
      column: column.name,
      target: getTableName(target),
      central: tables.get(target)!.central,
      onDelete: onDelete!,
    }
  })
  const index = (unique: boolean) => (columns: string[]) => ({
    name: fitted(indexName(name, columns, unique)),
    columns,
    unique,
  })
  // Where a longer index begins with a reference, the database would often choose the short one, because it takes all
  // rows of a company for sorted. It then looks for each row in another place.
  const begun = new Set([...indexes, ...unique].map(([first]) => first))
  const alone = references.filter(({ column }) => !begun.has(column)).map(({ column }) => [column])
  const all = [...[...alone, ...indexes].map(index(false)), ...unique.map(index(true))]
  return {
    name,
    central,
    columns: columns.map(columnShape),
    indexes: [...new Map(all.map(entry => [JSON.stringify(entry), entry])).values()],
    references,
    rules,
  }
}

export type TableShape = ReturnType<typeof tableShape>
export type ColumnShape = TableShape['columns'][number]

/** The tables that the code defines, as plain data. */
export const schema = (described = [...tables.keys()]) => {
  // Always in the same order, whichever module was loaded first. So the version changes only when a table does.
  const shapes = described.map(tableShape).sort((a, b) => (a.name < b.name ? -1 : 1))
  return { shapes, version: digest(JSON.stringify(shapes)) }
}

/**
 * The column that has broken a rule of the database. Because of row security, the database tells only the name of the
 * rule.
 */
export const columnOfConstraint = (tableName: string, constraint: string) => {
  const table = [...tables.keys()].find(known => getTableName(known) === tableName)
  const { indexes = [], references = [] } = table ? tableShape(table) : {}
  const named = ({ name }: { name: string }) => name === constraint
  return references.find(named)?.column ?? indexes.find(named)?.columns.at(-1) ?? 'id'
}

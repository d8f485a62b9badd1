import { and, eq, getTableColumns, getTableName, isNull, notInArray, or, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { among, tables } from './columns'
import type { Context } from './context'

/** Records of one table, by its name in the database. */
export type Named = [table: string, ids: number[]]

/** Tables say by these columns that a record was called off without being deleted. */
const endings = ['canceled_at', 'declined_at', 'deleted_at']
const calledOff = ['canceled', 'cancelled', 'declined', 'refused']

const standsBy = (name: string, column: PgColumn): SQL | undefined => {
  if (endings.includes(name)) return isNull(column)
  if (name === 'is_canceled') return eq(column, false)
  const ends = column.enumValues?.filter(value => calledOff.includes(value)) ?? []
  return ends.length && /(^|_)(status|state)$/.test(name) ? or(isNull(column), notInArray(column, ends)) : undefined
}

const standing = (table: PgTable) =>
  and(...Object.entries(getTableColumns(table)).map(([name, column]) => standsBy(name, column as PgColumn)))

/** Whether none of these records was deleted, canceled or declined. */
export const allStand = async ({ db }: Context, named: Named[]) => {
  const byName = new Map([...tables.keys()].map(table => [getTableName(table), table]))
  for (const [name, ids] of named) {
    const table = byName.get(name)
    if (!table) continue
    const { id } = getTableColumns(table) as Record<string, PgColumn>
    if ((await db.$count(table, and(among(id, ids), standing(table)))) < new Set(ids).size) return false
  }
  return true
}

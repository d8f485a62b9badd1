import { sql } from 'drizzle-orm'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { openDatabase, rowsOf, type Db } from '../core/database'
import { claimFolder, markCopied } from '../core/folder'
import { CannotStart, throwExplained } from '../core/start'
import '../modules'

interface StoredTable {
  name: string
  /** The columns with their types, including those that only earlier versions had. */
  columns: Record<string, string>
  /** The highest id that has been given. */
  last_id: number | null
}

const tablesIn = async (db: Db) => {
  const found = await rowsOf<StoredTable>(
    db,
    sql`select relname as name,
      json_object_agg(attname, format_type(atttypid, atttypmod) order by attnum) as columns,
      pg_sequence_last_value(pg_get_serial_sequence(format('%I', relname), 'id')::regclass)::int as last_id
    from pg_class t join pg_attribute on attrelid = t.oid and attnum > 0 and not attisdropped
    where relkind = 'r' and relnamespace = current_schema()::regnamespace and relname <> 'schema_version'
    group by relname order by relname`,
  )
  return new Map(found.map(table => [table.name, table]))
}

const rowsAtOnce = 500

/**
 * Adds a table or columns that are missing on the server. Old columns are copied too, because a later version may use
 * them again.
 */
const makeRoom = async (db: Db, { name, columns }: StoredTable, there?: StoredTable) => {
  const lacking = Object.entries(columns).filter(([column]) => !there?.columns[column])
  const described = lacking.map(([column, type]) => sql`${sql.identifier(column)} ${sql.raw(type)}`)
  if (!there) await db.execute(sql`create table ${sql.identifier(name)} (${sql.join(described, sql`, `)})`)
  else for (const column of described) await db.execute(sql`alter table ${sql.identifier(name)} add ${column}`)
}

const copyRows = async (from: Db, to: Db, { name, columns, last_id }: StoredTable) => {
  const table = sql.identifier(name)
  const names = sql.join(
    Object.keys(columns).map(column => sql.identifier(column)),
    sql`, `,
  )
  const next = sql<{ row: string }>`fetch ${sql.raw(String(rowsAtOnce))} from stored`
  let moved = 0
  await from.execute(sql`declare stored no scroll cursor for select row_to_json(t)::text as row from ${table} t`)
  for (let rows; (rows = await rowsOf(from, next)).length;) {
    const given = `[${rows.map(({ row }) => row).join()}]`
    await to.execute(
      sql`insert into ${table} (${names}) select ${names} from json_populate_recordset(null::${table}, ${given}::json)`,
    )
    moved += rows.length
  }
  await from.execute(sql`close stored`)
  if (last_id) await to.execute(sql`select setval(pg_get_serial_sequence(${`"${name}"`}, 'id'), ${last_id})`)
  return moved
}

/**
 * Copies the embedded database of a data folder into an empty database on a PostgreSQL server: completely or not at
 * all. After that, the embedded one does not open any more. Returns the number of rows.
 */
export const copyToServer = async (folder: string, address: string) => {
  if (!existsSync(join(folder, 'database')))
    throw new CannotStart(`There is no database in the folder "${folder}". Name the one of your data with DATA_DIR.`)
  const release = await claimFolder(folder)
  const source = await openDatabase(join(folder, 'database'))
  let moved = 0
  const fill = (to: Db) =>
    source.system(async from => {
      const there = await tablesIn(to)
      for (const table of (await tablesIn(from)).values()) {
        await makeRoom(to, table, there.get(table.name))
        moved += await copyRows(from, to, table)
      }
    })
  try {
    const target = await openDatabase(address, { fill }).catch(throwExplained)
    markCopied(folder)
    await target.close()
  } finally {
    await source.close()
    release()
  }
  return moved
}

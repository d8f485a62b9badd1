import { isNull, like, sql, type InferSelectModel } from 'drizzle-orm'
import { text, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import { secret, type LocalText } from './columns'
import type { Context } from './context'
import { onRecordEvent } from './events'
import type { Fields, RecordOf, RecordType } from './record'

/** A pattern for `like` that finds a text anywhere in a value. */
export const anywhere = (text: string) => `%${text.replace(/[\\%_]/g, '\\$&')}%`

/** The column `search_text` of a table with a `storedSearch`. */
export const searchText = () => secret(text())

const filledAtOnce = 500

type Searched = string | number | LocalText | null | undefined

/**
 * A search for long lists, also over texts of related records. Everything that should find a record is kept in one
 * lower-case column, because row security prevents the use of text indexes. The column is updated with the record's
 * events. Use it by `where: { search }`.
 */
export const storedSearch = <T extends PgTable & { id: PgColumn; search_text: PgColumn }, F extends Fields>(
  { table, fields, find, complete }: RecordType<T, F>,
  foundBy: (record: RecordOf<T, F>) => Searched[],
) => {
  const store = ({ db }: Context, id: number, record: unknown) => {
    const texts = foundBy(record as RecordOf<T, F>).flatMap(value =>
      value && typeof value === 'object' ? [value.en, value.ar] : (value ?? []),
    )
    return db.execute(sql`update ${table} set search_text = ${texts.join('\n').toLowerCase()} where id = ${id}`)
  }

  onRecordEvent(async (context, { name, record, ...event }) => {
    if (event.table !== table || !['created', 'updated'].includes(name)) return
    // The event's record may have fewer fields than are needed here.
    const whole = Object.keys(fields).every(field => field in record)
    await store(context, record.id, whole ? record : await find(context, record.id))
  })

  /** For an app's `needs`: fills the column for records that are older than it. */
  const fill = async (context: Context) => {
    for (;;) {
      const unfilled = context.db
        .select()
        .from(table as PgTable)
        .where(isNull(table.search_text))
      const rows = (await unfilled.limit(filledAtOnce)) as (InferSelectModel<T> & { id: number })[]
      if (!rows.length) return
      for (const [index, record] of (await complete(context, rows)).entries())
        await store(context, rows[index].id, record)
    }
  }

  const finding = (wanted: unknown) =>
    typeof wanted === 'string' && wanted.trim()
      ? like(table.search_text, anywhere(wanted.trim().toLowerCase()))
      : undefined
  return Object.assign(finding, { fill })
}

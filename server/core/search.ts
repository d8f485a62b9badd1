import { like, sql } from 'drizzle-orm'
import { text, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import { secret, type LocalText } from './columns'
import { onRecordEvent } from './events'
import type { Fields, RecordOf, RecordType } from './record'

/** For `like`: a text anywhere in a value. */
export const anywhere = (text: string) => `%${text.replace(/[\\%_]/g, '\\$&')}%`

/** The column `search_text` of a table with a `storedSearch`. */
export const searchText = () => secret(text())

type Searched = string | number | LocalText | null | undefined

/**
 * A search for long lists, and over what lies in other tables: all that finds a record is kept in one lower-case
 * column, since row security leaves text indexes unused. It follows the record's events. `where: { search }` takes it.
 */
export const storedSearch = <T extends PgTable & { search_text: PgColumn }, F extends Fields>(
  { table, fields, find }: RecordType<T, F>,
  foundBy: (record: RecordOf<T, F>) => Searched[],
) => {
  onRecordEvent(async (context, event) => {
    if (event.table !== table || !['created', 'updated'].includes(event.name)) return
    // Not everybody who raises an event tells the record in this form.
    const whole = Object.keys(fields).every(name => name in event.record)
    const changed = whole ? event.record : await find(context, event.record.id)
    const texts = foundBy(changed as RecordOf<T, F>).flatMap(value =>
      value && typeof value === 'object' ? [value.en, value.ar] : (value ?? []),
    )
    await context.db.execute(
      sql`update ${table} set search_text = ${texts.join('\n').toLowerCase()} where id = ${event.record.id}`,
    )
  })
  return (wanted: unknown) =>
    typeof wanted === 'string' && wanted.trim()
      ? like(table.search_text, anywhere(wanted.trim().toLowerCase()))
      : undefined
}

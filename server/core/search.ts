import { hasLetterForms, letterForms, plainLetters } from '@contract/letters'
import { getTableName, isNull, like, sql, type InferSelectModel, type SQLWrapper } from 'drizzle-orm'
import { text, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import { secret, type LocalText } from './columns'
import { atOnce, type Context } from './context'
import { onEventOf } from './events'
import type { Fields, RecordOf, RecordType } from './record'

/** A pattern for `like` that finds a text anywhere in a value. */
export const anywhere = (text: string) => `%${text.replace(/[\\%_]/g, '\\$&')}%`

/**
 * A value of the database in the form of `plainLetters`. Texts without any but Latin letters are done much more quickly:
 * they have only one form, and the collation "C" knows no other letters.
 */
export const plainOf = (value: SQLWrapper) =>
  sql<string>`(case when octet_length(${value}) = char_length(${value}) then lower(${value} collate "C")
    else translate(lower(${value}), ${letterForms[0]}, ${letterForms[1]}) end collate "default")`

/** The value contains this text, however its letters are typed. */
export const contains = (value: SQLWrapper, text: string) =>
  // Most texts have no other forms. Finding them is quicker without looking at each letter of the table.
  hasLetterForms(text)
    ? sql`${plainOf(value)} like ${anywhere(plainLetters(text.trim()))}`
    : sql`${value} ilike ${anywhere(text.trim())}`

/** The column `search_text` of a table with a `storedSearch`. */
export const searchText = () => secret(text())

const filledAtOnce = 500

type Searched = string | number | LocalText | null | undefined

/**
 * A search for long lists, also over texts of related records. Everything that should find a record is kept in one
 * column, in plain letters, because row security prevents the use of text indexes. The column is updated with the record's
 * events. Use it by `where: { search }`.
 */
export const storedSearch = <T extends PgTable & { id: PgColumn; search_text: PgColumn }, F extends Fields>(
  { table, fields, find, complete }: RecordType<T, F>,
  foundBy: (record: RecordOf<T, F>) => Searched[],
) => {
  const textOf = (record: unknown) => {
    const texts = foundBy(record as RecordOf<T, F>).flatMap(value =>
      value && typeof value === 'object' ? [value.en, value.ar] : (value ?? []),
    )
    return plainLetters(texts.join('\n'))
  }
  const store = ({ db }: Context, texts: Map<number, string>) =>
    db.execute(sql`
      update ${table} set search_text = given.words
      from unnest(${sql.param([...texts.keys()])}::int[], ${sql.param([...texts.values()])}::text[]) given (record_id, words)
      where ${table.id} = given.record_id`)

  onEventOf(table, async (context, { name, fullRecord: record }) => {
    if (!['created', 'updated'].includes(name)) return
    // The event's record may have fewer fields than are needed here.
    const whole = Object.keys(fields).every(field => field in record)
    const entry = [record.id, textOf(whole ? record : await find(context, record.id))] as const
    atOnce(context, `search in ${getTableName(table)}`, entry, entries => store(context, new Map(entries)))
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
      const records = await complete(context, rows)
      await store(context, new Map(records.map((record, index) => [rows[index].id, textOf(record)])))
    }
  }

  /** For an app's `needs`. Only for data from before 2026-12-30: each form of a letter still counted for itself. */
  const renew = ({ db }: Context) =>
    db.execute(sql`update ${table} set search_text = ${plainOf(table.search_text)} where search_text ~ '[؀-ۿ]'`)

  const finding = (wanted: unknown) =>
    typeof wanted === 'string' && wanted.trim()
      ? like(table.search_text, anywhere(plainLetters(wanted.trim())))
      : undefined
  return Object.assign(finding, { fill, renew })
}

import { getTableName, sql, type SQL } from 'drizzle-orm'
import {
  boolean,
  customType,
  date,
  integer,
  jsonb,
  numeric,
  pgTable,
  text,
  timestamp,
  type PgColumn,
  type PgColumnBuilderBase,
  type PgTable,
} from 'drizzle-orm/pg-core'

export interface LocalText {
  ar: string
  en: string
}

/** What a column means beyond its database type. The input checks and the migration read it. */
interface ColumnMark {
  kind?: 'localText' | 'code' | 'email' | 'html' | 'longText' | 'list' | 'noon'
  refersTo?: () => PgTable
  onDelete?: 'cascade' | 'set null' | 'restrict'
  /** Never leaves the server. */
  secret?: boolean
  olderRows?: SQL
}

const mark = <B extends PgColumnBuilderBase>(builder: B, meaning: ColumnMark) => {
  const config = (builder as unknown as { config: { mark?: ColumnMark } }).config
  config.mark = { ...config.mark, ...meaning }
  return builder
}

export const markOf = (column: PgColumn): ColumnMark =>
  (column as unknown as { config: { mark?: ColumnMark } }).config.mark ?? {}

export const localText = () => mark(jsonb().$type<LocalText>(), { kind: 'localText' })
/**
 * For what people copy, search or dial digit by digit, such as an account number. Arabic digits are stored as Western
 * ones.
 */
export const code = () => mark(text(), { kind: 'code' })
export const email = () => mark(text(), { kind: 'email' })
/** Rich text. Only the allowed markup is stored. */
export const html = () => mark(text(), { kind: 'html' })
/** A text as long as a whole document. Other texts end at 65,535 characters. */
export const longText = () => mark(text(), { kind: 'longText' })
export const list = <T = string>() => mark(jsonb().$type<T[]>(), { kind: 'list' }).notNull().default([])
export const json = <T>() => jsonb().$type<T>()
/** Any JSON value. A column for objects would turn the plain text "0012" into a number. */
export const anyValue = customType<{ data: unknown }>({ dataType: () => 'jsonb', toDriver: JSON.stringify })
export const flag = (initially = false) => boolean().notNull().default(initially)
export const moment = () => timestamp({ withTimezone: true, mode: 'date' })
export const day = () => date({ mode: 'string' })
/**
 * A day that the API sends as a moment: noon on the company's clock, which falls on the same day from Los Angeles to
 * Auckland. Input is converted by itself. Code that sets such a column calls `noonOf` (`core/dates.ts`).
 */
export const noon = () => mark(moment(), { kind: 'noon' })
export const money = () => numeric({ precision: 18, scale: 4, mode: 'number' })
/**
 * An amount for one unit, with more decimals than money has: a third of a pound times three must give the pound again.
 */
export const unitMoney = () => numeric({ precision: 24, scale: 10, mode: 'number' })
export const unitPrice = () => unitMoney().notNull().default(0)
export const quantity = () => numeric({ precision: 18, scale: 3, mode: 'number' })
/** The exchange rate between two currencies. */
export const numericRate = () => numeric({ precision: 18, scale: 8, mode: 'number' })
export const secret = <B extends PgColumnBuilderBase>(builder: B) => mark(builder, { secret: true })
/**
 * The value for rows that already exist when the column is added or becomes required. It may use their other
 * columns, and other tables.
 */
export const olderRows = <B extends PgColumnBuilderBase>(builder: B, value: SQL) => mark(builder, { olderRows: value })

/** The id of a record in another table of the same tenant. */
export const ref = (refersTo: () => PgTable, onDelete: ColumnMark['onDelete'] = 'restrict') =>
  mark(integer(), { refersTo, onDelete })

/**
 * The id of a record of an app further up, which this app may not import, such as a payment's order. That app says
 * which table is meant, by `completeRef(payments.order_id, orders)` beside its table.
 */
export const refAbove = (onDelete: ColumnMark['onDelete'] = 'restrict') => mark(integer(), { onDelete })

export const completeRef = (column: PgColumn, target: PgTable) => {
  const meaning = markOf(column)
  if (!meaning.onDelete || meaning.refersTo) throw new Error(`"${column.name}" is no open reference`)
  meaning.refersTo = () => target
}

/** Now, unless the transaction has set another moment. */
const present = sql`coalesce(nullif(current_setting('app.backdated', true), '')::timestamptz, now())`

const own = () => ({
  id: integer().generatedByDefaultAsIdentity().notNull(),
  created_at: moment().notNull().default(present),
  updated_at: moment()
    .notNull()
    .default(present)
    .$onUpdate(() => new Date()),
})

export type ColumnName<T extends PgTable> = keyof T['_']['columns'] & string

/** Like `inArray`, but all ids travel as one value, so there may be any number of them. */
export const among = (column: PgColumn | SQL, ids: readonly unknown[]) => sql`${column} = any(${sql.param(ids)})`

type Indexed<C> = NoInfer<keyof C & string> | 'id' | 'created_at' | 'updated_at'

interface TableOptions<Name = string> {
  /** The class name by which other records refer to records of this table. */
  model?: string
  indexes?: Name[][]
  unique?: Name[][]
  /** For documents that are numbered within their branch: each value of this column has its own series of numbers. */
  series?: Name
  /** SQL statements for rules that the database itself checks, such as triggers. They must be safe to run again. */
  rules?: string[]
}

/** Every table of the suite, in the order in which the code defines them. */
export const tables = new Map<PgTable, TableOptions & { central: boolean }>()

/** The name by which other records refer to records of a table. */
export const kindOf = (table: PgTable): string => tables.get(table)?.model ?? getTableName(table)

/** A table with records of tenants. The database itself shows and changes only those of the current tenant. */
export const table = <N extends string, C extends Record<string, PgColumnBuilderBase>>(
  name: N,
  columns: C,
  options: TableOptions<Indexed<C>> = {},
) => {
  const tenant_id = integer()
    .notNull()
    .default(sql`current_setting('app.tenant')::int`)
  const made = pgTable(name, { ...own(), tenant_id, ...columns })
  // Each branch numbers its own documents.
  const counted = [...(options.series ? [options.series] : []), 'branch_id', 'display_id']
  const unique = [...(options.unique ?? []), ...('display_id' in columns ? [counted] : [])]
  tables.set(made, { ...options, unique, central: false })
  return made
}

/** A table that all tenants share. They read it; only the system writes it. */
export const centralTable = <N extends string, C extends Record<string, PgColumnBuilderBase>>(
  name: N,
  columns: C,
  options: TableOptions<Indexed<C>> = {},
) => {
  const made = pgTable(name, { ...own(), ...columns })
  tables.set(made, { ...options, central: true })
  return made
}

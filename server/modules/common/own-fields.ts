import type { PermissionKey } from '@contract/apps'
import { fieldsOfContract } from '@contract/contracts'
import { and, asc, eq, getTableColumns, getTableName, max, sql, type SQL } from 'drizzle-orm'
import { integer, text, type PgColumn, type PgTable } from 'drizzle-orm/pg-core'
import { done } from '../../core/answers'
import { flag, json, localText, type LocalText } from '../../core/columns'
import { readAnew, readOnce, type Context } from '../../core/context'
import { asDay } from '../../core/dates'
import { post, type Access } from '../../core/endpoint'
import { asId, asList, asNumber, asObject } from '../../core/query'
import { record } from '../../core/record'
import { invalid, type FieldErrors } from '../../core/refusal'
import { resource, type ResourceOptions } from '../../core/resource'
import { contains } from '../../core/search'
import { say } from '../../core/texts'

// Fields that a company adds to a kind of record. Their values are in the record's `custom`, as `field_12`.

type Values = Record<string, unknown>

interface OwnFieldOptions {
  selectable?: { key: string; value: string }[]
}

/** The columns of a table that defines such fields. The first type is the default. */
export const ownFieldColumns = <const Types extends [string, ...string[]]>(types: Types) => ({
  name: localText().notNull(),
  type: text({ enum: types }).notNull().default(types[0]),
  is_searchable: flag(),
  is_required: flag(),
  options: json<OwnFieldOptions>().notNull().default({}),
  order: integer().notNull().default(0),
})

export const keyOf = ({ id }: { id: number }) => `field_${id}`

const orderOf = (table: PgTable): SQL[] => ['order', 'id'].map(name => asc(getTableColumns(table)[name]))

export const ownFieldsOf = <T extends PgTable>({ db }: Context, table: T) =>
  readOnce(
    db,
    getTableName(table),
    async () =>
      (await db
        .select()
        .from(table as PgTable)
        .orderBy(...orderOf(table))) as T['$inferSelect'][],
  )

const mostOptions = 16
const isOption = (option: Values) => [option?.key, option?.value].every(text => typeof text === 'string' && text.trim())

interface Described {
  /** Who may change the fields. The default is every member of the path's app. */
  can?: PermissionKey
  /** Who may delete fields. The default is whoever may change them. */
  canDelete?: PermissionKey
  /** Who may read the fields. The default is the members of the path's app. */
  readers?: Pick<Access, 'for' | 'app'>
  /** Which of the fields a reader gets. The default is all. */
  scope?: ResourceOptions['scope']
  /** Further columns that requests can write. */
  fields?: string[]
  /** The column that divides the fields into sets. Each set has its own order. */
  set?: string
}

export const ownFieldEndpoints = (
  path: string,
  table: PgTable,
  { can, canDelete = can, readers, scope, fields = [], set }: Described,
) => {
  const columns = getTableColumns(table) as Record<string, PgColumn>
  const order = orderOf(table)
  const options: ResourceOptions = {
    fields: ['name', 'type', 'is_searchable', 'is_required', 'options', ...fields],
    order,
    check(_context, values, before): FieldErrors | void {
      const field = { ...before, ...values }
      if (field.type !== 'select') return
      const choices = asList(field.options?.selectable)
      if (!choices.length) return { options: 'required' }
      if (choices.length > mostOptions || !choices.every(isOption)) return { options: 'wrong' }
    },
    /** A new field becomes the last in its set. */
    async complete({ db }, values, before) {
      const field = { ...before, ...values }
      if (before && (!set || before[set] === field[set])) return
      const [last] = await db
        .select({ order: max(columns.order) })
        .from(table)
        .where(set ? eq(columns[set], field[set]) : undefined)
      values.order = Number(last.order ?? -1) + 1
    },
    async saved({ db }) {
      readAnew(db)
    },
  }
  const { create, update } = resource(path, table, { ...options, methods: ['create', 'update'] }).endpoints

  const createOrUpdate = (context: Context) =>
    context.body.id ? update.answer({ ...context, params: { id: String(context.body.id) } }) : create.answer(context)

  const reorder = async (context: Context) => {
    const wanted = new Map(
      asList(context.body.fields)
        .map(asObject)
        .map(({ id, order }) => [asId(id), asNumber(order)]),
    )
    for (const { id, order: former } of (await ownFieldsOf(context, table)) as { id: number; order: number }[]) {
      const order = Math.trunc(wanted.get(id) ?? former)
      if (order !== former) await context.db.update(table).set({ order }).where(eq(columns.id, id))
    }
    return done(context, 'updated', await record(table).select(context, undefined, order))
  }

  return [
    ...resource(path, table, { ...options, methods: ['list', 'get'], ...readers, scope, paged: false }),
    post(path, createOrUpdate, { can }),
    post(`${path}/reorder`, reorder, { can }),
    ...resource(path, table, { ...options, methods: ['delete'], rights: { delete: canDelete } }),
  ]
}

const isEmpty = (value: unknown) => value === undefined || value === null || value === ''

/** What the cells of a spreadsheet say of these fields. A choice is named by its key or by its text. */
export const ownCells = (definitions: { id: number; options: OwnFieldOptions }[], cells: Record<string, string>) =>
  Object.fromEntries(
    definitions.flatMap(field => {
      const cell = cells[keyOf(field)]
      const choice = field.options.selectable?.find(({ key, value }) => [key, value].includes(cell))
      return cell ? [[keyOf(field), choice?.value ?? cell]] : []
    }),
  )

/** The values of these fields after a change. Values that are not sent stay, including those of deleted fields. */
export const readOwnValues = (
  context: Context,
  definitions: { id: number; name: LocalText; is_required: boolean; type?: string }[],
  sent: Values,
  former: Values = {},
) => {
  const { locale } = context
  const custom = { ...former }
  const errors: FieldErrors = {}
  for (const definition of definitions) {
    const key = keyOf(definition)
    const value = sent[key]
    const day = definition.type === 'date' ? asDay(value, context) : undefined
    // In another time zone the form may show another day. If somebody saves it unchanged, the stored day must stay.
    const isSame = day && day === asDay(former[key], context)
    if (value !== undefined && !isSame) custom[key] = day ?? (typeof value === 'string' ? value.trim() : value)
    const isNoDay = definition.type === 'date' && !day && !isEmpty(value) && value !== former[key]
    if (isNoDay || (value && typeof value === 'object'))
      errors[key] = { text: say(locale, 'wrong', definition.name[locale]) }
    if (!isEmpty(custom[key])) continue
    delete custom[key]
    if (definition.is_required) errors[key] = { text: say(locale, 'required', definition.name[locale]) }
  }
  return { custom, errors }
}

/** For the `complete` of contracts: keeps only values of fields that belong to the contract's type. */
export const completeContractFields =
  <T extends PgTable & { $inferSelect: { contract_type: string | null } }>(definitions: T) =>
  async (
    context: Context,
    values: { type?: string; custom?: Values },
    before: { type: string; custom: Values } | undefined,
  ) => {
    const { type } = { ...before, ...values }
    if (type === before?.type && context.body.custom === undefined) return
    const fields = fieldsOfContract((await ownFieldsOf(context, definitions)) as any[], type)
    const { custom, errors } = readOwnValues(context, fields, asObject(context.body.custom), before?.custom)
    if (Object.keys(errors).length) throw invalid(errors)
    values.custom = custom
  }

/** The filter `custom` of a list. It reads only fields that are marked as searchable in the table of definitions. */
export const byOwnValues = (definitions: PgTable, custom: PgColumn) => async (given: unknown, context: Context) => {
  const wanted = asObject(given)
  const fields = (await ownFieldsOf(context, definitions)) as { id: number; type: string; is_searchable: boolean }[]
  return and(
    ...fields
      .filter(field => field.is_searchable && wanted[keyOf(field)])
      .flatMap(field => {
        const [stored, value] = [sql`(${custom} ->> ${keyOf(field)})`, wanted[keyOf(field)]]
        if (field.type === 'select') return sql`${stored} = ${String(value).trim()}`
        if (field.type !== 'date') return contains(stored, String(value))
        const [from, to] = asList(value).map(border => asDay(border, context))
        return and(
          from ? sql`left(${stored}, 10) >= ${from}` : undefined,
          to ? sql`left(${stored}, 10) <= ${to}` : undefined,
        )
      }),
  )
}

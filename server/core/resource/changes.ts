import { eq } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { done } from '../answers'
import { nextNumber, storedDocument, workingBranch } from '../branch-numbers'
import { among, tables } from '../columns'
import type { Context } from '../context'
import { raise, type Changes } from '../events'
import { readInput } from '../input'
import { asIds } from '../query'
import { idsOf, type AnyRow } from '../record'
import { collecting, invalid, notFound, Refusal, type FieldErrors } from '../refusal'
import type { Described, RowAccess } from './access'

/** For `complete`: a new record belongs to the member who enters it. */
export const enteredBy =
  <Column extends string>(column: Column) =>
  ({ member }: Context, values: { [K in Column]?: number | null }, before?: object) => {
    if (!before) values[column] = member!.id
  }

/** Whether a change gives any of these fields another value. In a new record all fields count as changed. */
export const differ = <Values extends object>(
  values: Readonly<Partial<Values>>,
  before: Values | undefined,
  ...fields: (keyof Values & string)[]
) => !before || fields.some(field => field in values && !isDeepStrictEqual(values[field], before[field]))

/**
 * Refuses a change that is based on an old version, because it would undo what others have changed since. A request that
 * names no version is accepted.
 */
export const refuseStale = (named: unknown, current: unknown) => {
  const text = (version: unknown) => (version instanceof Date ? version.toISOString() : String(version ?? ''))
  if (named !== undefined && text(named) !== text(current))
    throw new Refusal(409, 'changed_meanwhile', undefined, { stale: true })
}

/** For endpoints that write records without a `resource`: forms send when the record that they show was last changed. */
export const refuseChanged = ({ unchanged_since }: AnyRow, { updated_at }: AnyRow) =>
  refuseStale(unchanged_since, updated_at)

/** Creating, changing and deleting the records of a resource. */
export const changesOf = ({ path, type, columns, options }: Described, { find, refuseOwnEarnings }: RowAccess) => {
  const { table } = type
  const { fields } = options
  const kinds = Object.entries(options.lines ?? {})

  const full = async (context: Context, row: AnyRow) => (await type.complete(context, [row] as any))[0]

  const tell = async (context: Context, event: Omit<Parameters<typeof raise>[1], 'table'>) => {
    if (options.events !== false) await raise(context, { ...event, table })
  }

  /** Reads and checks what a request says of a record and its lines. */
  const read = async (context: Context, names: readonly string[], body: AnyRow, before?: AnyRow) => {
    const errors: FieldErrors = {}
    const values = await readInput(context, table, names, body, { partial: !!before, before }).catch(collecting(errors))
    const former: Record<string, AnyRow[]> = {}
    const lines: Record<string, AnyRow[]> = {}
    for (const [name, kind] of kinds) {
      former[name] = before ? await kind.stored(context, before.id) : []
      lines[name] =
        before && body[name] === undefined
          ? structuredClone(former[name])
          : ((await kind.read(context, name, body[name], structuredClone(former[name])).catch(collecting(errors))) ??
            [])
    }
    if (values && !Object.keys(errors).length) {
      await options.complete?.(context, values, before, lines, former)
      Object.assign(errors, await options.check?.(context, Object.freeze({ ...values }), before, lines, former))
    }
    if (!values || Object.keys(errors).length) throw invalid(errors)

    /** Stores what belongs to the record, once its row is stored. */
    const storeRest = async (row: AnyRow) => {
      const changes: Changes = {}
      for (const [name, kind] of kinds)
        Object.assign(changes, await kind.store(context, name, row.id, lines[name], former[name]))
      return { ...changes, ...(await options.saved?.(context, row, body, before, lines, changes, former)) }
    }
    return { values, storeRest }
  }

  const create = async (context: Context) => {
    const { body } = context
    const branch = columns.display_id && { branch_id: body.branch_id || (await workingBranch(context)) }
    const { values, storeRest } = await read(
      context,
      branch ? [...fields, 'branch_id'] : fields,
      Object.assign(body, branch),
    )
    const series = values[tables.get(table)?.series ?? ''] as string | undefined
    if (branch) values.display_id = await nextNumber(context, table, values.branch_id as number, series)
    const [row] = (await context.db
      .insert(table)
      .values(values as any)
      .returning()) as AnyRow[]
    await storeRest(row)
    await refuseOwnEarnings(context, [row.id])
    const saved = await full(context, row)
    await tell(context, { name: 'created', record: saved })
    return saved
  }

  const change = async (context: Context, id: unknown, names: readonly string[], body: AnyRow) => {
    const [before] = await find(context, [id], 'update')
    refuseChanged(body, before)
    if (type.fields.version) refuseStale(body.version, (await type.fields.version(context, [before], [before]))[0])
    const { values, storeRest } = await read(context, names, body, before)
    const [row] = (await context.db
      .update(table)
      .set({ ...values, updated_at: new Date() } as any)
      .where(eq(columns.id, before.id))
      .returning()) as AnyRow[]
    const changes = await storeRest(row)
    await refuseOwnEarnings(context, [row.id])
    const saved = await full(context, row)
    await tell(context, { name: 'updated', record: saved, before, after: row, changes })
    return saved
  }

  const removeAll = async (context: Context, ids: unknown[]) => {
    const rows = await find(context, ids, 'delete')
    if (options.remove) for (const row of rows) await options.remove(context, row)
    else await context.db.delete(table).where(among(columns.id, idsOf(rows)))
    for (const row of rows) await tell(context, { name: 'deleted', record: row })
  }

  /** The notice about a document contains its number. */
  const stored = (context: Context, text: 'created' | 'updated', record: AnyRow) =>
    columns.display_id || options.lines
      ? storedDocument(context, text, table, record as AnyRow & { id: number })
      : done(context, text, record)

  /** What the endpoints answer. */
  const answers = {
    async create(context: Context) {
      // Below another record, the scope refuses callers who cannot change that record.
      if (path.includes('{')) await options.scope?.(context, 'update')
      return stored(context, 'created', await create(context))
    },
    update: async (context: Context) =>
      stored(context, 'updated', await change(context, context.params.id, fields, context.body)),
    async updateField(context: Context) {
      const { id, field } = context.params
      if (!fields.includes(field)) throw notFound()
      const body = { ...context.body, [field]: context.body.value }
      return done(context, 'updated', await change(context, id, [field], body))
    },
    async delete(context: Context) {
      const { params, query, body } = context
      await removeAll(context, params.id ? [params.id] : asIds(query.ids ?? body.params?.ids))
      return done(context, 'deleted')
    },
  }

  return { create, change, removeAll, answers }
}

import { and, eq, ne } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { done } from '../answers'
import { nextNumber, storedDocument, workingBranch } from '../branch-numbers'
import { among, tables } from '../columns'
import type { Context } from '../context'
import { raise, runGuards, type Changes } from '../events'
import { readInput } from '../input'
import { linesGone, within } from '../lines'
import { asIds } from '../query'
import { idsOf, type AnyRow } from '../record'
import { insertAll } from '../rows'
import { collecting, invalid, notFound, Refusal, type FieldErrors } from '../refusal'
import type { Described, RowAccess } from './access'

// Creates, changes and deletes the records of a resource, with their rules, lines and events.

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

/** A record after its change. A new one has nothing `before`. */
interface Stored {
  row: AnyRow
  before?: AnyRow
  changes?: Changes
  /** What the form has sent. */
  sent: AnyRow
}

/** A new record whose row is stored, but not yet what belongs to it. */
interface Added {
  row: AnyRow
  lines: Record<string, AnyRow[]>
  /** Stores the rest, once the lines are stored. */
  finish(changes: Changes): Promise<unknown>
}

const toldAtOnce = 500

/** Creating, changing and deleting the records of a resource. */
export const changesOf = ({ path, type, columns, options }: Described, { find, refuseOwnEarnings }: RowAccess) => {
  const { table } = type
  const { fields } = options
  const kinds = Object.entries(options.lines ?? {})
  const { unique = [] } = tables.get(table)!

  const tell = async (context: Context, event: Omit<Parameters<typeof raise>[1], 'table'>) => {
    if (options.events !== false) await raise(context, { ...event, table })
  }

  /**
   * Names the values that another record has already, where no two may have the same. The database would refuse them too,
   * but a spreadsheet must hear it for each row.
   */
  const taken = async ({ db }: Context, values: AnyRow, before?: AnyRow) => {
    const all: AnyRow = { ...before, ...values }
    const errors: FieldErrors = {}
    for (const names of unique) {
      if (!differ(values, before, ...names) || names.some(name => all[name] === undefined || all[name] === null))
        continue
      const same = names.map(name => eq(columns[name], all[name]))
      if (await db.$count(table, and(...same, before && ne(columns.id, before.id)))) errors[names.at(-1)!] = 'taken'
    }
    return errors
  }

  /** The same for many new records at once, of which no two may have the same values either. */
  const takenAmong = async ({ db }: Context, records: AnyRow[]) => {
    const errors = records.map((): FieldErrors => ({}))
    for (const names of unique) {
      const keyOf = (record: AnyRow) =>
        names.some(name => (record[name] ?? null) === null)
          ? undefined
          : JSON.stringify(names.map(name => record[name]))
      const keyed = records.filter(keyOf)
      const named = names.map(name => among(columns[name], [...new Set(keyed.map(record => record[name]))]))
      const stored = keyed.length
        ? ((await db
            .select()
            .from(table)
            .where(and(...named))) as AnyRow[])
        : []
      const seen = new Set(stored.map(keyOf))
      for (const [place, record] of records.entries()) {
        const key = keyOf(record)
        if (key && seen.size === seen.add(key).size) errors[place][names.at(-1)!] = 'taken'
      }
    }
    return errors
  }

  /** Reads and checks what a request says of a record and its lines. `together` leaves it to `takenAmong` what is taken. */
  const read = async (context: Context, names: readonly string[], body: AnyRow, before?: AnyRow, together = false) => {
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
      const refused = await options.check?.(context, Object.freeze({ ...values }), before, lines, former)
      Object.assign(errors, !together && (await taken(context, values, before)), refused)
    }
    if (!values || Object.keys(errors).length) throw invalid(errors)

    /** Stores what belongs to the record, once its row and lines are stored. */
    const storeRest = async (row: AnyRow, changes: Changes): Promise<Changes> => ({
      ...changes,
      ...(await options.saved?.(context, row, body, before, lines, changes, former)),
    })
    return { values, lines, former, storeRest }
  }

  /** Reads and checks a new record. Once its row is stored, `added` tells what else belongs to it. */
  const prepare = async (context: Context, together = false) => {
    const { body } = context
    const branch = columns.display_id && { branch_id: body.branch_id || (await workingBranch(context)) }
    const { values, lines, storeRest } = await read(
      context,
      branch ? [...fields, 'branch_id'] : fields,
      Object.assign(body, branch),
      undefined,
      together,
    )
    const series = values[tables.get(table)?.series ?? ''] as string | undefined
    if (branch) values.display_id = await nextNumber(context, table, values.branch_id as number, series)
    const added = (row: AnyRow): Added => ({
      row,
      lines,
      async finish(changes) {
        await storeRest(row, changes)
        await refuseOwnEarnings(context, [row.id])
      },
    })
    return { values, added }
  }

  /** Stores the row of a new record. */
  const add = async (context: Context) => {
    const { values, added } = await prepare(context)
    return added((await insertAll(context, table, [values]))[0])
  }

  /** Stores the lines of new records, those of each kind at once. */
  const storeLines = async (context: Context, added: Added[]) => {
    const changes = added.map((): Changes => ({}))
    for (const [name, kind] of kinds) {
      const wanted = added.map(({ row, lines }) => ({ document: row.id, lines: lines[name], former: [] }))
      const ofEach = await kind.ofEach.store(context, wanted)
      changes.forEach((all, index) => Object.assign(all, within(name, ofEach[index])))
    }
    return changes
  }

  /** Stores what a request changes in a record. */
  const alter = async (
    context: Context,
    id: unknown,
    names: readonly string[],
    body: AnyRow,
    unlessSame = false,
  ): Promise<Required<Stored> | undefined> => {
    const [before] = await find(context, [id], 'update')
    refuseChanged(body, before)
    if (type.fields.version) refuseStale(body.version, (await type.fields.version(context, [before], [before]))[0])
    const { values, lines, former, storeRest } = await read(context, names, body, before)
    if (unlessSame && !differ(values, before, ...Object.keys(values))) return undefined
    const [row] = (await context.db
      .update(table)
      .set({ ...values, updated_at: new Date() } as any)
      .where(eq(columns.id, before.id))
      .returning()) as AnyRow[]
    const ofLines: Changes = {}
    for (const [name, kind] of kinds)
      Object.assign(ofLines, await kind.store(context, name, row.id, lines[name], former[name]))
    const changes = await storeRest(row, ofLines)
    await refuseOwnEarnings(context, [row.id])
    return { row, before, changes, sent: body }
  }

  /** Raises the events of stored records and returns them as they are answered. */
  const told = async (context: Context, stored: Stored[]) => {
    for (const { row, before, changes, sent } of stored)
      if (before) await runGuards(context, { table, before, after: row, changes, sent })
    const records = (await type.complete(context, stored.map(({ row }) => row) as any)) as AnyRow[]
    for (const [index, { row, before, changes, sent }] of stored.entries())
      await tell(context, {
        record: records[index],
        sent,
        ...(before ? { name: 'updated', before, after: row, changes } : { name: 'created' }),
      })
    return records
  }

  const create = async (context: Context) => {
    const added = await add(context)
    await added.finish((await storeLines(context, [added]))[0])
    return (await told(context, [{ row: added.row, sent: context.body }]))[0]
  }

  const change = async (context: Context, id: unknown, names: readonly string[], body: AnyRow) =>
    (await told(context, [(await alter(context, id, names, body))!]))[0]

  /**
   * Creates these records, or changes those that have an `id`. The rules of each see the rows of those before it, but not
   * yet their lines. The events follow when all are stored. `refused` gets what is wrong with one of them: then nothing may
   * be kept.
   */
  const saveAll = async (context: Context, bodies: AnyRow[], refused: (index: number, refusal: Refusal) => void) => {
    const stored: Stored[] = []
    const added: (Added & { index: number })[] = []
    const waiting: (Awaited<ReturnType<typeof prepare>> & { index: number })[] = []
    const trying = async (index: number, work: () => Promise<unknown>) => {
      try {
        await work()
      } catch (refusal) {
        if (!(refusal instanceof Refusal)) throw refusal
        refused(index, refusal)
      }
    }
    for (const [index, body] of bodies.entries())
      await trying(index, async () => {
        const asked = { ...context, query: {}, body: { ...body } }
        if (options.apart && !body.id) return waiting.push({ ...(await prepare(asked, true)), index })
        // A row that names only what the record has already leaves it untouched.
        const isPlain = Object.keys(body).every(name => name === 'id' || fields.includes(name))
        const saved = await (body.id ? alter(asked, body.id, fields, asked.body, isPlain) : add(asked))
        if (saved) stored.push({ ...saved, sent: asked.body })
        if (saved && 'finish' in saved) added.push({ ...saved, index })
      })
    const errors = await takenAmong(
      context,
      waiting.map(({ values }) => values),
    )
    const together = waiting.filter(({ index }, place) => {
      const isTaken = Object.keys(errors[place]).length > 0
      if (isTaken) refused(index, invalid(errors[place]))
      return !isTaken
    })
    const rows = await insertAll(
      context,
      table,
      together.map(({ values }) => values),
    )
    for (const [place, row] of rows.entries()) {
      const { index, added: addedBy } = together[place]
      stored.push({ row, sent: bodies[index] })
      added.push({ ...addedBy(row), index })
    }
    const changes = await storeLines(context, added)
    for (const [place, { index, finish }] of added.entries()) await trying(index, () => finish(changes[place]))
    for (let start = 0; start < stored.length; start += toldAtOnce)
      await told(context, stored.slice(start, start + toldAtOnce))
  }

  const removeAll = async (context: Context, ids: unknown[]) => {
    const rows = await find(context, ids, 'delete')
    for (const before of rows) await runGuards(context, { table, before })
    const gone = rows.map((row): Changes => options.removed?.(row) ?? {})
    for (const [name, kind] of kinds)
      for (const [index, lines] of (await kind.ofEach.stored(context, idsOf(rows) as number[])).entries())
        Object.assign(gone[index], linesGone(name, lines.map(kind.ofEach.told)))
    if (options.remove) for (const row of rows) await options.remove(context, row)
    else await context.db.delete(table).where(among(columns.id, idsOf(rows)))
    for (const [index, row] of rows.entries())
      await tell(context, { name: 'deleted', record: row, changes: gone[index] })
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

  return { create, change, saveAll, removeAll, answers }
}

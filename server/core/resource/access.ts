import { appOfPath } from '@contract/apps'
import { and, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { keysToSeeAll, visibility, type Purpose } from '../access'
import { among } from '../columns'
import type { Context } from '../context'
import { refusalOf } from '../endpoint'
import type { SheetColumn } from '../export'
import type { LineKinds } from '../lines'
import { asId } from '../query'
import { outside, type AnyRow, type RecordType } from '../record'
import { forbidden, notFound, Refusal } from '../refusal'
import type { ResourceOptions, Right } from './options'

// Decides which records of a resource the caller sees, changes and deletes.

/** What a resource is made of. */
export interface Described {
  path: string
  type: RecordType
  columns: Record<string, PgColumn>
  options: ResourceOptions<PgTable, LineKinds, SheetColumn<any>>
}

export type Action = Purpose | 'delete'

const isSplit = (right?: Right) => typeof right === 'object' && 'all' in right

/** The keys of which one opens the endpoint. */
export const keysOf = (right?: Right) => {
  if (!isSplit(right)) return right
  const some = 'led' in right ? right.led : right.own
  return some && [some, right.all].flat()
}
const keysForAll = (right?: Right) => (isSplit(right) ? [right.all].flat() : [])

/** Rights that tell own records from others' would open everybody's, if nothing said whose a record is. */
const refuseOwnerless = ({ path, columns, options }: Described) => {
  const { rights = {}, member, author = 'member_id', scope } = options
  for (const action of ['view', 'update', 'delete'] as const) {
    const right = rights[action]
    const limits = action === 'view' || (isSplit(right) && 'led' in right)
    if (isSplit(right) && !member && !(limits ? scope : author in columns))
      throw new Error(
        `${path}: \`rights.${action}\` tells own records from others', so \`member\` must name their column`,
      )
  }
}

/** A refusal by the record above means that nothing below it can be changed. */
const noneAfterRefusal = (refusal: unknown): SQL => {
  if (refusal instanceof Refusal) return sql`false`
  throw refusal
}

/** Which rows of a resource the caller can see, change and delete. */
export const accessTo = (described: Described) => {
  refuseOwnerless(described)
  const { path, type, columns, options } = described
  const { table } = type
  const { rights = {} } = options

  /** The right to see reports about others widens what is read, and nothing else. */
  const widening = keysToSeeAll(options.app ?? appOfPath(path))

  const byMember = (context: Context, keys: string[]) =>
    options.member ? visibility().byLedMembers(context, columns[options.member], keys) : undefined
  const reading = [...widening, ...keysForAll(rights.view)]

  /**
   * A right to change everybody's records widens what the caller may do with those that he sees. It shows him no further
   * ones.
   */
  const scoped = async (context: Context, action: Action) => {
    const reachesSeen = action === 'view' || context.can(...keysForAll(rights[action]))
    const own = byMember(context, reachesSeen ? reading : [])
    return and(
      await options.scope?.(context, action === 'view' ? 'view' : 'update'),
      own && reachesSeen ? or(own, options.alsoRead?.(context)) : own,
      visibility().withinFilters(context, table),
    )
  }

  /** What somebody may see or do does not depend on what he has filtered. */
  const visible = (context: Context, action: Action = 'view') => scoped({ ...context, query: {} }, action)

  const ofTeam = (context: Context) => {
    const { member, narrowed = member } = options
    if (typeof narrowed === 'function') return narrowed(context)
    return narrowed && and(byMember(context, reading), visibility().byChosenMembers(context, columns[narrowed]))
  }

  /** What a list shows for its query, before its own filters. */
  const asked = async (context: Context) =>
    and(await scoped(context, 'view'), (visibility().asksForTeam(context) && ofTeam(context)) || undefined)

  /** Finds the rows of others if the caller's right is only for his own. */
  const mustBeOwn = (context: Context, action: 'update' | 'delete') => {
    const right = rights[action]
    const onlyOwn = isSplit(right) && !('led' in right) && !context.can(...keysForAll(right))
    return (row: AnyRow) => onlyOwn && row[options.author ?? options.member ?? 'member_id'] !== context.member?.id
  }

  const ownEarnings = (context: Context) => (context.member?.is_owner ? undefined : options.earnings?.(context))

  /** Called before and after a change, so that nobody makes a record his own by it either. */
  const refuseOwnEarnings = async (context: Context, ids: unknown[]) => {
    const own = ownEarnings(context)
    if (own && (await context.db.$count(table, and(among(columns.id, ids), own))))
      throw new Refusal(403, 'own_earnings')
  }

  /** All of these rows or none. For a change they are locked until the transaction ends. */
  const find = async (context: Context, given: unknown[], action: Action = 'view'): Promise<AnyRow[]> => {
    const ids = [...new Set(given.map(asId))]
    if (!ids.length || ids.includes(undefined)) throw notFound()
    const query = context.db
      .select()
      .from(table)
      .where(and(among(columns.id, ids), await visible(context, action)))
      .orderBy(columns.id)
    const rows = (await (action === 'view' ? query : query.for('update'))) as AnyRow[]
    if (rows.length < ids.length) {
      if (action === 'view') throw notFound()
      // A caller who can read all of them learns that he may not change them.
      await find(context, ids)
      throw forbidden()
    }
    if (action !== 'view') {
      if (rows.some(mustBeOwn(context, action))) throw forbidden()
      await refuseOwnEarnings(context, ids)
    }
    return rows
  }

  /** Marks the records that the caller can read but not change, unless the record type does so itself. */
  const markOthers = async <Found extends AnyRow[]>(context: Context, records: Found) => {
    if (!records.length || !context.member || context.member.is_owner || 'is_of_others' in type.fields) return records
    const readsMore = options.hasReaders || options.alsoRead || context.can(...widening, ...keysForAll(rights.view))
    const earned = ownEarnings(context)
    const changeable = and(
      readsMore ? await visible(context, 'update').catch(noneAfterRefusal) : undefined,
      earned && sql`(${earned}) is not true`,
    )
    const unreached = await outside(table as any, () => changeable)(context, records as any)
    const ofOthers = mustBeOwn(context, 'update')
    const changing = [keysOf(rights.update) ?? []].flat()
    const { carriers, app } = options
    const onlyReads =
      (options.hasReaders && changing.length > 0 && !context.can(...changing)) ||
      (carriers && !rights.update && refusalOf(context, { path, app, ...carriers }))
    records.forEach((row, index) => {
      if (onlyReads || unreached[index] || ofOthers(row)) row.is_of_others = true
    })
    return records
  }

  return { visible, asked, mustBeOwn, find, refuseOwnEarnings, markOthers }
}

export type RowAccess = ReturnType<typeof accessTo>

/*
 * Defines how assets and their entries look when they are read, with the fields that no column
 * holds. State and book value are SQL expressions over the entries, shared with the report, and
 * `reckoned` turns such an expression into a field. The accounts, the maintenance member and the
 * last re-evaluation are read from related records.
 */
import type { AssetState } from '@contract/assets'
import { inArray, sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { many, one, record, type RecordFrom } from '../../core/record'
import { accountRecord } from '../books'
import { handsOverRecords } from '../team/handover'
import { shortMember } from '../team/members'
import { assetDeprecations, assetOperations, assets, type AssetRow } from './tables'

export const stateOf = sql<AssetState>`coalesce((
  select case type when 'sell' then 'sold' else 'written_off' end from ${assetOperations} entry
  where entry.asset_id = assets.id and type <> 'reevaluate' limit 1), 'in_service')`

/** The book value; empty once the asset is sold or lost. */
export const latestPriceOf = sql<number>`case when ${stateOf} = 'in_service' then assets.price
  + (select coalesce(sum(difference), 0) from ${assetOperations} entry where entry.asset_id = assets.id)
  - (select coalesce(sum(amount), 0) from ${assetDeprecations} entry where entry.asset_id = assets.id) else 0 end`

/**
 * Makes a field from an SQL figure, with one query for all the rows instead of one for each.
 */
const reckoned =
  <Value>(figure: SQL<Value>) =>
  async ({ db }: Context, rows: AssetRow[]) => {
    const ids = rows.map(({ id }) => id)
    const found = await db.select({ id: assets.id, value: figure }).from(assets).where(inArray(assets.id, ids))
    // The query promises no order, so the values are kept by id and then handed back in the order
    // of the rows asked for.
    const values = new Map(found.map(({ id, value }) => [id, value as Value]))
    return ids.map(id => values.get(id)!)
  }

const plainOperation = record(assetOperations)

export const operationRecord = record(assetOperations, {
  account: one('account_id', () => accountRecord),
  // Gives the code of the attached account under the name that a request uses for it, or null for
  // an operation without an account.
  account_code: (_, __, operations: { account: { code: string } | null }[]) =>
    operations.map(({ account }) => account?.code ?? null),
})

export const deprecationRecord = record(assetDeprecations)

export const assetRecord = record(assets, {
  state: reckoned(stateOf),
  latest_price: reckoned(latestPriceOf),
  maintenance_member: one('maintenance_member_id', () => shortMember),
  main_account: one('main_account_id', () => accountRecord),
  cash_account: one('cash_account_id', () => accountRecord),
  last_reevaluate: async (context, rows) => {
    // The id decides between operations of the same moment, so that `findLast` below picks the one
    // entered last. An asset that was not re-evaluated gets null.
    const byDate = many(
      () => plainOperation,
      'asset_id',
      ({ starts_at, id }) => [sql`${starts_at}`, sql`${id}`],
    )
    return (await byDate(context, rows)).map(
      operations => operations.findLast(({ type }) => type === 'reevaluate') ?? null,
    )
  },
})

handsOverRecords(assetRecord, 'maintenance_member_id')

export type Asset = RecordFrom<typeof assetRecord>
export type AssetOperation = RecordFrom<typeof operationRecord>
export type AssetDeprecation = RecordFrom<typeof deprecationRecord>

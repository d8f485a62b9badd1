/*
 * Serves the consumables of sessions and adds to their records what session lines have used of
 * them. That total is summed from the lines and not stored, so changed or deleted sessions need no
 * correction here.
 */
import { carriers } from '@contract/carriers'
import { sum } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf, record, type RecordFrom } from '../../core/record'
import { during, resource } from '../../core/resource'
import { consumables, sessionItems } from './tables'

export const consumablesPath = 'modules/crm/sessions/consumables'

const usedInSessions = async ({ db }: Context, rows: { id: number }[]) => {
  const used = await db
    .select({ id: sessionItems.consumable_id, total: sum(sessionItems.consumption).mapWith(Number) })
    .from(sessionItems)
    .where(among(sessionItems.consumable_id, idsOf(rows)))
    .groupBy(sessionItems.consumable_id)
  // The totals are in the order of `rows`. A consumable without session lines has no group in the
  // query and gets 0.
  return rows.map(row => used.find(({ id }) => id === row.id)?.total ?? 0)
}

const consumableRecord = record(consumables, { sessions_consumption: usedInSessions })

export type CrmConsumable = RecordFrom<typeof consumableRecord>

export const consumableResource = resource(consumablesPath, consumableRecord, {
  fields: ['name', 'active', 'init_consumption'],
  carriers: carriers.sessions,
  search: ['name'],
  filters: ['active'],
  where: { date_range: (range, context) => during(consumables.created_at, range, context) },
  // A missing value counts as 0, which is allowed; only an amount below zero is refused.
  check: (_context, { init_consumption = 0 }) => (init_consumption < 0 ? { init_consumption: 'wrong' } : undefined),
})

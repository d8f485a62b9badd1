import { appPermissionKeys, appRegistry, type AppKey } from '@contract/apps'
import type { SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import type { Caller, Context } from './context'
import { provided } from './provided'

/**
 * Which members' records somebody sees depends on teams and data filters. The core does not know these; an app provides
 * the rules.
 */
export const visibility = provided<{
  /** What somebody may see, whatever he has filtered. */
  byLedMembers(caller: Caller, member: PgColumn | SQL, keys?: string[]): SQL | undefined
  withinFilters(caller: Caller, table: PgTable): SQL | undefined
  /** What he asks for: only what his team does, or the records of some members. */
  asksForTeam(context: Context): boolean
  byChosenMembers(context: Context, member: PgColumn | SQL): SQL | undefined
  /** Both together, for reports. */
  byAskedMembers(context: Context, member: PgColumn | SQL, keys?: string[]): SQL | undefined
}>('whose records a member sees')

/**
 * Why a record is read: to show it or to change it. A right to see other members' records never allows changing them.
 */
export type Purpose = 'view' | 'update'

const everyApp = Object.values(appRegistry)

/**
 * The rights with which a member sees everybody's records of an app, but cannot change them. For what all apps share,
 * this right of any app is enough.
 */
export const keysToSeeAll = (apps: AppKey | AppKey[] = 'common', purpose: Purpose = 'view') => {
  if (purpose !== 'view') return []
  const wanted = [apps].flat()
  return everyApp
    .filter(({ key }) => wanted.includes(key) || wanted.includes('common'))
    .flatMap(appPermissionKeys)
    .filter(key => key.endsWith('_view_others_reports'))
}

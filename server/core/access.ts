import { appPermissionKeys, appRegistry, type AppKey } from '@contract/apps'
import type { SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import type { Context } from './context'
import { provided } from './provided'

/** Whose records somebody sees follows from teams and data filters, which the core does not know. */
export const visibility = provided<{
  recordAccess(context: Context, member: PgColumn | SQL, keys?: string[]): SQL | undefined
  withinFilters(context: Context, table: PgTable): SQL | undefined
}>('whose records a member sees')

/** What a record is wanted for. A right to see what others do never lets anybody change it. */
export type Purpose = 'view' | 'update'

const everyApp = Object.values(appRegistry)

/** The keys with which a member sees everybody's records of an app, but changes none of them. What is common to the apps opens with a key of any. */
export const keysToSeeAll = (apps: AppKey | AppKey[] = 'common', purpose: Purpose = 'view') => {
  if (purpose !== 'view') return []
  const wanted = [apps].flat()
  return everyApp
    .filter(({ key }) => wanted.includes(key) || wanted.includes('common'))
    .flatMap(appPermissionKeys)
    .filter(key => key.endsWith('_view_others_reports'))
}

import type { AppKey } from '@contract/apps'
import { isNull, or } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { refusalOf } from '../../core/endpoint'
import { asIds } from '../../core/query'
import { leadsEveryone, recordAccess } from '../team/access'
import { suppliers } from './tables'

/** Whoever works in one of these deals with every supplier, whoever has entered it. */
const dealing: AppKey[] = ['pms', 'wsm', 'general-finances', 'ga', 'expenses']

const seesAll = (context: Context) =>
  leadsEveryone(context) ||
  context.can('common_delete_all_suppliers') ||
  !refusalOf(context, { path: '', app: dealing })

/** Other members see the suppliers of those they lead, and those that are nobody's. */
export const visibleSuppliers = (context: Context) => {
  const { records_access_type, member_ids, team_id } = context.query
  const isNarrowed = records_access_type === 'my_records' || asIds(member_ids).length || asIds(team_id).length
  const asker = seesAll(context) ? { ...context, can: () => true } : context
  const led = recordAccess(asker, suppliers.member_id)
  return led && !isNarrowed ? or(led, isNull(suppliers.member_id)) : led
}

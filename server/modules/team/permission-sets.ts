/*
 * Manages the named sets of apps and rights that members can share. Since a set replaces the own
 * rights of whoever has it, each change is measured against the caller's rights by
 * `checkRightsChange`, on creation, update and deletion alike.
 */
import { asc, sql } from 'drizzle-orm'
import { asList } from '../../core/query'
import { resource } from '../../core/resource'
import { plainOf } from '../../core/search'
import { permissionSetRecord } from './members'
import { checkRightsChange, readRights, type Rights } from './rights'
import { permissionSets } from './tables'

export default resource('modules/team/permission-sets', permissionSetRecord, {
  fields: ['name', 'apps', 'permissions'],
  search: ['name'],
  where: {
    // An empty choice returns no condition, so it does not narrow the list. Otherwise one shared
    // app is enough for a match.
    feature_keys: value => {
      const apps = asList(value).map(String)
      if (!apps.length) return undefined
      return sql`exists (select 1 from jsonb_array_elements_text(${permissionSets.apps}) app where app in ${apps})`
    },
  },
  order: [plainOf(permissionSets.name), asc(permissionSets.id)],
  rights: {
    view: [
      'team_create_other_members',
      'team_create_members',
      'team_update_other_members',
      'team_update_permission_sets',
      'team_delete_permission_sets',
    ],
    create: 'team_update_other_members',
    update: 'team_update_permission_sets',
    delete: 'team_delete_permission_sets',
  },
  complete: (_context, values) => readRights(values),
  check: (context, values, before) => {
    // Whoever has this set may have rights that the caller lacks. Then he takes away none of the others either.
    if (before) checkRightsChange(context, before as Rights)
    // `values` may hold only some fields, so the stored ones fill the gaps. If a set with `crm`
    // also gets `common`, the check above asks for `crm` and this one for `common`.
    checkRightsChange(context, before as Rights, { apps: [], permissions: {}, ...before, ...values })
  },
  remove: async (context, set) => {
    // With no state after it, the check compares the set with no rights at all, so the caller must
    // hold everything in it.
    checkRightsChange(context, set as Rights)
    await context.db.delete(permissionSets).where(sql`${permissionSets.id} = ${set.id}`)
  },
})

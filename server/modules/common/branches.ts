import { and, desc, eq, ne } from 'drizzle-orm'
import { takeTurns } from '../../core/context'
import { resource } from '../../core/resource'
import { branches } from './tables'

export default resource('modules/common/resources/branches', branches, {
  fields: ['name', 'is_default'],
  rights: { create: 'admin', update: 'admin', delete: 'admin' },
  search: ['name'],
  order: [desc(branches.active), desc(branches.id)],
  complete: async (context, values) => {
    if (!values.is_default) return
    await takeTurns(context, 'default branch')
    // A browser without a chosen branch uses the default one, so the default must always be active.
    values.active = true
  },
  saved: async ({ db }, { id, is_default }) => {
    if (is_default)
      await db
        .update(branches)
        .set({ is_default: false })
        .where(and(eq(branches.is_default, true), ne(branches.id, id)))
  },
  /** Documents keep their branch, so a branch is only deactivated. */
  remove: ({ db }, { id }) => db.update(branches).set({ active: false, is_default: false }).where(eq(branches.id, id)),
})

import { and, desc, eq, ne } from 'drizzle-orm'
import { resource } from '../../core/resource'
import { branches } from './tables'

export default resource('modules/common/resources/branches', branches, {
  fields: ['name', 'is_default'],
  search: ['name'],
  order: [desc(branches.active), desc(branches.id)],
  // A browser without a branch starts in the default one, so that one is always open.
  check: (_, values) => void (values.is_default && Object.assign(values, { active: true })),
  saved: async ({ db }, { id, is_default }) => {
    if (is_default)
      await db
        .update(branches)
        .set({ is_default: false })
        .where(and(eq(branches.is_default, true), ne(branches.id, id)))
  },
  /** Documents keep their branch, so a branch is only closed. */
  remove: ({ db }, { id }) => db.update(branches).set({ active: false, is_default: false }).where(eq(branches.id, id)),
})

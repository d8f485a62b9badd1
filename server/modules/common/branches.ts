import { and, asc, desc, eq, ne } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { Refusal } from '../../core/refusal'
import { resource } from '../../core/resource'
import { branches } from './tables'
import { texts } from './texts'

/**
 * A browser without a chosen branch uses the default one. So there is always one default branch, it is always active,
 * and it only changes when another one takes its place.
 */
const holdDefault = (context: Context) => takeTurns(context, 'default branch')

export default resource('modules/common/resources/branches', branches, {
  fields: ['name', 'is_default'],
  rights: { create: 'admin', update: 'admin', delete: 'admin' },
  search: ['name'],
  order: [desc(branches.active), desc(branches.id)],
  complete: async (context, values) => {
    if (!values.is_default) return
    await holdDefault(context)
    values.active = true
  },
  check: (_context, { is_default }, before) =>
    before?.is_default && is_default === false ? { is_default: texts.default_branch } : undefined,
  saved: async ({ db }, { id, is_default }) => {
    if (is_default)
      await db
        .update(branches)
        .set({ is_default: false })
        .where(and(eq(branches.is_default, true), ne(branches.id, id)))
  },
  /** Documents keep their branch, so a branch is only deactivated. The oldest other one then becomes the default. */
  remove: async (context, { id }) => {
    await holdDefault(context)
    const { db } = context
    const others = await db
      .select()
      .from(branches)
      .where(and(eq(branches.active, true), ne(branches.id, id)))
      .orderBy(desc(branches.is_default), asc(branches.id))
    if (!others.length) throw new Refusal(409, texts.last_branch)
    await db.update(branches).set({ active: false, is_default: false }).where(eq(branches.id, id))
    await db.update(branches).set({ is_default: true }).where(eq(branches.id, others[0].id))
  },
})

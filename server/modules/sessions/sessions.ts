/*
 * Serves the sessions that use up a plan, and refuses lines that go beyond it. `check` locks the
 * plan, reads its lines and what its other sessions have used, and then reports faults by the
 * index of the line. Access has no rule of its own: a session can be reached by whoever can reach
 * its plan.
 */
import { carriers } from '@contract/carriers'
import { allowanceOf, exceedsPlan } from '@contract/sessions'
import { and, asc, eq, inArray, ne } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { idsOf, one, only, record, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { resource, type ResourceOptions } from '../../core/resource'
import { filled } from '../../core/texts'
import { items } from '../items/tables'
import { notNegative, planLines, planResource } from './plans'
import { consumables, planSessions, sessionItems, sessionPlans } from './tables'
import { texts } from './texts'

export const sessionsPath = 'modules/crm/sessions'

const sessionLines = linesOf(sessionItems, 'session_id', {
  fields: ['consumable_id', 'item_id', 'consumption'],
  required: true,
  check: notNegative,
})

const sessionRecord = record(planSessions, {
  items: sessionLines.field({
    item: one('item_id', () => only(record(items), ['id', 'name', 'code', 'unit'])),
    consumable: one('consumable_id', () => record(consumables)),
  }),
})

export type CrmSession = RecordFrom<typeof sessionRecord>

const usedByOthers = ({ db }: Context, plan: number, session?: number) =>
  db
    .select({ item_id: sessionItems.item_id, consumption: sessionItems.consumption })
    .from(sessionItems)
    .innerJoin(planSessions, eq(planSessions.id, sessionItems.session_id))
    .where(and(eq(planSessions.plan_id, plan), session ? ne(planSessions.id, session) : undefined))

/** Which of these consumables are no longer in use. A session keeps those that it already has. */
const retired = async (context: Context, ids: number[], session?: number) => {
  const kept = session ? (await sessionLines.stored(context, session)).map(line => line.consumable_id) : []
  // If a session has consumable 4 and is saved with 4 and 7, only 7 is looked up.
  const wanted = ids.filter(id => !kept.includes(id))
  const found = await context.db
    .select({ id: consumables.id })
    .from(consumables)
    .where(and(among(consumables.id, wanted), eq(consumables.active, false)))
  return idsOf(found)
}

type Options = ResourceOptions<typeof planSessions, { items: typeof sessionLines }>

/**
 * A new session has no `before`, so its plan comes from the request. A change may leave `plan_id`
 * out and is then checked against the plan it has; if it names another plan, that one is locked
 * and counted.
 */
const check: Options['check'] = async (context, values, before, { items: rows }) => {
  // The plan is locked, so that of two simultaneous sessions the second counts the first.
  const plan = await planResource.row(context, values.plan_id ?? before!.plan_id, 'update')
  // This and the use by others must be read after the lock. Read earlier, they could miss a
  // session that was just being saved.
  const planned = await planLines.stored(context, plan.id)
  // The session's own stored lines are left out, because `rows` takes their place. Otherwise
  // saving it unchanged could exceed the plan.
  const used = await usedByOthers(context, plan.id, before?.id)
  const inactive = await retired(
    context,
    rows.map(row => row.consumable_id),
    before?.id,
  )

  const errors: FieldErrors = {}
  for (const [index, row] of rows.entries()) {
    if (inactive.includes(row.consumable_id)) errors[`items.${index}.consumable_id`] = texts.inactive
    // An item that is not planned has no allowance to compare with, so its amount is not checked.
    // The line can still have a fault for its consumable as well.
    if (!planned.some(({ item_id }) => item_id === row.item_id)) errors[`items.${index}.item_id`] = texts.not_planned
    else if (exceedsPlan(row, rows, planned, used)) {
      // The lines being saved are not subtracted, so all lines of an item name the same rest. With
      // 30 visits planned and 28 used by other sessions, two lines of 1.5 both say 2. A rest below
      // zero is shown as 0.
      const left = Math.max(0, allowanceOf(row.item_id, planned, used))
      errors[`items.${index}.consumption`] = filled(texts.beyond_plan, { left })
    }
  }
  return errors
}

/**
 * The condition from `planResource` is about plans, so it is applied in a subquery that yields
 * plan ids. If there is no condition, that result is passed on as it is.
 */
const ofVisiblePlans = async (context: Context, purpose: Purpose) => {
  const visible = await planResource.visible(context, purpose)
  return (
    visible &&
    inArray(planSessions.plan_id, context.db.select({ id: sessionPlans.id }).from(sessionPlans).where(visible))
  )
}

/**
 * Sessions that start at the same moment are sorted by id, which keeps their order stable from
 * page to page.
 */
export const sessionResource = resource(sessionsPath, sessionRecord, {
  fields: ['plan_id', 'starts_at'],
  carriers: carriers.sessions,
  lines: { items: sessionLines },
  filters: ['plan_id'],
  order: [asc(planSessions.starts_at), asc(planSessions.id)],
  // What is left of a plan depends on all its sessions, so the list for a plan has no pages.
  paged: ({ query }) => !query.plan_id,
  scope: ofVisiblePlans,
  check,
})

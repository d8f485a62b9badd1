/*
 * Fills the planner with sample data: a year of quantities for up to six goods, then the meetings
 * with their participants. Rows are written through the endpoints as mona, so her rights are
 * granted first and the usual checks apply. Answers supply the ids for later requests: a planned
 * item for its months, a meeting for its task and participants.
 */
import { asc, eq } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { items } from '../items/tables'
import { groups } from '../tasks/tables'

const plannedCodes = 6

/** Each meeting with the number of days since or until it. */
const meetings = [
  ['Quarterly sales review', 40, 'completed', 'Targets of the next quarter were agreed.'],
  ['مراجعة مستويات المخزون', 18, 'completed', 'سيتم رفع الحد الأدنى للأصناف سريعة الحركة.'],
  ['New catalog: first look', 6, 'rescheduled', ''],
  ['Plan for the coming month', 0, 'pending', ''],
] as const

export const sample = async ({ db, as, grant, memberId, daysAgo, random }: Seeding) => {
  await grant('mona', {
    opsi: ['opsi_view_items', 'opsi_create_items', 'opsi_update_items', 'opsi_delete_items'],
    common: ['common_meetings_create'],
  })
  await grant('mona', { 'task-management': ['tm_modify_tasks'] })
  await grant('tarek', { opsi: ['opsi_view_items_all', 'opsi_update_items_all'] })

  const mona = as('mona')
  const now = daysAgo(0)
  // `getUTCMonth` counts from 0, so adding 1 makes `month` comparable with `at`, which runs from 1
  // to 12.
  const [year, month] = [now.getUTCFullYear(), now.getUTCMonth() + 1]
  const goods = await db
    .select({ id: items.id })
    .from(items)
    .where(eq(items.is_service, false))
    .orderBy(asc(items.id))
    .limit(plannedCodes)
  for (const { id: item_id } of goods) {
    const opening = 10 + Math.round(random() * 20)
    const { id } = await mona.post('modules/opsi/items', {
      item_id,
      start_year: year,
      opening_planned_amount: opening,
      opening_actual_amount: opening - 2,
    })
    for (let at = 1; at <= 12; at++) {
      const planned = 8 + Math.round(random() * 12)
      const happened = (share: number) => Math.round(planned * (share + random() * 0.3))
      // Actual amounts are sent only up to the current month. With 20 planned, orders and
      // purchases land between 17 and 23 and sales between 15 and 21. For later months the spread
      // of `false` adds no fields.
      await mona.put(`modules/opsi/items/${id}/amounts`, {
        year,
        month: at,
        orders_planned_amount: planned,
        purchases_planned_amount: planned,
        sales_planned_amount: planned - 1,
        ...(at <= month && {
          orders_actual_amount: happened(0.85),
          purchases_actual_amount: happened(0.85),
          sales_actual_amount: happened(0.75),
        }),
      })
    }
  }

  const [{ id: group_id }] = await db.select({ id: groups.id }).from(groups).orderBy(asc(groups.id)).limit(1)
  for (const [title, days, status, results] of meetings) {
    const starts_at = daysAgo(days, 9)
    const { id, model_name: type } = await mona.post('modules/common/meetings', { title, status, starts_at, results })
    // Zero days marks the meeting of today, the only one that gets a task.
    if (!days) await mona.post('modules/tm/tasks', { name: 'Collect topics', group_id, taskable: { type, id } })
    for (const name of ['mona', 'karim', 'tarek'] as const) {
      const at = `modules/common/meetings/${id}/participants`
      const participant = await mona.post(at, { member_id: await memberId(name) })
      // The answered row goes back to the same address with both times added, one hour apart.
      // Karim gets none, so a completed meeting also has a participant without attendance.
      if (status === 'completed' && name !== 'karim')
        await mona.post(at, { ...participant, attended_at: starts_at, left_at: new Date(+starts_at + 3_600_000) })
    }
  }
}

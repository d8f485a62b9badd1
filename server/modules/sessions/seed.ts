/*
 * Creates sample consumables, plans and sessions by posting to the module's own endpoints, so the
 * samples pass the same checks as other input. Consumables and plans come before the sessions that
 * need their ids. At least two service items and a customer for each of the two sellers must exist
 * already.
 */
import { eq } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { consumablesPath } from './consumables'
import { plansPath } from './plans'
import { sessionsPath } from './sessions'

const supplies = [
  { name: 'Field Tool Kit', init_consumption: 120 },
  { name: 'طقم تنظيف الطابعات', init_consumption: 35.5 },
  { name: 'Network Tester', init_consumption: 64, active: false },
]

const notes = [
  'A maintenance visit every month, with setup hours on request.',
  'الزيارات صباحًا فقط، بعد التنسيق مع الاستقبال.',
]

export const sample = async ({ db, as, memberId, daysAgo }: Seeding) => {
  const consumableIds: number[] = []
  // Posting one after the other keeps the ids in the order of `supplies`. The sessions below use
  // the first two, which are active.
  for (const supply of supplies)
    consumableIds.push((await as('mona', { on: daysAgo(200) }).post(consumablesPath, supply)).id)
  const [setup, visit] = await db.select().from(items).where(eq(items.is_service, true)).orderBy(items.id)

  // The longest plan has 6 sessions, which use it up exactly: 6 × 1.5 = 9 and 6 × 1 = 6. A seventh
  // would be refused.
  for (const [index, held] of [6, 4, 3, 1, 0].entries()) {
    const seller = index % 2 ? 'sara' : 'karim'
    const own = await db
      .select({ id: customers.id })
      .from(customers)
      .where(eq(customers.member_id, await memberId(seller)))
      .orderBy(customers.id)
    // With 6 sessions the plan is 183 days old, younger than the consumables. Its sessions were
    // 153, 123 and so on down to 3 days ago, so none lies in the future.
    const age = held * 30 + 3
    const plan = await as(seller, { on: daysAgo(age) }).post(plansPath, {
      customer_id: own[index % own.length].id,
      notes: notes[index % 2],
      items: [
        { item_id: setup.id, consumption: 9 },
        { item_id: visit.id, consumption: 6 },
      ],
    })
    for (let month = 1; month <= held; month++) {
      const starts_at = daysAgo(age - month * 30, 10)
      await as(seller, { on: starts_at }).post(sessionsPath, {
        plan_id: plan.id,
        starts_at: starts_at.toISOString(),
        items: [
          { consumable_id: consumableIds[0], item_id: setup.id, consumption: 1.5 },
          { consumable_id: consumableIds[1], item_id: visit.id, consumption: 1 },
        ],
      })
    }
  }
}

/*
 * Builds sample action plans for last month, this month and the next, for those of the first eight
 * customers who belong to karim or sara. Classes and their standards come first, then each
 * customer gets his class and a plan for each month. Requests are sent as the member concerned,
 * plans and visits also with the moment at which they would have happened. A completed day takes
 * three steps: the call, the slot that points to it, and a timer on that slot.
 */
import { plannedOn } from '@contract/action-plans'
import { namedRecordGroups } from '@contract/customers'
import { modelClass } from '@contract/models'
import { and, asc, eq, isNotNull } from 'drizzle-orm'
import { now, today } from '../../core/dates'
import { readPoint } from '../../core/places'
import type { Seeding } from '../../core/seeding'
import { callsPath } from '../calls'
import { calls } from '../calls/tables'
import { customers } from '../customers/tables'
import { timers } from '../timers/tables'
import { plansPath } from './plans'

/** Each class with the days of the month on which its customers are visited. */
const classes = Object.entries({ A: [2, 9, 16, 23], B: [6, 20], C: [13] })

export const sample = async ({ context, db, as, grant, memberId, random }: Seeding) => {
  await grant('karim', { crm: ['crm_delete_action_plans'] })
  await grant('mona', { crm: ['crm_delete_action_plans', 'crm_delete_action_plans_all', 'crm_manage_targets'] })
  for (const [name, days] of classes) {
    // The name has to exist first, as the address for standards refuses unknown ones. The standard
    // is the number of days: 4 for A, 2 for B and 1 for C.
    await as('omar').post('modules/common/resources/named-records', { group: namedRecordGroups.class, name })
    await as('omar').post('modules/crm/customers/classes', { name, visit_standard: days.length })
  }

  const names = new Map<number | null, 'karim' | 'sara'>()
  for (const name of ['karim', 'sara'] as const) names.set(await memberId(name), name)
  const day = today(context)
  // `Date.UTC` rolls over years: in January the step of -1 gives December of the year before.
  const months = [-1, 0, 1].map(step => new Date(Date.UTC(+day.slice(0, 4), +day.slice(5, 7) - 1 + step)))

  const first = await db.select().from(customers).orderBy(asc(customers.id)).limit(8)
  for (const [index, customer] of first.entries()) {
    // Customers 0 to 2 get class A, 3 to 5 get B, 6 and 7 get C. With three classes, a limit above
    // nine would read past the end.
    const [name, usualDays] = classes[Math.floor(index / 3)]
    const { location } = customer
    await as('omar').put(`modules/common/resources/customers/${customer.id}`, { class: name })
    const member = names.get(customer.member_id)
    if (!member) continue

    // A visit after this moment would complete the follow-up that is still open with the customer.
    const [open] = await db
      .select({ since: calls.created_at })
      .from(calls)
      .where(and(eq(calls.customer_id, customer.id), isNotNull(calls.open_follow_up_at)))
    // Midnight of today at the latest, so a visit planned for today at 10:00 stays open.
    const until = new Date(Math.min(open?.since.getTime() ?? Infinity, Date.parse(day)))

    for (const month of months) {
      const period_date = month.toISOString().slice(0, 10)
      // Spreads the customers of a class over different days: index 2 gets 4, 11, 18 and 25. No
      // usual day goes beyond 25, so even February has them all.
      const days = usualDays.map(usual => usual + (index % 5))
      // Makes sure that each representative has a visit today.
      if (index < 2 && month === months[1]) days.push(Number(day.slice(8)))
      // Here a month can begin hours earlier than in UTC.
      const on = new Date(Math.min(month.getTime(), months[1].getTime(), now(context).getTime()))
      // Last month's plan is made on its own first day, the other two at the start of this month,
      // or now if that is earlier.
      const leader = as('mona', { on })
      const plan = { day: days, period_date, customer_id: customer.id, member_id: customer.member_id }
      const { plan_id } = await leader.post(`${plansPath}/slots`, plan)
      if (month !== months[2]) await leader.put(`${plansPath}/${plan_id}/approve`)

      // Today may have been pushed although it is a usual day, so the set passes it once. This
      // `day` is a number and hides the date string of the same name.
      for (const day of new Set(days)) {
        const started_at = new Date(`${plannedOn(period_date, day)}T${10 + (index % 4)}:00:00Z`)
        // Leaves some past days without a visit: index 0 goes on 2, 9 and 23 but not on 16, which
        // divides by 4.
        if (started_at > until || (day + index) % 4 === 0) continue
        // In seconds, as whole minutes from 15 to 45.
        const duration = 60 * Math.round(15 + random() * 30)
        const stopped_at = new Date(started_at.getTime() + duration * 1000)
        const visitor = as(member, { on: stopped_at })
        const visit = { action_type: 'visit', result: 'action_completed', duration, location: readPoint(location) }
        const { id: call_id } = await visitor.post(callsPath, { ...visit, customer_id: customer.id })
        // Posting the day again fills in its call and time, and answers the slot that the timer
        // needs.
        const slot = await visitor.post(`${plansPath}/slots`, { plan_id, day, call_id, starts_at: started_at })
        await db.insert(timers).values({
          target_type: modelClass.crmActionPlanSlot,
          target_id: slot.id,
          member_id: customer.member_id!,
          started_at,
          stopped_at,
          duration,
          started_location: location,
          stopped_location: location,
        })
      }
    }
  }
}

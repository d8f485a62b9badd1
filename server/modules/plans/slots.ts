/*
 * Plans the days of a month on which a customer is to be visited, and takes planned days back. A
 * post either names a plan or gives a customer and a month, from which the plan is found or
 * created. Then each given day completes the slot it already has or becomes a new one. A slot may
 * also hold the visit that took place; a listener on calls opens the day again when that visit no
 * longer fits. Approved plans accept no new days and lose none, but their existing days can still
 * be completed.
 */
import { isDaySomewhere, monthNearest, plannedOn } from '@contract/action-plans'
import { and, eq, inArray } from 'drizzle-orm'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { del, post } from '../../core/endpoint'
import { onEventOf } from '../../core/events'
import { readInput } from '../../core/input'
import { asMonth } from '../../core/periods'
import { asDate, asId, asList } from '../../core/query'
import { invalid, notFound, Refusal } from '../../core/refusal'
import { refuseChanged, resource } from '../../core/resource'
import { raiseCreated, updateAll } from '../../core/rows'
import { visibleCalls } from '../calls'
import { calls } from '../calls/tables'
import { pickableCustomers, texts as customerTexts } from '../customers'
import { customers } from '../customers/tables'
import { byLedMembers } from '../team/access'
import { members } from '../team/tables'
import { isFrozen, plans, plansPath, visiblePlans } from './plans'
import { planRecord, slotRecord } from './record'
import { actionPlans, actionPlanSlots, type PlanRow, type SlotRow } from './tables'
import { texts } from './texts'

/** Timers use it too, to find their slot. */
const slots = resource(`${plansPath}/slots`, slotRecord, {
  methods: ['get'],
  fields: ['plan_id', 'day', 'planned_on', 'starts_at', 'call_id'],
  // A slot has no access rules of its own: it is reachable when its plan is, for the same purpose.
  scope: (context, purpose) =>
    inArray(
      actionPlanSlots.plan_id,
      context.db.select({ id: actionPlans.id }).from(actionPlans).where(visiblePlans(context, purpose)),
    ),
})

/**
 * Guards adding and removing days. Completing an existing slot does not come through here, so a
 * visit can still be recorded after approval.
 */
const refuseFrozen = async (context: Context, plan: PlanRow) => {
  if (await isFrozen(context, plan)) throw new Refusal(409, texts.frozen)
}

const readDays = (given: unknown) => {
  // The days must be distinct, because `store` reads the known slots once before its loop. With
  // [5, 5, 12] the second 5 would not be found there and would be inserted twice, against the
  // unique plan and day.
  const days = [...new Set(asList(given).map(asId))]
  if (!days.length) throw invalid({ day: 'required' })
  // This is only the rough range. Whether the plan's month has the day is decided in `store`,
  // through `plannedOn`.
  if (days.some(day => !day || day > 31)) throw invalid({ day: 'wrong' })
  return days as number[]
}

/** A request with several days names their month. A request with a single day has a moment on that day. */
const readMonth = (context: Context, [day]: number[]) => {
  const { period_date, day: given } = context.body
  // The form of `day` decides, not the number of days: 5 has its moment read, while [5] goes
  // straight to `asMonth`. A single day without a readable moment falls back to `asMonth` too.
  const moment = Array.isArray(given) ? undefined : asDate(period_date)
  const month = moment ? monthNearest(moment, day) : asMonth(period_date, context)?.[0]
  if (!month) throw invalid({ period_date: period_date ? 'wrong' : 'required' })
  return month
}

/** The customer's plan for that month. If he has none, it is created. */
const planOfMonth = async (context: Context, period_date: string) => {
  const { db, body, member } = context
  // Without a member in the request, the plan is for the caller himself.
  const given = { customer_id: body.customer_id, period_date, member_id: body.member_id || member!.id }
  const values = (await readInput(context, actionPlans, Object.keys(given), given)) as PlanRow
  // Two requests for the same customer go one after the other, so the second finds the plan that
  // the first created instead of breaking the unique customer and month.
  await takeTurns(context, `plan of ${values.customer_id}`)

  const wanted = and(eq(actionPlans.customer_id, values.customer_id), eq(actionPlans.period_date, period_date))
  const [known] = await db
    .select()
    .from(actionPlans)
    .where(and(wanted, visiblePlans(context, 'update')))
    .for('update')
  // An existing plan keeps its member; the checks below concern new plans only.
  if (known) return known

  // This comes before the next check, so someone who may not pick the customer is not told that a
  // plan exists.
  if (!(await db.$count(customers, and(eq(customers.id, values.customer_id), pickableCustomers(context, 'update')))))
    throw invalid({ customer_id: customerTexts.not_looked_after })
  // A plan found now is one that the query above left out because the caller may not update it.
  if (await db.$count(actionPlans, wanted)) throw new Refusal(409, texts.planned_by_another)
  if (!(await db.$count(members, and(eq(members.id, values.member_id), byLedMembers(context, members.id)))))
    throw invalid({ member_id: texts.not_led }, texts.not_led)

  const [plan] = await db
    .insert(actionPlans)
    .values({ ...values, creator_member_id: member!.id })
    .returning()
  await raiseCreated(context, planRecord, [plan])
  return plan
}

/**
 * Sending the slot's own visit again is accepted, but another one cannot replace it. A new visit
 * must be visible to the caller, belong to the plan's customer and not complete a day in any plan.
 */
const checkVisit = async (context: Context, plan: PlanRow, callId: number, slot?: SlotRow) => {
  const { db } = context
  if (slot?.call_id === callId) return
  if (slot?.call_id) throw new Refusal(409, texts.visited)
  const fits = and(eq(calls.id, callId), eq(calls.customer_id, plan.customer_id), calls.is_visit, visibleCalls(context))
  if (!(await db.$count(calls, fits)) || (await db.$count(actionPlanSlots, eq(actionPlanSlots.call_id, callId))))
    throw invalid({ call_id: texts.no_visit }, texts.no_visit)
}

/**
 * If a visit turns out to be a call or to belong to another customer, its planned day becomes open again, whoever owns
 * the plan.
 */
onEventOf(calls, async (context, { name, record: call, changes }) => {
  // Other changes to a call, such as its notes, leave the slot alone.
  if (name !== 'updated' || !(changes.customer_id || changes.is_visit)) return
  const visited = await context.db.select().from(actionPlanSlots).where(eq(actionPlanSlots.call_id, call.id))
  await updateAll(context, slotRecord, visited, { call_id: null })
})

/** The details for a single day. Empty fields clear nothing, because the form may be older than the visit. */
const readDetails = (context: Context) => {
  const { body } = context
  // Several days get neither a time nor a visit, since one visit can complete only one day.
  const named = Array.isArray(body.day) ? [] : ['starts_at', 'call_id'].filter(name => body[name])
  return readInput(context, actionPlanSlots, named, body) as Promise<Partial<SlotRow>>
}

/** Plans one or several days, or completes a day that is already planned. Answers the slot of the first day. */
const store = async (context: Context) => {
  const { db, body } = context
  const days = readDays(body.day)
  const details = await readDetails(context)
  // The month is read only if no plan is named, so `period_date` may then be missing.
  const plan = body.plan_id
    ? await plans.row(context, body.plan_id, 'update')
    : await planOfMonth(context, readMonth(context, days))
  const known = await db.select().from(actionPlanSlots).where(eq(actionPlanSlots.plan_id, plan.id))

  const stored = []
  for (const day of days) {
    const planned_on = plannedOn(plan.period_date, day)
    if (!planned_on) throw invalid({ day: 'wrong' })
    if (details.starts_at && !isDaySomewhere(details.starts_at, planned_on)) throw invalid({ starts_at: 'wrong' })
    const slot = known.find(other => other.day === day)
    if (slot) refuseChanged(body, slot)
    // Only a day without a slot is refused on a frozen plan.
    if (!slot) await refuseFrozen(context, plan)
    if (details.call_id) await checkVisit(context, plan, details.call_id, slot)
    const values = { ...details, starts_at: details.starts_at?.toISOString() }
    stored.push(
      await (slot
        ? slots.update(context, slot.id, values)
        : slots.create(context, { ...values, plan_id: plan.id, day, planned_on })),
    )
  }
  // `readDays` refuses an empty list, so there is a first slot.
  return done(context, 'updated', stored[0])
}

const remove = async (context: Context) => {
  const plan = await plans.row(context, context.params.plan_id, 'update')
  const slot = await slots.row(context, context.params.id, 'update')
  // Both ids come from the path and are looked up separately. Without this comparison, the frozen
  // check below could be made on a plan that the slot does not belong to.
  if (slot.plan_id !== plan.id) throw notFound()
  if (slot.call_id) throw new Refusal(409, texts.visited)
  await refuseFrozen(context, plan)
  await slots.remove(context, [slot.id])
  return done(context, 'deleted')
}

/**
 * The resource itself offers only reading. Writing goes through `store` and `remove`, which hold
 * the checks.
 */
export default [...slots, post(`${plansPath}/slots`, store), del(`${plansPath}/{plan_id}/slots/{id}`, remove)]

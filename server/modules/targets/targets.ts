/*
 * Serves the targets of members: lists with totals, an export, the creation of several months at
 * once, the caller's own progress, and the item goals below a target. Periods are widened to whole
 * months when a target is created and stay fixed afterwards. A saved target passes through
 * `completeTarget`, which fills in its days and its goal, and `checkTarget`, which refuses bad
 * values, members whom the caller does not lead, and months already taken. If a target follows
 * item prices, each change to its item goals works out its sales goal again.
 */
import { roundMoney } from '@contract/money'
import { commissionOf, mostTargetMonths } from '@contract/targets'
import { exactSum, sumOf } from '@contract/values'
import { and, asc, desc, eq, gte, isNull, lte, sql, type SQL } from 'drizzle-orm'
import { done } from '../../core/answers'
import { reshaped } from '../../core/asking'
import { takeTurns, type Context } from '../../core/context'
import { today } from '../../core/dates'
import { get, post } from '../../core/endpoint'
import type { SheetColumn } from '../../core/export'
import { asMonth, asMonths, type Days } from '../../core/periods'
import { asNumber } from '../../core/query'
import type { Found, Sent } from '../../core/record'
import { invalid, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { updateAll } from '../../core/rows'
import { filled } from '../../core/texts'
import { baseCurrency } from '../common/exchange-rates'
import { items } from '../items/tables'
import { settingValue } from '../settings/values'
import { byLedMembers } from '../team/access'
import { members } from '../team/tables'
import { doneOn, progressUnder } from './progress'
import { targetItemRecord, targetRecord } from './record'
import { targetItems, targets, type TargetRow } from './tables'
import { texts } from './texts'

const path = 'modules/crm/targets'
export const manage = 'crm_manage_targets'
export const managing = { create: manage, update: manage, delete: manage } as const

/**
 * Null and missing values pass, since `Number` turns them into 0 and NaN, and neither is below
 * zero. A `call_goal` of -1 gives `{ call_goal: 'wrong' }`.
 */
export const belowZero = <Name extends string>(values: { [K in Name]?: number | null }, names: Name[]): FieldErrors =>
  Object.fromEntries(names.filter(name => Number(values[name]) < 0).map(name => [name, 'wrong']))

const monthText = (day: string) => day.slice(0, 7).replace('-', '/')

/**
 * Two periods meet if each starts no later than the other ends, and a shared day is enough.
 * Without days the result is undefined, which sets no condition.
 */
const overlapping = (days?: Days) => days && and(gte(targets.end_date, days[0]), lte(targets.start_date, days[1]))

/**
 * Adds up price times quantity over the item goals: 2.5 pieces at 100 make 250. A target that is
 * being created has no id or item goals yet, so it is looked up as 0. The prices are the current
 * ones, read at each call.
 */
const worthOfItems = async (context: Context, target_id = 0) => {
  const goals = await context.db
    .select({ price: items.price, quantity: targetItems.goal_quantity })
    .from(targetItems)
    .innerJoin(items, eq(items.id, targetItems.item_id))
    .where(eq(targetItems.target_id, target_id))
  return roundMoney(exactSum(goals.map(({ price, quantity }) => price * quantity)), await baseCurrency(context))
}

/**
 * Gives a count that callers use as yes or no. Deleted members count as not led.
 */
const isLed = (context: Context, member: number) => {
  const led = byLedMembers(context, members.id)
  return context.db.$count(members, and(eq(members.id, member), isNull(members.deleted_at), led))
}

/** Limits the length of a target, because its months are worked out one by one. */
const mostYears = 10

/**
 * Changes `values` in place. On an update the saved days replace whatever was sent, and
 * `checkTarget` relies on this when it skips the search for taken months. On creation the start
 * becomes the first day of its month and the end the last day of its own.
 */
const completeTarget = async (context: Context, values: Partial<TargetRow>, before?: TargetRow) => {
  values.start_date = before?.start_date ?? asMonth(values.start_date, context)?.[0]
  values.end_date = before?.end_date ?? asMonth(values.end_date, context)?.[1]
  if (!before) values.date ??= today(context)
  // A sent choice, even false, goes before the saved one. When the goal follows prices, a sales
  // goal in the request is overwritten.
  if (values.item_price_based ?? before?.item_price_based)
    values.call_sales_goal = await worthOfItems(context, before?.id)
}

/** A second target for the same month would count as much again, in his goal and in his commission. */
const monthWithTarget = async (context: Context, representative_id: number, days: Days) => {
  // Must come before the query. Otherwise two requests at the same moment could both find the
  // month free and both save.
  await takeTurns(context, `targets of ${representative_id}`)
  const [found] = await context.db
    .select()
    .from(targets)
    .where(and(eq(targets.representative_id, representative_id), overlapping(days)))
    .orderBy(targets.start_date)
    .limit(1)
  // Names the first month that both periods share, which is the later of the two starts. A target
  // from January and a request from February give '2024/02'.
  return found && monthText(found.start_date > days[0] ? found.start_date : days[0])
}

const checkTarget = async (context: Context, values: Readonly<Partial<TargetRow>>, before?: TargetRow) => {
  const errors = belowZero(values, ['call_goal', 'call_sales_goal'])
  const { start_date, end_date } = values
  // The days are texts like '2024-02-01', so comparing them as texts follows the calendar.
  // `parseInt` reads just the year: a target from 2024 may end in 2034, but not in 2035.
  if (!start_date) errors.start_date = 'wrong'
  else if (!end_date || end_date < start_date) errors.end_date = texts.ends_too_early
  else if (parseInt(end_date) - parseInt(start_date) > mostYears) errors.end_date = 'wrong'

  const member = values.representative_id
  // If the member stays the same, there is nothing more to check, because the days can't change
  // either. Earlier errors also end the check here, so both days are known to be set when the
  // taken months are searched.
  if (!member || member === before?.representative_id || Object.keys(errors).length) return errors
  if (!(await isLed(context, member))) return { representative_id: texts.not_led }
  // On an update this runs just when the member changes, so the target being saved still belongs
  // to someone else and can't be found as its own obstacle.
  const taken = await monthWithTarget(context, member, [start_date!, end_date!])
  // The error goes to the field that the caller can correct: the start when creating, but the
  // member on an update, where the days are fixed.
  return taken ? { [before ? 'representative_id' : 'start_date']: filled(texts.has_target, { month: taken }) } : {}
}

/**
 * Reads all targets under the condition, not just one page. Goals are added target by target, but
 * the sales are worked out for all targets together, so a sale within two overlapping targets
 * counts once.
 */
const totals = async (context: Context, where?: SQL) => {
  const all = await context.db.select().from(targets).where(where)
  return {
    target_totals: { total_call_goal: sumOf(all, 'call_goal'), total_sales_goal: sumOf(all, 'call_sales_goal') },
    sales_totals: (await progressUnder(context, all, { onlyMoney: true }))(all).call_sales_amounts,
  }
}

const sheet = async (context: Context): Promise<SheetColumn<Found<typeof targetRecord>>[]> => {
  // Both are read once for the whole sheet, because the commission of each row needs them.
  const [method, currency] = [await settingValue(context, 'crm', 'commission_method'), await baseCurrency(context)]
  return [
    { key: 'member', value: target => target.representative },
    { key: 'date', value: target => `${monthText(target.start_date)} - ${monthText(target.end_date)}` },
    { key: 'call_goal' },
    { key: 'call_sales_goal' },
    { key: 'sales', amount: true, value: target => target.call_sales_amounts.total_sales },
    { key: 'collection', amount: true, value: target => target.call_sales_amounts.total_collection },
    {
      key: 'call_sales_commission',
      amount: true,
      value: target => roundMoney(commissionOf(target, method), currency),
    },
  ]
}

const targetResource = resource(path, targetRecord, {
  // prettier-ignore
  fields: [
    'representative_id', 'schema_id', 'date', 'start_date', 'end_date', 'call_goal', 'call_sales_goal', 'item_price_based',
  ],
  member: 'representative_id',
  rights: managing,
  // Picks out the targets that pay the caller. The right to manage is not enough for these: a
  // leader who tries to set or change her own gets a 403.
  earnings: ({ member }) => eq(targets.representative_id, member!.id),
  order: [desc(targets.start_date), desc(targets.id)],
  where: {
    // The asked days are widened to whole months first, so a target is found even if the range
    // touches just one of its months.
    date_range: (range, context) => overlapping(asMonths(range, context)),
    date_month: (month, context) => overlapping(asMonth(month, context)),
  },
  extra: totals,
  sheet,
  rangedExport: 'GET',
  complete: completeTarget,
  check: checkTarget,
})

/** Creates one target for each of several months. */
const createMonthly = async (context: Context) => {
  const { body } = context
  const [count, first] = [asNumber(body.months), asMonth(body.start_date, context)?.[0]]
  if (!count || !Number.isInteger(count) || count < 1 || count > mostTargetMonths) throw invalid({ months: 'wrong' })
  if (!first) throw invalid({ start_date: 'required' })
  // A day without a time is read as midnight UTC, so the UTC methods below keep it on the first of
  // the month. Starting from the first, a step of one month can't skip a short month, and December
  // runs on into January.
  const month = new Date(first)
  const bodies = Array.from({ length: count }, () => {
    // The same day serves as start and end, and `completeTarget` widens it to the first and last
    // day of that month.
    const day = month.toISOString().slice(0, 10)
    month.setUTCMonth(month.getUTCMonth() + 1)
    // With an id, a body would change that target.
    return reshaped(body, { id: undefined, date: day, start_date: day, end_date: day })
  })
  // Together, so that what the member has done in all these months is read once.
  await targetResource.saveAll(context, bodies, (_, refusal) => {
    // Throwing ends the whole request at the first refusal, so one taken month keeps the free ones
    // from being saved too.
    throw refusal
  })
  return done(context, 'created')
}

/**
 * The caller's own target for today, and what he has done today. If he has several targets, the one for the shortest
 * time.
 */
const ownProgress = async (context: Context) => {
  const [representative_id, day] = [context.member!.id, today(context)]
  const current = await context.db
    .select()
    .from(targets)
    .where(and(eq(targets.representative_id, representative_id), overlapping([day, day])))
    .orderBy(sql`${targets.end_date} - ${targets.start_date}`, desc(targets.id))
    .limit(1)
  // Becomes null if no target covers today. What was done today is still answered, since it is
  // read by member and day and not through the target.
  const [target = null] = await targetRecord.complete(context, current)
  const { call_count, call_sales_amounts } = await doneOn(context, representative_id, day)
  return { data: { target, todayCalls: call_count, todaySales: call_sales_amounts } }
}

export type MemberTargetProgress = Sent<Awaited<ReturnType<typeof ownProgress>>['data']>

/**
 * Asks for the target as for an update, so changes to item goals need the same access as changes
 * to the target itself.
 */
const heldTarget = (context: Context) => targetResource.row(context, context.params.target, 'update')

/**
 * Leaves targets alone whose sales goal was typed in.
 */
const renewSalesGoal = async (context: Context) => {
  const target = await heldTarget(context)
  if (target.item_price_based)
    await updateAll(context, targetRecord, [target], { call_sales_goal: await worthOfItems(context, target.id) })
}

const itemGoalResource = resource(`${path}/{target}/items`, targetItemRecord, {
  fields: ['item_id', 'goal_quantity'],
  order: [asc(targetItems.id)],
  // Finds the target with the same purpose as the request, so whoever can't see a target gets a
  // 404 for its item goals.
  scope: async (context, purpose) =>
    eq(targetItems.target_id, (await targetResource.row(context, context.params.target, purpose)).id),
  rights: managing,
  // The target comes from the address and replaces any `target_id` that was sent, so a goal can't
  // be moved to another target.
  complete: async (context, values) => (values.target_id = (await heldTarget(context)).id),
  check: (_context, values) => belowZero(values, ['goal_quantity']),
  saved: renewSalesGoal,
  // The row has to be gone before the goal is worked out again, or its worth would still be
  // included. Deleting the last item goal brings the sales goal to 0.
  async remove(context, { id }) {
    await context.db.delete(targetItems).where(eq(targetItems.id, id))
    await renewSalesGoal(context)
  },
})

export default [
  ...targetResource,
  post(`${path}/bulk`, createMonthly, { can: manage }),
  get(`${path}/member`, ownProgress, { for: 'person' }),
  ...itemGoalResource,
]

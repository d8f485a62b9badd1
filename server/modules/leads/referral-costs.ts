import { decimalsOf, minorUnits } from '@contract/money'
import { and, between, eq, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import { inBackground, takeTurns, type Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import type { RecordType } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { equals, resource } from '../../core/resource'
import { updateAll } from '../../core/rows'
import { backgroundTasks, changeInSteps, refuseWhileRunning } from '../../core/tasks'
import { checkPlace } from '../central/places'
import { baseCurrency } from '../common/exchange-rates'
import { customerRecord } from '../customers'
import { leadRecord, referralCostRecord } from './record'
import { leadReferralCosts, type leads } from './tables'

type Cost = typeof leadReferralCosts.$inferSelect

const bearers = { leads: leadRecord, customers: customerRecord }

interface Shares {
  cost_id: number
  /** When the cost is saved again, shares from the earlier version no longer count. */
  saved_at: number
  bearer: keyof typeof bearers
  ids: number[]
  /** In the smallest unit of the currency. */
  share: number
  /** Leads up to this id get one unit more than the others. */
  last_odd: number
}

// Both tables have the columns that are used here.
const typeOf = (bearer: Shares['bearer']) => bearers[bearer] as unknown as RecordType<typeof leads>

const task = 'referral_costs'

const charge = changeInSteps<Shares>(task, async (context, { ids, share, last_odd, ...of }) => {
  const { db } = context
  const [cost] = await db.select().from(leadReferralCosts).where(eq(leadReferralCosts.id, of.cost_id))
  if (cost && cost.updated_at!.getTime() !== of.saved_at) return
  const type = typeOf(of.bearer)
  const rows = await db.select().from(type.table).where(among(type.table.id, ids)).for('update')
  const decimals = 10 ** decimalsOf(await baseCurrency(context))
  const isOdd = ({ id }: { id: number }) => id <= last_odd
  await updateAll(context, type, rows.filter(isOdd), { cost: (share + 1) / decimals })
  await updateAll(
    context,
    type,
    rows.filter(row => !isOdd(row)),
    { cost: share / decimals },
  )
})

/** What decides, beside the day, whether a cost covers a lead. */
const narrowing = ['referral', 'marketing_provider', 'country_code'] as const

const coveredBy = (cost: Cost, { table }: ReturnType<typeof typeOf>) =>
  and(between(table.created_at, cost.from, cost.to), ...narrowing.map(name => equals(table[name], cost[name])))

/**
 * Divides a cost equally among the leads or customers that it covers. If a remainder is left, the first ones get one
 * more of the smallest unit each.
 */
const spread = async (context: Context, cost: Cost, bearer: Shares['bearer']) => {
  const type = typeOf(bearer)
  const covered = await context.db
    .select({ id: type.table.id })
    .from(type.table)
    .where(coveredBy(cost, type))
    .orderBy(type.table.id)
  const ids = covered.map(({ id }) => id)
  const units = minorUnits(cost.cost_amount, await baseCurrency(context))
  await noteShare(context, cost, bearer, Math.floor(units / (ids.length || 1)))
  await charge(context, {
    cost_id: cost.id,
    saved_at: cost.updated_at!.getTime(),
    bearer,
    ids,
    share: Math.floor(units / ids.length),
    last_odd: ids[(units % ids.length) - 1] ?? 0,
  })
}

/** If several costs cover a lead, the one that was saved last counts. */
const overlaid = (cost: Cost, bearer: Shares['bearer']) => {
  const { table } = typeOf(bearer)
  const alike = narrowing.map(name => {
    const column = sql.identifier(name)
    return sql`(later.${column} is null or later.${column} = ${table[name]})`
  })
  return sql`exists (
    select 1 from ${leadReferralCosts} later
    where later.id <> ${cost.id} and later.${sql.identifier(`override_${bearer}`)} and later.updated_at > ${cost.updated_at}
      and ${table.created_at} between later."from" and later."to" and ${sql.join(alike, sql` and `)})`
}

/** It is no change of the cost itself, so whoever has its form open can still save. */
const noteShare = ({ db }: Context, cost: Cost, bearer: Shares['bearer'], share: number) => {
  Object.assign(cost.shares, { [bearer]: share })
  return db
    .update(leadReferralCosts)
    .set({ shares: cost.shares, updated_at: sql`${leadReferralCosts.updated_at}` })
    .where(eq(leadReferralCosts.id, cost.id))
}

/**
 * Divides a cost anew because somebody has come at one of these moments, or gone. Who was there before gets the new share
 * unless somebody has given him another cost. It is no change of the leads themselves: nobody has edited them.
 */
const divideAnew = async (context: Context, cost: Cost, bearer: Shares['bearer'], moments: Date[]) => {
  const { db } = context
  const type = typeOf(bearer)
  const { table } = type
  const [covered, decimals] = [coveredBy(cost, type), decimalsOf(await baseCurrency(context))]
  const isNew = among(
    sql`date_trunc('milliseconds', ${table.created_at})`,
    moments.map(moment => moment.toISOString()),
  )
  const [all, fresh] = [await db.$count(table, covered), await db.$count(table, and(covered, isNew))]
  if (!all) return
  const units = minorUnits(cost.cost_amount, await baseCurrency(context))
  const [former, share] = [cost.shares[bearer] ?? Math.floor(units / (all - fresh || 1)), Math.floor(units / all)]
  await db.execute(sql`
    update ${table} set cost = (${share}::bigint + (place <= ${units % all})::int) / ${10 ** decimals}::numeric
    from (select id, row_number() over (order by id) as place from ${table} where ${covered}) covered
    where covered.id = ${table.id} and not ${overlaid(cost, bearer)}
      and (${isNew} or ${table.cost} * ${10 ** decimals} in (${former}, ${former + 1}))`)
  await noteShare(context, cost, bearer, share)
}

/** The moments at which somebody has come or gone, in transactions that have not ended yet. */
const arrivals = new WeakMap<Context['db'], Date[]>()

const followCosts = async (context: Context, moments: Date[]) => {
  await takeTurns(context, task)
  const costs = await context.db.select().from(leadReferralCosts).orderBy(leadReferralCosts.updated_at)
  for (const cost of costs) {
    if (!moments.some(moment => cost.from <= moment && moment <= cost.to)) continue
    // The rest of an earlier division would count without those who have come since.
    const own = sql`(${backgroundTasks.state}->>'cost_id')::int = ${cost.id}`
    await context.db.delete(backgroundTasks).where(and(eq(backgroundTasks.name, task), own))
    if (cost.override_leads) await divideAnew(context, cost, 'leads', moments)
    if (cost.override_customers) await divideAnew(context, cost, 'customers', moments)
  }
}

/** A cost is often entered when its period begins. So it follows whoever comes in it. */
onRecordEvent((context, { name, table, record, changes }) => {
  if (!Object.values(bearers).some(type => type.table === table)) return
  if (name === 'updated' && !narrowing.some(field => changes[field])) return
  const waiting = arrivals.get(context.db)
  if (waiting) return void waiting.push(record.created_at)
  const moments = [record.created_at as Date]
  arrivals.set(context.db, moments)
  context.afterCommit(() => inBackground(context, inside => followCosts(inside, moments)))
})

export const referralCosts = resource('modules/crm/lead-referral-costs', referralCostRecord, {
  // prettier-ignore
  fields: [
    'referral', 'marketing_provider', 'country_code', 'cost_amount', 'from', 'to', 'override_leads', 'override_customers',
  ],
  // A cost changes the leads of all members.
  rights: Object.fromEntries(['view', 'create', 'update', 'delete'].map(action => [action, 'crm_leads_update_all'])),
  complete: ({ member }, values, before) =>
    Object.assign(values, before ? { from: before.from, to: before.to } : { member_id: member!.id }),
  async check(context, values, before): Promise<FieldErrors | undefined> {
    // If two costs cover the same leads, the later one counts. So another cost must be completely divided first.
    const ofOthers = sql`(${backgroundTasks.state}->>'cost_id')::int <> ${before?.id ?? 0}`
    await refuseWhileRunning(context, task, ofOthers)
    if (values.to! < values.from!) return { to: 'wrong' }
    if (values.cost_amount! < 0) return { cost_amount: 'wrong' }
    return values.country_code ? checkPlace(context, values) : undefined
  },
  async saved(context, cost) {
    if (cost.override_leads) await spread(context, cost, 'leads')
    if (cost.override_customers) await spread(context, cost, 'customers')
  },
})

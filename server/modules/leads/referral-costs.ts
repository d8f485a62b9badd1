import { decimalsOf, minorUnits } from '@contract/money'
import { and, between, eq, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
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

/**
 * Divides a cost equally among the leads or customers that it covers. If a remainder is left, the first ones get one
 * more of the smallest unit each.
 */
const spread = async (context: Context, cost: Cost, bearer: Shares['bearer']) => {
  const { table } = typeOf(bearer)
  const narrowing = (['referral', 'marketing_provider', 'country_code'] as const).map(name =>
    equals(table[name], cost[name]),
  )
  const covered = await context.db
    .select({ id: table.id })
    .from(table)
    .where(and(between(table.created_at, cost.from, cost.to), ...narrowing))
    .orderBy(table.id)
  const ids = covered.map(({ id }) => id)
  const units = minorUnits(cost.cost_amount, await baseCurrency(context))
  await charge(context, {
    cost_id: cost.id,
    saved_at: cost.updated_at!.getTime(),
    bearer,
    ids,
    share: Math.floor(units / ids.length),
    last_odd: ids[(units % ids.length) - 1] ?? 0,
  })
}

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

import { decimalsOf, minorUnits } from '@contract/money'
import { and, between } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { updateAll } from '../../core/import'
import type { RecordType } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { equals, resource } from '../../core/resource'
import { checkPlace } from '../central/places'
import { baseCurrency } from '../common/exchange-rates'
import { customerRecord } from '../customers/record'
import { leadRecord, referralCostRecord } from './record'
import type { leadReferralCosts, leads } from './tables'

type Cost = typeof leadReferralCosts.$inferSelect

/** Shares a cost evenly among the leads, or the customers, that it covers. The first ones bear the odd piasters. */
const spread = async (context: Context, cost: Cost, bearers: typeof leadRecord | typeof customerRecord) => {
  // Both have the columns that matter here.
  const type = bearers as unknown as RecordType<typeof leads>
  const { table } = type
  const narrowing = (['referral', 'marketing_provider', 'country_code'] as const).map(name =>
    equals(table[name], cost[name]),
  )
  const covered = await context.db
    .select()
    .from(table)
    .where(and(between(table.created_at, cost.from, cost.to), ...narrowing))
    .orderBy(table.id)
    .for('update')
  const currency = await baseCurrency(context)
  const units = minorUnits(cost.cost_amount, currency)
  const [share, odd] = [Math.floor(units / covered.length), units % covered.length]
  const charge = (rows: typeof covered, part: number) =>
    updateAll(context, type, rows, { cost: part / 10 ** decimalsOf(currency) })
  await charge(covered.slice(0, odd), share + 1)
  await charge(covered.slice(odd), share)
}

export const referralCosts = resource('modules/crm/lead-referral-costs', referralCostRecord, {
  // prettier-ignore
  fields: [
    'referral', 'marketing_provider', 'country_code', 'cost_amount', 'from', 'to', 'override_leads', 'override_customers',
  ],
  // A cost changes everybody's leads.
  rights: Object.fromEntries(['view', 'create', 'update', 'delete'].map(action => [action, 'crm_leads_update_all'])),
  complete: ({ member }, values, before) =>
    Object.assign(values, before ? { from: before.from, to: before.to } : { member_id: member!.id }),
  async check(context, values): Promise<FieldErrors | undefined> {
    if (values.to! < values.from!) return { to: 'wrong' }
    if (values.cost_amount! < 0) return { cost_amount: 'wrong' }
    return values.country_code ? checkPlace(context, values) : undefined
  },
  async saved(context, cost) {
    if (cost.override_leads) await spread(context, cost, leadRecord)
    if (cost.override_customers) await spread(context, cost, customerRecord)
  },
})

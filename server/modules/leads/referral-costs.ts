/*
 * Offers referral costs as a resource and has the cost divided again whenever one is saved.
 */
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { checkPlace } from '../central/places'
import { referralCostRecord } from './record'
import { shareCost } from './shared-costs'

export const referralCosts = resource('modules/crm/lead-referral-costs', referralCostRecord, {
  // prettier-ignore
  fields: [
    'referral', 'marketing_provider', 'country_code', 'cost_amount', 'from', 'to', 'override_leads', 'override_customers',
  ],
  // A cost changes the leads of all members.
  rights: Object.fromEntries(['view', 'create', 'update', 'delete'].map(action => [action, 'crm_leads_update_all'])),
  // The period is fixed once a cost exists: an update gets the stored dates back, whatever was
  // sent. A new cost belongs to the caller.
  complete: ({ member }, values, before) =>
    Object.assign(values, before ? { from: before.from, to: before.to } : { member_id: member!.id }),
  async check(context, values): Promise<FieldErrors | undefined> {
    // A period may start and end at the same moment, and a cost of zero is accepted.
    if (values.to! < values.from!) return { to: 'wrong' }
    if (values.cost_amount! < 0) return { cost_amount: 'wrong' }
    return values.country_code ? checkPlace(context, values) : undefined
  },
  saved: shareCost,
})

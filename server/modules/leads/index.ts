/*
 * Puts the leads module together: its endpoints, sample data, field names and the task that finds
 * older shares of marketing costs. `./handover` is imported without a name because loading it is
 * what registers its hooks; without that line, leads would stay behind.
 */
import { defineApp } from '../../core/app-module'
import { post } from '../../core/endpoint'
import './handover'
import { importLeads } from './import'
import { leadResource, leadsPath, reassigning } from './leads'
import { linking } from './link'
import { reassignLeads } from './reassign'
import { referralCosts } from './referral-costs'
import { sample } from './seed'
import { findOlderShares } from './shared-costs'
import { fieldNames } from './texts'

// What other apps use.
export { leads } from './facts'
export { leadsWithoutPhone } from './leads'

const endpoints = [
  ...leadResource,
  importLeads,
  ...linking,
  post(`${leadsPath}/reassign`, reassignLeads, { can: reassigning }),
  ...referralCosts,
]

export default defineApp({ endpoints, needs: { shares_of_marketing_costs: findOlderShares }, sample, fieldNames })

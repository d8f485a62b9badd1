import { defineApp } from '../../core/app-module'
import { post } from '../../core/endpoint'
import { importLeads } from './import'
import { leadResource, leadsPath } from './leads'
import { linking } from './link'
import { reassignLeads } from './reassign'
import { referralCosts } from './referral-costs'
import { sample } from './seed'
import { fieldNames } from './texts'

// What other apps use.
export { leads } from './facts'
export { leadsWithoutPhone } from './leads'

const endpoints = [
  ...leadResource,
  importLeads,
  ...linking,
  post(`${leadsPath}/reassign`, reassignLeads, { can: ['crm_leads_update', 'crm_leads_update_all'] }),
  ...referralCosts,
]

export default defineApp({ endpoints, sample, fieldNames })

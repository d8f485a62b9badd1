/*
 * Registers the list of leads and the page for referral costs in one menu group. Only the costs
 * route names a permission here, and its menu entry doesn't repeat it.
 */
import type { AppSection } from '@/core/router/app-module'

export const leads: AppSection = {
  routes: [
    { path: 'leads', name: 'crm_leads', page: () => import('./CrmLeadsPage.vue') },
    {
      path: 'lead-referral-costs',
      name: 'crm_lead_referral_costs',
      permissions: ['crm_leads_update_all'],
      page: () => import('./ReferralCosts.vue'),
    },
  ],
  menu: [
    {
      key: 'crm_leads_group',
      label: 'crm.leads',
      icon: 'funnel-dollar',
      children: [
        { key: 'crm_leads', label: 'crm.leads' },
        { key: 'crm_lead_referral_costs', label: 'crm.lead_referral_costs' },
      ],
    },
  ],
}

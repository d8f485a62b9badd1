import type { AppKey } from './apps'

/** Who works with the list of customers in one of these apps may write to many of them. */
export const messagingApps: AppKey[] = ['crm', 'quotations', 'invoices', 'ems', 'afs', 'hd', 'lms', 'hms']

/** The most customers for one SMS, or for one mail to customers found by a filter. */
export const mostAddressed = 500

export const campaignTargetTypes = ['recipients', 'group'] as const

/** The most customers for one SMS, or for one mail to customers found by a filter. */
export const mostAddressed = 500

export const campaignTargetTypes = ['recipients', 'group'] as const

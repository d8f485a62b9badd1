/** How many customers a mail by filter, and any SMS, may go to at once. */
export const mostAddressed = 500

export const campaignTargetTypes = ['recipients', 'group'] as const

/** From the least urgent to the most urgent. */
export const ticketPriorities = ['low', 'normal', 'high', 'critical'] as const
export type TicketPriority = (typeof ticketPriorities)[number]

/** Customers and staff write to each other until a ticket is closed; one that has gone quiet is archived. */
export const ticketStatuses = ['open', 'closed', 'archived'] as const
export type TicketStatus = (typeof ticketStatuses)[number]

export const mostTicketFiles = 3

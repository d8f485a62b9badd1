/** From the least to the most urgent. */
export const ticketPriorities = ['low', 'normal', 'high', 'critical'] as const
export type TicketPriority = (typeof ticketPriorities)[number]

/**
 * Customers and staff can write to each other until a ticket is closed. A ticket without new messages is archived after
 * some time.
 */
export const ticketStatuses = ['open', 'closed', 'archived'] as const
export type TicketStatus = (typeof ticketStatuses)[number]

export const mostTicketFiles = 3

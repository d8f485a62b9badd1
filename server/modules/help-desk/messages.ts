/*
 * Serves the conversation on a ticket, once for staff and once for the portal, and archives
 * tickets whose last answer got no reply. Both sides share one resource factory and differ in the
 * function that finds the ticket and in their access rules. An open ticket becomes archived
 * through the routine and open again through a new message, while a closed one takes no more
 * messages.
 */
import { and, eq, sql } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { Refusal } from '../../core/refusal'
import { resource, type ResourceOptions } from '../../core/resource'
import { members } from '../team/tables'
import { changeTicket, messageRecord } from './record'
import { ticketMessages, tickets, type TicketRow } from './tables'
import { texts } from './texts'
import { portalPath, portalTickets, staffPath, ticketResource } from './tickets'

type TicketsOf = { row(context: Context, id: unknown, purpose?: Purpose): Promise<TicketRow> }

/** The messages between a customer and the staff. Both sides see the same. */
const chat = (path: string, { row }: TicketsOf, access: Pick<ResourceOptions, 'for' | 'rights'>) => {
  // The lookup comes from the staff or portal resource handed in, so each side finds tickets by
  // its own rules.
  const ticketOf = (context: Context, purpose: Purpose) => row(context, context.params.ticket, purpose)
  return resource(`${path}/{ticket}/messages`, messageRecord, {
    ...access,
    methods: ['list', 'create'],
    fields: ['message'],
    scope: async (context, purpose) => eq(ticketMessages.ticket_id, (await ticketOf(context, purpose)).id),
    async complete(context, values) {
      const { id, status } = await ticketOf(context, 'update')
      if (status === 'closed') throw new Refusal(409, texts.closed)
      Object.assign(values, { ticket_id: id, user_id: context.user?.id ?? context.member!.user_id })
    },
    // A message may consist of blanks, but must not be empty.
    check: ({ body }) => (body.message ? undefined : { message: 'required' }),
    // Only archived tickets need reopening here, since complete has already refused closed ones.
    async saved(context) {
      const ticket = await ticketOf(context, 'update')
      if (ticket.status === 'archived') await changeTicket(context, ticket, { status: 'open' })
    },
  })
}

const quietDays = 30

/** A ticket stays open while the customer waits for an answer, however long that takes. */
export const archiveQuietTickets = async (context: Context) => {
  // With 30 days, an answer from 31 days ago is old enough and one from 29 days ago is not.
  const before = new Date(now(context).getTime() - quietDays * 24 * 3600_000)
  const answeredLongAgo = sql`(
    select created_at < ${before.toISOString()}::timestamptz and user_id in (select user_id from ${members})
    from ${ticketMessages} where ticket_id = ${tickets.id} order by id desc limit 1)`
  // Only the newest message of a ticket counts. Without messages the subquery gives null, which a
  // where clause does not accept as true, so the ticket stays open.
  const quiet = await context.db
    .select()
    .from(tickets)
    .where(and(eq(tickets.status, 'open'), answeredLongAgo))
    .for('update')
  for (const ticket of quiet) await changeTicket(context, ticket, { status: 'archived' })
}

export default [
  ...chat(staffPath, ticketResource, {
    rights: { view: 'hd_view_tickets', create: ['hd_create_tickets', 'hd_update_tickets'] },
  }),
  ...chat(portalPath, portalTickets, { for: 'user' }),
]

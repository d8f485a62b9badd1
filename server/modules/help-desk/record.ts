import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { linked, one, only, record, withheld, type RecordFrom } from '../../core/record'
import { updateRow } from '../../core/rows'
import { shortUser } from '../auth/users'
import { attachedFiles } from '../files/record'
import { handsOverRecords } from '../team/handover'
import { shortMember } from '../team/members'
import { categoryRecord, labelRecord } from './classes'
import { ticketLabelTies, ticketMessages, tickets, type TicketRow } from './tables'

const common = {
  user: one('user_id', () => shortUser),
  /** The user of the assigned member, with the fields for picture and name. */
  member: async (context: Context, rows: TicketRow[]) =>
    (await one('member_id', () => shortMember)(context, rows)).map(member => member?.user ?? null),
  category: one('category_id', () => only(categoryRecord, ['id', 'name'])),
  files: attachedFiles(tickets),
}

export const ticketRecord = record(tickets, {
  ...common,
  labels: linked(ticketLabelTies, 'ticket_id', 'label_id', () => only(labelRecord, ['id', 'name'])),
})

handsOverRecords(ticketRecord, 'member_id', () => eq(tickets.status, 'open'))

/** The ticket as its customer sees it. */
export const portalTicketRecord = record(tickets, { ...common, opened_by_id: withheld })

export const messageRecord = record(ticketMessages, { user: one('user_id', () => shortUser) })

export type Ticket = RecordFrom<typeof ticketRecord>
export type PortalTicket = RecordFrom<typeof portalTicketRecord>
export type TicketMessage = RecordFrom<typeof messageRecord>

/** Changes a ticket in ways that its form does not offer, such as closing it, and raises the event. */
export const changeTicket = (context: Context, before: TicketRow, values: Partial<TicketRow>) =>
  updateRow(context, ticketRecord, before, values)

/*
 * Defines the tables of the help desk: tickets with one category each, labels tied to them through
 * a join table, and messages. Deleting a ticket removes its label ties and messages, and deleting
 * a label removes its ties. Deleting a user keeps his tickets and messages and only clears the
 * reference to him.
 */
import { modelClass } from '@contract/models'
import { ticketPriorities, ticketStatuses } from '@contract/help-desk'
import { integer, text } from 'drizzle-orm/pg-core'
import { email, flag, localText, moment, ref, table } from '../../core/columns'
import { users } from '../auth/tables'
import { members } from '../team/tables'

export const ticketCategories = table('hd_categories', { name: localText().notNull(), is_visible: flag(true) })

export const ticketLabels = table('hd_labels', { name: localText().notNull(), is_visible: flag(true) })

/**
 * The resolve endpoint fills resolved_at and resolve_time together with the closed status. A
 * portal ticket starts with the default priority, because the customer's form has no field for it.
 */
export const tickets = table(
  'hd_tickets',
  {
    title: text().notNull(),
    message: text().notNull(),
    category_id: ref(() => ticketCategories).notNull(),
    priority: text({ enum: ticketPriorities }).notNull().default('low'),
    status: text({ enum: ticketStatuses }).notNull().default('open'),
    /** The customer's user. Without one, he is known only by name and e-mail. */
    user_id: ref(() => users, 'set null'),
    name: text(),
    email: email(),
    /** The member to whom the ticket is assigned. */
    member_id: ref(() => members),
    /** The member who has opened it for the customer. */
    opened_by_id: ref(() => members),
    resolved_at: moment(),
    /** Seconds from opening to closing. */
    resolve_time: integer(),
  },
  { model: modelClass.helpDeskTicket, indexes: [['created_at'], ['member_id'], ['user_id', 'created_at']] },
)

export type TicketRow = typeof tickets.$inferSelect

export const ticketLabelTies = table(
  'hd_ticket_labels',
  {
    ticket_id: ref(() => tickets, 'cascade').notNull(),
    label_id: ref(() => ticketLabels, 'cascade').notNull(),
  },
  { indexes: [['ticket_id'], ['label_id']] },
)

/**
 * Once its author's user is deleted, a message has a null user_id and no longer counts as a
 * member's answer when quiet tickets are archived.
 */
export const ticketMessages = table(
  'hd_messages',
  {
    ticket_id: ref(() => tickets, 'cascade').notNull(),
    user_id: ref(() => users, 'set null'),
    message: text().notNull().default(''),
  },
  { indexes: [['ticket_id']] },
)

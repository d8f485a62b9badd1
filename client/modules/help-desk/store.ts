/*
 * Provides one store for the staff and one for customers, with a common way to read and write the
 * messages of a ticket. Code that works for both sides goes through `useTicketsStore`, which picks
 * the store by who is logged in.
 */
import type { TicketClass } from '@server/modules/help-desk/classes'
import type { PortalTicket, Ticket, TicketMessage } from '@server/modules/help-desk/record'
import { payloadOf, type AnyRecord, type Id } from '@/core/crud'
import { appStore, collection, type CollectionTools } from '@/core/store'
import { useAuthStore } from '@/core/stores/auth'

export type { PortalTicket, Ticket, TicketClass, TicketMessage }

/** Separate from the list, so that messages do not change it. */
const messages = () => collection<TicketMessage>({ path: '/tickets/{ticket_id}/messages' })

/**
 * Asks only for what the message actions need, so that the tools of both stores fit despite their
 * different ticket types.
 */
interface Writing {
  tickets: Pick<CollectionTools, 'send'>
  ticket_messages: CollectionTools<TicketMessage>
}

const writing = ({ tickets, ticket_messages }: Writing) => ({
  // `under` fills the ticket id into the path of the messages.
  fetchTicketMessages: (ticket: Id, params?: AnyRecord) => ticket_messages.under(ticket).fetch(params, true),
  storeTicketMessage: async (ticket: Id, message: { message: string }): Promise<TicketMessage> =>
    payloadOf(await tickets.send(`/${ticket}/messages`, message)),
})

export const useHdMembersStore = appStore(
  'hd-store-members',
  'modules/hd/members',
  {
    tickets: collection<Ticket>(),
    ticket_messages: messages(),
    labels: collection<TicketClass>(),
    categories: collection<TicketClass>(),
  },
  tools => ({
    ...writing(tools),
    // Only the staff store has this action, so it is not available through `useTicketsStore`.
    resolveTicket: async (ticket: Id): Promise<Ticket> => payloadOf(await tools.tickets.send(`/${ticket}/resolve`, {})),
  }),
)

export const useHdUsersStore = appStore(
  'hd-store-users',
  'modules/hd/users',
  { tickets: collection<PortalTicket>(), ticket_messages: messages(), categories: collection<TicketClass>() },
  writing,
)

/**
 * A login without a member counts as a customer. It is read on each call, so the answer follows
 * the current login.
 */
export const isStaff = () => Boolean(useAuthStore().member)

/** The actions for tickets that both sides have, for the side of the logged-in user. */
export const useTicketsStore = () =>
  (isStaff() ? useHdMembersStore() : (useHdUsersStore() as never)) as Pick<
    ReturnType<typeof useHdMembersStore>,
    Extract<keyof ReturnType<typeof useHdMembersStore>, keyof ReturnType<typeof useHdUsersStore>>
  >

/*
 * Serves tickets to staff and to customers, each under a path of its own, and lets staff resolve
 * them. Both sides work on the same table but differ in scope, in the fields they accept and in
 * their checks. For a saved ticket, complete fills in what the form may not set, check reports
 * faults by field, and saved stores files and, for staff, labels. The visibility rule for staff
 * also limits the reports, and both ticket resources find the ticket for its messages.
 */
import { mostTicketFiles, ticketPriorities, ticketStatuses } from '@contract/help-desk'
import { and, asc, desc, eq, isNull, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { keysToSeeAll, type Purpose } from '../../core/access'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { asIds } from '../../core/query'
import { tie } from '../../core/record'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { during, equals, resource } from '../../core/resource'
import { openableCustomers } from '../customers'
import { customers } from '../customers/tables'
import { attachFiles, faultOfFileCount } from '../files/record'
import { deleteUploads } from '../files/uploads'
import { byLedMembers } from '../team/access'
import { changeTicket, portalTicketRecord, ticketRecord } from './record'
import { ticketCategories, ticketLabels, ticketLabelTies, tickets, type TicketRow } from './tables'
import { texts } from './texts'

export const staffPath = 'modules/hd/members/tickets'
export const portalPath = 'modules/hd/users/tickets'

/** Tickets of members whom the caller leads, tickets that he has opened, and tickets that are not assigned yet. */
export const seenTickets = (context: Context, purpose: Purpose = 'view') => {
  // Without a condition from byLedMembers the result stays empty and adds no limit. The guard
  // matters because or() skips undefined operands: without it, such a caller would see only
  // unassigned tickets and those he opened.
  const led = byLedMembers(context, tickets.member_id, keysToSeeAll('hd', purpose))
  return led && or(led, isNull(tickets.member_id), eq(tickets.opened_by_id, context.member?.id ?? 0))
}

/**
 * Ranks a value by its place in the list, counted from 1, instead of by the alphabet. In a list of
 * low, normal and high, normal gives 2.
 */
const inOrderOf = (column: PgColumn, values: readonly string[]) =>
  sql`array_position(array[${sql.join(
    values.map(value => sql`${value}::text`),
    sql`, `,
  )}], ${column})`

const sortable: Record<string, SQL | PgColumn> = {
  priority: inOrderOf(tickets.priority, ticketPriorities),
  status: inOrderOf(tickets.status, ticketStatuses),
  resolve_time: tickets.resolve_time,
  resolved_at: tickets.resolved_at,
}

/**
 * Anything but asc sorts in descending order, and an unknown sort_by is ignored. Postgres puts
 * nulls first when descending, so without nulls last the unresolved tickets would lead a list
 * sorted by resolved_at. Creation date and id settle ties, which keeps the order the same from
 * page to page.
 */
const order = ({ query: { sort_by, sort_desc } }: Context) => {
  const direction = sort_desc === 'asc' ? asc : desc
  const chosen = Object.hasOwn(sortable, String(sort_by)) ? [sql`${direction(sortable[sort_by])} nulls last`] : []
  return [...chosen, direction(tickets.created_at), direction(tickets.id)]
}

const unlessAll = (column: PgColumn) => (value: unknown) => (value === 'all' ? undefined : equals(column, value))

const listing = {
  search: ['title'],
  where: { date_range: (range: unknown, context: Context) => during(tickets.created_at, range, context) },
} as const

/** A newly named user must belong to a customer whom the caller may choose. */
const loginOwner = async (context: Context, user_id: number) =>
  (
    await context.db
      .select({ name: customers.company_name })
      .from(customers)
      .where(and(eq(customers.user_id, user_id), openableCustomers(context)))
  ).at(0)

const faultOfLabels = async ({ db, body }: Context): Promise<FieldErrors> => {
  // Duplicates must go before the comparison, since the count finds each label once: 3, 3, 5 would
  // otherwise expect three rows and find two.
  const ids = [...new Set(asIds(body.label_ids))]
  return ids.length && (await db.$count(ticketLabels, among(ticketLabels.id, ids))) < ids.length
    ? { label_ids: 'missing_record' }
    : {}
}

const saveFiles = (context: Context, { id }: TicketRow, files: unknown) =>
  attachFiles(context, { type: tickets, id }, files)

const remove = async (context: Context, { id }: TicketRow) => {
  // The files are removed by table and ticket id, while label ties and messages go with the row
  // through their cascades.
  await deleteUploads(context, tickets, [id])
  await context.db.delete(tickets).where(eq(tickets.id, id))
}

export const ticketResource = resource(staffPath, ticketRecord, {
  fields: ['title', 'message', 'category_id', 'priority', 'member_id', 'user_id', 'name', 'email'],
  rights: {
    view: 'hd_view_tickets',
    create: 'hd_create_tickets',
    update: 'hd_update_tickets',
    delete: 'hd_delete_tickets',
  },
  scope: seenTickets,
  search: listing.search,
  where: {
    ...listing.where,
    priority: unlessAll(tickets.priority),
    status: unlessAll(tickets.status),
    category_ids: ids => equals(tickets.category_id, ids),
    // The subquery lists a ticket once even if it has several of the labels, where a join would
    // repeat it.
    label_ids: ids =>
      asIds(ids).length
        ? sql`${tickets.id} in (select ticket_id from ${ticketLabelTies} where ${among(ticketLabelTies.label_id, asIds(ids))})`
        : undefined,
  },
  order,
  // Set only on creation, so a later edit by another member does not change who opened the ticket.
  // The opener keeps sight of it through seenTickets.
  complete({ member }, values, before) {
    if (!before) values.opened_by_id = member!.id
  },
  // Judges the ticket as it will be after the change, so an edit of the title alone still finds
  // the stored name or user. The user is looked up only when he changes: going from 7 to 9 is
  // checked, keeping 7 is not.
  async check(context, values, before) {
    const { user_id, name } = { ...before, ...values }
    const isNew = user_id && user_id !== before?.user_id
    return {
      ...(!user_id && !name && { name: 'required' }),
      ...(isNew && !(await loginOwner(context, user_id)) && { user_id: 'missing_record' }),
      ...(await faultOfLabels(context)),
      ...faultOfFileCount(context.body.files_ids, mostTicketFiles),
    }
  },
  // A request that leaves out label_ids keeps the present labels, whereas an empty list is passed
  // on to tie.
  async saved(context, row, { files_ids, label_ids }) {
    await saveFiles(context, row, files_ids)
    if (label_ids !== undefined)
      return tie(context, ticketLabelTies, { ticket_id: row.id }, 'label_id', asIds(label_ids))
  },
  remove,
})

const resolve = post(
  `${staffPath}/{id}/resolve`,
  async context => {
    const ticket = await ticketResource.row(context, context.params.id, 'update')
    if (ticket.status === 'closed') throw new Refusal(409, texts.closed)
    const resolved_at = now(context)
    // Whole seconds, rounded down and not below 0: a ticket resolved 90.9 seconds after its
    // creation gets 90.
    const resolve_time = Math.max(0, Math.floor((resolved_at.getTime() - ticket.created_at.getTime()) / 1000))
    return done(
      context,
      'updated',
      await changeTicket(context, ticket, { status: 'closed', resolved_at, resolve_time }),
    )
  },
  { can: 'hd_update_tickets' },
)

/** A customer's own tickets, whoever has opened them. Members may open the page, but find none. */
const own = ({ customer, user }: Context) => (customer ? eq(tickets.user_id, user!.id) : sql`false`)

/**
 * Reading is open to any user and writing only to customers, so the same path is served by two
 * resources with separate methods.
 */
const portalList = resource(portalPath, portalTicketRecord, {
  for: 'user',
  methods: ['list', 'get'],
  fields: [],
  scope: own,
  ...listing,
  order: [desc(tickets.created_at), desc(tickets.id)],
})

export const portalTickets = resource(portalPath, portalTicketRecord, {
  for: 'customer',
  methods: ['create', 'update', 'delete'],
  fields: ['title', 'message', 'category_id'],
  scope: own,
  // Name and e-mail are copied from the user, so the ticket still shows who wrote it after his
  // user is deleted and user_id becomes null.
  complete({ user }, values, before) {
    if (!before) Object.assign(values, { user_id: user!.id, name: user!.name, email: user!.email })
  },
  async check({ body, db }, { category_id }, before) {
    if (before?.status === 'closed') throw new Refusal(409, texts.closed)
    const faults = faultOfFileCount(body.files_ids, mostTicketFiles)
    if (!category_id || category_id === before?.category_id) return faults
    // Only a newly chosen category must be visible. A ticket whose category has been hidden since
    // can still be edited, as long as it keeps that category.
    const offered = and(eq(ticketCategories.id, category_id), eq(ticketCategories.is_visible, true))
    return (await db.$count(ticketCategories, offered)) ? faults : { ...faults, category_id: 'missing_record' }
  },
  saved: (context, row, { files_ids }) => saveFiles(context, row, files_ids),
  remove,
})

export default [...ticketResource, resolve, ...portalList, ...portalTickets]

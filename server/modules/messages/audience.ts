import { messagingApps, mostAddressed } from '@contract/messages'
import { and, isNotNull, sql, type SQL } from 'drizzle-orm'
import { asking } from '../../core/asking'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asId, asIds, type Query } from '../../core/query'
import { invalid, Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import { customerList, ownCustomers } from '../customers'
import { customerContacts, customers } from '../customers/tables'
import { texts } from './texts'

/**
 * A message to many speaks for the company. So it takes an app in which one works with the list of customers, and reaches
 * those whom the member sees there.
 */
export const speaking = { app: messagingApps } as const

/** The receivers of a message: a condition on the customers. */
export type Audience = SQL | undefined

/** The customers whom the caller finds with the filters of his query. */
export const filteredAudience = (context: Context): Promise<Audience> => {
  // Without an access type the list would work as for a picker, which may offer everybody's customers.
  const records_access_type = context.query.records_access_type || 'team_records'
  return customerList.listed(asking(context, { records_access_type }))
}

/** For filters that are sent in a body or were stored. Their empty values are ignored, because queries never contain them. */
export const askingBy = (context: Context, filters: Query): Context => ({
  ...context,
  query: Object.fromEntries(
    Object.entries(filters).filter(([, value]) => value !== null && value !== undefined && value !== ''),
  ),
})

/** Each customer once. Refuses if the caller may not open all of them. */
export const chosenAudience = async (context: Context, given: unknown) => {
  const ids = [...new Set(asIds(given))]
  if (!ids.length) throw invalid({ customer_ids: 'required' })
  const audience = and(among(customers.id, ids.filter(asId)), ownCustomers(context, 'view'))
  if ((await context.db.$count(customers, audience)) < ids.length) throw invalid({ customer_ids: 'missing_record' })
  return { audience, size: ids.length }
}

/** Somebody who came without a phone number has an empty one. */
const reachedAt = { mail: sql`${customerContacts.email}`, sms: sql`nullif(${customerContacts.number}, '')` }

export type Way = keyof typeof reachedAt

export interface Addressee {
  customer_id: number
  to: string
}

const reachable = ({ db }: Context, way: Way, audience: Audience) =>
  db
    .selectDistinctOn([customerContacts.customer_id], {
      customer_id: customerContacts.customer_id,
      to: sql<string>`${reachedAt[way]}`.as('to'),
    })
    .from(customerContacts)
    .where(
      and(
        isNotNull(reachedAt[way]),
        sql`${customerContacts.customer_id} in ${db.select({ id: customers.id }).from(customers).where(audience)}`,
      ),
    )
    .orderBy(customerContacts.customer_id, sql`${customerContacts.is_primary} desc`, customerContacts.id)

/** One address for each customer: that of his primary contact, or of the first contact who has one. */
export const addressees = (context: Context, way: Way, audience: Audience): Promise<Addressee[]> =>
  reachable(context, way, audience)

export const countAddressees = (context: Context, way: Way, audience: Audience) =>
  context.db.$count(reachable(context, way, audience).as('reachable'))

export const withinLimit = (found: Addressee[]) => {
  if (found.length > mostAddressed) throw new Refusal(422, filled(texts.too_many, { most: mostAddressed }))
  return found
}

/** Customers may have the same address. It gets the message only once. */
export const eachAddressOnce = (found: Addressee[]) => {
  if (!found.length) throw new Refusal(422, texts.nobody)
  const seen = new Set<string>()
  return found.filter(({ to }) => !seen.has(to) && seen.add(to))
}

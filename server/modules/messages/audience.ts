import { mostAddressed } from '@contract/messages'
import { and, isNotNull, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asId, asIds, type Query } from '../../core/query'
import { invalid, Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import { customerList } from '../customers'
import { openableCustomers } from '../customers/access'
import { customerContacts, customers } from '../customers/tables'
import { texts } from './texts'

/** Whom a message is meant for: a condition on the customers. */
export type Audience = SQL | undefined

/** The customers that filter values find for the caller. A query leaves empty values out, so a body's do not count either. */
export const filteredAudience = (context: Context, values: Query): Promise<Audience> => {
  const given = Object.entries(values).filter(([, value]) => value !== null && value !== undefined && value !== '')
  // Without saying whose records it means, a list is a picker's, which may offer everybody's customers.
  const query = Object.fromEntries(given)
  return customerList.listed({
    ...context,
    query: { ...query, records_access_type: query.records_access_type || 'team_records' },
  })
}

/** Each once, and only if the caller may open them all. */
export const chosenAudience = async (context: Context, given: unknown) => {
  const ids = [...new Set(asIds(given))]
  if (!ids.length) throw invalid({ customer_ids: 'required' })
  const audience = and(among(customers.id, ids.filter(asId)), openableCustomers(context))
  if ((await context.db.$count(customers, audience)) < ids.length) throw invalid({ customer_ids: 'missing_record' })
  return { audience, size: ids.length }
}

/** Whoever came without a phone number has an empty one. */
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

/** One address a customer: that of his primary contact, or else of the first who has one. */
export const addressees = (context: Context, way: Way, audience: Audience): Promise<Addressee[]> =>
  reachable(context, way, audience)

export const countAddressees = (context: Context, way: Way, audience: Audience) =>
  context.db.$count(reachable(context, way, audience).as('reachable'))

export const withinLimit = (found: Addressee[]) => {
  if (found.length > mostAddressed) throw new Refusal(422, filled(texts.too_many, { most: mostAddressed }))
  return found
}

/** Customers may share an address; whoever reads it gets the message once. */
export const eachAddressOnce = (found: Addressee[]) => {
  if (!found.length) throw new Refusal(422, texts.nobody)
  const seen = new Set<string>()
  return found.filter(({ to }) => !seen.has(to) && seen.add(to))
}

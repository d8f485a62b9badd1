import type { AppKey } from '@contract/apps'
import { and, eq, isNull, or } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { recordAccess, withinFilters } from '../team/access'
import { customerRecord, shortCustomer } from './record'
import { customers } from './tables'

/** Whom a member looks after: the customers of those he leads, and those without a member. */
export const ownCustomers = (context: Context) => {
  const led = recordAccess({ ...context, query: {} }, customers.member_id)
  return and(led && or(isNull(customers.member_id), led), withinFilters(context, customers))
}

/** Who works in these writes documents for anybody's customers. */
const servingAll: AppKey[] = ['invoices', 'general-finances', 'wsm']

/** Whom a member may open, and name in a document. */
export const pickableCustomers = (context: Context) => {
  const { member, tenant } = context
  const servesAll = servingAll.some(app => member?.apps.includes(app) && tenant.apps.includes(app))
  return servesAll ? withinFilters(context, customers) : ownCustomers(context)
}

/** A list that says whose records it wants shows the member's own customers; a picker says nothing of it. */
export const listedCustomers = (context: Context) => {
  const chosenMembers = recordAccess({ ...context, can: () => true }, customers.member_id)
  return and(context.query.records_access_type ? ownCustomers(context) : pickableCustomers(context), chosenMembers)
}

/** A customer who was found by his name or number: another member's only in short. */
export const customerAsSeen = async (context: Context, id: number) => {
  const [full] = await customerRecord.select(context, and(eq(customers.id, id), pickableCustomers(context)))
  return full ?? shortCustomer.find(context, id)
}

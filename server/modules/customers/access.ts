import type { AppKey } from '@contract/apps'
import { and, eq, inArray, isNull, or, sql, type SQL } from 'drizzle-orm'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Caller, Context } from '../../core/context'
import { provided } from '../../core/provided'
import type { FieldErrors } from '../../core/refusal'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { byChosenMembers, byLedMembers, withinFilters } from '../team/access'
import { customers } from './tables'

/**
 * The customers whom a member looks after: those of the members he leads, and those without a member. He may be able to
 * read others too.
 */
export const ownCustomers = (context: Caller, purpose: Purpose = 'update') => {
  const led = byLedMembers(context, customers.member_id, keysToSeeAll('common', purpose))
  return and(led && or(isNull(customers.member_id), led), withinFilters(context, customers))
}

/** Members of these apps serve all customers. But members who also work in the CRM serve only their own. */
const servingAll: AppKey[] = ['invoices', 'general-finances', 'wsm', 'pos', 'ot', 'afs', 'hd', 'lms', 'hms', 'pbs']

/** The customers whom a member may search for and use in documents. */
export const pickableCustomers = (context: Caller, purpose: Purpose = 'view') => {
  const { member, tenant } = context
  const worksIn = (app: AppKey) => member?.apps.includes(app) && tenant.apps.includes(app)
  return servingAll.some(worksIn) && !worksIn('crm')
    ? withinFilters(context, customers)
    : ownCustomers(context, purpose)
}

/** What a list of customers shows of a team or of chosen members. Pickers ask for neither. */
export const customersOfTeam = (context: Context) =>
  and(
    context.query.records_access_type ? ownCustomers(context, 'view') : undefined,
    byChosenMembers(context, customers.member_id),
  )

/** Customers of other members for whom this member has been given a task. */
export const handedCustomers = provided<(context: Caller, purpose: Purpose) => SQL>(
  'the customers that are handed to a member',
)

/** The customers whom a member may open. */
export const openableCustomers = (context: Caller, purpose: Purpose = 'view') => {
  const pickable = pickableCustomers(context, purpose)
  return pickable && or(pickable, and(handedCustomers()(context, purpose), withinFilters(context, customers)))
}

/** The records of customers whom the caller may open, by their column with the customer. */
export const ofOpenableCustomers = (context: Caller, customer: PgColumn, purpose: Purpose = 'view') => {
  const openable = openableCustomers(context, purpose)
  return openable && inArray(customer, context.db.select({ id: customers.id }).from(customers).where(openable))
}

/**
 * The records of customers whom the caller looks after. He reads their whole history, also what others have done with them
 * and sold to them.
 */
export const historyOf = (caller: Caller, { customer_id }: { customer_id: PgColumn }) => {
  const theirs = and(byLedMembers(caller, customers.member_id), withinFilters(caller, customers)) ?? sql`true`
  return sql`${customer_id} in (select ${customers.id} from ${customers} where ${theirs})`
}

type OfCustomer = { customer_id?: number | null }

/** For the `check` of a record: a newly chosen customer must be one whom the caller may open. */
export const faultOfCustomer = async (
  context: Context,
  { customer_id }: OfCustomer,
  before?: OfCustomer,
): Promise<FieldErrors> => {
  if (!customer_id || customer_id === before?.customer_id) return {}
  const isOpen = await context.db.$count(customers, and(eq(customers.id, customer_id), openableCustomers(context)))
  return isOpen ? {} : { customer_id: 'missing_record' }
}

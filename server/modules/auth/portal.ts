import type { SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { provided } from '../../core/provided'

/** Users who are not members are customers of the company. */
export const portal = provided<{
  customerOf(context: Pick<Context, 'db'>, user_id: number): Promise<Context['customer']>
  /** The customer's record with the fields that he may see himself. */
  ownRecord(context: Context, customer_id: number): Promise<unknown>
  /** A subquery for the ids of all users who are customers. */
  userIds: SQL
  /** A subquery for the customers' users whom the caller does not look after. */
  othersUserIds(context: Context): SQL
}>('the portal')

/*
 * Registers with the portal how customers and their logins are found, as a side effect of loading.
 */
import { eq, sql } from 'drizzle-orm'
import { portal } from '../auth/portal'
import { ownCustomers } from './access'
import { portalCustomer } from './record'
import { customers } from './tables'

portal.provide({
  customerOf: async ({ db }, user_id) => (await db.select().from(customers).where(eq(customers.user_id, user_id)))[0],
  ownRecord: portalCustomer,
  userIds: sql`(select user_id from ${customers} where user_id is not null)`,
  // With `is not true`, a condition that yields null also counts as another's customer.
  othersUserIds: context =>
    sql`(select user_id from ${customers} where user_id is not null and (${ownCustomers(context) ?? sql`true`}) is not true)`,
})

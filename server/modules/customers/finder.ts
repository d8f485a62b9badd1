import type { SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { finderOf } from '../../core/import'
import { customers } from './tables'

/** Finds a customer `among` these by the cell of a spreadsheet: by his code, his number or his name. */
export const customerFinder = async ({ db }: Context, among: SQL | undefined) => {
  const { id, client_code, company_name } = customers
  const known = await db.select({ id, client_code, company_name }).from(customers).where(among)
  return finderOf(known, customer => [customer.client_code, customer.id, customer.company_name])
}

import type { SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { finderOf, repeats } from '../../core/import'
import { invalid } from '../../core/refusal'
import { customers } from './tables'
import { texts } from './texts'

/**
 * Reads the column "customer" of a spreadsheet. A cell contains the customer's id, or a name that only one of `among`
 * has.
 */
export const customerFinder = async ({ db }: Context, among: SQL | undefined) => {
  const known = await db.select({ id: customers.id, name: customers.company_name }).from(customers).where(among)
  const isRepeated = repeats()
  const [byId, byName] = [finderOf(known, ({ id }) => [id]), finderOf(known)]
  const namesake = finderOf(known.filter(({ name }) => isRepeated(name)))

  return (cell: string) => {
    const customer = byId(cell) ?? byName(cell)
    if (!customer) throw invalid({ customer: cell ? 'missing_record' : 'required' })
    if (namesake(cell)) throw invalid({ customer: texts.several_customers })
    return customer.id
  }
}

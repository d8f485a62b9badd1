import { mayRepeat } from '@contract/customers'
import { plainLetters } from '@contract/letters'
import { and, eq, inArray, ne, sql } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { invalid, Refusal } from '../../core/refusal'
import { plainOf } from '../../core/search'
import { settingValue } from '../settings/values'
import { openableCustomers } from './access'
import { customerContacts, customers } from './tables'
import { texts } from './texts'

/** Which values may repeat in this company. Also makes checks for duplicates run one after the other. */
export const duplicationRule = async (context: Context) => {
  const allowed = mayRepeat(await settingValue(context, 'shared', 'customer_duplication'))
  if (!allowed.phone) await takeTurns(context, 'customers')
  return allowed
}

/** Refuses a name or number that another customer has. A value that this customer already had stays allowed. */
export const refuseDuplicate = async (
  context: Context,
  { name, numbers }: { name?: string; numbers: string[] },
  before?: Pick<typeof customers.$inferSelect, 'id' | 'company_name'>,
) => {
  const { db } = context
  const allowed = await duplicationRule(context)
  if (allowed.phone) return

  /** The form offers to open the other customer instead, if the member may do so. */
  const refuse = async (field: 'company_name' | 'contact_phone', id: number) => {
    if (context.customer) throw invalid({ [field]: 'taken' })
    if (!(await db.$count(customers, and(eq(customers.id, id), openableCustomers(context)))))
      throw invalid({ [field]: texts.of_another_member })
    throw new Refusal(422, 'invalid', { [field]: 'taken' }, { data: { duplicate_customer_id: id } })
  }
  const id = before?.id ?? 0
  if (name && name !== before?.company_name && !allowed.name) {
    const [same] = await db
      .select({ id: customers.id })
      .from(customers)
      .where(and(eq(plainOf(customers.company_name), plainLetters(name)), ne(customers.id, id)))
      .limit(1)
    if (same) await refuse('company_name', same.id)
  }
  if (!numbers.length) return
  const had = db
    .select({ number: customerContacts.number })
    .from(customerContacts)
    .where(eq(customerContacts.customer_id, id))
  const [same] = await db
    .select({ id: customerContacts.customer_id })
    .from(customerContacts)
    .where(
      and(
        inArray(customerContacts.number, numbers),
        ne(customerContacts.customer_id, id),
        sql`${customerContacts.number} not in ${had}`,
      ),
    )
    .limit(1)
  if (same) await refuse('contact_phone', same.id)
}

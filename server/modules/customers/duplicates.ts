import { mayRepeat } from '@contract/customers'
import { and, eq, inArray, ne, sql } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { Refusal } from '../../core/refusal'
import { settingValue } from '../settings/values'
import { customerAsSeen } from './record'
import { customerContacts, customers } from './tables'

/** What may repeat in this company. Whoever goes on to look for duplicates has his turn by then. */
export const duplicationRule = async (context: Context) => {
  const allowed = mayRepeat(await settingValue(context, 'shared', 'customer_duplication'))
  if (!allowed.phone) await takeTurns(context, 'customers')
  return allowed
}

/** Refuses a name or number that another customer has. What this customer has had before stays allowed. */
export const refuseDuplicate = async (
  context: Context,
  { name, numbers }: { name?: string; numbers: string[] },
  before?: Pick<typeof customers.$inferSelect, 'id' | 'company_name'>,
) => {
  const { db } = context
  const allowed = await duplicationRule(context)
  if (allowed.phone) return

  const refuse = async (field: 'company_name' | 'contact_phone', id: number) => {
    // Customers learn nothing about each other.
    const data = context.customer
      ? undefined
      : { duplicate_customer_id: id, duplicate_customer: await customerAsSeen(context, id) }
    throw new Refusal(422, 'invalid', { [field]: 'taken' }, { data })
  }
  const id = before?.id ?? 0
  if (name && name !== before?.company_name && !allowed.name) {
    const [same] = await db
      .select({ id: customers.id })
      .from(customers)
      .where(and(sql`lower(${customers.company_name}) = lower(${name})`, ne(customers.id, id)))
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

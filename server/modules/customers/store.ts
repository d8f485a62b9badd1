/*
 * Stores customers with their contacts and tags, a whole batch at a time. Customers come first
 * because the other rows need their ids, and the creation is announced only after everything is
 * stored.
 */
import type { Context } from '../../core/context'
import { insertAll, raiseCreated } from '../../core/rows'
import type { NewContact } from './contacts'
import { customerRecord } from './record'
import { customerContacts, customers, customerTags } from './tables'
import { tagIdsOf } from './tags'

interface WholeCustomer {
  customer: typeof customers.$inferInsert
  contacts: NewContact[]
  /**
   * Names must be trimmed and distinct: ids are found by trimmed name, and a customer can have
   * each tag only once.
   */
  tags: string[]
}

/** Stores any number of checked customers and returns them in the same order. */
export const storeCustomers = async (context: Context, read: WholeCustomer[]) => {
  const stored = await insertAll(
    context,
    customers,
    read.map(({ customer }) => customer),
  )
  // Matches by position, so `insertAll` must keep the order.
  const rows = read.map((row, index) => ({ ...row, customer_id: stored[index].id }))
  const tagId = await tagIdsOf(context, read)
  await insertAll(
    context,
    customerContacts,
    rows.flatMap(({ contacts, customer_id }) => contacts.map(contact => ({ ...contact, customer_id }))),
  )
  await insertAll(
    context,
    customerTags,
    rows.flatMap(({ tags, customer_id }) => tags.map(name => ({ customer_id, tag_id: tagId(name) }))),
  )
  await raiseCreated(context, customerRecord, stored)
  return stored
}

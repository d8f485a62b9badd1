/*
 * Lists customer classes with their visit standards and saves a standard. The classes are the
 * union of the names offered in pickers and those found on customers, and both endpoints query
 * that union. Standards are joined to it by name, so one without such a class is not listed.
 */
import { namedRecordGroups } from '@contract/customers'
import { sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { invalid } from '../../core/refusal'
import { reportScope } from '../../core/report-scope'
import { contains } from '../../core/search'
import { namedRecords } from '../common/tables'
import { customers } from '../customers/tables'
import { visitStandards } from './tables'

const path = 'modules/crm/customers/classes'

export type CrmCustomerClass = { name: string; visit_standard: number }

/** A class exists as long as pickers offer it or a customer has it. */
const classes = sql`(
  select name from ${namedRecords} where ${namedRecords.group} = ${namedRecordGroups.class}
  union select ${customers.class} from ${customers} where ${customers.class} <> ''
) classes`

const list = (context: Context) =>
  reportScope(context, []).page(
    sql<CrmCustomerClass>`
      select name, coalesce(visit_standard, 0) as visit_standard from ${classes} left join ${visitStandards} using (name)
      where ${contains(sql`name`, String(context.query.search ?? ''))}`,
    { sort: ['name'], ascending: true },
  )

/** The standards say how many visits a representative owes, so they are set by those who set his targets. */
const store = async (context: Context) => {
  const given = (await readInput(context, visitStandards, ['name', 'visit_standard'], context.body)) as CrmCustomerClass
  // Zero is accepted and reads like a class without a standard, as the list puts 0 there too.
  if (given.visit_standard < 0) throw invalid({ visit_standard: 'wrong' })
  // Looks into the union and not into `visitStandards`, so a class can get its first standard
  // here.
  if (!(await reportScope(context, []).row(sql`select name from ${classes} where name = ${given.name}`)))
    throw invalid({ name: 'missing_record' })
  // Saving a name again replaces its standard. The conflict is by tenant and name, so tenants with
  // equal class names do not meet.
  await context.db
    .insert(visitStandards)
    .values(given)
    .onConflictDoUpdate({ target: [visitStandards.tenant_id, visitStandards.name], set: given })
  return done(context, 'updated', given)
}

export default [get(path, list), post(path, store, { can: 'crm_manage_targets' })]

/*
 * Serves the branches of customers: reading them, changing them and importing them from a
 * spreadsheet. Reading asks for a customer whom the caller may open, while changes and imports ask
 * for one whom he looks after. Imported rows go into `branchChanges`, the same resource that
 * handles single changes.
 */
import { and, asc, eq, type SQL } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { named, repeats, spreadsheetImport } from '../../core/import'
import { asId } from '../../core/query'
import { notFound } from '../../core/refusal'
import { resource } from '../../core/resource'
import { plainOf } from '../../core/search'
import { openableCustomers, ownCustomers } from './access'
import { contactsIn } from './contact-cells'
import { defaultCountry, readPhone } from './contacts'
import { customerFinder } from './finder'
import { branchRecord } from './record'
import { customerBranches, customers } from './tables'
import { texts } from './texts'

const path = 'modules/common/customers'
const fields = ['name', 'code', 'location', 'contact_phone', 'contact_name', 'contact_email', 'address'] as const

const phoneOrNone = (given: unknown, country: string) => {
  // Reading a phone gives an object even when it holds no number, so null is stored in its place.
  const phone = readPhone(given, country)
  return phone.value ? phone : null
}

/** A spreadsheet names the customer in its rows, any other request in its path. */
const customerOfPath = async (context: Context, open: SQL | undefined) => {
  const id = asId(context.params.customer ?? context.body.customer) ?? 0
  // A customer outside the caller's reach gets the same answer as one that does not exist, so the
  // answer does not reveal which it was.
  if (!(await context.db.$count(customers, and(eq(customers.id, id), open)))) throw notFound()
  return id
}

/**
 * Takes the access rule as a function, since it depends on the caller and purpose of each request.
 * The condition also ties a branch to the customer in the path, so it cannot be reached through
 * another one.
 */
const branchesOf = (open: typeof ownCustomers) => async (context: Context, purpose: Purpose) =>
  eq(customerBranches.customer_id, await customerOfPath(context, open(context, purpose)))

const branchChanges = resource(`${path}/{customer}/branches`, branchRecord, {
  methods: ['create', 'update', 'delete'],
  fields,
  scope: branchesOf(ownCustomers),
  rights: {
    create: ['common_create_customers', 'common_update_customers'],
    update: 'common_update_customers',
    delete: 'hd_delete_customer_branches',
  },
  async complete(context, values, before) {
    // Set on creation alone, so an update leaves the branch with its customer.
    if (!before) values.customer_id = await customerOfPath(context, ownCustomers(context))
    if (values.contact_phone) values.contact_phone = phoneOrNone(values.contact_phone, await defaultCountry(context))
  },
})

const importBranches = spreadsheetImport(`${path}/branches/import`, {
  can: 'common_update_customers',
  required: ['customer', 'name'],
  optional: fields.slice(1),
  // The lookups are prepared once, and the returned function then checks row after row against
  // them.
  async reader(context) {
    const customerNamed = await customerFinder(context, ownCustomers(context))
    const { customer_id, name } = customerBranches
    // Names are compared within a customer: with `7 Main` known, another Main for customer 7 is
    // taken, but one for customer 8 is not.
    const known = await context.db.select({ customer_id, name }).from(customerBranches)
    // Importing the same file twice must not double the list.
    const isTaken = repeats(known.map(branch => `${branch.customer_id} ${branch.name}`))
    return (cells, wrong) => {
      const customer = named(cells, 'customer', customerNamed, wrong)
      if (!cells.customer) wrong.customer = 'required'
      if (customer && cells.name && isTaken(`${customer.id} ${cells.name}`)) wrong.name = 'taken'
      if (contactsIn(cells).length > 1) wrong.contact_phone = texts.one_number
      return { ...cells, customer: customer?.id }
    }
  },
  into: branchChanges,
})

/**
 * Reading is a resource of its own because its scope is wider than that of the changes. Its empty
 * `fields` leave nothing to write.
 */
export default [
  ...resource(`${path}/{customer}/branches`, branchRecord, {
    methods: ['list', 'get'],
    fields: [],
    scope: branchesOf(openableCustomers),
    search: ['name', 'code'],
    order: [plainOf(customerBranches.name), asc(customerBranches.id)],
  }),
  ...branchChanges,
  importBranches,
]

/*
 * Reads projects from a spreadsheet and hands them to the same resource that saves projects from
 * the form. Names of areas, customers and choices are turned into ids and values first, and faults
 * are gathered by field in `wrong`. A row that matches a project already there is refused as
 * taken.
 */
import { projectChoices, projectSheetColumns, type ProjectChoice } from '@contract/projects'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { alreadyThere, finderOf, named, readerOf, spreadsheetImport } from '../../core/import'
import { areas } from '../common/tables'
import { customerFinder, pickableCustomers } from '../customers'
import { customerContacts } from '../customers/tables'
import { projectApps, projectResource, projectsPath } from './projects'
import { projects } from './tables'
import { wordsOf } from './texts'

/** Finds a choice by its value or by its name in either language. */
const choiceNamed = (field: ProjectChoice) =>
  readerOf(Object.fromEntries(Object.entries(projectChoices[field]).map(([value, label]) => [value, wordsOf(label)])))

/**
 * The id and customer_id are left out on purpose: the project gets its own copies of these
 * contacts, not links to the customer's.
 */
const contactsOf = async ({ db }: Context, customer_id: number) => {
  const { name, contact_phone, email, job_title, is_primary } = customerContacts
  const fields = { name, contact_phone, email, job_title, is_primary }
  return db.select(fields).from(customerContacts).where(eq(customerContacts.customer_id, customer_id))
}

export const importProjects = spreadsheetImport(`${projectsPath}/import`, {
  app: projectApps,
  required: ['name', 'area'],
  optional: Object.keys(projectSheetColumns) as (keyof typeof projectSheetColumns)[],

  // The lists are loaded once here, and the returned function then uses them for row after row.
  async reader(context) {
    const areaNamed = finderOf(await context.db.select().from(areas))
    const customerNamed = await customerFinder(context, pickableCustomers(context))
    const [typeOf, statusOf, stateOf] = [choiceNamed('type'), choiceNamed('status'), choiceNamed('state')]

    const { area_id, customer_id, name } = projects
    const known = await context.db.select({ area_id, customer_id, name }).from(projects)
    // Projects are compared by name, area and customer, so the same name may occur again in
    // another area.
    const isKnown = alreadyThere(known, 'area_id', 'customer_id')

    return async (cells, wrong) => {
      // An empty cell is reported here, and a name that matches no area is left to `named`.
      if (!cells.area) wrong.area = 'required'
      const area = named(cells, 'area', areaNamed, wrong)
      const customer = named(cells, 'customer', customerNamed, wrong)
      // Without an area or a name there is nothing to compare. The customer may be missing, and
      // the row then matches a project of the same name and area that has one.
      if (area && cells.name && isKnown({ name: cells.name, area_id: area.id, customer_id: customer?.id }))
        wrong.name = 'taken'
      return {
        ...cells,
        type: typeOf(cells.project_type),
        status: statusOf(cells.status),
        state: stateOf(cells.project_state),
        area_id: area?.id,
        customer_id: customer?.id,
        // The form proposes them too.
        contacts: customer && (await contactsOf(context, customer.id)),
      }
    }
  },
  into: projectResource,
})

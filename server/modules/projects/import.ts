import { projectChoices, projectSheetColumns, type ProjectChoice } from '@contract/projects'
import { finderOf, named, readerOf, spreadsheetImport } from '../../core/import'
import { areas } from '../common/tables'
import { customerFinder, pickableCustomers } from '../customers'
import { projectApps, projectResource, projectsPath } from './projects'
import { wordsOf } from './texts'

/** Finds a choice by its value or by its name in either language. */
const choiceNamed = (field: ProjectChoice) =>
  readerOf(Object.fromEntries(Object.entries(projectChoices[field]).map(([value, label]) => [value, wordsOf(label)])))

export const importProjects = spreadsheetImport(`${projectsPath}/import`, {
  app: projectApps,
  required: ['name', 'area'],
  optional: Object.keys(projectSheetColumns) as (keyof typeof projectSheetColumns)[],

  async reader(context) {
    const areaNamed = finderOf(await context.db.select().from(areas))
    const customerNamed = await customerFinder(context, pickableCustomers(context))
    const [typeOf, statusOf, stateOf] = [choiceNamed('type'), choiceNamed('status'), choiceNamed('state')]

    return (cells, wrong) => {
      if (!cells.area) wrong.area = 'required'
      return {
        ...cells,
        type: typeOf(cells.project_type),
        status: statusOf(cells.status),
        state: stateOf(cells.project_state),
        area_id: named(cells, 'area', areaNamed, wrong)?.id,
        customer_id: named(cells, 'customer', customerNamed, wrong)?.id,
      }
    }
  },
  into: projectResource,
})

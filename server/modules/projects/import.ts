import { projectChoices, projectSheetColumns, type ProjectChoice } from '@contract/projects'
import { finderOf, spreadsheetImport } from '../../core/import'
import { readValues } from '../../core/input'
import { invalid, type FieldErrors } from '../../core/refusal'
import { insertAll, raiseCreated } from '../../core/rows'
import { areas } from '../common/tables'
import { customerFinder, pickableCustomers } from '../customers'
import { completeProject, faultsOfProject, homeOf, projectApps, projectFields, projectsPath } from './projects'
import { projectRecord } from './record'
import { projects, type ProjectRow } from './tables'
import { wordsOf } from './texts'

/** Finds a choice by its value or by its name in either language. */
const choiceNamed = (field: ProjectChoice) =>
  finderOf(Object.entries(projectChoices[field]), ([value, label]) => [value, ...wordsOf(label)])

export const importProjects = spreadsheetImport(`${projectsPath}/import`, {
  app: projectApps,
  required: ['name', 'area'],
  optional: Object.keys(projectSheetColumns) as (keyof typeof projectSheetColumns)[],

  async reader(context) {
    const areaNamed = finderOf(await context.db.select().from(areas))
    const customerNamed = await customerFinder(context, pickableCustomers(context))
    const home = await homeOf(context)
    const choices = [
      ['type', 'project_type', choiceNamed('type')],
      ['status', 'status', choiceNamed('status')],
      ['state', 'project_state', choiceNamed('state')],
    ] as const

    return async cells => {
      const wrong: FieldErrors = {}
      const given: Record<string, unknown> = { ...cells }
      for (const [field, column, named] of choices) {
        given[field] = named(cells[column])?.[0]
        if (cells[column] && !given[field]) wrong[column] = 'wrong'
      }
      const area = areaNamed(cells.area)
      if (!area) wrong.area = cells.area ? 'missing_record' : 'required'
      const { values, errors } = await readValues(context, projects, projectFields, given)
      completeProject(values, home)
      Object.assign(wrong, errors, faultsOfProject(values))
      if (Object.keys(wrong).length) throw invalid(wrong)
      const customer_id = cells.customer ? customerNamed(cells.customer) : null
      return { ...(values as ProjectRow), area_id: area!.id, customer_id, member_id: context.member!.id }
    }
  },

  store: async (context, read) => raiseCreated(context, projectRecord, await insertAll(context, projects, read)),
})

import { asc } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { get, type Endpoint } from '../../core/endpoint'
import { readPoint } from '../../core/places'
import { only, record, withheld, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { plainOf } from '../../core/search'
import { departments, hrBranches, jobTitles, penaltyTypes } from './tables'

export const hrPath = 'modules/human-resources'

const departmentRecord = record(departments)
const branchRecord = record(hrBranches)
const titleRecord = record(jobTitles, { created_at: withheld, updated_at: withheld })
const penaltyTypeRecord = record(penaltyTypes)

export type HrDepartment = RecordFrom<typeof departmentRecord> & { children?: HrDepartment[] }
export type HrBranch = RecordFrom<typeof branchRecord>
export type HrJobTitle = RecordFrom<typeof titleRecord>
export type PenaltyType = RecordFrom<typeof penaltyTypeRecord>

export const shortDepartment = only(departmentRecord, ['id', 'name', 'weekend_days'])
export const fullBranch = branchRecord
export const shortPenaltyType = only(penaltyTypeRecord, ['id', 'name'])

type DepartmentRow = typeof departments.$inferSelect
type Node = DepartmentRow & { children?: Node[] }

/**
 * The top departments, each with those below it. A department without any below it has no list, so that trees do not
 * offer to open it.
 */
const tree = async ({ db }: Context) => {
  const nodes: Node[] = await db.select().from(departments).orderBy(plainOf(departments.name), asc(departments.id))
  const byId = new Map(nodes.map(node => [node.id, node]))
  for (const node of nodes) {
    const parent = byId.get(node.parent_department_id ?? 0)
    if (parent) (parent.children ??= []).push(node)
  }
  return nodes.filter(({ parent_department_id }) => !parent_department_id)
}

/**
 * Departments are moved one at a time. Otherwise two simultaneous moves could put each of two departments below the
 * other.
 */
const isBelow = async (context: Context, id: number, upper: number) => {
  await takeTurns(context, 'departments')
  const rows = await context.db
    .select({ id: departments.id, parent: departments.parent_department_id })
    .from(departments)
  const parents = new Map(rows.map(({ id, parent }) => [id, parent]))
  let place: number | null | undefined = id
  // Passes each department only once, so that even a circle does not cause an endless loop.
  for (let steps = rows.length; place && place !== upper && steps; steps--) place = parents.get(place)
  return place === upper
}

const isWeekDay = (day: unknown) => /^[0-6]$/.test(String(day))

const longestName = 56
/** Checks the length of a short name. Lists always show the whole name. */
export const faultOfName = ({ name }: { name?: string }) =>
  (name?.length ?? 0) > longestName ? ({ name: 'too_long' } as const) : undefined

export const changedWith = <const Key>(key: Key) => ({ create: key, update: key, delete: key })

const titles = resource(`${hrPath}/job-titles`, titleRecord, {
  fields: ['name'],
  search: ['name'],
  rights: changedWith('hr_modify_job_titles'),
  check: (_, values) => faultOfName(values),
})

/** Visitors who apply for a job choose their present title from this list, so it is public. */
const openToVisitors = (list: Endpoint): Endpoint => ({ ...list, for: 'anyone' })

export default [
  get(`${hrPath}/departments`, async context => ({ data: await tree(context) })),
  get(`${hrPath}/departments/tree`, tree),
  ...resource(`${hrPath}/departments`, departmentRecord, {
    methods: ['get', 'create', 'update', 'delete'],
    fields: ['name', 'parent_department_id', 'active', 'weekend_days'],
    rights: changedWith('hr_view_departments'),
    complete(_context, values) {
      if (values.weekend_days) values.weekend_days = [...new Set(values.weekend_days.map(String))].sort()
    },
    async check(context, { weekend_days, parent_department_id: parent }, before): Promise<FieldErrors | void> {
      if (weekend_days && !weekend_days.every(isWeekDay)) return { weekend_days: 'wrong' }
      if (before && parent && (await isBelow(context, parent, before.id))) return { parent_department_id: 'wrong' }
    },
  }),
  ...resource(`${hrPath}/branches`, branchRecord, {
    fields: ['name', 'code', 'location'],
    search: ['name', 'code'],
    rights: changedWith('hr_view_employees'),
    check: (_, { location }) => (location && !readPoint(location) ? { location: 'wrong' } : undefined),
  }),
  ...titles.served({ list: openToVisitors }),
  ...resource(`${hrPath}/penalty-types`, penaltyTypeRecord, {
    fields: ['name'],
    search: ['name'],
    rights: changedWith('hr_view_penalty_types'),
  }),
]

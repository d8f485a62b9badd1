/*
 * Serves the projects that units belong to: their list and records, and an import from
 * spreadsheets that saves through the same resource. Values pass `withCoordinates` and
 * `projectFaults` before they are stored, and files and the area name are dealt with afterwards.
 * The coordinates follow from the location, so the import does not offer them as columns.
 */
import { mostProjectFiles, viewingKeys } from '@contract/real-estates'
import { finderOf, repeats, spreadsheetImport } from '../../core/import'
import { invalid } from '../../core/refusal'
import { equals, matches, resource } from '../../core/resource'
import { attachFiles, faultOfFileCount } from '../files/record'
import { withinFilters } from '../team/access'
import { inOtherApps, projectsPath } from './access'
import { projectRecord } from './record'
import { nameAreas, projectFaults } from './rules'
import { realEstateProjects as projects, type ProjectRow } from './tables'

/** If the location cannot be read or was removed, the coordinates are cleared too. */
const withCoordinates = (values: Partial<ProjectRow>) => {
  // Works on the values in place. The location wins over coordinates sent with it: '30.5,31.5'
  // with a latitude of 1 gives 30.5 and 31.5.
  const { location, geo_latitude, geo_longitude } = values
  if (location === undefined && geo_latitude && geo_longitude) values.location = `${geo_latitude},${geo_longitude}`
  // Neither a location nor both coordinates were sent, so this change is not about the place and
  // what is stored stays.
  if (values.location === undefined) return
  const parts = (values.location ?? '').split(',').map(part => part.trim())
  // An empty part must be ruled out by itself, because `Number('')` is 0: '30.01,' would otherwise
  // count as readable.
  const readable = parts.length === 2 && parts.every(part => part && Number.isFinite(Number(part)))
  const [latitude, longitude] = readable ? parts : [null, null]
  Object.assign(values, { geo_latitude: latitude, geo_longitude: longitude })
}

// prettier-ignore
const fields = [
  'name', 'holder_name', 'code', 'owner_phone_number', 'area_size', 'units_number', 'from_space_size', 'to_space_size',
  'operation_company', 'area_name', 'area_number', 'location', 'geo_latitude', 'geo_longitude', 'facilities',
] as const

const texts = ['name', 'holder_name', 'code', 'operation_company', 'area_name'] as const

/**
 * One filter for each of these names, each looking in its own column only.
 */
const listed = Object.fromEntries(texts.map(name => [name, (text: unknown) => matches([projects[name]], text)]))

const projectResource = resource(projectsPath, projectRecord, {
  fields,
  search: ['name', 'code'],
  where: { ...listed, id: id => equals(projects.id, id) },
  rights: {
    view: viewingKeys,
    create: 'real_estates_projects_modify',
    update: 'real_estates_projects_modify',
    delete: 'real_estates_projects_modify',
  },
  alsoForPickers: { names: ['id', 'model_name', 'code', 'name'], ...inOtherApps },
  complete: (_context, values) => withCoordinates(values),
  check: (_context, values) => projectFaults(values),
  async saved(context, { id, area_name }, body) {
    // The files are counted before any of them is attached.
    const faults = faultOfFileCount(body.files_ids, mostProjectFiles)
    if (Object.keys(faults).length) throw invalid(faults)
    await attachFiles(context, { type: projects, id }, body.files_ids)
    await nameAreas(context, [area_name])
  },
})

/**
 * The type is narrowed by hand, because `filter` does not tell TypeScript which names are gone.
 */
const columns = fields.filter(name => !name.startsWith('geo_')) as Exclude<(typeof fields)[number], `geo_${string}`>[]

/**
 * A row with the code of a stored project changes that project. Empty cells change nothing. Without a code, a known name
 * in the same area is refused, so that importing a file twice does not double the list.
 */
const importProjects = spreadsheetImport(`${projectsPath}/import`, {
  can: 'real_estates_projects_modify',
  required: ['name'],
  optional: columns.filter(name => name !== 'name'),
  async reader(context) {
    // Read once for the whole file, and only the projects within the filters of this member. A
    // code outside them is not found here.
    const known = await context.db.select().from(projects).where(withinFilters(context, projects))
    const isTaken = repeats(known.map(({ area_name, name }) => `${area_name ?? ''} ${name}`))
    const withCode = finderOf(known, ({ code }) => [code])
    const repeated = repeats()
    return (cells, wrong) => {
      const before = withCode(cells.code)
      if (cells.code && repeated(cells.code)) wrong.code = 'taken'
      if (cells.name && !cells.code && isTaken(`${cells.area_name} ${cells.name}`)) wrong.name = 'taken'
      // For a stored project, the columns with empty cells are left out, so a row with only a code
      // and a name touches nothing but these two. A new project gets all columns.
      const given = columns.filter(name => !before || cells[name])
      return { id: before?.id, ...Object.fromEntries(given.map(name => [name, cells[name]])) }
    }
  },
  into: projectResource,
})

export default [...projectResource, importProjects]

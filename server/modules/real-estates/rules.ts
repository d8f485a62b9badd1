import { areaNameGroup, unitFields } from '@contract/real-estates'
import type { Context } from '../../core/context'
import type { FieldErrors } from '../../core/refusal'
import { namedRecords } from '../common/tables'

const unitNumbers = unitFields.filter(({ kind }) => kind === 'number' || kind === 'money').map(({ key }) => key)
const projectNumbers = ['area_size', 'units_number', 'from_space_size', 'to_space_size']

/** Refuses sizes, counts and prices below zero. */
const faultsOf = (numbers: string[]) => (values: Record<string, unknown>) =>
  Object.fromEntries(
    numbers.filter(name => Number(values[name]) < 0).map(name => [name, 'not_negative']),
  ) as FieldErrors

export const unitFaults = faultsOf(unitNumbers)
export const projectFaults = faultsOf(projectNumbers)

/** Adds new names of areas to the list that is offered for entering and searching. */
export const nameAreas = async ({ db }: Context, names: Iterable<string | null | undefined>) => {
  const areas = [...new Set(names)].flatMap(name => (name ? [{ group: areaNameGroup, name }] : []))
  if (areas.length) await db.insert(namedRecords).values(areas).onConflictDoNothing()
}

/*
 * Reads a spreadsheet of units and turns each row into the fields to store through unitResource.
 * Before the first row, reader loads what the rows may refer to: projects, stored units with their
 * standing, customers and own fields. The function it returns then handles one row at a time
 * without further queries. That function keeps state between rows, since a stored unit is used up
 * once a row has taken it, so the order of rows matters.
 */
import { unitFields } from '@contract/real-estates'
import { and, desc, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asMoment } from '../../core/dates'
import { finderOf, named, readerOf, repeats, spreadsheetImport, type Cells } from '../../core/import'
import { idsOf } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { holdBooks } from '../books'
import { keyOf, ownCells, ownFieldsOf } from '../common/own-fields'
import { customerFinder, pickableCustomers } from '../customers'
import { withinFilters } from '../team/access'
import { unitsPath } from './access'
import { standingOf } from './left'
import { realEstateItemFields, realEstateItems as units, realEstateProjects } from './tables'
import { choiceWords, saleTypes } from './texts'
import { unitResource } from './units'

/** These columns have their own ways to find what a cell names. */
const apart = ['project_id', 'customer_id', 'is_rent']
const plain = unitFields.filter(({ key }) => !apart.includes(key))

type Row = Cells<string>

/**
 * Lower case on both sides lets a cell a-1 find the stored code A-1.
 */
const inCells = (rows: Row[], column: string) => [
  ...new Set(rows.map(row => (row[column] ?? '').toLowerCase()).filter(Boolean)),
]

const [toSell, toLet] = saleTypes
/**
 * Gives the keys as text, '0' for sale and '1' for rent, which is what the row reader tests for.
 */
const sales = readerOf({ 0: [...toSell, 'Sale', 'بيع'], 1: [...toLet, 'Rent', 'إيجار'] })

const cellReaders = () =>
  plain.map(({ key }) => {
    // Fields with fixed choices turn a word into its stored value; the others keep the cell as
    // typed.
    const words = choiceWords(key)
    return [key, words ? readerOf(words) : (cell: string) => cell] as const
  })

/**
 * A cell without seconds should still match: 10:05 and a stored 10:05:42 are 42 seconds apart. If
 * either value is not a date, they differ.
 */
const isSameMinute = (one: unknown, other: unknown) =>
  one instanceof Date && other instanceof Date && Math.abs(one.getTime() - other.getTime()) < 60_000

/** Finds stored units by their project and their own code. */
const unitFinder = async (context: Context, rows: Row[]) => {
  const { db } = context
  const projects = await db.select().from(realEstateProjects).where(withinFilters(context, realEstateProjects))
  const known = new Set(idsOf(projects))
  const ofCodes = among(sql`lower(${units.code})`, inCells(rows, 'code'))
  const stored = await db
    .select()
    .from(units)
    .where(and(ofCodes, withinFilters(context, units)))
    .orderBy(desc(units.id))
  // A unit whose project the caller cannot see gets the same key as one without a project, because
  // a row could not name that project.
  const keyOfUnit = (project: number | null | undefined, code: string | null) =>
    `${known.has(project!) ? project : ''} ${code}`.toLowerCase()
  const byKey = new Map<string, typeof stored>()
  for (const unit of stored) {
    const key = keyOfUnit(unit.project_id, unit.code)
    byKey.set(key, [...(byKey.get(key) ?? []), unit])
  }
  return {
    stored,
    projectNamed: finderOf(projects, ({ name, code }) => [name, code]),
    /** If several units have the same code, each row takes the next one, in the order of the export. */
    next(project: number | undefined, code: string) {
      // No list means that no such unit is stored. An empty list means that earlier rows took them
      // all: with two units coded A, the third row for A is a repeat.
      const candidates = byKey.get(keyOfUnit(project, code))
      const unit = candidates?.shift()
      return { unit, isRepeated: !unit && candidates !== undefined }
    },
  }
}

/**
 * A row changes the unit with the same project and code. If there is none, it adds a unit. Empty cells change nothing,
 * nor do values that the unit already shows, so that an export can be edited and imported again.
 */
const reader = async (context: Context, rows: Row[]) => {
  await holdBooks(context)
  const { stored, projectNamed, next } = await unitFinder(context, rows)
  const standing = await standingOf(context, idsOf(stored) as number[])
  const ownerNamed = await customerFinder(context, pickableCustomers(context))
  const readers = cellReaders()
  const definitions = await ownFieldsOf(context, realEstateItemFields)
  const added = repeats()

  return (cells: Row, wrong: FieldErrors) => {
    const project = named(cells, 'project', projectNamed, wrong)
    const owner = named(cells, 'customer', ownerNamed, wrong)
    const { unit: before, isRepeated } = next(project?.id, cells.code)
    // Also refuses a second row that would add the same new code to the same project.
    if (isRepeated || (!before && cells.code && added(JSON.stringify([project?.id, cells.code])))) wrong.code = 'taken'

    // The project is set only on a new unit. A matched one keeps its own, which may be one the
    // caller cannot see.
    const given: Record<string, unknown> = { id: before?.id, ...(!before && { project_id: project?.id }) }
    for (const [key, read] of readers) if (cells[key]) given[key] = read(cells[key])
    if (cells.sale_type) {
      const is_rent = sales(cells.sale_type)
      if (['0', '1'].includes(is_rent)) given.is_rent = is_rent
      else wrong.sale_type = 'wrong'
    }
    if (owner) given.customer_id = owner.id
    // An export shows what is left and how that stands.
    const shown: Record<string, unknown> = { ...(before && standing.get(before.id)) }
    // Compared as text, since cells hold text and a stock is a number. If 2 of 9 are sold, the
    // export shows 7, and storing that 7 would lower the real stock.
    for (const name of ['availability_status', 'stock'])
      if (String(given[name]) === String(shown[name])) delete given[name]
    if (isSameMinute(asMoment(given.availability_checked_at, context), before?.availability_checked_at))
      delete given.availability_checked_at

    // An existing unit gets custom only if the row fills an own field, so a sheet without those
    // columns leaves them alone.
    const own = ownCells(definitions, cells)
    return { ...given, ...((!before || Object.keys(own).length > 0) && { custom: own }) }
  }
}

/**
 * The columns project, sale_type and customer stand in for the three fields in apart. The code is
 * in plain as well, so it is taken out of the optional ones.
 */
export default spreadsheetImport(`${unitsPath}/import`, {
  can: 'real_estates_project_items_modify',
  required: ['code'],
  optional: ['project', 'sale_type', 'customer', ...plain.map(({ key }) => key).filter(key => key !== 'code')],
  ownColumns: async context =>
    (await ownFieldsOf(context, realEstateItemFields)).map(field => ({ key: keyOf(field), name: field.name })),
  reader,
  into: unitResource,
})

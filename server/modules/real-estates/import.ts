import { contactFields, unitFields } from '@contract/real-estates'
import { and, desc, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { finderOf, readerOf, repeats, spreadsheetImport, type Cells } from '../../core/import'
import { readValues } from '../../core/input'
import { idsOf } from '../../core/record'
import { invalid, type FieldErrors } from '../../core/refusal'
import { storeRows, type ReadRow } from '../../core/rows'
import { holdBooks } from '../books'
import { keyOf, ownFieldsOf, readOwnValues } from '../common/own-fields'
import { pickableCustomers } from '../customers'
import { customers } from '../customers/tables'
import { withinFilters } from '../team/access'
import { keepsContacts, unitsPath } from './access'
import { standingOf } from './left'
import { unitRecord } from './record'
import { nameAreas, unitFaults } from './rules'
import { realEstateItemFields, realEstateItems as units, realEstateProjects, type UnitRow } from './tables'
import { choiceWords, flagWords, saleTypes } from './texts'

/** These columns have their own ways to find what a cell names. */
const named = ['project_id', 'customer_id', 'is_rent']
const plain = unitFields.filter(({ key }) => !named.includes(key))

type Row = Cells<string>

const inCells = (rows: Row[], column: string) => [
  ...new Set(rows.map(row => (row[column] ?? '').toLowerCase()).filter(Boolean)),
]

const flags = readerOf({ 0: flagWords[0], 1: flagWords[1] })
const sales = readerOf({ 0: saleTypes[0], 1: saleTypes[1] })

const cellReaders = () =>
  plain.map(({ key, kind }) => {
    const words = choiceWords(key)
    return [key, words ? readerOf(words) : kind === 'flag' ? flags : (cell: string) => cell] as const
  })

const isSameMinute = (one: unknown, other: unknown) =>
  one instanceof Date && other instanceof Date && Math.abs(one.getTime() - other.getTime()) < 60_000

const ownersNamed = async (context: Context, rows: Row[]) => {
  const names = inCells(rows, 'customer')
  const { id, company_name: name } = customers
  const wanted = and(among(sql`lower(${name})`, names), pickableCustomers(context))
  return finderOf(names.length ? await context.db.select({ id, name }).from(customers).where(wanted) : [])
}

/** Finds stored units by their project and their own code. The project is given by its name or code. */
const unitFinder = async (context: Context, rows: Row[]) => {
  const { db } = context
  const projects = await db.select().from(realEstateProjects).where(withinFilters(context, realEstateProjects))
  const projectNamed = finderOf(projects, ({ name, code }) => [name, code])
  const ofCodes = among(sql`lower(${units.code})`, inCells(rows, 'code'))
  const stored = await db
    .select()
    .from(units)
    .where(and(ofCodes, withinFilters(context, units)))
    .orderBy(desc(units.id))
  const keyOfUnit = (project: string | null | undefined, code: string | null) =>
    JSON.stringify([project ?? '', code]).toLowerCase()
  const byKey = new Map<string, UnitRow[]>()
  for (const unit of stored) {
    const project = projects.find(({ id }) => id === unit.project_id)
    for (const name of new Set([project?.name, project?.code ?? project?.name]))
      byKey.set(keyOfUnit(name, unit.code), [...(byKey.get(keyOfUnit(name, unit.code)) ?? []), unit])
  }
  const taken = new Set<number>()
  return {
    stored,
    projectNamed,
    /** If several units have the same names, each row takes the next one, in the order of the export. */
    next(cells: Row) {
      const candidates = byKey.get(keyOfUnit(cells.project, cells.code)) ?? []
      const unit = candidates.find(({ id }) => !taken.has(id))
      if (unit) taken.add(unit.id)
      return { unit, isRepeated: !unit && candidates.length > 0 }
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
  const ownerNamed = await ownersNamed(context, rows)
  const readers = cellReaders()
  const definitions = await ownFieldsOf(context, realEstateItemFields)
  const added = repeats()

  return async (cells: Row): Promise<ReadRow<typeof units>> => {
    const { unit: before, isRepeated } = next(cells)
    const [project, owner] = [projectNamed(cells.project), ownerNamed(cells.customer)]
    const errors: FieldErrors = {}
    if (cells.project && !project) errors.project = 'missing_record'
    if (cells.customer && !owner) errors.customer = 'missing_record'
    if (!cells.code) errors.code = 'required'
    if (isRepeated || (!before && cells.code && added(JSON.stringify([project?.id, cells.code])))) errors.code = 'taken'

    const given: Record<string, unknown> = {}
    for (const [key, read] of readers) if (cells[key]) given[key] = read(cells[key])
    if (cells.sale_type) given.is_rent = sales(cells.sale_type)
    const read = await readValues(context, units, Object.keys(given), given, { partial: true })
    const values = read.values as Partial<UnitRow>
    Object.assign(errors, read.errors, unitFaults(values))
    if (owner) values.customer_id = owner.id

    const shown = before && standing.get(before.id)!
    if (shown) {
      if (!keepsContacts(context, before)) for (const name of contactFields) delete values[name]
      if (values.availability_status === shown.availability_status) delete values.availability_status
      if (values.stock === shown.stock) delete values.stock
      else if (values.stock !== undefined) values.stock += shown.sales_order_items_sum_quantity
      if (isSameMinute(values.availability_checked_at, before.availability_checked_at))
        delete values.availability_checked_at
    } else Object.assign(values, { creator_id: context.member!.id, project_id: project?.id ?? null })

    const own = Object.fromEntries(
      definitions.flatMap(field => {
        const cell = cells[keyOf(field)]
        const choice = field.options.selectable?.find(({ key, value }) => [key, value].includes(cell))
        return cell ? [[keyOf(field), choice?.value ?? cell]] : []
      }),
    )
    if (!before || Object.keys(own).length) {
      const read = readOwnValues(context, definitions, own, before?.custom)
      Object.assign(errors, read.errors)
      values.custom = read.custom
    }
    if (Object.keys(errors).length) throw invalid(errors)
    return { before, values }
  }
}

export default spreadsheetImport<string, ReadRow<typeof units>>(`${unitsPath}/import`, {
  can: 'real_estates_project_items_modify',
  required: ['code'],
  optional: ['project', 'sale_type', 'customer', ...plain.map(({ key }) => key).filter(key => key !== 'code')],
  ownColumns: async context =>
    (await ownFieldsOf(context, realEstateItemFields)).map(field => ({ key: keyOf(field), name: field.name })),
  reader,
  async store(context, read) {
    await storeRows(context, unitRecord, read)
    await nameAreas(
      context,
      read.map(({ values }) => values.area_name),
    )
  },
})

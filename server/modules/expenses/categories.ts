/*
 * Serves the expense categories, which form a tree of two levels: main categories and their
 * subcategories. Writing goes through `changing`, which guards the two levels and the categories
 * in use, while reading is split into the main list, a search over both levels and a request for
 * one level.
 */
import { carriers } from '@contract/carriers'
import { asc, eq, isNotNull, isNull, or } from 'drizzle-orm'
import { isTruthy } from '@contract/values'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { one, record, type Field, type RecordFrom } from '../../core/record'
import { resource } from '../../core/resource'
import { checkTwoLevels } from '../common/two-levels'
import { cashExpenses, expenseCategories as categories } from './tables'
import { texts } from './texts'

const path = 'modules/common/cash/expenses-categories'
const app = 'expenses'
const order = [asc(categories.id)]

export const categoryRecord = record(categories)
export type ExpenseCategory = RecordFrom<typeof categoryRecord>

/**
 * With two levels there is one ancestor at most, so the list holds the parent or nothing.
 */
const ancestors: Field<{ id: number; name: string }[]> = async (context, rows) =>
  (await one('parent_id', () => categoryRecord)(context, rows)).map(parent => (parent ? [parent] : []))

/**
 * An expense refers to a category in either of two columns, so both are counted.
 */
const isUsed = ({ db }: Context, id: number) =>
  db.$count(cashExpenses, or(eq(cashExpenses.category_id, id), eq(cashExpenses.subcategory_id, id)))

const changing = resource(path, categoryRecord, {
  app,
  methods: ['create', 'update', 'delete'],
  carriers: carriers.expense_categories,
  fields: ['name', 'active', 'parent_id'],
  async check(context, { parent_id }, before) {
    // Sending the same parent again is no move, so a used category can still be renamed with the
    // whole form.
    const moves = before && parent_id !== undefined && parent_id !== before.parent_id
    if (moves && (await isUsed(context, before.id))) return { parent_id: texts.category_stays }
    return checkTwoLevels(context, categories, parent_id, before?.id)
  },
})

const listing = { app, methods: ['list'], fields: [], search: ['name'], order, perPage: 300 } as const

const topLevel = resource(path, categoryRecord, { ...listing, scope: () => isNull(categories.parent_id) })

/** Only main categories can have subcategories; the client calls them branches. */
const search = resource(`${path}/search`, record(categories, { ancestors }), {
  ...listing,
  filters: ['parent_id', 'active'],
  where: { is_branch: wanted => (isTruthy(wanted) ? isNull : isNotNull)(categories.parent_id) },
})

/** The subcategories of a category. -1 asks for the top level. */
const level = async (context: Context) => {
  const { id } = context.params
  const under =
    id === '-1' ? isNull(categories.parent_id) : eq(categories.parent_id, (await changing.row(context, id)).id)
  // The parent is looked up first, so its own id, not the raw parameter, selects the children.
  return { data: await categoryRecord.select(context, under, order) }
}

export default [...changing, ...topLevel, ...search, get(`${path}/{id}`, level, { app })]

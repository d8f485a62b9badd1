/*
 * Keeps the lists by which customers are sorted: statuses and kinds with a main and a detailed
 * level, and flat categories. The settings in `classings` drive both the resources that edit the
 * two-level lists and `checkClasses`, which judges the ids on a customer. That check reads whole
 * lists through `readOnce`, so saving a status or kind calls `readAnew`. `firstStatus` picks from
 * a list that its caller hands over.
 */
import { asc, eq, getTableName, or, sql } from 'drizzle-orm'
import { readAnew, readOnce, type Context } from '../../core/context'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { readsTranslatedName } from '../common/translated-name'
import { checkTwoLevels } from '../common/two-levels'
import { categoryRecord, kindRecord, statusRecord } from './record'
import { customerCategories, customerKinds, customers, customerStatuses } from './tables'
import { texts } from './texts'

/** If the query asks for no page, the answer is the whole list. */
const paged = ({ query }: Context) => Boolean(query.page)

/** The two ways to classify a customer. Each has two levels. */
const classings = {
  status: { table: customerStatuses, type: statusRecord, main: 'status_id', sub: 'sub_status_id' },
  kind: { table: customerKinds, type: kindRecord, main: 'kind_id', sub: 'sub_kind_id' },
} as const

type Classing = (typeof classings)[keyof typeof classings]

const checkParent = async (
  context: Context,
  { table, main, sub }: Classing,
  parent_id: number | null | undefined,
  before?: { id: number; parent_id: number | null },
): Promise<FieldErrors | undefined> => {
  // A parent that was not sent or stays the same needs no check. For a new main class null equals
  // the null that stands in for `before`, so it passes here too.
  if (parent_id === undefined || parent_id === (before?.parent_id ?? null)) return
  const errors = await checkTwoLevels(context, table, parent_id, before?.id)
  if (errors) return errors
  const { db } = context
  // Moving a class that customers have, as main or as detailed one, would break the pairs that
  // `checkClasses` demands of them.
  if (before && (await db.$count(customers, or(eq(customers[main], before.id), eq(customers[sub], before.id)))))
    return { parent_id: texts.class_in_use }
}

/**
 * The order puts each main class right before its detailed ones: main 3 and its details 7 and 8
 * all sort by 3 first, then the row without a parent leads, then the id decides.
 */
const classResource = (path: string, classing: Classing) =>
  resource(`modules/common/resources/customers/${path}`, classing.type as typeof statusRecord, {
    paged,
    perPage: 50,
    fields: ['name', 'parent_id'],
    search: ['name'],
    order: [sql`coalesce(parent_id, id)`, sql`parent_id nulls first`, sql`id`],
    rights: { create: 'admin', update: 'admin', delete: 'admin' },
    check: (context, { parent_id }, before) => checkParent(context, classing, parent_id, before as never),
    async saved({ db }) {
      readAnew(db)
    },
  })

type Classed = Partial<Record<Classing['main' | 'sub'], number | null>>

const allOf = <T extends typeof customerStatuses | typeof customerKinds>({ db }: Context, table: T) =>
  readOnce(db, getTableName(table), () => db.select().from(table as typeof customerStatuses))

export const allStatuses = (context: Context) => allOf(context, customerStatuses)

/** The detailed status and kind must belong to the customer's main ones. */
export const checkClasses = async (context: Context, customer: Classed) => {
  const errors: FieldErrors = {}
  for (const { table, main, sub } of Object.values(classings)) {
    const [mainId, subId] = [customer[main], customer[sub]]
    const isOne = async (id: number, parent: number | null) =>
      (await allOf(context, table)).some(one => one.id === id && one.parent_id === parent)
    if (mainId && !(await isOne(mainId, null))) errors[main] = 'wrong'
    // A detailed class without a main one is compared with parent 0 and so comes out wrong. With
    // main 3, detail 7 passes if its parent is 3; with main 4 it does not.
    if (subId && !(await isOne(subId, mainId ?? 0))) errors[sub] = 'wrong'
  }
  return errors
}

/** The status of a new customer if none is chosen: the first detailed status of this main status, or of any. */
export const firstStatus = (all: (typeof customerStatuses.$inferSelect)[], status_id?: number | null) => {
  // With details 4 and 5 under main 2 and detail 3 under main 1, no choice gives main 1 with
  // detail 3, while main 2 gives detail 4. The filter leaves no row without a parent, which the
  // sorting relies on.
  const [first] = all
    .filter(({ parent_id }) => (status_id ? parent_id === status_id : parent_id))
    .sort((one, other) => one.parent_id! - other.parent_id! || one.id - other.id)
  // A chosen main status without details is kept, with null as the detailed one. An empty list
  // gives null for both.
  return { status_id: status_id ?? first?.parent_id ?? null, sub_status_id: first?.id ?? null }
}

const categories = resource('modules/common/customers/categories', categoryRecord, {
  paged,
  fields: [],
  search: ['name'],
  order: [asc(customerCategories.id)],
  rights: {
    create: ['common_create_customers', 'common_update_customers'],
    update: 'common_update_customers',
    delete: 'hd_delete_customer_categories',
  },
  ...readsTranslatedName,
})

export default [
  ...classResource('statuses', classings.status),
  ...classResource('kinds', classings.kind),
  ...categories,
]

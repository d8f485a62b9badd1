import { and, eq, isNull, sql, type SQL } from 'drizzle-orm'
import { asId } from '../../../core/query'
import type { ReportScope } from '../../../core/report-scope'
import { openableCustomers } from '../../customers'
import { customers } from '../../customers/tables'
import { expenseCategories } from '../../expenses/tables'
import { memberName } from '../../team/member-name'
import { crmFigures, crmReport } from '../frame'
import { measures, type Measure } from '../measures'
import { totals, type NameOf } from '../totals'

const inBothApps = { app: ['crm' as const, 'expenses' as const] }
const listed = { ...inBothApps, rows: 'reports' } as const

const spent = { total: measures.expenses }
const totalColumn = { key: 'total', amount: true } as const

const categoryName = (id: SQL) => sql<string | null>`(select name from ${expenseCategories} where id = ${id})`

export const byCategory = crmReport(
  'expense-categories',
  scope => totals(scope, ['category_id'], spent, group => ({ category_name: categoryName(group.category_id) })),
  { ...listed, sort: ['total', 'category_id'] },
)

/** The requested customer, if the caller may open him or sees expenses for him. */
const askedCustomer = async ({ context }: ReportScope, hasExpenses: boolean) => {
  const [customer] = await context.db
    .select({ id: customers.id, company_name: customers.company_name })
    .from(customers)
    .where(
      and(eq(customers.id, asId(context.query.customer_id) ?? 0), hasExpenses ? undefined : openableCustomers(context)),
    )
  return customer as typeof customer | undefined
}

export const bySubcategory = crmReport(
  'expense-subcategories',
  scope =>
    totals(scope, { category_parent_id: 'category_id', category_id: 'subcategory_id' }, spent, group => ({
      parent_name: categoryName(group.category_parent_id),
      category_name: categoryName(group.category_id),
    })),
  {
    ...listed,
    sort: ['category_parent_id', 'category_id'],
    ascending: true,
    extra: async (scope, rows) => ({
      categories: await scope.context.db
        .select({ id: expenseCategories.id, name: expenseCategories.name })
        .from(expenseCategories)
        .where(isNull(expenseCategories.parent_id)),
      customer: await askedCustomer(scope, rows.length > 0),
    }),
    sheet: [{ key: 'parent_name', label: 'category' }, { key: 'category_name', label: 'sub_category' }, totalColumn],
  },
)

export const byCustomer = crmReport(
  'expense-customers',
  scope => totals(scope, ['customer_id', 'customer_name'], spent),
  { ...listed, sort: ['total', 'customer_id'] },
)

const isDetailed = ({ context }: ReportScope) => context.query.group_by === 'category'

export const byMember = crmReport(
  'expense-members',
  scope => {
    const category_id = (fact: Record<string, SQL>) => (isDetailed(scope) ? fact.category_id : sql`null::int`)
    return totals(scope, { member_id: 'member_id', category_id }, spent, group => ({
      member_name: memberName(group.member_id),
      category_name: categoryName(group.category_id),
    }))
  },
  {
    ...listed,
    sort: ['member_name', 'member_id', 'category_id'],
    ascending: true,
    sheet: scope => [
      { key: 'member_name', label: 'name' },
      ...(isDetailed(scope) ? [{ key: 'category_name', label: 'category' } as const] : []),
      totalColumn,
    ],
  },
)

const numberOf = (unit: 'day' | 'month') => (fact: Record<string, SQL>) =>
  sql<number>`extract(${sql.raw(unit)} from ${fact.day})::int`

type OfMonth = { month: number; total: number }

/** Pages count categories or members, not their months. So a page always contains whole years. */
const yearOf =
  <Kind extends 'category' | 'member'>(kind: Kind, nameOf: NameOf) =>
  async (scope: ReportScope) => {
    const months = totals(scope, { owner_id: `${kind}_id`, month: numberOf('month') }, spent)
    const { data, ...pagination } = await scope.page(
      sql<{ id: number | null; name: string | null; months: OfMonth[] }>`
        select owner_id as id, ${nameOf(sql`owner_id`)} as name,
          jsonb_agg(jsonb_build_object('month', month, 'total', total) order by month) as months
        from (${months}) months group by owner_id`,
      { sort: ['id'], ascending: true },
    )
    const rows = data.flatMap(({ id, name, months }) =>
      months.map(month => ({ [`${kind}_id`]: id, [`${kind}_name`]: name, ...month })),
    ) as (Record<`${Kind}_id`, number | null> & Record<`${Kind}_name`, string | null> & OfMonth)[]
    return { reports: { data: rows, ...pagination } }
  }

export const categoriesYearly = crmFigures('expense-categories-yearly', yearOf('category', categoryName), inBothApps)
export const membersYearly = crmFigures('expense-members-yearly', yearOf('member', memberName), inBothApps)

/** It also shows sales, so the right to use the expenses app is not enough. */
export const monthlyStats = crmFigures('expense-monthly-stats', async scope => {
  const byDay = (total: Measure) => scope.keyed(totals(scope, { day: numberOf('day') }, { total }), 'day')
  return {
    sales: await byDay(measures.sales),
    collection: await byDay(measures.collection),
    expenses: await byDay(measures.expenses),
  }
})

export default [byCategory, bySubcategory, byCustomer, byMember, categoriesYearly, membersYearly, monthlyStats]

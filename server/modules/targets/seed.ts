/*
 * Creates sample schemas, a year of targets for three members, and item goals for the current
 * month. The order matters: targets need the ids of the schemas, and items need the targets. Most
 * requests go through the endpoints as omar or mona, so the usual checks apply.
 */
import { inArray } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { items } from '../items/tables'

const share = { reference: 'percent', type: 'sales_percent' }
/**
 * The last rule lacks the shared part, and the table's defaults for reference and type are fixed
 * and sales_fixed.
 */
const schemas = [
  {
    name: 'Representatives',
    type: 'single_slide',
    rules: [
      { ...share, rule: 'more_than', rule_from: 25, amount: 1 },
      { ...share, rule: 'equal_more', rule_from: 75, amount: 2 },
      { ...share, rule: 'equal_more', rule_from: 100, amount: 3 },
    ],
  },
  {
    name: 'Team Leaders',
    type: 'add_slide',
    rules: [
      { ...share, rule: 'more_than', rule_from: 0, amount: 1.5 },
      { rule: 'equal_more', rule_from: 600_000, amount: 3000 },
    ],
  },
]

export const sample = async ({ db, as, grant, memberId, daysAgo }: Seeding) => {
  // Must come before the bulk requests, which mona sends herself.
  await grant('mona', { crm: ['crm_manage_targets'] })
  const [omar, mona] = [as('omar'), as('mona')]

  const schemaIds: number[] = []
  // The rules are split off because they are posted one by one below the new schema. The ids keep
  // the order of the list: 0 for representatives, 1 for team leaders.
  for (const { rules, ...schema } of schemas) {
    const { id } = await omar.post('modules/crm/target-commission-schemas', schema)
    for (const rule of rules) await omar.post(`modules/crm/target-commission-schemas/${id}/commissions`, rule)
    schemaIds.push(id)
  }

  const now = daysAgo(0)
  // The 15th exists in every month, whereas the 31st would spill into the next one. A negative
  // month goes back a year: in January, 11 months ago is February of the year before.
  const monthsAgo = (count: number) => new Date(now.getFullYear(), now.getMonth() - count, 15)
  // Twelve months from 11 months ago end with the current one.
  for (const [member, call_sales_goal] of [['karim', 175_000] as const, ['sara', 180_000] as const])
    await mona.post('modules/crm/targets/bulk', {
      representative_id: await memberId(member),
      schema_id: schemaIds[0],
      call_goal: 5,
      call_sales_goal,
      start_date: monthsAgo(11),
      months: 12,
    })
  // Four targets of three months each, without gap or overlap: 11 to 9 months ago, 8 to 6, 5 to 3,
  // and 2 to the current month.
  for (const first of [11, 8, 5, 2])
    await omar.post('modules/crm/targets', {
      representative_id: await memberId('mona'),
      schema_id: schemaIds[1],
      call_goal: 10,
      call_sales_goal: 800_000,
      start_date: monthsAgo(first),
      end_date: monthsAgo(first - 2),
    })

  const quantities: Record<string, number> = { 'PAP-A4': 60, 'TNR-85': 25, 'CHR-ER': 10 }
  // Only items with one of these codes are read, so the lookup by code below finds a quantity. A
  // code that no item has is passed over.
  const pushed = await db
    .select()
    .from(items)
    .where(inArray(items.code, Object.keys(quantities)))
  for (const { id } of await omar.get(`modules/crm/targets?date_month=${monthsAgo(0).toISOString()}`))
    for (const item of pushed)
      await omar.post(`modules/crm/targets/${id}/items`, { item_id: item.id, goal_quantity: quantities[item.code!] })
}

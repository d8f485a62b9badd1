/*
 * Fills a company with sample expenses by posting to the real endpoints, so the samples pass the
 * same checks as entered data. Categories come first, since the expenses need their ids; customers
 * and suppliers must already exist.
 */
import type { Seeding } from '../../core/seeding'
import { approveRecord } from '../approvals'
import { customers } from '../customers/tables'
import { suppliers } from '../suppliers/tables'
import { expensesPath } from './expenses'

/** Each subcategory with a typical amount. */
const categories = {
  Travel: { Fuel: 600, Taxis: 250, Hotels: 2200 },
  Hospitality: { Meals: 900, Gifts: 1400 },
  'مصروفات مكتبية': { 'أدوات كتابية': 350, 'شحن وبريد': 180 },
}

export const sample = async ({ db, as, grant, memberId, daysAgo, random, pick }: Seeding) => {
  await grant('youssef', { expenses: ['crm_view_reports'], common: ['common_expenses_create'] })
  await grant('mona', { expenses: [] })
  const omar = as('omar')

  const kinds = []
  for (const [name, subcategories] of Object.entries(categories)) {
    const { id: category_id } = await omar.post(`${expensesPath}-categories`, { name })
    for (const [name, usual] of Object.entries(subcategories)) {
      const { id } = await omar.post(`${expensesPath}-categories`, { name, parent_id: category_id })
      kinds.push({ category_id, subcategory_id: id, usual })
    }
  }

  const visited = await db.select({ id: customers.id }).from(customers).orderBy(customers.id).limit(4)
  const [supplier] = await db.select({ id: suppliers.id }).from(suppliers).orderBy(suppliers.id).limit(1)
  const spenders = [await memberId('mona'), await memberId('karim'), await memberId('sara')]
  const approvers_ids = [await memberId('omar')]

  // Goes from 360 days ago to 24 in steps of 12, then to today in steps of 3, which gives 37
  // expenses, denser towards the end.
  for (let index = 0, days = 360; days >= 0; index++, days -= days > 24 ? 12 : 3) {
    const { usual, ...filed } = kinds[index % kinds.length]
    // Of the seven kinds, 5 and 6 are the office supplies, so this depends on the order of the
    // categories above.
    const ofOffice = index % kinds.length > 4
    const date = daysAgo(days, 8)
    // A usual amount of 250 with a random value of 0.33 gives 216, rounded to 215.
    const { id, approval } = await as('youssef', { on: date }).post(expensesPath, {
      ...filed,
      date,
      amount: Math.round((usual * (0.6 + random() * 0.8)) / 5) * 5,
      is_draft: days === 3,
      ...(ofOffice
        ? { supplier_id: supplier.id }
        : { customer_id: pick(visited).id, expense_member_id: pick(spenders) }),
      approvers_ids,
    })
    // The expenses of the last 6 days stay unapproved, among them the draft.
    if (days > 6) await omar.run(context => approveRecord(context, approval.approvable_type, id))
  }
}

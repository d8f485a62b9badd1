/*
 * Seeds two foreign customers with six orders each. One member posts them under past dates, while
 * the goods and the industry are read from the database and must exist already.
 */
import { modelClass } from '@contract/models'
import { inArray, sql } from 'drizzle-orm'
import type { Seeding } from '../../../core/seeding'
import { industries } from '../../central/tables'
import { items } from '../../items/tables'
import { ordersPath } from '../../sales/orders'

const abroad = [
  {
    company_name: 'Jerash Office Supplies',
    country_code: 'JO',
    referral: 'Website',
    name: 'Laith Masri',
    phone: '+962795550142',
  },
  {
    company_name: 'مؤسسة الرياض للتجهيزات',
    country_code: 'SA',
    referral: 'Google',
    name: 'فهد العتيبي',
    phone: '+966501234567',
  },
]

/** Two customers abroad who have been buying for two years, so that there are countries and years to compare. */
export const salesAbroad = async ({ db, as, memberId, daysAgo, branches }: Seeding) => {
  // A fixed order makes the choice of goods below repeatable.
  const goods = await db
    .select()
    .from(items)
    .where(inArray(items.code, ['CHR-ER', 'DSK-14', 'MON-24']))
    .orderBy(items.id)
  const [trade] = await db
    .select()
    .from(industries)
    .where(sql`${industries.name} ->> 'en' = 'Import and export'`)
  const mona = (days: number) => as('mona', { on: daysAgo(days), branch: branches[0] })

  for (const [index, { name, phone, ...company }] of abroad.entries()) {
    const customer = await mona(720).post('modules/common/resources/customers', {
      ...{ ...company, member_id: await memberId('mona'), industry_id: trade.id },
      contacts: [{ name, contact_phone: phone }],
    })
    // The second customer buys 40 days later each time, so 690 becomes 650 and 70 becomes 30. A
    // third would reach 70 - 80 = -10, a day in the future. The first order must also come after
    // the customer was created, 720 days ago.
    for (const [turn, days] of [690, 600, 510, 420, 250, 70].entries()) {
      const { id, price } = goods[(turn + index) % goods.length]
      const line = {
        itemizable_type: modelClass.item,
        itemizable_id: id,
        quantity: 2 + ((turn + index) % 3),
        currency_price: price,
      }
      await mona(days - index * 40).post(ordersPath, { customer_id: customer.id, source: 'Website', items: [line] })
    }
  }
}

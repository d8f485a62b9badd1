/*
 * Fills the sample company's log with three SMS. Each is sent through the ordinary endpoints by a
 * sample member on a past day, so it passes the same checks as a real one.
 */
import type { SampleMember, Seeding } from '../../core/seeding'

const texted: [SampleMember, daysAgo: number, subject: string, content: string][] = [
  ['mona', 21, 'Holiday hours', 'Our showrooms are closed on Thursday. Orders placed online ship on Sunday.'],
  ['karim', 9, 'عرض نهاية الشهر', 'خصم 10% على مستلزمات المكاتب حتى نهاية الشهر. تواصل مع مندوبك لمعرفة التفاصيل.'],
  ['omar', 2, 'New price list', 'Our new price list is valid from next week. Your representative will send it to you.'],
]

/** The sample company has no provider, so these are never sent. */
export const sample = async ({ as, daysAgo }: Seeding) => {
  for (const [index, [name, days, subject, content]] of texted.entries()) {
    const sender = as(name, { on: daysAgo(days) })
    // With three per page, the first sender takes customers 1 to 3 of the list, the second 4 to 6
    // and the third 7 to 9, which spreads the messages where their lists overlap.
    const customers = await sender.get<{ id: number }[]>(
      `modules/common/resources/customers?records_access_type=team_records&per_page=3&page=${index + 1}`,
    )
    const customer_ids = customers.map(({ id }) => id)
    await sender.post('modules/common/sms/customers/bulk-sms', { subject, content, customer_ids })
  }
}

import { visitTypeGroup, type CallResult } from '@contract/crm'
import { modelClass } from '@contract/models'
import { and, eq, isNull } from 'drizzle-orm'
import type { SampleMember, Seeding } from '../../core/seeding'
import { namedRecords } from '../common/tables'
import { customers } from '../customers/tables'
import { scheduledPayments } from '../payments/tables'
import { salesOrderItems, salesOrders } from '../sales/tables'
import { callsPath } from './calls'
import type { CrmCall } from './record'
import { readPoint } from './visits'

const representatives = ['karim', 'sara', 'mona'] as const
const visitTypes = ['Sales Visit', 'Collection', 'Delivery']

/** Where the sample's customers are, in their order. */
// prettier-ignore
const places = [
  '30.0911,31.3225', '30.0561,31.3301', '30.0385,31.2118', '30.0287,31.4712', '31.2156,29.9553', '29.9602,31.2569',
  '30.0609,31.2197', '31.2196,29.9425', '30.0626,31.3469', '31.2087,29.9461', '30.0074,31.4913', '30.0421,31.2056',
]

/** How each customer's last action ended, in how many days it is to be followed up, and what was noted. */
const latest: [CallResult, number | null, string][] = [
  ['quotation_follow', 0, 'Nadia compares our offer for the showroom with two others. The delivery time will decide.'],
  ['call_back', -3, 'الأستاذ سمير في اجتماع، طلب معاودة الاتصال صباحًا.'],
  ['request_meeting', 2, 'They open a second store and want to see laptops and printers with their IT manager.'],
  ['request_invoice', 1, 'وافق على عرض المكاتب، ويحتاج الفاتورة قبل نهاية الشهر.'],
  ['postponed', 9, 'No purchases before the new season.'],
  ['request_more_info', -12, 'تسأل عن أسعار القهوة والشاي بالجملة.'],
  ['scheduled_follow_up', -2, 'George wants four more monitors once the budget is approved.'],
  ['visit', 0, 'طلبت زيارة لمعاينة مكان الطابعة.'],
  ['not_interested', null, 'They have signed with another supplier until June.'],
  ['request_quotation', -6, 'يحتاج عرض سعر لعشرين كرسيًا وعشرة مكاتب.'],
  ['interested', 4, 'Peter liked the samples and will ask his partners.'],
]

const inBetween: CallResult[] = [
  'request_quotation',
  'no_answer',
  'interested',
  'request_quotation',
  'busy',
  'canceled',
  'rfc',
]
const reasons: Partial<Record<CallResult, string>> = {
  not_interested: 'satisfied_with_current_vendor',
  canceled: 'high_price',
}

export const sample = async ({ db, as, grant, memberId, daysAgo, random, pick }: Seeding) => {
  await grant('karim', { crm: ['crm_crm_calls_delete'] })
  await grant('mona', { crm: ['crm_view_call_sales_all', 'crm_crm_calls_delete'] })

  const omar = as('omar')
  const room = await omar.post('modules/crm/meetings/rooms', { name: 'Nile Room' })
  await omar.post('modules/crm/meetings/rooms', { name: 'قاعة العرض' })
  const rival = await omar.post(`${callsPath}/fields`, {
    name: { en: 'Competitor', ar: 'المنافس' },
    is_searchable: true,
  })
  await db.insert(namedRecords).values(visitTypes.map(name => ({ group: visitTypeGroup, name })))

  const known = await db.select().from(customers).orderBy(customers.id).limit(places.length)
  for (const [index, customer] of known.entries()) {
    customer.location ??= places[index]
    await db.update(customers).set({ location: customer.location }).where(eq(customers.id, customer.id))
  }
  const ids = await Promise.all(representatives.map(memberId))
  const named = (id: number | null) => representatives[Math.max(0, ids.indexOf(id!))]
  const hours = (at: Date, count: number) => new Date(at.getTime() + count * 3600_000)

  type Known = (typeof known)[number]
  const planned: { on: Date; by: SampleMember; body: Record<string, unknown> }[] = []
  const plan = (customer: Known, on: Date, result: CallResult, more: object = {}) => {
    const reached = !['no_answer', 'busy'].includes(result)
    const visits = reached && planned.length % 3 === 1
    const body = {
      ...{ customer_id: customer.id, result, result_data: { reason: reasons[result] } },
      duration: reached ? Math.round((visits ? 1200 : 90) * (1 + 2 * random())) : 0,
      ...(visits && { action_type: 'visit', visit_type: pick(visitTypes), location: readPoint(customer.location) }),
      ...more,
    }
    planned.push({ on, by: named(customer.member_id), body })
  }

  for (const customer of known.slice(0, latest.length))
    plan(
      customer,
      hours(customer.created_at, 2),
      pick(['interested', 'request_more_info', 'request_presentation'] as const),
      {
        possibility: 30,
      },
    )

  const orders = await db.select().from(salesOrders).where(isNull(salesOrders.subscription_id)).orderBy(salesOrders.id)
  const lines = await db.select().from(salesOrderItems)
  for (const [index, order] of orders.entries()) {
    const customer = known.find(({ id }) => id === order.customer_id)
    if (!customer || order.member_id !== customer.member_id) continue
    const items = lines.flatMap(line => (line.order_id === order.id && line.item_id) || [])
    const before = hours(order.created_at, -72 - (index % 5))
    const forecasted_sales = Math.round(order.sales / 500) * 500
    if (index % 2 && before > hours(customer.created_at, 2))
      plan(customer, before, inBetween[index % inBetween.length], {
        items,
        sale_items: lines
          .filter(line => line.order_id === order.id && line.item_id)
          .map(({ item_id, price, quantity }) => ({ item_id, price, quantity })),
        possibility: 60,
        delivery_at: order.created_at,
      })
    plan(
      customer,
      hours(order.created_at, -0.25),
      customer.first_order_id === order.id ? 'interested_and_book' : 'resell',
      {
        ...{ items, possibility: 100, forecasted_sales, sales_order_id: order.id },
        tags: index % 4 ? [] : ['Offer'],
      },
    )
  }

  for (const [index, [result, days, notes]] of latest.entries()) {
    const customer = known[index]
    const date = days === null ? undefined : daysAgo(-days, 9 + (index % 6))
    const former = planned.filter(({ body }) => body.customer_id === customer.id).map(({ on }) => on.getTime())
    const on = new Date(
      Math.max(daysAgo(1 + Math.max(0, -(days ?? -4)), 8 + (index % 7)).getTime(), Math.max(...former) + 60_000),
    )
    plan(customer, on, result, {
      ...{
        notes,
        possibility: days === null ? 0 : 40 + (index % 5) * 10,
        forecasted_sales: days === null ? 0 : 6000 + index * 2500,
      },
      ...(result === 'call_back' || result === 'scheduled_follow_up'
        ? { result_data: { date } }
        : { delivery_at: date }),
      items: [pick(lines).item_id].filter(Boolean),
      wait_listed: result === 'postponed',
      ...(index % 3 === 0 && {
        tags: ['Hot'],
        custom: { [`field_${rival.id}`]: pick(['Office Point', 'المكتب الحديث']) },
      }),
      ...(result === 'request_meeting' && {
        action_type: 'meeting',
        meeting_room_id: room.id,
        participants_ids: [ids[0]],
      }),
    })
  }

  const made: CrmCall[] = []
  for (const { on, by, body } of planned.sort((one, other) => one.on.getTime() - other.on.getTime())) {
    const call = await as(by, { on }).post<CrmCall>(callsPath, body)
    made.push(call)
    if (!call.sales_order_id) continue
    await db
      .update(scheduledPayments)
      .set({ call_id: call.id, completable_type: modelClass.crmCall, completable_id: call.id })
      .where(and(eq(scheduledPayments.order_id, call.sales_order_id), eq(scheduledPayments.status, 'completed')))
  }

  const say = (by: SampleMember, result: CallResult, body: string) => {
    const { id } = made.findLast(call => call.result === result)!
    const thread = Buffer.from(`${id}~~${modelClass.crmCall}`).toString('base64url')
    return as(by).post(`modules/team/comments/${thread}`, { body: `<p>${body}</p>` })
  }
  await say('mona', 'quotation_follow', 'Can we promise delivery within a week? Ask Tarek before you call her.')
  await say('mona', 'request_more_info', 'سأرسل لها قائمة الأسعار اليوم.')
  await say('mona', 'call_back', 'هل عاودتِ الاتصال به؟')
  await say('mona', 'request_invoice', 'Well done. Cash or installments?')
  await say('karim', 'request_invoice', 'Three installments, the first on delivery.')
}

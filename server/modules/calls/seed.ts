/*
 * Fills a sample company with meeting rooms, an own field, visit types, actions, completed down
 * payments and comments. It builds on customers, items, orders, payments and a bank account that
 * are already stored. `sample` first collects actions in `planned`, in whatever order they come
 * up, then sorts them by time and posts them one by one as the member concerned, on a past date.
 * The calls that come back are kept in `made`, where the comments at the end find their threads.
 * `winNewcomers` posts its own customers and actions and leaves `made` alone.
 */
import { visitTypeGroup, type CallResult } from '@contract/crm'
import { modelClass } from '@contract/models'
import { and, eq, isNull, or } from 'drizzle-orm'
import { readPoint } from '../../core/places'
import type { SampleMember, Seeding } from '../../core/seeding'
import { bankAccounts } from '../books/tables'
import { namedRecords } from '../common/tables'
import { agencyOf } from '../customers'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { scheduledPayments } from '../payments/tables'
import { downPayment } from '../sales'
import { salesOrderItems, salesOrders } from '../sales/tables'
import { callsPath } from './calls'
import type { CrmCall } from './record'

/**
 * The order counts: `named` turns the position of an id in `ids` into a name from this list.
 */
const representatives = ['karim', 'sara', 'mona'] as const
const visitTypes = ['Sales Visit', 'Collection', 'Delivery']

const customersPath = 'modules/common/resources/customers'

/** For each customer: the result of the last action, the days until its follow-up, and the notes. */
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

/**
 * Taken by the index of the order, which is odd wherever this list is used: order 1 gets
 * `no_answer`, 5 gets `canceled`, and 7 starts over with the first entry.
 */
const inBetween: CallResult[] = [
  'request_quotation',
  'no_answer',
  'interested',
  'request_quotation',
  'busy',
  'canceled',
  'rfc',
]
/**
 * The `outcome` step in the rules refuses a reason that its result does not list, so each value
 * here has to fit its key. Other results are sent without a reason.
 */
const reasons: Partial<Record<CallResult, string>> = {
  not_interested: 'satisfied_with_current_vendor',
  canceled: 'high_price',
}

/**
 * A reason has to be one that `resultDetails` lists for the result, or posting the call fails.
 */
type Ending = [result: CallResult, reason?: string]

/**
 * Customers who came in the last weeks: how many days ago, and the results of their actions. The last action is today.
 */
// prettier-ignore
const newcomers: [name: string, contact: string, referral: string, age: number, by: SampleMember, Ending[]][] = [
  ['Luxor Stationery', 'Bassem Riad', 'Facebook', 24, 'karim', [['interested'], ['canceled', 'less_cash'], ['request_presentation']]],
  ['مركز الأمين للتدريب', 'أمين شوقي', 'Google', 17, 'sara', [['rfc'], ['interested'], ['canceled', 'delay_of_delivery']]],
  ['Pyramid Accounting', 'Heba Anwar', 'Instagram', 17, 'mona', [['not_interested', 'no_needs'], ['busy'], ['probable']]],
  ['Harbor Freight Agency', 'Sameh Nour', 'Facebook', 9, 'sara', [['canceled', 'less_cash'], ['not_interested', 'high_price']]],
  ['استوديو الضوء', 'ليلى عزت', 'Google', 0, 'karim', [['request_more_info'], ['interested']]],
  ['Petra Trading', 'Rami Haddad', 'Linkedin', 0, 'omar', [['request_more_info'], ['request_presentation'], ['interested']]],
]

/** Each of them is first met and shown the catalog. */
const winNewcomers = async ({ db, as, memberId, daysAgo, random }: Seeding) => {
  // Read before the first newcomer is posted and sorted by id, so the positions used below stay
  // the same. At least twelve customers must exist: places are copied from positions 1 to 6,
  // statuses from 9 to 11.
  const known = await db.select().from(customers).orderBy(customers.id)
  const catalog = await db.select().from(items).orderBy(items.id).limit(5)
  for (const [index, [company_name, name, referral, age, by, endings]] of newcomers.entries()) {
    const { country_code, state_id, area_id } = known[index + 1]
    const { status_id, sub_status_id } = known[9 + (index % 3)]
    // The second coordinate grows by 0.08 for each newcomer, from 31.05 to 31.45, so no two of
    // them share a place.
    const location = `${(30.02 + 0.1 * random()).toFixed(4)},${(31.05 + 0.08 * index).toFixed(4)}`
    const { id: customer_id } = await as(by, { on: daysAgo(age, 1) }).post(customersPath, {
      company_name,
      referral,
      ...agencyOf[referral],
      cost: 400 + 150 * index,
      member_id: await memberId(by),
      country_code,
      state_id,
      area_id,
      location,
      status_id,
      sub_status_id,
      tags: [index % 2 ? 'Hot' : 'New'],
      contacts: [{ name, contact_phone: `+2012${70003400 + index * 211}` }],
    })
    for (const [step, [result, reason]] of endings.entries()) {
      // The last action falls on today, the earlier ones five days apart from the day after the
      // customer came. An age of 24 with three endings gives 23, 18 and 0 days ago. An age of 0
      // would give negative days, hence the lower limit.
      const days = step === endings.length - 1 ? 0 : Math.max(0, age - 1 - 5 * step)
      // The second argument grows with the step, which keeps actions of the same day apart, as for
      // newcomers of age 0.
      const on = daysAgo(days, 6 + index + 4 * step)
      // Only the first action is a visit. Otherwise this is `false`, which adds nothing when it is
      // spread into the body.
      const visit = step === 0 && { action_type: 'visit', location: readPoint(location) }
      // A visit takes 1500 to 3000 seconds, another action 400 to 800, and a busy line none.
      const duration = result === 'busy' ? 0 : Math.round((visit ? 1500 : 400) * (1 + random()))
      const hope = result === 'interested' && { possibility: 50, forecasted_sales: 60_000 + 15_000 * index }
      const talk = { customer_id, result, result_data: { reason }, duration, items: [catalog[index % 3].id] }
      const { id: call_id } = await as(by, { on }).post(callsPath, { ...talk, ...visit, ...hope })
      if (!visit) continue
      // The first item shown is the one the action was about, `catalog[index % 3]`. Index 0 shows
      // two items, index 3 all five, index 4 just one.
      const views = catalog
        .slice(index % 3, 2 + (index % 4))
        .map(({ id }) => ({ call_id, date: on, item_id: id, seconds: Math.round(30 + 150 * random()) }))
      await as(by, { on }).post('modules/common/resources/items/catalogue-views', { views })
    }
  }
}

export const sample = async (seeding: Seeding) => {
  const { db, as, grant, memberIds, daysAgo, random, pick } = seeding
  await grant('karim', { crm: ['crm_crm_calls_delete'] })
  await grant('mona', { crm: ['crm_view_call_sales_all', 'crm_crm_calls_delete'] })

  const omar = as('omar')
  const room = await omar.post('modules/crm/meetings/rooms', { name: 'Nile Room' })
  await omar.post('modules/crm/meetings/rooms', { name: 'قاعة العرض' })
  // Its id is needed later, since the own values of a call are keyed by `field_` and the id of the
  // field.
  const rival = await omar.post(`${callsPath}/fields`, {
    name: { en: 'Competitor', ar: 'المنافس' },
    is_searchable: true,
  })
  await db.insert(namedRecords).values(visitTypes.map(name => ({ group: visitTypeGroup, name })))

  const known = await db.select().from(customers).orderBy(customers.id)
  const [bank] = await db.select().from(bankAccounts)
  const ids = await memberIds(representatives)
  // A customer without a member, or with one outside the list, gives -1 from `indexOf` and so
  // falls to the first name, karim.
  const named = (id: number | null) => representatives[Math.max(0, ids.indexOf(id!))]
  const hours = (at: Date, count: number) => new Date(at.getTime() + count * 3600_000)

  type Known = (typeof known)[number]
  const planned: { on: Date; by: SampleMember; body: Record<string, unknown> }[] = []
  // Only queues an action; nothing is posted until all are known and sorted. `more` is spread
  // last, so it replaces whole entries: a `result_data` given there drops the reason, and an
  // `action_type` of `meeting` wins over a visit.
  const plan = (customer: Known, on: Date, result: CallResult, more: object = {}) => {
    const reached = !['no_answer', 'busy'].includes(result)
    // Counts by the position in the queue: the actions at 1, 4, 7 and so on are visits, unless the
    // customer was not reached.
    const visits = reached && planned.length % 3 === 1
    const body = {
      customer_id: customer.id,
      result,
      result_data: { reason: reasons[result] },
      duration: reached ? Math.round((visits ? 1200 : 90) * (1 + 2 * random())) : 0,
      ...(visits && { action_type: 'visit', visit_type: pick(visitTypes), location: readPoint(customer.location) }),
      ...more,
    }
    planned.push({ on, by: named(customer.member_id), body })
  }

  // The first action of these customers comes two hours after they were entered. Their latest one
  // is planned further down.
  for (const customer of known.slice(0, latest.length))
    plan(
      customer,
      hours(customer.created_at, 2),
      pick(['interested', 'request_more_info', 'request_presentation'] as const),
      {
        possibility: 30,
      },
    )

  // A subscription that is paid in cash needs no call, and neither do its renewals.
  const inParts = and(eq(salesOrders.payment_type, 'installment'), eq(salesOrders.is_renewal, false))
  // Orders outside a subscription pass whatever their payment type. Those of a subscription pass
  // only if they are paid in installments and are no renewal.
  const sold = or(isNull(salesOrders.subscription_id), inParts)
  const orders = await db.select().from(salesOrders).where(sold).orderBy(salesOrders.id)
  const lines = await db.select().from(salesOrderItems).orderBy(salesOrderItems.item_id, salesOrderItems.id)
  for (const [index, order] of orders.entries()) {
    const customer = known.find(({ id }) => id === order.customer_id)
    if (customer?.country_code !== 'EG') continue
    // A line of another order or without an item becomes an empty list, which `flatMap` drops.
    const items = lines.flatMap(line => (line.order_id === order.id && line.item_id) || [])
    // Between 72 and 76 hours before the order, depending on the index.
    const before = hours(order.created_at, -72 - (index % 5))
    // Rounded to the nearest 500, so sales of 12,740 are forecast as 12,500.
    const forecasted_sales = Math.round(order.sales / 500) * 500
    // Every second order is preceded by an action, but only if that falls after the customer's
    // first two hours. Its follow-up is due at the moment of the order, whose own action is
    // planned next.
    if (index % 2 && before > hours(customer.created_at, 2))
      plan(customer, before, inBetween[index % inBetween.length], {
        items,
        sale_items: lines
          .filter(line => line.order_id === order.id && line.item_id)
          .map(({ item_id, price, quantity }) => ({ item_id, price, quantity })),
        possibility: 60,
        delivery_at: order.created_at,
      })
    // `sales_order_id` is also what leads from the posted call to the down payment of the order.
    plan(customer, order.created_at, customer.first_order_id === order.id ? 'interested_and_book' : 'resell', {
      items,
      possibility: 100,
      forecasted_sales,
      sales_order_id: order.id,
      tags: index % 4 ? [] : ['Offer'],
    })
  }

  for (const [index, [result, days, notes]] of latest.entries()) {
    const customer = known[index]
    // Days count forward, `daysAgo` counts back: -3 becomes three days ago, 2 becomes the day
    // after tomorrow.
    const date = days === null ? undefined : daysAgo(-days, 9 + (index % 6))
    const former = planned.filter(({ body }) => body.customer_id === customer.id).map(({ on }) => on.getTime())
    // The action is placed a day before an overdue follow-up, so -3 gives four days ago. With a
    // follow-up today or later it was yesterday, and without one five days ago. It must also come
    // at least a second after the customer's other planned actions, or one of those would be his
    // last and replace this follow-up.
    const on = new Date(
      Math.max(daysAgo(1 + Math.max(0, -(days ?? -4)), 8 + (index % 7)).getTime(), Math.max(...former) + 1000),
    )
    plan(customer, on, result, {
      notes,
      possibility: days === null ? 0 : 40 + (index % 5) * 10,
      forecasted_sales: days === null ? 0 : 45_000 + index * 15_000,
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

  const downPayments = await db.select().from(scheduledPayments).where(eq(scheduledPayments.notes, downPayment))
  const unconfirmedSince = daysAgo(20)
  const made: CrmCall[] = []
  // Posted in order of time and one after another, because a later action completes or replaces
  // the customer's open follow-up. `made` is thereby sorted too, which `findLast` relies on.
  for (const { on, by, body } of planned.sort((one, other) => one.on.getTime() - other.on.getTime())) {
    const call = await as(by, { on }).post<CrmCall>(callsPath, body)
    made.push(call)
    const part = downPayments.find(({ order_id }) => order_id === call.sales_order_id)
    if (!part) continue
    const installment = `modules/common/sales/scheduled-payments/${part.id}`
    // Naming the call as what completed the payment credits the collection to the call's member.
    await as(by, { on }).put(installment, {
      status: 'completed',
      method: 'money_transfer',
      bank_account_id: bank.id,
      completable_type: modelClass.crmCall,
      completable_id: call.id,
    })
    // Down payments of the last 20 days stay unconfirmed.
    if (on < unconfirmedSince) await as('omar', { on }).put(installment, { confirmed_at: on })
  }
  await winNewcomers(seeding)

  // Comments on the newest call in `made` with that result. There must be one, so use only results
  // that were planned above.
  const say = (by: SampleMember, result: CallResult, body: string) => {
    const { id } = made.findLast(call => call.result === result)!
    // The thread is named by the id and the model class, encoded as base64url so that it fits into
    // a path.
    const thread = Buffer.from(`${id}~~${modelClass.crmCall}`).toString('base64url')
    return as(by).post(`modules/team/comments/${thread}`, { body: `<p>${body}</p>` })
  }
  // Awaited one by one, so that karim's answer is posted after mona's question.
  await say('mona', 'quotation_follow', 'Can we promise delivery within a week? Ask Tarek before you call her.')
  await say('mona', 'request_more_info', 'سأرسل لها قائمة الأسعار اليوم.')
  await say('mona', 'call_back', 'هل عاودتِ الاتصال به؟')
  await say('mona', 'request_invoice', 'Well done. Cash or installments?')
  await say('karim', 'request_invoice', 'Three installments, the first on delivery.')
}

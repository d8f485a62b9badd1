/*
 * Fills the after-sale module with sample data, mostly by posting to the API as different members
 * on past days, so that the usual rules apply to it. Rights and named lists come first, because
 * contracts and orders need them; then follow contracts, service orders with their repairs and
 * parts, invoices and finally calls. The tables at the top refer to each other by position: a
 * visit names its contract and fault by index. Reordering a list therefore changes what the
 * samples mean.
 */
import { contractInvoiceLines, type SparePartsStatus } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { inArray } from 'drizzle-orm'
import type { Actor, Seeding } from '../../core/seeding'
import { customers } from '../customers/tables'
import { invoicesPath } from '../invoices'
import { items } from '../items/tables'
import { cancelStock } from '../stock'
import { transactionsPath } from '../warehouses'
import { contractsPath, requestsPath } from './access'
import type { AfsServiceContract } from './contract-record'
import { inquiriesPath } from './inquiries'
import type { AfsServiceRepair } from './repairs'
import type { AfsServiceRequest } from './request-record'

/**
 * One service order in short form. What is left out gets a default or is not created at all:
 * without "took" and "toner", the order has no repair.
 */
interface Visit {
  /** How many days ago the customer asked for it. */
  days: number
  /**
   * Position in the list of agreed contracts: 0 and 1 cover printers, 2 covers laptops. Without
   * it, the order belongs to a customer without a contract.
   */
  contract?: 0 | 1 | 2
  /**
   * An ordinary repair if left out.
   */
  type?: 'installation' | 'repair_parts'
  /** The counters of the first printer and of each other one: black pages, color pages. */
  shown?: [first: [number, number], others: [number, number]]
  /**
   * Position in the list of faults that is created below.
   */
  fault?: number
  /** Not assigned to anybody yet. */
  isOpen?: boolean
  /** Hours until the repair was finished. */
  took?: number
  /**
   * A visit to the customer if left out.
   */
  how?: 'client_visit' | 'remotely' | 'at_center'
  /**
   * Whether the finished repair is also confirmed.
   */
  audited?: boolean
  /**
   * The state is the one that the parts shall reach in the end; the steps towards it are done in
   * handOut.
   */
  toner?: [quantity: number, state: SparePartsStatus]
  /** In how many days the visit is planned. */
  visit?: number
}

/**
 * Sorted from the oldest to the newest, so that ids rise with the dates. The counters are running
 * totals and must rise within a contract: the first printer of contract 0 shows 1200, 3400, 5600
 * and 7800 black pages. The position of a visit also decides its representative, labor cost and,
 * without a contract, its customer, so a visit inserted in the middle changes all that follow. A
 * negative "visit" is a planned day that has passed.
 */
const visits: Visit[] = [
  {
    days: 96,
    contract: 0,
    type: 'installation',
    shown: [
      [1200, 80],
      [0, 0],
    ],
    took: 5,
    audited: true,
  },
  {
    days: 94,
    contract: 1,
    type: 'installation',
    shown: [
      [400, 0],
      [0, 0],
    ],
    took: 6,
    audited: true,
  },
  { days: 85, fault: 0, took: 26, how: 'at_center', audited: true },
  {
    days: 71,
    contract: 0,
    shown: [
      [3400, 150],
      [1000, 40],
    ],
    fault: 3,
    took: 4,
    audited: true,
    toner: [2, 'received'],
  },
  {
    days: 66,
    contract: 1,
    shown: [
      [1900, 60],
      [900, 30],
    ],
    fault: 1,
    took: 29,
    audited: true,
  },
  { days: 58, contract: 2, fault: 0, took: 50, how: 'at_center', audited: true },
  { days: 49, fault: 2, took: 2, how: 'remotely', audited: true },
  {
    days: 41,
    contract: 0,
    shown: [
      [5600, 230],
      [2100, 90],
    ],
    fault: 1,
    took: 7,
    toner: [1, 'received'],
  },
  {
    days: 37,
    contract: 1,
    shown: [
      [3300, 140],
      [1800, 75],
    ],
    fault: 3,
    took: 5,
    toner: [2, 'received'],
  },
  { days: 30, fault: 4, took: 3, how: 'remotely' },
  { days: 24, contract: 2, fault: 2, took: 27, how: 'at_center' },
  {
    days: 13,
    contract: 0,
    shown: [
      [7800, 320],
      [3000, 130],
    ],
    took: 4,
  },
  {
    days: 12,
    contract: 1,
    shown: [
      [4750, 210],
      [2700, 110],
    ],
    took: 6,
  },
  { days: 9, type: 'repair_parts', toner: [3, 'denied'] },
  { days: 6, contract: 0, fault: 3, visit: -1, toner: [1, 'ordered'] },
  { days: 4, contract: 1, fault: 0, toner: [1, 'confirmed'], visit: 1 },
  { days: 3, contract: 2, fault: 1, toner: [1, 'pending'], visit: 2 },
  { days: 2, fault: 4, isOpen: true },
  { days: 1, contract: 0, fault: 2, visit: 0 },
  { days: 0, contract: 1, fault: 1, visit: 3 },
]

/**
 * One place for each agreed contract, in the same order.
 */
const places = ['30.0561,31.3301', '30.0131,31.2089', '31.2156,29.9553']

/**
 * "sub" is a position in the names of the group that belongs to the type, so it must stay between
 * 0 and 2.
 */
const calls: [
  days: number,
  way: 'incoming' | 'outgoing',
  type: 'sales' | 'after_sale',
  sub: number,
  said: string,
  answer: string,
][] = [
  [80, 'incoming', 'sales', 0, 'What would a color printer cost with a contract?', 'An offer was sent the same day.'],
  [72, 'incoming', 'after_sale', 0, 'الطابعة تترك خطوطًا على الورق.', 'سيزوركم الفني غدًا صباحًا.'],
  [65, 'outgoing', 'after_sale', 1, 'هل تعمل الطابعة جيدًا بعد الزيارة؟', 'نعم، شكرًا لكم.'],
  [57, 'incoming', 'sales', 1, 'Is there a discount for ten toners?', '5 % from ten pieces on.'],
  [46, 'incoming', 'after_sale', 2, 'How is the color counter read?', 'By the menu "Device", then "Counters".'],
  [39, 'outgoing', 'sales', 0, 'ينتهي الضمان خلال شهرين، هل ترغبون في عقد صيانة؟', 'يرجى إرسال عرض سعر.'],
  [28, 'incoming', 'after_sale', 0, 'The printer is offline since this morning.', 'It was restarted on the phone.'],
  [21, 'incoming', 'sales', 2, 'متى تصل الطابعات الجديدة؟', 'في بداية الشهر القادم.'],
  [15, 'outgoing', 'after_sale', 1, 'Did the new toner solve the problem?', 'Yes, prints are clean again.'],
  [8, 'incoming', 'after_sale', 0, 'نحتاج إلى ثلاث عبوات حبر.', 'تم تسجيل الطلب.'],
  [3, 'incoming', 'sales', 1, 'Can the contract be paid by month?', 'Yes, from the next quarter on.'],
  [0, 'incoming', 'after_sale', 2, 'Please send the counters of last month.', 'They were sent by mail.'],
]

export const sample = async ({ db, as, grant, memberId, daysAgo, branches }: Seeding) => {
  // Layla needs the right to assign. Without it, the representatives sent with her orders would be
  // replaced by the one of the contract's newest order.
  await grant('layla', {
    afs: [
      'afs_contracts_view',
      'afs_contracts_modify',
      'afs_services_view',
      'afs_services_modify',
      'afs_services_repairs',
      'afs_services_repairs_assign',
      'afs_inquiries_view',
      'afs_inquiries_modify',
      'afs_view_reports',
    ],
  })
  await grant('tarek', { afs: ['afs_services_repairs'] })
  await grant('mona', {
    afs: [
      'afs_contracts_view',
      'afs_contracts_view_all',
      'afs_services_view',
      'afs_services_repairs_completion',
      'afs_services_repair_spare_items_confirm',
      'afs_view_reports',
      'afs_view_others_reports',
    ],
  })

  const omar = as('omar')
  // The answers come in the order of the rows, whichever request finishes first, so callers can
  // pick them by position.
  const all = <T = { id: number; name: string }>(path: string, rows: object[]) =>
    Promise.all(rows.map(row => omar.post<T>(path, row)))
  const [black, color] = await all(`${requestsPath}/consumption-costs`, [
    { name: 'Black Pages', unit: 'page', prefix: 'K' },
    { name: 'Color Pages', unit: 'page', prefix: 'C' },
  ])
  // Both types are created, but the contracts use only the first.
  const [coverage] = await all(`${contractsPath}/coverage-types`, [{ name: 'Parts and Labor' }, { name: 'Labor Only' }])
  const named = (list: string, names: string[]) =>
    all(
      `${requestsPath}/${list}`,
      names.map(name => ({ name })),
    )
  // Visits refer to these by position, so new faults belong at the end.
  const faults = await named('faults', [
    'Paper Jam',
    'خطوط على الورق',
    'No Connection',
    'نفاد الحبر',
    'ضوضاء أثناء الطباعة',
  ])
  const kinds = await named('types', ['Cleaning', 'تغيير قطعة غيار', 'Settings'])
  const categories = await named('visit-categories', ['Scheduled', 'طارئة'])
  // The keys equal the types of the calls, which look up their names here.
  const groups = { sales: ['Price', 'Discount', 'Delivery'], after_sale: ['Fault', 'Follow-up', 'Question'] }
  for (const [type, names] of Object.entries(groups))
    await all(
      'modules/common/resources/named-records',
      names.map(name => ({
        name,
        group: type === 'sales' ? 'afs_inquiry_sale_types' : 'afs_inquiry_after_sale_types',
      })),
    )

  const catalog = await db
    .select()
    .from(items)
    .where(inArray(items.code, ['PRN-LS', 'TNR-85', 'LAP-15']))
  // The database may answer in any order, so each item is found by its code. All three items must
  // exist already; otherwise the code below fails on a missing id.
  const [printer, toner, laptop] = ['PRN-LS', 'TNR-85', 'LAP-15'].map(code => catalog.find(item => item.code === code)!)
  // The first three customers get the contracts and the other five the visits without one. With
  // fewer than eight, some of those visits would find no customer.
  const buyers = await db.select().from(customers).orderBy(customers.id).limit(8)
  // In the CRM Layla sees only her own customers. She can serve others only under their contracts.
  const own = await as('layla').get<{ id: number }[]>('modules/common/resources/customers?per_page=100')
  const whoServes = (customer: number) => (own.some(({ id }) => id === customer) ? 'layla' : 'omar')
  // Keyed by the ids of the counters, so the counters have to be created before.
  const allowance = {
    [black.id]: { amount: 1000, free_amount: 200, cost: 0.4 },
    [color.id]: { amount: 150, cost: 1.2 },
  }
  // Numbers the units without gaps: "PRNLS", 1001 and 4 give PRNLS-1001 to PRNLS-1004.
  const unit = (code: string, first: number, count: number) =>
    Array.from({ length: count }, (_, index) => `${code}-${first + index}`)
  // The second contract goes on at 1005, so no unit is under two contracts. The position here is
  // the one that visits, places and customers use.
  const agreed = [
    { item: printer, cost: 500, units: unit('PRNLS', 1001, 4), allowance },
    { item: printer, cost: 500, units: unit('PRNLS', 1005, 5), allowance },
    { item: laptop, cost: 0, units: unit('LAP15', 1001, 2), allowance: {}, type: 'warranty' },
  ]
  const contracts: AfsServiceContract[] = []
  // One after the other, since later code finds the contracts by position. The first starts 98
  // days ago and ends in 266 days, which makes 365 days with both ends counted. All sample visits
  // under a contract fall after its start.
  for (const [index, { item, cost, units, type = 'paid_service', ...terms }] of agreed.entries())
    contracts.push(
      await as('omar', { on: daysAgo(98 - index) }).post<AfsServiceContract>(contractsPath, {
        representative_id: await memberId('layla'),
        contractable_id: buyers[index].id,
        type,
        coverage_type_id: coverage.id,
        coverage_starts_at: daysAgo(98 - index),
        coverage_ends_at: daysAgo(-266 - index),
        amount_type: type === 'warranty' ? 'full' : 'monthly',
        invoicing_period: type === 'warranty' ? 'monthly' : 'quarter',
        response_time: 2,
        response_unit: 'days',
        visits_count: 4,
        devices: [
          {
            item_id: item.id,
            cost,
            device_unit_codes: units,
            location_coords: places[index],
            consumption_costs: terms.allowance,
          },
        ],
      }),
    )

  // With counters, all units of the contract are on the order, each with a black and a color
  // reading. The visit 71 days ago has four printers and so eight readings: 3400 and 150 for the
  // first, 1000 and 40 for each other one. Without counters, only the first unit is on the order,
  // with no readings.
  const devicesOf = ({ devices }: AfsServiceContract, shown: Visit['shown']) =>
    devices.map(({ id, item_id, device_unit_codes, location_coords }) => ({
      item_id,
      device_unit_codes: shown ? device_unit_codes : device_unit_codes.slice(0, 1),
      location_coords,
      consumption_costs: !shown
        ? []
        : device_unit_codes.flatMap((unit_code, place) =>
            [black, color].map((counter, column) => ({
              unit_code,
              consumption_id: counter.id,
              contract_device_id: id,
              amount: shown[place ? 1 : 0][column],
            })),
          ),
    }))

  /** Orders the toner. Tarek, the storekeeper, hands it out or denies it. */
  const handOut = async (request: AfsServiceRequest, repair: Actor, state: SparePartsStatus, on: Date) => {
    const path = `${requestsPath}/repair/${request.id}`
    // Nothing is ordered from the stock in these two states. They differ only in the flag that was
    // posted with the repair.
    if (state === 'confirmed' || state === 'pending') return
    await repair.post(`${path}/order-parts`)
    // The note stays pending, which is what "ordered" stands for here.
    if (state === 'ordered') return
    const tarek = as('tarek', { on })
    // The note that the order of parts has just made is found by the id of the service order.
    const [note] = await tarek.get(`${transactionsPath}?state=pending&reference_id=${request.id}&all_warehouses=true`)
    if (state === 'received') await tarek.put(`${transactionsPath}/${note.id}/state`, { value: 'completed' })
    else await tarek.run(context => cancelStock(context, note.id))
  }

  // Each visit waits for the one before. Orders are compared by id elsewhere, for example to find
  // the newest one of a contract, so they must not be created side by side.
  for (const [index, visit] of visits.entries()) {
    const { days, type = 'repair', isOpen, took, how = 'client_visit', toner: parts } = visit
    // No contract has the position -1, so such a visit gets undefined.
    const contract = contracts[visit.contract ?? -1]
    // Skips the three customers with contracts: the visit at position 2 goes to the customer at
    // position 5.
    const serviceable_id = contract?.contractable_id ?? buyers[3 + (index % 5)].id
    // Under a contract Layla can serve the customer even if he is not her own; otherwise whoever
    // sees the customer enters the order.
    const clerk = as(contract ? 'layla' : whoServes(serviceable_id), { on: daysAgo(days, 8), branch: branches[0] })
    const request = await clerk.post<AfsServiceRequest>(requestsPath, {
      serviceable_id,
      contract_id: contract?.id,
      type,
      location_type: how === 'at_center' ? how : 'at_client_location',
      representative_id: isOpen ? null : await memberId(index % 3 ? 'layla' : 'tarek'),
      fault_ids: visit.fault === undefined ? [] : [faults[visit.fault].id],
      visit_date: visit.visit === undefined ? undefined : daysAgo(-visit.visit, 12),
      devices: contract ? devicesOf(contract, visit.shown) : [],
    })
    // The order stays without a repair, as one that nobody has worked on yet.
    if (!took && !parts) continue
    // The hours are counted from 9 on the day of the order and turned into milliseconds. A repair
    // that took 26 hours is thus finished on the next day.
    const on = took ? new Date(daysAgo(days, 9).getTime() + took * 3_600_000) : daysAgo(days, 10)
    const actor = as('omar', { on, branch: branches[0] })
    // Orders without a contract have no devices, so their parts are posted without a device and
    // unit.
    const device = request.devices.at(0)
    // A repair without "took" has no end and costs no labor yet. Otherwise the cost runs through
    // 60, 90, 120 and 150 by position. The last digit of the place is replaced, so that the visit
    // lies close to the customer but not exactly there: at position 3, 31.3301 becomes 31.3303.
    await actor.post<AfsServiceRepair>(`${requestsPath}/repair/${request.id}`, {
      repair_type: how,
      repaired_at: took ? on : undefined,
      labor_cost: took ? 60 + (index % 4) * 30 : 0,
      visit_category_id: categories[index % 2].id,
      type_ids: [kinds[index % 3].id],
      location_coords:
        how === 'client_visit' && took ? places[visit.contract ?? 0].replace(/\d$/, String(index % 9)) : undefined,
      items: JSON.stringify(
        parts
          ? [
              {
                service_device_id: device?.id,
                unit_code: device?.device_unit_codes[0],
                prefix: 'K',
                item_id: toner.id,
                quantity: parts[0],
                price: toner.price,
                is_confirmed: parts[1] !== 'pending',
              },
            ]
          : [],
      ),
    })
    // Parts are handed out before the repair is confirmed, because a confirmed repair cannot be
    // changed.
    if (parts) await handOut(request, actor, parts[1], on)
    if (visit.audited) await actor.put(`${requestsPath}/${request.id}/repaired`, { repaired: true })
  }

  // Invoices for a quarter of both printer contracts. The first is paid.
  for (const [index, { id }] of contracts.slice(0, 2).entries()) {
    // Read again, because the contract in the list was answered before its service orders existed,
    // and the invoice is made from what they have added.
    const contract = await omar.get<AfsServiceContract>(`${contractsPath}/${id}`)
    await as('omar', { branch: branches[0] }).post(invoicesPath, {
      is_draft: false,
      client_type: 'customer',
      invoiceable_id: contract.contractable_id,
      targetable_type: modelClass.afsServiceContract,
      targetable_id: id,
      target_type: 'maintenance',
      service_order_id: contract.invoiceable_service_order?.id,
      payment_type: index ? 'installment' : 'cash',
      items: contractInvoiceLines(contract, contract.devices, 'Extra cost of'),
    })
  }

  // There are more calls than customers, so the ninth call goes to the first customer again. The
  // subtype is sent as its name, not as its position.
  for (const [index, [days, call_type, type, sub, inquiry_content, reply]] of calls.entries()) {
    const customer_id = buyers[index % buyers.length].id
    await as(whoServes(customer_id), { on: daysAgo(days, 11) }).post(inquiriesPath, {
      customer_id,
      call_type,
      type,
      sub_type: groups[type][sub],
      inquiry_content,
      reply,
    })
  }
}

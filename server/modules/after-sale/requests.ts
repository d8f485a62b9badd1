import { excessHint, longestResponse, warrantyUnder, type Allowance } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { isTruthy } from '@contract/values'
import { and, desc, eq, gt, inArray, isNotNull, isNull, sql, type SQL } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asBorder, startOfToday, today } from '../../core/dates'
import { get, put, type Endpoint } from '../../core/endpoint'
import { raise } from '../../core/events'
import { insertAll } from '../../core/import'
import { readRows } from '../../core/input'
import { asIds, asList, asObject } from '../../core/query'
import { one, record, tie, type RecordFrom } from '../../core/record'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { equals, matches, resource, type ListFilter, type ResourceOptions } from '../../core/resource'
import { byCustomerPhone } from '../customers/list'
import { customerBranches, customers } from '../customers/tables'
import { stockTransactions } from '../stock/tables'
import { shortMember } from '../team/members'
import { readingRequests, requestsPath, seenContracts, seenRequests } from './access'
import { contractRecord } from './contract-record'
import { faultOfParty } from './contracts'
import { tellAssigned } from './notices'
import { partsStatuses } from './parts-status'
import { byCounter, chargedOrders, holdContract, shownBy } from './readings'
import { requestLines, requestRecord, sentReadings, type AfsServiceRequest } from './request-record'
import {
  contractDevices,
  readings,
  repairs,
  requestDevices,
  requestFaults,
  serviceContracts,
  serviceRequests,
  type RequestRow,
} from './tables'
import { texts } from './texts'

type Options = ResourceOptions<typeof serviceRequests, { devices: typeof requestLines }>
type Complete = NonNullable<Options['complete']>
type Device = Parameters<Complete>[3]['devices'][number]
type Reading = Omit<typeof readings.$inferInsert, 'request_id' | 'device_id'>

/** The readings of a device line, where the form has sent any. */
const read = new WeakMap<object, Reading[]>()

const contractOf = async ({ db }: Context, id: number | null | undefined) =>
  id ? (await db.select().from(serviceContracts).where(eq(serviceContracts.id, id))).at(0) : undefined

const lastRepresentative = async ({ db }: Context, contract: number | null | undefined) =>
  contract
    ? ((
        await db
          .select({ id: serviceRequests.representative_id })
          .from(serviceRequests)
          .where(eq(serviceRequests.contract_id, contract))
          .orderBy(desc(serviceRequests.id))
          .limit(1)
      ).at(0)?.id ?? null)
    : null

/** Reads what the counters showed, with what they showed the time before and a hint at what that costs. */
const readReadings = async (context: Context, devices: Device[], before: RequestRow | undefined) => {
  const given = devices.flatMap((device, place) => {
    if (!sentReadings.has(device)) return []
    const rows = asList(sentReadings.get(device)).map(asObject)
    return [{ device, place, rows: rows.filter(row => device.device_unit_codes.includes(String(row.unit_code))) }]
  })
  if (!given.length) return
  const fields = ['consumption_id', 'contract_device_id', 'unit_code', 'amount']
  const shown = byCounter(
    await shownBy(
      context,
      given.flatMap(({ device }) => device.device_unit_codes),
      before?.id,
    ),
  )
  const granted = new Map<number, Record<string, Allowance>>()
  const named = given.flatMap(({ rows }) => rows.flatMap(row => asIds(row.contract_device_id)))
  for (const device of await context.db.select().from(contractDevices).where(among(contractDevices.id, named)))
    granted.set(device.id, device.consumption_costs)
  for (const { device, place, rows } of given) {
    const lines = (await readRows(context, readings, fields, `devices.${place}.consumption_costs`, rows)) as Reading[]
    lines.forEach((line, index) => {
      const at = `devices.${place}.consumption_costs.${index}`
      if ((line.amount ?? 0) < 0) throw invalid({ [`${at}.amount`]: 'not_negative' })
      const allowance = granted.get(line.contract_device_id ?? 0)?.[line.consumption_id]
      const { item_id } = device
      line.previous_amount = shown({ item_id, unit_code: line.unit_code, consumption_id: line.consumption_id }).at(
        -1,
      )?.amount
      line.cost = excessHint(line.amount, allowance)
    })
    read.set(device, lines)
  }
}

const asTexts = (rows: Pick<Reading, 'unit_code' | 'consumption_id' | 'amount'>[]) =>
  rows
    .filter(({ amount }) => amount)
    .map(({ unit_code, consumption_id, amount }) => `${consumption_id} ${amount} ${unit_code}`)
    .sort()
    .join()

/** What an invoice has charged stays as it is, and under its contract. */
const keepCharged = async (context: Context, before: RequestRow, contract: number | null, devices: Device[]) => {
  const contracts = [...new Set([before.contract_id, contract])].flatMap(id => id ?? [])
  if (!contracts.length) return
  for (const id of contracts.sort((one, other) => one - other)) await holdContract(context, id)
  const charged = await chargedOrders(context, contracts)
  if (!contracts.some(id => before.id <= (charged.get(id) ?? 0))) return
  const stored = await context.db.select().from(readings).where(eq(readings.request_id, before.id))
  const after = devices.flatMap(device => read.get(device) ?? stored.filter(row => row.device_id === device.id))
  const isMoved = contract !== before.contract_id && stored.some(({ amount }) => amount)
  if (isMoved || asTexts(stored) !== asTexts(after)) throw new Refusal(409, texts.charged)
}

/** Under a contract only its own devices are served, and only their counters are read. */
const faultsOfDevices = async (
  context: Context,
  request: Partial<RequestRow>,
  devices: Device[],
  before?: RequestRow,
) => {
  const { db } = context
  const errors: FieldErrors = {}
  const known =
    before && before.contract_id === request.contract_id
      ? await db.select().from(requestDevices).where(eq(requestDevices.request_id, before.id))
      : []
  const stored = known.length ? await db.select().from(readings).where(eq(readings.request_id, before!.id)) : []
  const ofCustomer = db
    .select({ id: serviceContracts.id })
    .from(serviceContracts)
    .where(eq(serviceContracts.contractable_id, request.serviceable_id!))
  const covered = await db
    .select()
    .from(contractDevices)
    .where(
      request.contract_id
        ? eq(contractDevices.contract_id, request.contract_id)
        : inArray(contractDevices.contract_id, ofCustomer),
    )
  devices.forEach((device, place) => {
    const own = covered.filter(({ item_id }) => item_id === device.item_id)
    const stands = known.find(({ id, item_id }) => id === device.id && item_id === device.item_id)
    const codes = [...own, ...(stands ? [stands] : [])].flatMap(({ device_unit_codes }) => device_unit_codes)
    if (
      request.contract_id &&
      !((own.length || stands) && device.device_unit_codes.every(code => codes.includes(code)))
    )
      errors[`devices.${place}.item_id`] = texts.not_covered
    const isKnown = (row: Reading) =>
      own.some(({ id, consumption_costs }) => id === row.contract_device_id && consumption_costs[row.consumption_id]) ||
      stored.some(one => one.unit_code === row.unit_code && one.consumption_id === row.consumption_id)
    if (!(read.get(device) ?? []).every(isKnown)) errors[`devices.${place}.consumption_costs`] = 'wrong'
  })
  return errors
}

const faultOfBranch = async (
  { db }: Context,
  { customer_branch_id, serviceable_id }: Partial<RequestRow>,
): Promise<FieldErrors> => {
  if (!customer_branch_id) return {}
  const own = and(eq(customerBranches.id, customer_branch_id), eq(customerBranches.customer_id, serviceable_id!))
  return (await db.$count(customerBranches, own)) ? {} : { customer_branch_id: 'missing_record' }
}

/** Whoever finds the contract serves its customer, whoever looks after him otherwise. */
const faultsOfParties = async (
  context: Context,
  request: Partial<RequestRow>,
  values: Partial<RequestRow>,
  before?: RequestRow,
): Promise<FieldErrors> => {
  const { contract_id, serviceable_id } = request
  if (!contract_id) return faultOfParty(context, 'serviceable_id', values, before)
  const isOpen = and(
    eq(serviceContracts.id, contract_id),
    eq(serviceContracts.contractable_id, serviceable_id!),
    contract_id === before?.contract_id ? undefined : seenContracts(context),
  )
  return (await context.db.$count(serviceContracts, isOpen)) ? {} : { contract_id: 'missing_record' }
}

export const ofRequest = (id: number) =>
  and(eq(stockTransactions.reference_type, modelClass.afsServiceRequest), eq(stockTransactions.reference_id, id))

/** Unless it asks for both, by an empty text or "all". */
const either = (yes: SQL, no: SQL): ListFilter => {
  return wanted => (wanted === '' || wanted === 'all' ? undefined : isTruthy(wanted) ? yes : no)
}

export const requestResource = resource(requestsPath, requestRecord, {
  fields: [
    'serviceable_id',
    'customer_branch_id',
    'contact_phone',
    'representative_id',
    'type',
    'location_type',
    'visit_date',
    'contract_id',
    'contract_serial_number',
  ],
  lines: { devices: requestLines },
  scope: seenRequests,
  search: ['id'],
  where: {
    serviceable_id: id => equals(serviceRequests.serviceable_id, id),
    customer_id: id => equals(serviceRequests.serviceable_id, id),
    item_id: (id, { db }) => {
      const ofItem = equals(requestDevices.item_id, id)
      return (
        ofItem &&
        inArray(serviceRequests.id, db.select({ id: requestDevices.request_id }).from(requestDevices).where(ofItem))
      )
    },
    repaired: either(eq(serviceRequests.repaired, true), eq(serviceRequests.repaired, false)),
    assigned: either(isNotNull(serviceRequests.representative_id), isNull(serviceRequests.representative_id)),
    phone_number: byCustomerPhone(serviceRequests.serviceable_id),
    repair_member: id => equals(serviceRequests.representative_id, id),
    spare_items_status: wanted =>
      wanted && wanted !== 'all'
        ? sql`${serviceRequests.id} in (select service_id from ${partsStatuses()} statuses where status = ${String(wanted)})`
        : undefined,
  },
  order: [desc(serviceRequests.id)],
  rights: {
    view: readingRequests,
    create: 'afs_services_modify',
    update: 'afs_services_modify',
    delete: 'superAdmin',
  },
  async complete(context, values, before, { devices }) {
    if (!before) values.member_id = context.member!.id
    const { contract_id } = { ...before, ...values }
    if (!context.can('afs_services_repairs_assign'))
      if (before) delete values.representative_id
      else values.representative_id = await lastRepresentative(context, contract_id)
    if (values.contact_phone && !values.contact_phone.value) values.contact_phone = null
    if (!before || contract_id !== before.contract_id)
      Object.assign(values, warrantyUnder(await contractOf(context, contract_id), today(context)))
    await readReadings(context, devices, before)
  },
  async check(context, values, before, { devices }) {
    const request = { ...before, ...values }
    if (before) await keepCharged(context, before, request.contract_id ?? null, devices)
    if (before && request.serviceable_id !== before.serviceable_id)
      if (await context.db.$count(stockTransactions, ofRequest(before.id))) throw new Refusal(409, texts.has_notes)
    return {
      ...(await faultsOfParties(context, request, values, before)),
      ...(await faultOfBranch(context, request)),
      ...(await faultsOfDevices(context, request, devices, before)),
    }
  },
  async saved(context, request, { fault_ids }, before, { devices }) {
    const { db } = context
    for (const device of devices) {
      const rows = read.get(device)
      if (!rows) continue
      await db.delete(readings).where(eq(readings.device_id, device.id!))
      await insertAll(
        context,
        readings,
        rows.map(row => ({ ...row, request_id: request.id, device_id: device.id! })),
      )
    }
    if (request.representative_id !== before?.representative_id) await tellAssigned(context, request)
    if (fault_ids !== undefined)
      return tie(context, requestFaults, { request_id: request.id }, 'fault_id', asIds(fault_ids))
  },
  async remove(context, { id, contract_id }) {
    const charged = contract_id ? ((await chargedOrders(context, [contract_id])).get(contract_id) ?? 0) : 0
    const isRead = and(eq(readings.request_id, id), gt(readings.amount, 0))
    const isCharged = id <= charged && (await context.db.$count(readings, isRead))
    if (isCharged || (await context.db.$count(stockTransactions, ofRequest(id))))
      throw new Refusal(409, texts.request_in_use)
    await context.db.delete(serviceRequests).where(eq(serviceRequests.id, id))
  },
})

const withContract = async <Request extends { contract_id: number | null }>(context: Context, request: Request) => ({
  ...request,
  contract: (await contractRecord.find(context, request.contract_id)) ?? null,
})

const show = async (context: Context) => {
  const row = await requestResource.row(context, context.params.id)
  const [request] = await requestRecord.complete(context, [row])
  return { data: await withContract(context, request) }
}

/** A form goes on with what it has saved, so that is answered as whole as what it has loaded. */
const answeredWhole = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  async answer(context) {
    const answer = (await endpoint.answer(context)) as { data: AfsServiceRequest }
    return { ...answer, data: await withContract(context, answer.data) }
  },
})

/** The audit of a repair, which stays as it is until the mark is withdrawn. */
const markRepaired = async (context: Context) => {
  const before = await requestResource.row(context, context.params.id, 'update')
  const [after] = await context.db
    .update(serviceRequests)
    .set({ repaired: isTruthy(context.body.repaired) })
    .where(eq(serviceRequests.id, before.id))
    .returning()
  const [saved] = await requestRecord.complete(context, [after])
  await raise(context, { name: 'updated', table: serviceRequests, record: saved, before, after })
  return done(context, 'updated', saved)
}

/** Contracts may have been stored before there was a longest time. */
const promised = sql`make_interval(
  hours => case response_unit when 'hours' then least(response_time, ${longestResponse.hours}) else 0 end,
  days => case response_unit when 'days' then least(response_time, ${longestResponse.days}) else 0 end)`

/** When a service order waits for its visit: as planned, else as soon as its contract has promised. */
const dueAt = sql<string>`coalesce(${serviceRequests.visit_date}, (
  select ${serviceRequests.created_at} + ${promised} from ${serviceContracts}
  where ${serviceContracts.id} = ${serviceRequests.contract_id} and response_time is not null))`

/** Service orders that are neither done nor audited, and wait for a visit that is due then. */
const waiting = (due: SQL) => sql`(${serviceRequests.id} in (
  select id from (
    select waiting.id, coalesce(visit_date, waiting.created_at + case when response_time is not null then ${promised} end) as due
    from ${serviceRequests} waiting left join ${serviceContracts} contract on contract.id = contract_id
    left join ${repairs} repair on service_id = waiting.id
    where not repaired and repaired_at is null) open where ${due}))`

const startOfDay = (context: Context) => sql`${startOfToday(context).toISOString()}::timestamptz`

export const isDelayed = (context: Context) => waiting(sql`due < ${startOfDay(context)}`)
const isScheduled = (context: Context) => waiting(sql`due >= ${startOfDay(context)}`)

const datedRecord = record(serviceRequests, {
  date: async ({ db }, rows: RequestRow[]) => {
    const { id } = serviceRequests
    const ids = rows.map(row => row.id)
    const dates = await db
      // Set in once more, its columns keep their tables: the contract was made at some moment too.
      .select({ id, date: sql`${dueAt}`.mapWith(serviceRequests.visit_date) })
      .from(serviceRequests)
      .where(among(id, ids))
    const byId = new Map(dates.map(row => [row.id, row.date]))
    return rows.map(row => byId.get(row.id) as Date)
  },
  representative: one('representative_id', () => shortMember),
  dateable: (context, rows: RequestRow[]) => requestRecord.complete(context, rows),
  title: (_context, _rows, records: { dateable: { serviceable: { company_name: string } | null } }[]) =>
    records.map(({ dateable }) => dateable.serviceable?.company_name ?? ''),
})

export type AfsDatedRequest = RecordFrom<typeof datedRecord>

const ofCustomerNamed: ListFilter = (title, { db }) => {
  const named = matches([customers.company_name], title)
  return named && inArray(serviceRequests.serviceable_id, db.select({ id: customers.id }).from(customers).where(named))
}

const dueDuring: ListFilter = (range, context) => {
  const [from, to] = asList(range).map((border, index) => asBorder(border, context, index > 0)?.toISOString())
  return and(
    from ? sql`${dueAt} >= ${from}::timestamptz` : undefined,
    to ? sql`${dueAt} <= ${to}::timestamptz` : undefined,
  )
}

const dated = (name: string, condition: (context: Context) => SQL, order: SQL) =>
  resource(`${requestsPath}/${name}`, datedRecord, {
    methods: ['list'],
    fields: [],
    scope: context => and(seenRequests(context), condition(context)),
    where: {
      title: ofCustomerNamed,
      date_range: (range, context) => dueDuring(range, context),
      member_id: id => equals(serviceRequests.representative_id, id),
    },
    order: [order],
    rights: { view: readingRequests },
  })

const single = `${requestsPath}/{id}`

export default [
  ...requestResource
    .filter(({ method, path }) => !(method === 'GET' && path === single))
    .map(endpoint => (['POST', 'PUT'].includes(endpoint.method) ? answeredWhole(endpoint) : endpoint)),
  get(single, show, { can: readingRequests }),
  put(`${single}/repaired`, markRepaired, { can: 'afs_services_repairs_completion' }),
  ...dated('scheduled-requests', isScheduled, sql`${dueAt}, ${serviceRequests.id}`),
  ...dated('delayed-requests', isDelayed, sql`${dueAt}, ${serviceRequests.id}`),
]

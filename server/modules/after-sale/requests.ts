/*
 * Serves service orders: listing, creating, changing, deleting and confirming them. A change first
 * goes through "complete", which fills in values the client may not choose, then "check" reports
 * faults or refuses, and "saved" ties the faults and tells the assigned member. Changes are judged
 * on the stored row merged with the new values, so a partial update is checked as a whole order.
 * Confirming a repair has its own endpoint and right and writes a single column.
 */
import { warrantyUnder } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { isTruthy } from '@contract/values'
import { and, desc, eq, gt, inArray, isNotNull, isNull, sql, type SQL } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { today } from '../../core/dates'
import { put, type Endpoint } from '../../core/endpoint'
import { asIds } from '../../core/query'
import { tie } from '../../core/record'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { equals, resource, type ListFilter } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { byCustomerPhone } from '../customers'
import { customerBranches } from '../customers/tables'
import { stockTransactions } from '../stock/tables'
import { readingRequests, requestsPath, seenContracts, seenRequests } from './access'
import { contractRecord } from './contract-record'
import { faultOfParty } from './contracts'
import { tellAssigned } from './notices'
import { partsStatuses } from './parts-status'
import { chargedOrders } from './contract-invoices'
import { requestRecord, type AfsServiceRequest } from './request-record'
import { completeReadings, faultsOfDevices, checkCharged, requestLines } from './served-devices'
import { readings, requestDevices, requestFaults, serviceContracts, serviceRequests, type RequestRow } from './tables'
import { texts } from './texts'

// Service orders are made and changed here.

const contractOf = async ({ db }: Context, id: number | null | undefined) =>
  id ? (await db.select().from(serviceContracts).where(eq(serviceContracts.id, id))).at(0) : undefined

/** The member who serves the newest order of the contract. */
const lastRepresentative = async ({ db }: Context, contract: number | null | undefined) => {
  if (!contract) return null
  const [order] = await db
    .select()
    .from(serviceRequests)
    .where(eq(serviceRequests.contract_id, contract))
    .orderBy(desc(serviceRequests.id))
    .limit(1)
  // Only the newest order is asked. If nobody serves that one, the answer is null, even if an
  // older order had a representative.
  return order?.representative_id ?? null
}

/**
 * The branch must belong to the customer of the merged order. So a change of the customer alone
 * also fails while the order still names a branch of the former customer.
 */
const faultOfBranch = async (
  { db }: Context,
  { customer_branch_id, serviceable_id }: Partial<RequestRow>,
): Promise<FieldErrors> => {
  if (!customer_branch_id) return {}
  const own = and(eq(customerBranches.id, customer_branch_id), eq(customerBranches.customer_id, serviceable_id!))
  return (await db.$count(customerBranches, own)) ? {} : { customer_branch_id: 'missing_record' }
}

/**
 * Under a contract, the customer must be the customer of the contract. Members who can see the contract can serve him, also
 * if another member looks after him.
 */
const faultsOfParties = async (
  context: Context,
  request: Partial<RequestRow>,
  values: Partial<RequestRow>,
  before?: RequestRow,
): Promise<FieldErrors> => {
  const { contract_id, serviceable_id } = request
  if (!contract_id) return faultOfParty(context, 'serviceable_id', values, before)
  // The right to see the contract is asked only when the contract is new to the order. A member
  // can therefore still edit an order whose contract he does not see, as long as he keeps that
  // contract.
  const isOpen = and(
    eq(serviceContracts.id, contract_id),
    eq(serviceContracts.contractable_id, serviceable_id!),
    contract_id === before?.contract_id ? undefined : seenContracts(context),
  )
  // A customer who does not fit is reported at the contract, too, because both conditions are
  // answered by one count.
  return (await context.db.$count(serviceContracts, isOpen)) ? {} : { contract_id: 'missing_record' }
}

/**
 * Stock transactions can refer to other kinds of records with the same id, so the type has to be
 * compared as well.
 */
export const ofRequest = (id: number) =>
  and(eq(stockTransactions.reference_type, modelClass.afsServiceRequest), eq(stockTransactions.reference_id, id))

/** A filter with "yes" and "no". An empty text and "all" stand for both. */
const either = (yes: SQL, no: SQL): ListFilter => {
  // An undefined condition means that the list is not filtered.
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
    // A subquery instead of a join keeps an order with two matching devices from being listed
    // twice. Without a usable id, the undefined condition is passed on.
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
    // The creator is set once; later changes by others do not touch it.
    if (!before) values.member_id = context.member!.id
    const { contract_id } = { ...before, ...values }
    // Without the right to assign, a change keeps the stored representative, whatever the client
    // sent. A new order goes to the member who served the newest order of the contract, or to
    // nobody.
    if (!context.can('afs_services_repairs_assign'))
      if (before) delete values.representative_id
      else values.representative_id = await lastRepresentative(context, contract_id)
    if (values.contact_phone && !values.contact_phone.value) values.contact_phone = null
    // The warranty is worked out as of today when the order is made or moves to another contract.
    // Other edits keep it, so an order does not lose its warranty because the contract has ended
    // since.
    if (!before || contract_id !== before.contract_id)
      Object.assign(values, warrantyUnder(await contractOf(context, contract_id), today(context)))
    // A request that does not mention devices leaves their readings alone.
    if (context.body.devices !== undefined) await completeReadings(context, devices, before)
  },
  async check(context, values, before, { devices }, former) {
    const request = { ...before, ...values }
    if (before) await checkCharged(context, before, request, devices, former.devices)
    // Once stock transactions refer to the order, its customer is fixed.
    if (before && request.serviceable_id !== before.serviceable_id)
      if (await context.db.$count(stockTransactions, ofRequest(before.id))) throw new Refusal(409, texts.has_notes)
    return {
      ...(await faultsOfParties(context, request, values, before)),
      ...(await faultOfBranch(context, request)),
      ...(await faultsOfDevices(context, request, devices, before, former.devices)),
    }
  },
  async saved(context, request, { fault_ids }, before) {
    // A new order has no former row, so its representative counts as changed in any case.
    if (request.representative_id !== before?.representative_id) await tellAssigned(context, request)
    // Omitted faults stay as they are; only a list that was sent is tied.
    if (fault_ids !== undefined)
      return tie(context, requestFaults, { request_id: request.id }, 'fault_id', asIds(fault_ids))
  },
  async remove(context, { id, contract_id }) {
    // Orders up to this id count as charged for the contract. If it is 40, order 38 with a reading
    // above zero cannot be deleted, while order 41 can, unless stock transactions refer to it.
    // Without a contract the limit is 0, which no order reaches.
    const charged = contract_id ? ((await chargedOrders(context, [contract_id])).get(contract_id) ?? 0) : 0
    const isRead = and(eq(readings.request_id, id), gt(readings.amount, 0))
    const isCharged = id <= charged && (await context.db.$count(readings, isRead))
    if (isCharged || (await context.db.$count(stockTransactions, ofRequest(id))))
      throw new Refusal(409, texts.request_in_use)
    await context.db.delete(serviceRequests).where(eq(serviceRequests.id, id))
  },
})

/** The form of a service order needs its contract, too, also in the answer to a change. */
const withContract = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  async answer(context) {
    // The wrapped endpoint runs first, so the contract is looked up by the id that the order has
    // after the change.
    const answer = (await endpoint.answer(context)) as { data: AfsServiceRequest }
    const contract = (await contractRecord.find(context, answer.data.contract_id)) ?? null
    return { ...answer, data: { ...answer.data, contract } }
  },
})

/** Confirms the repair, or withdraws the confirmation. A confirmed repair cannot be changed. */
const confirmRepair = async (context: Context) => {
  const request = await requestResource.row(context, context.params.id, 'update')
  const repaired = isTruthy(context.body.repaired)
  // Writes the flag directly, without the steps "complete" and "check" of the resource. Sending a
  // false value withdraws the confirmation.
  return done(context, 'updated', await updateRow(context, requestRecord, request, { repaired }))
}

export default [
  ...requestResource.served({
    get: withContract,
    create: withContract,
    update: withContract,
    updateField: withContract,
  }),
  put(`${requestsPath}/{id}/repaired`, confirmRepair, { can: 'afs_services_repairs_completion' }),
]

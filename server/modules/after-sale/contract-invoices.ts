import { periodsInvoiced } from '@contract/after-sale'
import { isReturn } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { sumOf } from '@contract/values'
import { and, eq, gt, max, ne, sql, sum } from 'drizzle-orm'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { dayAfter } from '../../core/dates'
import { onEventOf } from '../../core/events'
import { idsOf, type Field } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import {
  defineInvoiceOrigin,
  findInvoice,
  isPublished,
  paymentStatus,
  returned,
  returnsOf,
  type InvoiceLine,
} from '../invoices'
import { invoices, type InvoiceRow } from '../invoices/tables'
import { contractDevices, serviceContracts, serviceRequests, type ContractRow } from './tables'
import { texts } from './texts'

// An invoice of a contract names a service order, and charges all counter readings of the contract up to that order.

/** Locks the readings of a contract until the request ends, so that nobody changes them while they are charged. */
export const holdContract = (context: Context, id: number) => takeTurns(context, `service contract ${id}`)

export const invoicesOf = (contracts: number[]) =>
  and(eq(invoices.targetable_type, modelClass.afsServiceContract), among(invoices.targetable_id, contracts))

/** Invoices that are not canceled. Drafts count too, because somebody is about to publish them. */
export const standing = and(eq(invoices.type, 'invoices'), eq(invoices.is_canceled, false))!

/** Invoices that charge readings. If one is canceled or completely returned, its readings can be charged again. */
export const charges = and(standing, sql`not (${returned} > 0 and ${returned} >= ${invoices.currency_total})`)

const isCharging = async ({ db }: Context, invoice: number) =>
  (await db.$count(invoices, and(eq(invoices.id, invoice), charges))) > 0

/** For each contract, the newest service order whose readings have been charged. Those of all older ones have been too. */
export const chargedOrders = async ({ db }: Context, contracts: number[]) => {
  const found = await db
    .select({ contract: invoices.targetable_id, order: max(invoices.service_order_id) })
    .from(invoices)
    .where(and(invoicesOf(contracts), charges))
    .groupBy(invoices.targetable_id)
  return new Map(found.map(({ contract, order }) => [contract, order ?? 0]))
}

/** For how many months of each contract the price has been charged. */
const chargedMonths = async ({ db }: Context, contracts: number[]) => {
  const found = await db
    .select({ contract: invoices.targetable_id, months: sum(invoices.service_months).mapWith(Number) })
    .from(invoices)
    .where(and(invoicesOf(contracts), charges))
    .groupBy(invoices.targetable_id)
  return new Map(found.map(({ contract, months }) => [contract, months]))
}

export interface OpenPeriod {
  starts_at: string | null
  /** The last day of the contract, if it is charged as a whole. */
  ends_at: string | null
  /** How many months have been charged before. The form of the invoice sends it back. */
  charged_months: number
}

/** The next period of each contract whose price nobody has charged. Null if there is none. */
export const openPeriods: Field<OpenPeriod | null> = async (context, contracts: ContractRow[]) => {
  const charged = await chargedMonths(context, idsOf(contracts) as number[])
  return contracts.map(({ id, amount_type, coverage_starts_at: from, coverage_ends_at }) => {
    const charged_months = charged.get(id) ?? 0
    const period = { starts_at: from, ends_at: coverage_ends_at, charged_months }
    if (!charged_months) return period
    if (amount_type === 'full') return null
    const starts_at = from && dayAfter(from, charged_months)
    return starts_at && coverage_ends_at && starts_at >= coverage_ends_at ? null : { ...period, starts_at }
  })
}

/**
 * For how many months this invoice charges the price: those of its period, if it has lines for the devices themselves and
 * not only for pages beyond the allowance.
 */
const monthsIn = async (context: Context, contract: ContractRow, lines: InvoiceLine[], before?: InvoiceRow) => {
  if (before && context.body.items === undefined) return before.service_months
  const priced = lines.flatMap(({ item_id, is_excess }) => (is_excess ? [] : (item_id ?? [])))
  const ofDevices = and(eq(contractDevices.contract_id, contract.id), among(contractDevices.item_id, priced))
  if (!(await context.db.$count(contractDevices, ofDevices))) return 0
  if (before?.service_months) return before.service_months
  const [open] = await openPeriods(context, [contract], [])
  const { charged_months: begun = open?.charged_months } = context.body
  if (!open || Number(begun) !== open.charged_months) throw new Refusal(409, texts.charged_meanwhile)
  return periodsInvoiced(contract)
}

/** Whether another invoice of the contract is still a draft or not completely paid. A new invoice has no id yet. */
const hasOpenInvoice = async ({ db }: Context, contract: number, invoice?: number) =>
  (await db.$count(
    invoices,
    and(
      invoicesOf([contract]),
      standing,
      ne(invoices.id, invoice ?? 0),
      sql`(${invoices.is_draft} or ${paymentStatus} <> 'paid')`,
    ),
  )) > 0

/** Whether a newer document than the given one charges the price of a contract. */
const hasChargedPrice = async ({ db }: Context, contract: number, since: number) =>
  (await db.$count(
    invoices,
    and(invoicesOf([contract]), charges, gt(invoices.service_months, 0), gt(invoices.id, since)),
  )) > 0

/** The invoice goes to the customer of the contract. A customer that it has already is not checked again. */
const checkCustomer = async ({ db }: Context, invoice: InvoiceRow, before?: InvoiceRow) => {
  const customer = invoice.client_type === 'anonymous' ? null : invoice.customer_id
  if (customer === before?.customer_id) return
  const ofCustomer = and(
    eq(serviceContracts.id, invoice.targetable_id!),
    eq(serviceContracts.contractable_id, customer!),
  )
  if (!customer || !(await db.$count(serviceContracts, ofCustomer)))
    throw invalid({ customer_id: texts.customer_of_contract }, texts.customer_of_contract)
}

/** A contract gets its next invoice when all others are paid. No reading is charged twice. */
defineInvoiceOrigin(modelClass.afsServiceContract, async (context, invoice, before, lines) => {
  const target_type = 'maintenance' as const
  const contract = invoice.targetable_id!
  await holdContract(context, contract)
  await checkCustomer(context, invoice, before)
  if (!before && (await hasOpenInvoice(context, contract, invoice.id))) throw new Refusal(409, texts.pay_first)
  const [terms] = await context.db.select().from(serviceContracts).where(eq(serviceContracts.id, contract))
  const service_months = await monthsIn(context, terms, lines, before)
  if (before) return { target_type, service_months, service_order_id: before.service_order_id }
  const { service_order_id } = invoice
  if (!service_order_id) return { target_type, service_months, service_order_id: null }
  const ofContract = and(eq(serviceRequests.id, service_order_id), eq(serviceRequests.contract_id, contract))
  if (!(await context.db.$count(serviceRequests, ofContract))) throw invalid({ service_order_id: 'missing_record' })
  const charged = (await chargedOrders(context, [contract])).get(contract) ?? 0
  // The form has worked out its lines from this order on. Meanwhile somebody else may have charged readings.
  const { charged_order_id: begun = charged } = context.body
  if (service_order_id <= charged || Number(begun) !== charged) throw new Refusal(409, texts.charged_meanwhile)
  return { target_type, service_months, service_order_id }
})

/**
 * Each invoice of a contract charges from where the previous one ended. So an invoice can only be canceled or completely
 * returned if no newer one has charged readings. This cannot be undone, because its readings may have been changed or
 * charged since. An invoice for the price alone can count again until a newer one has charged a price.
 */
onEventOf(invoices, async (context, { name, record, changes }) => {
  const formerValues = Object.fromEntries(Object.entries(changes).map(([field, [old]]) => [field, old]))
  // Until a return was created it returned nothing, like a draft.
  const before = { ...record, ...formerValues, ...(name === 'created' && { is_draft: true }) } as InvoiceRow
  const sale = isReturn(before.type) ? await findInvoice(context, before.reference_id) : before
  if (sale?.targetable_type !== modelClass.afsServiceContract) return
  const returns = (await returnsOf(context, sale.id)).filter(({ id }) => id !== before.id)
  if (sale !== before && isPublished(before)) returns.push(before)
  const returned = sumOf(returns, 'currency_total')
  const wasCharging = !sale.is_canceled && !(returned > 0 && returned >= sale.currency_total)
  const charging = await isCharging(context, sale.id)
  if (charging === wasCharging) return
  if (charging) {
    const since = Math.max(sale.id, ...returns.map(({ id }) => id))
    if (sale.service_order_id) throw new Refusal(409, texts.stays_returned)
    if (sale.service_months && (await hasChargedPrice(context, sale.targetable_id!, since)))
      throw new Refusal(409, texts.price_charged_since)
    return
  }
  if (!sale.service_order_id) return
  const charged = await chargedOrders(context, [sale.targetable_id!])
  if ((charged.get(sale.targetable_id!) ?? 0) > sale.service_order_id) throw new Refusal(409, texts.charged_since)
})

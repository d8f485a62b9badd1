import { periodsInvoiced } from '@contract/after-sale'
import { isReturn } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { sumOf } from '@contract/values'
import { and, eq, gt, lt, max, ne, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { dayAfter } from '../../core/dates'
import { onEventOf } from '../../core/events'
import { dealt, idsOf, type Field } from '../../core/record'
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

// What invoices of a contract charge: its price for a period, and all counter readings up to the service order that they
// name.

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

/** The periods whose price has been charged. They begin and end after so many months of their contract. */
const ofPrice = and(charges, gt(invoices.service_months, 0))
const endOfPeriod = sql<number>`${invoices.service_from} + ${invoices.service_months}`

const chargedPeriods = async ({ db }: Context, contracts: ContractRow[]) => {
  const found = await db
    .select({ contract: invoices.targetable_id, from: invoices.service_from, until: endOfPeriod })
    .from(invoices)
    .where(and(invoicesOf(idsOf(contracts) as number[]), ofPrice))
  return dealt(
    contracts,
    found.map(({ contract, ...period }) => [contract, period]),
  )
}

/** After how many months of a contract the first period begins that none of these has taken. */
export const firstFree = (periods: { from: number; until: number }[], months: number) => {
  const isFree = (start: number) => periods.every(({ from, until }) => until <= start || start + months <= from)
  return Math.min(...[0, ...periods.map(({ until }) => until)].filter(isFree))
}

interface OpenPeriod {
  starts_at: string | null
  /** The last day of the contract, if it is charged as a whole. */
  ends_at: string | null
  /** After how many months of the contract it begins. The form of the invoice sends it back. */
  charged_months: number
}

/** The first period of each contract whose price nobody has charged. Null if there is none. */
export const openPeriods: Field<OpenPeriod | null> = async (context, contracts: ContractRow[]) => {
  const charged = await chargedPeriods(context, contracts)
  return contracts.map((contract, index) => {
    const { amount_type, coverage_starts_at, coverage_ends_at: ends_at } = contract
    const periods = charged[index]
    if (!periods.length) return { starts_at: coverage_starts_at, ends_at, charged_months: 0 }
    if (amount_type === 'full') return null
    const charged_months = firstFree(periods, periodsInvoiced(contract))
    const starts_at = coverage_starts_at && dayAfter(coverage_starts_at, charged_months)
    return starts_at && ends_at && starts_at >= ends_at ? null : { starts_at, ends_at, charged_months }
  })
}

/**
 * The months whose price this invoice charges: those of its period, if it has lines for the devices themselves and not only
 * for pages beyond the allowance.
 */
const periodOf = async (context: Context, contract: ContractRow, lines: InvoiceLine[], before?: InvoiceRow) => {
  const stored = before && { service_months: before.service_months, service_from: before.service_from }
  if (stored && context.body.items === undefined) return stored
  const priced = lines.flatMap(({ item_id, is_excess }) => (is_excess ? [] : (item_id ?? [])))
  const ofDevices = and(eq(contractDevices.contract_id, contract.id), among(contractDevices.item_id, priced))
  if (!(await context.db.$count(contractDevices, ofDevices))) return { service_months: 0, service_from: 0 }
  if (stored?.service_months) return stored
  const [open] = await openPeriods(context, [contract], [])
  const { charged_months: begun = open?.charged_months } = context.body
  if (!open || Number(begun) !== open.charged_months) throw new Refusal(409, texts.charged_meanwhile)
  return { service_months: periodsInvoiced(contract), service_from: open.charged_months }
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

/** Whether another invoice charges the price of the same months. */
const isChargedElsewhere = async ({ db }: Context, { id, targetable_id, service_from, service_months }: InvoiceRow) =>
  (await db.$count(
    invoices,
    and(
      invoicesOf([targetable_id!]),
      ofPrice,
      ne(invoices.id, id),
      lt(invoices.service_from, service_from + service_months),
      gt(endOfPeriod, service_from),
    ),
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
  const period = await periodOf(context, terms, lines, before)
  if (before) return { target_type, ...period, service_order_id: before.service_order_id }
  const { service_order_id } = invoice
  if (!service_order_id) return { target_type, ...period, service_order_id: null }
  const ofContract = and(eq(serviceRequests.id, service_order_id), eq(serviceRequests.contract_id, contract))
  if (!(await context.db.$count(serviceRequests, ofContract))) throw invalid({ service_order_id: 'missing_record' })
  const charged = (await chargedOrders(context, [contract])).get(contract) ?? 0
  // The form has worked out its lines from this order on. Meanwhile somebody else may have charged readings.
  const { charged_order_id: begun = charged } = context.body
  if (service_order_id <= charged || Number(begun) !== charged) throw new Refusal(409, texts.charged_meanwhile)
  return { target_type, ...period, service_order_id }
})

/**
 * Each invoice of a contract charges from where the previous one ended. So an invoice can only be canceled or completely
 * returned if no newer one has charged readings. This cannot be undone, because its readings may have been changed or
 * charged since. An invoice for the price alone can count again until another one has charged the same months.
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
    if (sale.service_order_id) throw new Refusal(409, texts.stays_returned)
    if (sale.service_months && (await isChargedElsewhere(context, sale)))
      throw new Refusal(409, texts.price_charged_since)
    return
  }
  if (!sale.service_order_id) return
  const charged = await chargedOrders(context, [sale.targetable_id!])
  if ((charged.get(sale.targetable_id!) ?? 0) > sale.service_order_id) throw new Refusal(409, texts.charged_since)
})

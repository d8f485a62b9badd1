import { isReturn } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { sumOf } from '@contract/values'
import { and, eq, max, ne, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { invalid, Refusal } from '../../core/refusal'
import { defineInvoiceOrigin, findInvoice, isPublished, paymentStatus, returned, returnsOf } from '../invoices'
import { invoices, type InvoiceRow } from '../invoices/tables'
import { serviceContracts, serviceRequests } from './tables'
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
defineInvoiceOrigin(modelClass.afsServiceContract, async (context, invoice, before) => {
  const target_type = 'maintenance' as const
  const contract = invoice.targetable_id!
  if (!before) await holdContract(context, contract)
  await checkCustomer(context, invoice, before)
  if (before) return { target_type, service_order_id: before.service_order_id }
  if (await hasOpenInvoice(context, contract, invoice.id)) throw new Refusal(409, texts.pay_first)
  const { service_order_id } = invoice
  if (!service_order_id) return { target_type, service_order_id: null }
  const ofContract = and(eq(serviceRequests.id, service_order_id), eq(serviceRequests.contract_id, contract))
  if (!(await context.db.$count(serviceRequests, ofContract))) throw invalid({ service_order_id: 'missing_record' })
  const charged = (await chargedOrders(context, [contract])).get(contract) ?? 0
  // The form has worked out its lines from this order on. Meanwhile somebody else may have charged readings.
  const { charged_order_id: begun = charged } = context.body
  if (service_order_id <= charged || Number(begun) !== charged) throw new Refusal(409, texts.charged_meanwhile)
  return { target_type, service_order_id }
})

/**
 * Each invoice of a contract charges from where the previous one ended. So an invoice can only be canceled or completely
 * returned if no newer one has charged readings. This cannot be undone, because its readings may have been changed or
 * charged since.
 */
onRecordEvent(async (context, { name, table, record, changes }) => {
  if (table !== invoices) return
  const formerValues = Object.fromEntries(Object.entries(changes).map(([field, [old]]) => [field, old]))
  // Until a return was created it returned nothing, like a draft.
  const before = { ...record, ...formerValues, ...(name === 'created' && { is_draft: true }) } as InvoiceRow
  const sale = isReturn(before.type) ? await findInvoice(context, before.reference_id) : before
  if (sale?.targetable_type !== modelClass.afsServiceContract || !sale.service_order_id) return
  const returns = (await returnsOf(context, sale.id)).filter(({ id }) => id !== before.id)
  if (sale !== before && isPublished(before)) returns.push(before)
  const returned = sumOf(returns, 'currency_total')
  const wasCharging = !sale.is_canceled && !(returned > 0 && returned >= sale.currency_total)
  const charging = await isCharging(context, sale.id)
  if (charging === wasCharging) return
  if (charging) throw new Refusal(409, texts.stays_returned)
  const charged = await chargedOrders(context, [sale.targetable_id!])
  if ((charged.get(sale.targetable_id!) ?? 0) > sale.service_order_id) throw new Refusal(409, texts.charged_since)
})

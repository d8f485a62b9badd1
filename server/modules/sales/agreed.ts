/*
 * Decides when an approval of a sales order stops being valid. The order names the fields that
 * were agreed on; subscriptions and installments lie in tables of their own, so their events are
 * watched here and traced back to the order, whose approvals are then withdrawn.
 */
import { termsOfLine } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onRecordEvent, type RecordEvent } from '../../core/events'
import { defineApproval } from '../approvals/agreement'
import { withdrawApprovals } from '../approvals/turns'
import { scheduledPayments, type InstallmentRow } from '../payments/tables'
import { salesOrders, salesSubscriptions, type SubscriptionRow } from './tables'

/** Who buys what, for how much, and when he pays. */
defineApproval(salesOrders, {
  agreed: ['customer_id', 'currency', 'currency_sales', 'payment_type', 'pay_starts_at', 'pay_ends_at', 'items'],
  ofLines: termsOfLine,
  own: ({ member_id }) => [member_id],
})

/** A discount on paying and a later day are no longer what was agreed. Paying as planned is. */
const isOtherPlan = ({ name, record, changes }: RecordEvent) => {
  // A new installment matters only with a discount. On an update, a changed discount matters, and
  // so does a new day while the installment stays pending. If the status changes along with the
  // day, as when it is paid, the approval stands.
  const { discount, status } = record as InstallmentRow
  if (name === 'created') return discount > 0
  return name === 'updated' && Boolean(changes.discount || (changes.pay_at && !changes.status && status === 'pending'))
}

const orderOfInstallment = async ({ db }: Context, { payable_type, payable_id }: InstallmentRow) => {
  // An installment belongs to the order itself or to an invoice, which leads to the order that
  // carries its id. For anything else, or an invoice without an order, there is nothing to
  // withdraw.
  if (payable_type === modelClass.salesOrder) return payable_id
  if (payable_type !== modelClass.invoice) return undefined
  return (await db.select().from(salesOrders).where(eq(salesOrders.invoice_id, payable_id!))).at(0)?.id
}

onRecordEvent(async (context, event) => {
  const { table, record } = event
  // Any event of a subscription counts, but of installments only those that alter the plan. All
  // others leave the id undefined and end here.
  const id =
    table === salesSubscriptions
      ? (record as SubscriptionRow).order_id
      : table === scheduledPayments && isOtherPlan(event)
        ? await orderOfInstallment(context, record as InstallmentRow)
        : undefined
  if (id) await withdrawApprovals(context, modelClass.salesOrder, id)
})

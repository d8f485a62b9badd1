/*
 * Copies a document's data onto an installment, divides an installment in two, and removes one.
 * Revenues are not touched here, so after a change to a completed installment the caller has to
 * run `bookInstallments`, and after a removal pass it the former `revenue_id`.
 */
import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import type { Context } from '../../core/context'
import { unpostJournal, type Reference } from '../books'
import type { Payable } from './payables'
import { changeRow, deleteRow, insertRow } from './rows'
import { scheduledPayments, type InstallmentRow } from './tables'
import { checkTaken } from './taking-back'

// How a single installment is placed on its document, divided and deleted.

/** The columns that an installment copies from its document. */
export const placeOn = ({ type, id }: Reference, payable: Payable) => ({
  payable_type: type,
  payable_id: id,
  order_id: payable.is === 'order' ? id : (payable.state === 'open' && payable.order?.id) || null,
  invoice_id: payable.is === 'invoice' ? id : null,
  branch_id: payable.branch_id,
  currency: payable.currency,
  currency_rate: payable.worth_rate ?? payable.rate,
})

/**
 * The check comes first, so if it throws, journal and row are both still there.
 */
export const removeInstallment = async (context: Context, installment: InstallmentRow) => {
  await checkTaken(context, installment)
  await unpostJournal(context, { type: modelClass.scheduledPayment, id: installment.id })
  await deleteRow(context, scheduledPayments, installment)
}

/** Reduces an installment to this amount and discount. The rest becomes a second installment. */
export const splitOff = async (
  context: Context,
  installment: InstallmentRow,
  amount: number,
  discount = Math.min(installment.discount, amount),
) => {
  // Nothing is left to split, and the row may be smaller than asked for; `collect` then goes on to
  // the next one.
  if (amount >= installment.amount) return installment
  const { currency, revenue_id } = installment
  // A part that is all discount moves no money, so it loses its link to the revenue.
  const part = (amount: number, discount: number) => ({
    amount,
    discount,
    revenue_id: amount > discount ? revenue_id : null,
  })
  const left = roundMoney(installment.amount - amount, currency)
  // Splitting 100 with discount 10 at 60 and 4 leaves 40 with discount 6, so the money stays 56 +
  // 34 = 90.
  const rest = part(left, Math.min(left, Math.max(0, roundMoney(installment.discount - discount, currency))))
  // The rest is a new row with the other columns copied; the original keeps its id.
  await insertRow(context, scheduledPayments, { ...installment, id: undefined, ...rest })
  return changeRow(context, scheduledPayments, installment, part(amount, discount))
}

/*
 * Saves, collects, cancels and deletes expenses, leaving the bookkeeping to the flow functions
 * with `outgoing`. Each change to a row is followed by posting, so that the journal matches what
 * was stored.
 */
import { modelClass } from '@contract/models'
import type { Context } from '../../core/context'
import { findAccount, holdBooks } from '../books'
import { cancelFlow, collectFlow, flowValues, outgoing, postFlow, type FlowValues } from './flows'
import { changeRow, deleteRow, insertRow, refused, rowOf } from './rows'
import { expenses, type ExpenseRow } from './tables'
import { texts } from './texts'
import { chooseWallet } from './wallet'

// Money that goes out without a document, on any account.

interface ExpenseValues extends FlowValues {
  type?: ExpenseRow['type']
  method?: ExpenseRow['method']
}

/** Books an expense on the given account, or as a general expense. With an `id`, changes that expense. */
export const saveExpense = async (context: Context, values: ExpenseValues) => {
  // Comes before the row is read, so that the checks below work on values read after the books are
  // held.
  await holdBooks(context)
  const before = values.id ? await rowOf(context, expenses, values.id) : undefined
  const wallet = await chooseWallet(context, values, before)
  const flow = await flowValues(context, outgoing, { ...values, ...wallet }, before)
  const next = { ...flow, method: flow.method as ExpenseRow['method'], type: values.type ?? before?.type ?? 'none' }
  // Tests the merged type, so moving an existing supplier payment to another account is checked
  // even if no type is given.
  if (next.type === 'supplier_payment') {
    const { targetable_type } = await findAccount(context, next.ga_account_id)
    if (targetable_type !== modelClass.supplier) throw refused('ga_account_code', texts.supplier_account)
  }
  // The row is stored first because its journal is posted under the row's id.
  const expense = await (before ? changeRow(context, expenses, before, next) : insertRow(context, expenses, next))
  await postFlow(context, outgoing, expense)
  return expense
}

export const collectExpense = (context: Context, id: number) => collectFlow(context, outgoing, id)

export const cancelExpense = (context: Context, id: number) => cancelFlow(context, outgoing, id)

export const deleteExpense = async (context: Context, id: number) => {
  // Canceling takes the expense out of the journals while its row still exists. The row is then
  // read again, since canceling has changed it.
  await cancelExpense(context, id)
  await deleteRow(context, expenses, await rowOf(context, expenses, id))
}

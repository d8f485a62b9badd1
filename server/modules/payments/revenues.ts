import { plainLetters } from '@contract/letters'
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { plainOf } from '../../core/search'
import { checkTreasuryOf, findAccount, holdBooks, unpostJournal, type AccountRef, type Reference } from '../books'
import { customers } from '../customers/tables'
import { cancelFlow, collectFlow, flowValues, incoming, postFlow, type FlowValues } from './flows'
import { collect, collectingDocument, reopened } from './installments'
import { loadPayable, payableOf } from './payables'
import { changeRow, deleteRow, insertRow, withoutUndefined, refused, rowOf } from './rows'
import { bookInstallments, tiedTo } from './installment-bookings'
import { afterTakingBack } from './sync'
import { revenues, scheduledPayments } from './tables'
import { checkForgiven, checkReceived } from './taking-back'
import { texts } from './texts'
import { chooseWallet } from './wallet'

// Money that comes in as a receipt: for a document, from a customer, or as other income.

interface RevenueValues extends FlowValues {
  type?: string
  name?: string | null
  /** The document that it pays. The revenue is then booked on the account of that document's customer. */
  payable?: Reference
}

/** The account of the customer from whom money was received, if the name is that of a customer. */
const accountOfPayer = async ({ db }: Context, name?: string | null): Promise<AccountRef | undefined> => {
  if (!name?.trim()) return
  const [customer, namesake] = await db
    .select({ id: customers.id })
    .from(customers)
    .where(eq(plainOf(customers.company_name), plainLetters(name.trim())))
    .limit(2)
  if (namesake) throw refused('ga_account_code', texts.payer_unclear)
  return customer && { type: modelClass.customer, id: customer.id }
}

/**
 * Books received money on the given account, on that of the customer who has paid it, or as other income. With an `id`,
 * changes that revenue.
 */
export const saveRevenue = async (context: Context, { payable: meant, ...values }: RevenueValues) => {
  await holdBooks(context)
  const before = values.id ? await rowOf(context, revenues, values.id) : undefined
  const tied = before ? await tiedTo(context, [before.id]) : []
  const [document, payable] = meant && !tied.length ? await collectingDocument(context, meant) : []
  const wallet = await chooseWallet(context, { ...values, currency: payable?.currency ?? values.currency }, before)
  if (payable && values.currency && values.currency !== payable.currency)
    throw refused('currency', texts.document_currency)
  const ofDocument = payable && {
    account: (await findAccount(context, payable.account)).id,
    currency: payable.currency,
    branch_id: payable.branch_id,
  }
  const account = values.account ?? (before || payable ? undefined : await accountOfPayer(context, values.name))
  const next = {
    ...(await flowValues(context, incoming, { ...values, ...wallet, account, ...ofDocument }, before)),
    ...withoutUndefined({ type: values.type, name: values.name || (payable?.name ?? values.name) }),
  }
  for (const field of ['amount', 'currency', 'ga_account_id'] as const)
    if (tied.length && next[field] !== before![field]) throw refused(field, texts.revenue_tied)
  if (before) await checkReceived(context, before, next)
  if (next.method !== before?.method)
    for (const row of tied) {
      const paid = payableOf(row)
      await checkForgiven(context, [paid, await loadPayable(context, paid)], { ...row, method: next.method }, row)
    }
  // A revenue that is booked on a treasury's account takes the money out of that treasury.
  if (next.ga_account_id !== before?.ga_account_id)
    await checkTreasuryOf(context, await findAccount(context, next.ga_account_id))

  const revenue = await (before ? changeRow(context, revenues, before, next) : insertRow(context, revenues, next))
  await postFlow(context, incoming, revenue)
  const { id, amount, paid_at: completed_at } = revenue
  if (document) await collect(context, [document], { amount, completed_at, revenue_id: id })
  else if (tied.length) {
    if (completed_at.getTime() !== before!.paid_at.getTime())
      for (const installment of tied) await changeRow(context, scheduledPayments, installment, { completed_at })
    await bookInstallments(context, [], [id])
  }
  return rowOf(context, revenues, id)
}

export const collectRevenue = (context: Context, id: number) => collectFlow(context, incoming, id)

/**
 * For a check that has bounced, for example: everything that the revenue had paid is due again. Its planned installments
 * wait again for money; what it had paid beside them is due as before it came.
 */
export const cancelRevenue = async (context: Context, id: number) => {
  await holdBooks(context)
  await checkReceived(context, await rowOf(context, revenues, id))
  const tied = await tiedTo(context, [id])
  await cancelFlow(context, incoming, id)
  for (const installment of tied) {
    await unpostJournal(context, { type: modelClass.scheduledPayment, id: installment.id })
    await (installment.is_unplanned
      ? deleteRow(context, scheduledPayments, installment)
      : changeRow(context, scheduledPayments, installment, { ...reopened, is_automatic: false }))
  }
  await bookInstallments(context, tied.map(payableOf))
  await afterTakingBack(context, tied)
}

export const deleteRevenue = async (context: Context, id: number) => {
  await cancelRevenue(context, id)
  await deleteRow(context, revenues, await rowOf(context, revenues, id))
}

/*
 * Keeps payable documents in memory, where the payments module reads them through `load`.
 * `changeDocument` replaces or deletes the entry, then posts or removes its journal, and syncs the
 * payable last. `newDocument` takes the same path with defaults filled in and a fresh id.
 */
import { roundMoney } from '@contract/money'
import type { Context } from '../core/context'
import { credit, debit, postJournal, reversed, unpostJournal, type Reference } from '../modules/books'
import { definePayable, syncPayable, type Payable } from '../modules/payments'
import { workingBranch } from '../core/branch-numbers'

const types = { order: 'Test\\Order', invoice: 'Test\\Invoice', purchase: 'Test\\Purchase' }

/** Documents with only the fields that payments need. */
const documents = new Map<number, Payable>()
let last = 0

const load = async (_: Context, id: number) => documents.get(id)
definePayable(types.order, load)
definePayable(types.invoice, load)
definePayable(types.purchase, load, {
  key: 'test_purchases',
  category: ['Purchases', 'مشتريات'],
  access: { app: 'pms' },
})

type Values = Partial<Omit<Payable, 'returns'>> & { returns?: number[] }

/** Changes a document as its app would, or deletes it if `changes` is `null`. A refused change is undone. */
export const changeDocument = async (context: Context, document: Reference, changes: Values | null) => {
  const before = new Map(documents)
  // For a new document this is undefined despite the `!`, and spreading it adds nothing. Date and
  // rate must then come from `changes`.
  const former = documents.get(document.id)!
  const { date, rate } = { ...former, ...changes }
  // Document 3 gets returns with the ids 300, 301 and so on. At a rate of 1.5, an amount of 10 is
  // worth 15.
  const back = changes?.returns?.map((amount, index) => ({
    document: { type: 'Test\\Return', id: document.id * 100 + index },
    number: '',
    date,
    amount,
    worth: roundMoney(amount * rate),
  }))
  // Without `returns` in the changes the former ones stay; an empty list removes them.
  const payable: Payable = { ...former, ...changes, returns: back ?? former?.returns }
  const open = changes && payable.state === 'open'
  if (changes) documents.set(document.id, payable)
  else documents.delete(document.id)
  // An order names its invoice only while that is open. Closing or deleting the invoice sets
  // `null`.
  if (payable.order)
    documents.set(payable.order.id, { ...documents.get(payable.order.id)!, invoice: open ? document : null })

  const { account, total, returns = [], currency } = payable
  const sale = (amount: number) => [debit(account, amount), credit('sales', amount)]
  // Only the entry for this document's type is used. An invoice of 1000 with a return of 100
  // debits the account and credits sales by 1000, then adds the reverse of such a pair for 100.
  const lines = {
    [types.order]: [],
    [types.invoice]: [...sale(total), ...returns.flatMap(({ amount }) => reversed(sale(roundMoney(amount, currency))))],
    [types.purchase]: [debit('purchases', total), credit(account, total)],
  }[document.type]
  try {
    await (open
      ? postJournal(context, document, 'invoice', { ...payable, name: undefined, lines })
      : unpostJournal(context, document))
    await syncPayable(context, document)
  } catch (refusal) {
    for (const [id, former] of before) documents.set(id, former)
    throw refusal
  }
}

export const newDocument = async (context: Context, kind: keyof typeof types, values: Values) => {
  const document = { type: types[kind], id: ++last }
  await changeDocument(context, document, {
    state: 'open',
    total: 1000,
    currency: 'EGP',
    rate: 1,
    account: 'walkIn',
    date: new Date(),
    branch_id: await workingBranch(context),
    is: kind === 'purchase' ? undefined : kind,
    ...values,
  })
  return document
}

/*
 * Lists, shows, creates, changes and cancels payments. Managers of the finances reach them by
 * their own rights; others get in through the kind of document that a payment belongs to, which is
 * checked in the handler because the addresses are open to several apps. Creating and changing
 * both end in pay, which gets either a document and values or the id of a stored payment. Reading
 * the input and finding a payment are shared by the handlers.
 */
import type { AppKey } from '@contract/apps'
import { isTruthy } from '@contract/values'
import { desc } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { del, get, post, put, refusalOf, type Access } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asId, asList } from '../../core/query'
import { forbidden, invalid, notFound } from '../../core/refusal'
import { during, refuseChanged, resource } from '../../core/resource'
import { visibleRecord } from '../../core/visible-record'
import { holdBooks } from '../books'
import {
  cancelPayment,
  mostPaidAtOnce,
  owing,
  paidOutAs,
  paidOutKind,
  pay,
  paymentRecord,
  type MovementValues,
} from '../payments'
import { payments } from '../payments/tables'
import { movementFields } from './flows'

const path = 'modules/general-finances/payments'
const viewing = { can: ['gf_view_payments', 'gf_modify_payments'] } satisfies Access
const modifying: Access = { can: 'gf_modify_payments' }

/** Members of these apps pay their own documents through these addresses. */
const paying: AppKey[] = ['general-finances', 'pms', 'lms']

/**
 * Turns the refusal for an access rule into a yes or no, so that several rules can be tried before
 * a request is refused.
 */
const may = (context: Context, access: Access) => !refusalOf(context, { path, ...access })

/**
 * Members who manage the finances can use all payments. Somebody who may pay a kind of document can use the payments of
 * the documents that he sees.
 */
const checkAccess = async (context: Context, ofFinances: Access, type: string | null, id: number | null) => {
  if (may(context, ofFinances)) return
  const kind = paidOutAs(type)
  if (!kind || !may(context, kind.access)) throw forbidden()
  // Changing is recognised by comparing with the object modifying itself; an equal copy would be
  // checked only as viewing.
  await visibleRecord(context, type, id, { toChange: ofFinances === modifying })
}

/**
 * Partial reading lets a change send only some of the fields.
 */
const read = async (context: Context, body: Context['body']): Promise<MovementValues> => ({
  ...(await readInput(context, payments, movementFields, body, { partial: true })),
  is_bank: isTruthy(body.is_bank_payment),
})

const stored = async (context: Context) => {
  const payment = await paymentRecord.find(context, context.params.id)
  if (!payment) throw notFound()
  return payment
}

const show = async (context: Context) => {
  const data = await stored(context)
  // The kind's own right to view is enough by itself; otherwise the finance rights or the visible
  // document decide.
  const ofKind = paidOutAs(data.payable_type)?.viewing
  if (!ofKind || !may(context, ofKind)) await checkAccess(context, viewing, data.payable_type, data.payable_id)
  return { data }
}

/**
 * Several documents at once are paid in full; the answer is the payment of the last one. If none of them owes anything,
 * the request is refused.
 */
const create = async (context: Context) => {
  const { type, payable_type, payable_id, multi_payment } = context.body
  const kind = paidOutKind(type)
  // Without a kind there is no document to give access, so only managers of the finances get past
  // this. It comes first so that others learn nothing about the type.
  if (!kind) await checkAccess(context, modifying, null, null)
  if (!kind && type !== 'none') throw invalid({ type: type ? 'wrong' : 'required' })
  // A payment for a document must not be booked as a general expense.
  if (!kind && (payable_type || asList(payable_id).length)) throw invalid({ type: 'wrong' })
  // Repeated ids are paid once, and an unreadable id becomes 0 instead of dropping out unnoticed.
  // So 5, 5, 7 gives two documents, which need multi_payment.
  const ids = [...new Set(asList(payable_id).map(id => asId(id) ?? 0))]
  const inFull = isTruthy(multi_payment)
  if (kind && (!ids.length || (ids.length > 1 && !inFull))) throw invalid({ payable_id: 'wrong' })
  if (ids.length > mostPaidAtOnce) throw invalid({ payable_id: 'too_many_entries' })

  const values = await read(context, context.body)
  const documents = ids.map(id => ({ type: kind?.type ?? '', id }))
  // All documents are checked before the first is paid, so that one forbidden document stops the
  // whole request.
  for (const { type, id } of kind ? documents : []) await checkAccess(context, modifying, type, id)

  // Only documents that still owe something are paid in full.
  const owed = kind && inFull ? await owing(context, documents) : []
  let payment
  // If nothing is owed, the documents themselves are tried, so that pay refuses them. A payment
  // without a document runs the loop once with null. An undefined amount asks for the full debt,
  // while a missing amount otherwise counts as 0.
  for (const document of kind ? (owed.length ? owed : documents) : [null])
    payment = await pay(context, document, { ...values, amount: inFull && document ? undefined : (values.amount ?? 0) })
  return done(context, 'created', await paymentRecord.find(context, payment!.id))
}

const change = async (context: Context, body: Context['body']) => {
  // The books are held before the payment is read, so the comparison of updated_at and the change
  // work on the same state.
  await holdBooks(context)
  const { id, updated_at } = await stored(context)
  refuseChanged(body, { updated_at })
  await pay(context, null, { ...(await read(context, body)), id })
  return done(context, 'updated', await stored(context))
}

const changeField = (context: Context) => {
  const { field } = context.params
  // The field comes from the address, so only fields of a movement are let through.
  if (!movementFields.includes(field)) throw notFound()
  return change(context, { [field]: context.body.value })
}

const remove = async (context: Context) => {
  await cancelPayment(context, (await stored(context)).id)
  return done(context, 'deleted')
}

/**
 * The shared resource supplies only the list, for those with finance rights; the other methods
 * need the checks above.
 */
export default [
  ...resource(path, paymentRecord, {
    methods: ['list'],
    fields: [],
    rights: { view: viewing.can },
    order: [desc(payments.paid_at), desc(payments.id)],
    filters: ['method'],
    where: { date_range: (range, context) => during(payments.paid_at, range, context) },
  }),
  get(`${path}/{id}`, show, { app: paying }),
  post(path, create, { app: paying }),
  put(`${path}/{id}`, context => change(context, context.body), modifying),
  put(`${path}/{id}/{field}`, changeField, modifying),
  del(`${path}/{id}`, remove, modifying),
]

import { decimalsOf, minorUnits, roundMoney } from '@contract/money'
import { exactSum, sumOf } from '@contract/values'
import dayjs, { type Dayjs } from 'dayjs'
import type { AnyRecord, Id } from '@/core/crud'
import { randomId } from '@/core/helpers/random'

/** An installment. If it is not stored yet, its id is a string. */
export interface ScheduledPayment extends AnyRecord {
  id: Id
  pay_at: string
  amount: number
  discount: number
  status: 'pending' | 'completed'
  completed_at?: string | null
  confirmed_at?: string | null
  version?: string
}

/** The record in which the user marks installments as completed, for example a call. */
export interface CompletingRecord {
  completable_type: string
  completable_id: Id
}

/** What a document says about its installments. */
export interface PlanTerms {
  startsAt?: string | null
  endsAt?: string | null
  monthsNumber?: number
  totalAmount?: number | null
  isPrePaid?: boolean
  currency?: string
}

export const byDueDate = <Payment extends ScheduledPayment>(payments: Payment[]) =>
  payments.toSorted((a, b) => dayjs(a.pay_at).diff(b.pay_at))

/** Replaces the installments with the same ids, and adds the others. */
export const withPayments = (payments: ScheduledPayment[], saved: ScheduledPayment[]) => [
  ...payments.map(payment => saved.find(({ id }) => id === payment.id) ?? payment),
  ...saved.filter(({ id }) => !payments.some(payment => payment.id === id)),
]

/** The totals by their message keys. */
export const planFigures = (payments: ScheduledPayment[]) => {
  const completed = payments.filter(({ status }) => status === 'completed')
  const amountOf = (test: (payment: ScheduledPayment) => unknown) => sumOf(payments.filter(test), 'amount')
  return {
    'shared.total': sumOf(payments, 'amount'),
    'shared.sop_completed': exactSum([sumOf(completed, 'amount'), -sumOf(completed, 'discount')]),
    'shared.sop_discount': sumOf(completed, 'discount'),
    'shared.sop_pending': amountOf(({ status }) => status === 'pending'),
    'shared.sop_confirmed': amountOf(({ confirmed_at }) => confirmed_at),
  }
}

/** What the installments lack to the document's total. It is below zero if they exceed that, as after a change of its lines. */
export const planGap = (payments: ScheduledPayment[], { totalAmount, currency }: PlanTerms) =>
  payments.length && typeof totalAmount === 'number' ? roundMoney(totalAmount - sumOf(payments, 'amount'), currency) : 0

/** The amount that still has to be planned, and the date of the next installment. */
export const restOfPlan = (payments: ScheduledPayment[], { totalAmount, startsAt }: PlanTerms) => {
  const last = byDueDate(payments).at(-1)
  return {
    originTotalAmount: totalAmount,
    totalAmount: Math.max(0, exactSum([totalAmount, -sumOf(payments, 'amount')])),
    startsAt: last ? dayjs(last.pay_at).add(1, 'month').toISOString() : startsAt,
  }
}

export const periodMonths = { monthly: 1, quarterly: 3, yearly: 12, half_yearly: 6, manual: 1 }
export type Period = keyof typeof periodMonths

/** What the user enters to create several installments. */
export interface PlanRequest {
  amount: number | null
  period: Period
  count: number | null
  first: string
  /** Values that every installment gets, for example its status and its wallet. */
  each: AnyRecord
}

const countOf = ({ period, count }: PlanRequest, { startsAt, endsAt, monthsNumber = 12 }: PlanTerms) => {
  const whole = (unit: 'quarter' | 'year') => dayjs(endsAt ?? undefined).diff(startsAt ?? undefined, unit)
  const counts = { monthly: monthsNumber, quarterly: whole('quarter'), yearly: whole('year'), manual: count ?? 0 }
  return Math.max(0, period === 'half_yearly' ? counts.yearly * 2 : counts[period])
}

const rowsFrom = (first: Dayjs, amounts: number[], { period, each }: PlanRequest) =>
  amounts.map((amount, index): ScheduledPayment => {
    const due = first.add(index * periodMonths[period], 'month')
    const notes = `Scheduled Payment #${index + 1} for month ${due.format('YYYY/MM/DD')}`
    return { status: 'pending', ...each, id: randomId(), amount, pay_at: due.toISOString(), discount: 0, notes }
  })

/** An equal part, without what is left of the smallest unit of money. */
const evenPart = (amount: number, count: number, currency?: string) =>
  Math.floor(minorUnits(amount, currency) / count) / 10 ** decimalsOf(currency)

/** Equal parts, and the rest of the amount. */
const partsAndRest = (amount: number, part: number, count: number, currency?: string) =>
  [Array<number>(count).fill(part), roundMoney(amount - part * count, currency)] as const

/**
 * The installments of a stored document. The first is due after a month, or at once if the document is pre-paid. The
 * first one includes the rest.
 */
export const documentPlan = (request: PlanRequest, terms: PlanTerms) => {
  const { amount, period } = request
  const count = countOf(request, terms)
  if (!amount || !count) return []
  const [parts, rest] = partsAndRest(amount, evenPart(amount, count, terms.currency), count - 1, terms.currency)
  const wait = (terms.isPrePaid ? 0 : 1) + (periodMonths[period] > 1 ? periodMonths[period] : 0)
  return rowsFrom(dayjs(request.first).add(wait, 'month'), [rest, ...parts], request)
}

/**
 * The installments that a form keeps. The first is due after a month if the document is pre-paid, otherwise at once.
 * The last one includes the rest.
 */
export const localPlan = (request: PlanRequest, terms: PlanTerms) => {
  const { amount } = request
  const count = countOf(request, terms)
  if (!amount || !count) return []
  const rounded = roundMoney(amount / count, terms.currency)
  const part = rounded * (count - 1) < amount ? rounded : evenPart(amount, count, terms.currency)
  const [parts, rest] = partsAndRest(amount, part, count - 1, terms.currency)
  return rowsFrom(dayjs(request.first).add(terms.isPrePaid ? 1 : 0, 'month'), [...parts, rest], request)
}

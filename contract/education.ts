import { roundMoney } from './money'

export const groupVisibilities = ['public', 'private'] as const
export const lecturerCostTypes = ['hours', 'sessions'] as const
export const studentPaymentTypes = ['cash', 'installment'] as const
export const inquiryTypes = ['inquiry', 'complaint'] as const

/** Of a schedule with more, somebody has mistyped the year. */
export const longestSchedule = 1000

interface Period {
  starts_at: Date
  ends_at: Date
}

export interface LecturerCost {
  cost_type: (typeof lecturerCostTypes)[number]
  cost_amount: number
}

const secondsOf = (from: Date, to: Date) => (to.getTime() - from.getTime()) / 1000

/** What a lecturer gets for a session: the cost of its hours, or that of any session. */
export const lecturerFee = (
  { cost_type, cost_amount }: LecturerCost,
  { starts_at, ends_at }: Period,
  currency: string,
) => roundMoney(cost_type === 'hours' ? (cost_amount * secondsOf(starts_at, ends_at)) / 3600 : cost_amount, currency)

const wholeMinutes = (from: Date, to: Date) => Math.max(0, Math.floor(secondsOf(from, to) / 60))

interface Attended {
  checkin_at: Date
  checkout_at: Date | null
}

/** How long a student was there, and how far he kept to the times of the session. Whoever is still there has no time yet. */
export const attendanceTimes = ({ checkin_at, checkout_at }: Attended, { starts_at, ends_at }: Period) => ({
  in_seconds: checkout_at ? Math.max(0, Math.floor(secondsOf(checkin_at, checkout_at))) : 0,
  checkin_delay_minutes: wholeMinutes(starts_at, checkin_at),
  checkout_early_minutes: checkout_at ? wholeMinutes(checkout_at, ends_at) : 0,
  checkout_delay_minutes: checkout_at ? wholeMinutes(ends_at, checkout_at) : 0,
})

/** Ten stars, in halves. */
export const isRating = (value: unknown): value is number =>
  typeof value === 'number' && value >= 0.5 && value <= 10 && Number.isInteger(value * 2)

/**
 * For each text of an edited survey the question that it stands for: one with the same text, else the one that stood in its
 * place, else a new one.
 */
export const questionsBehind = <Question extends { label: string }>(texts: string[], former: Question[]) => {
  const left = new Set(former)
  const take = (question?: Question) => (question && left.delete(question) ? question : undefined)
  const found = texts.map(text => take([...left].find(({ label }) => label === text)))
  return found.map((question, place) => question ?? take(former[place]))
}

import { roundMoney } from './money'

export const groupVisibilities = ['public', 'private'] as const
export const lecturerCostTypes = ['hours', 'sessions'] as const
export const studentPaymentTypes = ['cash', 'installment'] as const
export const inquiryTypes = ['inquiry', 'complaint'] as const

/** With more sessions, somebody has made a typing error in the year. */
export const longestSchedule = 1000

interface Period {
  starts_at: Date
  ends_at: Date
}

interface LecturerCost {
  cost_type: (typeof lecturerCostTypes)[number]
  cost_amount: number
}

const secondsOf = (from: Date, to: Date) => (to.getTime() - from.getTime()) / 1000

/** A lecturer's fee for a session: paid by the hour, or a fixed amount for each session. */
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

/** How long a student was present, and how late he came or how early he left. Undefined while he is still present. */
export const attendanceTimes = ({ checkin_at, checkout_at }: Attended, { starts_at, ends_at }: Period) => ({
  in_seconds: checkout_at ? Math.max(0, Math.floor(secondsOf(checkin_at, checkout_at))) : 0,
  checkin_delay_minutes: wholeMinutes(starts_at, checkin_at),
  checkout_early_minutes: checkout_at ? wholeMinutes(checkout_at, ends_at) : 0,
  checkout_delay_minutes: checkout_at ? wholeMinutes(ends_at, checkout_at) : 0,
})

/** Ten stars. Half stars are possible. */
export const isRating = (value: unknown): value is number =>
  typeof value === 'number' && value >= 0.5 && value <= 10 && Number.isInteger(value * 2)

interface Question {
  id?: number
  label: string
}

/**
 * Finds for each question of an edited survey the one that it was: by its id, or by its text if it came without one.
 * Nothing else tells that a new question is not quite another one, which must not get the ratings of the former.
 */
export const matchingQuestions = <Former extends Question>(questions: Question[], former: Former[]) => {
  const left = new Set(former)
  const take = (question?: Former) => (question && left.delete(question) ? question : undefined)
  const byId = questions.map(({ id }) => take(id === undefined ? undefined : former.find(known => known.id === id)))
  return questions.map(
    ({ id, label }, place) =>
      byId[place] ?? (id === undefined ? take([...left].find(known => known.label === label)) : undefined),
  )
}

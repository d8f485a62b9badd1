// All dates are counted from today, so that the company always looks the same.

const dayMs = 86_400_000
const dateOf = (moment: number) => new Date(moment).toISOString().slice(0, 10)

/** The date so many days from today; those before have a minus. */
export const day = (days: number) => dateOf(Date.now() + days * dayMs)

/** A moment of that day. */
export const moment = (days: number, hour = 10) => `${day(days)}T${String(hour).padStart(2, '0')}:00:00Z`

const inMonth = (months: number, date: number) => {
  const today = new Date()
  return Date.UTC(today.getUTCFullYear(), today.getUTCMonth() + months, date)
}

/** A date of the month so many months from this one. The date 0 is the last of the month before. */
export const monthly = (months: number, date: number) => dateOf(inMonth(months, date))

/** The second Monday of a month: a day on which people work. With `later`, that many days after it. */
export const workday = (months: number, later = 0) => {
  const eighth = new Date(inMonth(months, 8)).getUTCDay()
  return monthly(months, 8 + ((8 - eighth) % 7) + later)
}

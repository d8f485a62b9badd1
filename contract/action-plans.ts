type SlotState = 'upcoming' | 'past' | 'completed'

/** The date of a day in a plan's month, as "2026-03-07". Undefined if the month does not have this day. */
export const plannedOn = (period_date: string, day: number) => {
  const date = `${period_date.slice(0, 8)}${String(day).padStart(2, '0')}`
  const read = new Date(`${date}T00:00:00Z`)
  return read.getUTCDate() === day ? date : undefined
}

/** `today` is the day on the member's calendar. */
export const actionPlanSlotState = (
  { call_id, planned_on }: { call_id: number | null; planned_on: string },
  today: string,
): SlotState => (call_id ? 'completed' : planned_on < today ? 'past' : 'upcoming')

/**
 * The first day of the month whose `day` is closest to a moment. East of UTC, the 1st begins while UTC is still in the
 * month before.
 */
export const monthNearest = (moment: Date, day: number) => {
  const months = [-1, 0, 1].map(step =>
    new Date(Date.UTC(moment.getUTCFullYear(), moment.getUTCMonth() + step)).toISOString().slice(0, 10),
  )
  const away = (month: string) => Math.abs(Date.parse(month) + (day - 0.5) * 86_400_000 - moment.getTime())
  return months.sort((one, other) => away(one) - away(other))[0]
}

/** Whether it is this day in any time zone at that moment, because the member's clock may be anywhere. */
export const isDaySomewhere = (moment: Date, day: string) =>
  moment >= new Date(`${day}T00:00:00+14:00`) && moment < new Date(`${day}T24:00:00-12:00`)

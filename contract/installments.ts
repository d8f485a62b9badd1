import { onClock } from './time-zones'

interface Scheduled {
  status: string
  pay_at: Date | string
  completed_at?: Date | string | null
}

export const inSeconds = (moment: Date | string) => Math.floor(new Date(moment).getTime() / 1000)

/**
 * Paid, on a day that has come: it can still be confirmed, discounted or lowered, and deleted by the owner if it is the last.
 * Who has only just completed it can still say how.
 */
export const isLockedInstallment = (
  { status, pay_at, completed_at }: Scheduled,
  timeZone?: string,
  now = new Date(),
) => {
  if (status !== 'completed') return false
  const [day, today] = [new Date(pay_at), now].map(moment => onClock(moment, timeZone).day)
  return day < today || (day === today && inSeconds(completed_at ?? pay_at) < inSeconds(now))
}

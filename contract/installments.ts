import { onClock } from './time-zones'

interface Scheduled {
  status: string
  pay_at: Date | string
  completed_at?: Date | string | null
}

export const inSeconds = (moment: Date | string) => Math.floor(new Date(moment).getTime() / 1000)

/**
 * Whether an installment is paid and its day has come. It can then only be confirmed, discounted or reduced; the owner
 * can delete it if it is the last one. Shortly after completing it, the user can still change how it was paid.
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

import { roundMoney, sumMoney } from './money'
import { exactSum, numberOrZero } from './values'

export const propertyTypes = ['land', 'building', 'restaurant', 'other'] as const
export const entityTypes = ['object', 'space', 'room', 'other'] as const
export const reservationStatuses = ['pending', 'busy', 'fulfilled', 'canceled'] as const
export type ReservationStatus = (typeof reservationStatuses)[number]
export const companionGenders = ['male', 'female', 'none'] as const
export type CompanionGender = (typeof companionGenders)[number]

export const mostFloors = 100
export const mostPersons = 100

/** The size of the floor plan and of the smallest box on it, in CSS pixels. */
export const plan = { width: 3840, height: 1920 }
export const leastBox = { width: 150, height: 80 }

/** The box of a place on its floor. Missing values are 0, or the default size. */
export interface EntityLayout {
  x?: number
  y?: number
  width?: number
  height?: number
}

export const between = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** Moves and resizes the box so that it fits into the plan. */
export const withinPlan = ({ x, y, width, height }: EntityLayout): EntityLayout => {
  const size = {
    ...(width && { width: between(width, leastBox.width, plan.width) }),
    ...(height && { height: between(height, leastBox.height, plan.height) }),
  }
  return {
    ...(x !== undefined && { x: between(x, 0, plan.width - (size.width ?? leastBox.width)) }),
    ...(y !== undefined && { y: between(y, 0, plan.height - (size.height ?? leastBox.height)) }),
    ...size,
  }
}

/** Whether a reservation needs its place. After canceling or checking out, others can have it. */
export const holdsPlace = (status: ReservationStatus) => status === 'pending' || status === 'busy'

/** The name of a floor, if it has one. */
export const nameOfFloor = (property: { floor_names?: string[] } | null | undefined, floor: unknown) =>
  property?.floor_names?.[Number(floor) - 1] || undefined

const minute = 60_000
const hour = 60 * minute

type Moment = Date | string

const time = (moment: Moment) => new Date(moment).getTime()

export type TimingClass = 'current' | 'upcoming' | 'passed'

/**
 * Whether a reservation is in the future, is just beginning, or is in the past. For a quarter of an hour after its
 * start, its guests count as arriving.
 */
export const timingOf = (starts_at: Moment, now: Moment): TimingClass => {
  const minutes = Math.trunc((time(starts_at) - time(now)) / minute)
  if (minutes >= 1) return 'upcoming'
  return minutes > -15 ? 'current' : 'passed'
}

interface Priced {
  starts_at?: Moment | null
  ends_at?: Moment | null
  order_amount?: number | null
  /** The price of the place for one hour at the time of the reservation. */
  hourly_price?: number | null
  resources: { tax_amount?: number | null; quantity?: number | null }[]
}

/** The price of the place for the length of a reservation. */
export const priceOfTime = ({ starts_at, ends_at, hourly_price }: Omit<Priced, 'resources'>, currency?: string) => {
  const hours = starts_at && ends_at ? Math.max(0, time(ends_at) - time(starts_at)) / hour : 0
  return roundMoney(hours * numberOrZero(hourly_price), currency)
}

/** The total of a reservation. An amount that was typed replaces the price for its time. */
export const costOfReservation = (reservation: Priced, currency?: string) => {
  const { order_amount, resources } = reservation
  const amount = roundMoney(order_amount ?? priceOfTime(reservation, currency), currency)
  const taxes = resources.map(({ tax_amount, quantity }) => numberOrZero(tax_amount) * numberOrZero(quantity))
  const resources_tax = roundMoney(exactSum(taxes), currency)
  return { amount, resources_tax, total_amount: sumMoney([amount, resources_tax], currency) }
}

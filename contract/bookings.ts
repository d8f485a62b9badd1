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

/** The drawn floor and the smallest box on it, in CSS pixels. */
export const plan = { width: 3840, height: 1920 }
export const leastBox = { width: 150, height: 80 }

/** The box of a place on its floor. What is missing is 0, or the natural size. */
export interface EntityLayout {
  x?: number
  y?: number
  width?: number
  height?: number
}

export const between = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** The box as it fits into the plan. */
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

/** Whoever has canceled or checked out leaves the place to others. */
export const holdsPlace = (status: ReservationStatus) => status === 'pending' || status === 'busy'

/** What a floor has been named, if it has a name. */
export const nameOfFloor = (property: { floor_names?: string[] } | null | undefined, floor: unknown) =>
  property?.floor_names?.[Number(floor) - 1] || undefined

const minute = 60_000
const hour = 60 * minute

type Moment = Date | string

const time = (moment: Moment) => new Date(moment).getTime()

export type TimingClass = 'current' | 'upcoming' | 'passed'

/** How a reservation stands to the clock: for a quarter of an hour after its start its guests are just arriving. */
export const timingOf = (starts_at: Moment, now: Moment): TimingClass => {
  const minutes = Math.trunc((time(starts_at) - time(now)) / minute)
  if (minutes >= 1) return 'upcoming'
  return minutes > -15 ? 'current' : 'passed'
}

interface Priced {
  starts_at?: Moment | null
  ends_at?: Moment | null
  order_amount?: number | null
  /** The price of the place for an hour, as it was when the reservation got it. */
  hourly_price?: number | null
  resources: { tax_amount?: number | null; quantity?: number | null }[]
}

/** What the place costs for the time of a reservation. */
export const priceOfTime = ({ starts_at, ends_at, hourly_price }: Omit<Priced, 'resources'>, currency?: string) => {
  const hours = starts_at && ends_at ? Math.max(0, time(ends_at) - time(starts_at)) / hour : 0
  return roundMoney(hours * numberOrZero(hourly_price), currency)
}

/** What a reservation comes to: an amount that was entered stands in the place of the price for its time. */
export const costOfReservation = (reservation: Priced, currency?: string) => {
  const { order_amount, resources } = reservation
  const amount = roundMoney(order_amount ?? priceOfTime(reservation, currency), currency)
  const taxes = resources.map(({ tax_amount, quantity }) => numberOrZero(tax_amount) * numberOrZero(quantity))
  const resources_tax = roundMoney(exactSum(taxes), currency)
  return { amount, resources_tax, total_amount: sumMoney([amount, resources_tax], currency) }
}

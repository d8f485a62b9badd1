import { dayBeside } from './attendance'
import { exactSum, numberOrZero, sumOf } from './values'

export const confirmationStatuses = ['not_confirmed', 'confirmed', 'cancelled'] as const
export type ConfirmationStatus = (typeof confirmationStatuses)[number]
export const mealPlans = ['no_meal', 'breakfast', 'half_board', 'full_board', 'soft_inclusive'] as const
export type MealPlan = (typeof mealPlans)[number]
export const roomTypes = ['single', 'double', 'triple', 'family'] as const
export type RoomType = (typeof roomTypes)[number]
export const bookingTypes = ['days', 'group'] as const
export type BookingType = (typeof bookingTypes)[number]
export const hotelServices = ['no', 'free'] as const
export const bedKinds = ['big', 'small'] as const
export const roomCategories = [
  'budget',
  'deluxe',
  'deluxe_pool_view',
  'deluxe_half_sea_view',
  'deluxe_sea_view',
  'deluxe_balcony',
  'deluxe_balcony_half_sea_view',
  'deluxe_balcony_sea_view',
] as const

/** The parts of a package. Each is switched on by its own flag. */
export const packageParts = [
  'is_hotel_reservation',
  'is_transportation_reservation',
  'is_internal_trips_reservation',
] as const

interface Parts extends Partial<Record<(typeof packageParts)[number], boolean>> {
  hotel_reservation_status?: string
  transportation_reservation_status?: string
  trips?: { status?: string }[]
}

/** Whether a package has parts, and all of them are canceled. */
export const isCalledOff = (sold: Parts) => {
  const statuses = [
    ...(sold.is_hotel_reservation ? [sold.hotel_reservation_status] : []),
    ...(sold.is_transportation_reservation ? [sold.transportation_reservation_status] : []),
    ...(sold.is_internal_trips_reservation ? (sold.trips ?? []).map(({ status }) => status) : []),
  ]
  return statuses.length > 0 && statuses.every(status => status === 'cancelled')
}

export const mealPrices = [
  'mp_breakfast_price',
  'mp_half_board_price',
  'mp_full_board_price',
  'mp_soft_inclusive_price',
] as const

/** The hotel's price of a meal plan for a whole stay. It is 0 without meals. */
export const mealPlanPrice = (
  hotel: Partial<Record<(typeof mealPrices)[number], number | null>> | null | undefined,
  plan: MealPlan | null | undefined,
) => numberOrZero(hotel?.[`mp_${plan}_price` as (typeof mealPrices)[number]])

export interface Bed {
  name: (typeof bedKinds)[number] | ''
  count: number
}

export const mostBeds = 5
export const mostCopies = 50
export const mostBulkRooms = 500

/** Days in the form "2026-01-10", including both. */
interface PricedRate {
  room_type: string
  starts_at: string
  ends_at: string
  wholesale_price?: number | null
  group_price?: number | null
  /** The price for the caller's teams. */
  price?: { amount: number } | null
}

interface PricedRoom {
  base_price?: number | null
  group_price?: number | null
  days_rule_value?: number | null
  days_rule_date?: string | null
  rates?: PricedRate[]
}

/** The days of arrival and departure. */
export interface StayDays {
  starts_at: string
  ends_at: string
  booking_type?: BookingType | null
}

/** The number of days from one date to another. */
export const daysFrom = (first: string, last: string) => Math.round((Date.parse(last) - Date.parse(first)) / 864e5)

/**
 * The price of a night according to a room's rates: the price for the team, or else the wholesale price, or else the
 * room's own price. The rate for a holiday has priority over the one for the whole year.
 */
export const priceOfDay = (room: PricedRoom, rates: PricedRate[], day: string) => {
  const [rate] = rates
    .filter(({ starts_at, ends_at }) => starts_at <= day && ends_at >= day)
    .sort((one, other) => daysFrom(one.starts_at, one.ends_at) - daysFrom(other.starts_at, other.ends_at))
  return numberOrZero(rate?.price?.amount ?? rate?.wholesale_price ?? room.base_price)
}

/**
 * The prices of a stay's nights, by the day on which each begins. From the date of the room's rule on, a stay by blocks has one
 * price for each block of days, as "2026-01-10+7".
 */
export const pricesOfStay = (room: PricedRoom, roomType: string, stay: StayDays): Record<string, number> => {
  const { starts_at, ends_at, booking_type } = stay
  const rates = (room.rates ?? []).filter(({ room_type }) => room_type === roomType)
  const [block, ruled] = [room.days_rule_value, room.days_rule_date]
  const prices: Record<string, number> = {}
  for (let day = starts_at; day < ends_at;) {
    const inBlock = booking_type === 'group' && ruled && block && day >= ruled
    prices[inBlock ? `${day}+${block}` : day] = inBlock
      ? numberOrZero(rates.findLast(rate => rate.starts_at <= day)?.group_price || room.group_price)
      : priceOfDay(room, rates, dayBeside(day, 1))
    day = dayBeside(day, inBlock ? block : 1)
  }
  return prices
}

/** The price of a stay by days, or by the blocks of days in the room's rule. */
export const computeRoomStayPrice = (...stay: Parameters<typeof pricesOfStay>) =>
  exactSum(Object.values(pricesOfStay(...stay)))

/** Whether the length of a stay fits the blocks of days in which a room can be booked. */
export const isRoomDaysRuleValid = (room: PricedRoom, { starts_at, ends_at, booking_type }: StayDays) => {
  const [block, ruled] = [numberOrZero(room.days_rule_value), room.days_rule_date]
  if (block <= 0) return true
  if (booking_type !== 'group') return Number(ends_at.slice(8, 10)) % block === 0
  return !!ruled && ruled <= starts_at && daysFrom(ruled, ends_at) % block === 0
}

interface PackagedStay {
  room_type: string
  /** Days, or the moments at which they begin at the guests' place. */
  starts_at: string | Date
  ends_at: string | Date
  adults_number?: number | null
  children_number?: number | null
  declined_at?: string | Date | null
}

/** Stays that are canceled hold no room and cost nothing. */
export const heldStays = <Stay extends Pick<PackagedStay, 'declined_at'>>(stays: Stay[]) =>
  stays.filter(({ declined_at }) => !declined_at)

/** Days or moments. A package can contain the hour of arrival. */
interface PackageDates {
  arrives_at?: string | Date | null
  departures_at?: string | Date | null
}

/** The number of rooms and guests of a package, and its rooms as a text: "2 double, 1 single". */
export const countStays = (all: PackagedStay[]) => {
  const stays = heldStays(all)
  const types = [...new Set(stays.map(({ room_type }) => room_type))]
  return {
    rooms_no: stays.length,
    room_type: types.map(type => `${stays.filter(({ room_type }) => room_type === type).length} ${type}`).join(', '),
    adults_no: sumOf(stays, 'adults_number'),
    child_no: sumOf(stays, 'children_number'),
  }
}

const timeOf = (date: string | Date) => new Date(date).getTime()

/**
 * The earliest arrival and the latest departure, of the stays and of the package itself, and the number of nights
 * between them.
 */
const datesOfStays = (all: PackagedStay[], { arrives_at, departures_at }: PackageDates = {}) => {
  const stays = heldStays(all)
  const by = (sign: number) => (one: string | Date, other: string | Date) => sign * (timeOf(one) - timeOf(other))
  const [first] = [...(arrives_at ? [arrives_at] : []), ...stays.map(stay => stay.starts_at)].sort(by(1))
  const [last] = [...(departures_at ? [departures_at] : []), ...stays.map(stay => stay.ends_at)].sort(by(-1))
  // The day on which summer time begins has only 23 hours.
  const nights_no = first && last ? Math.max(0, Math.trunc((timeOf(last) - timeOf(first) + 36e5) / 864e5)) : null
  return { arrives_at: first ?? null, departures_at: last ?? null, nights_no }
}

/** All figures that a package gets from its stays. Its own dates are included. */
export const figuresOfStays = (stays: PackagedStay[], dates?: PackageDates) => ({
  ...countStays(stays),
  ...datesOfStays(stays, dates),
})

/** The states of a stay. The first one that applies is shown. Each is a flag of the record. */
export const stayStates = ['is_canceled', 'is_fully_approved', 'is_due_payment_approve', 'is_24_hour_approve'] as const

/*
 * Turns the value lists of the contract into options, message keys, badges and tones for the hotel
 * pages. The option lists hold message keys instead of translated words, so they can be built once
 * on import. The texts for packages and calendar titles are translated at the call and follow the
 * language of that moment.
 */
import {
  bedKinds,
  bookingTypes,
  confirmationStatuses,
  mealPlans,
  packageParts,
  roomCategories,
  roomTypes,
  stayStates,
  type ConfirmationStatus,
  type MealPlan,
} from '@contract/hotels'
import type { Badge, Tone } from '@/components/list/columns'
import { isolated, t } from '@/core/i18n'
import type { Stay } from './store'

export const roomTypeLabel = (type: string) => `hms.room_type_${type}`
export const roomCategoryLabel = (category: string) => `hms.room_category_${category}`
export const mealPlanLabel = (plan: MealPlan) => (plan === 'no_meal' ? 'hms.no_meal_plan' : `hms.${plan}_plan`)

/** The rooms of a package in the user's language. They are stored as "2 double, 1 single". */
export const roomsText = (rooms: string | null | undefined) =>
  roomTypes.reduce((text, type) => text.replace(type, t(roomTypeLabel(type)).toLowerCase()), rooms ?? '')

/**
 * Keeps the order of the given list. With roomTypeLabel, the value "double" becomes the value
 * "double" with the label "hms.room_type_double".
 */
const labelled = <Value extends string>(values: readonly Value[], labelOf: (value: Value) => string) =>
  values.map(value => ({ value, label: labelOf(value) }))

export const confirmationStatusOptions = labelled(confirmationStatuses, status => `shared.${status}`)
export const mealPlanOptions = labelled(mealPlans, mealPlanLabel)
/**
 * A yes is stored as "free", so code that reads this choice must compare with "free" and not with
 * "yes".
 */
export const yesNoOptions = [
  { value: 'no', label: 'shared.no' },
  { value: 'free', label: 'shared.yes' },
]
export const bookingTypeOptions = labelled(bookingTypes, type => `hms.res_booking_${type}`)
export const roomTypeOptions = labelled(roomTypes, roomTypeLabel)
export const roomCategoryOptions = labelled(roomCategories, roomCategoryLabel)
export const bedOptions = labelled(bedKinds, kind => `hms.${kind}_bed`)

/**
 * Looked up by the names in packageParts, so a part added there needs a label here.
 */
const partLabels = {
  is_hotel_reservation: 'hms.hotel_reservation',
  is_transportation_reservation: 'hms.transportation_reservation',
  is_internal_trips_reservation: 'hms.internal_trips_reservation',
}
export const partOptions = labelled(packageParts, part => partLabels[part])

/**
 * The Record type demands a tone for each confirmation status, so a new status fails the type
 * check until it has one.
 */
export const statusTones: Record<ConfirmationStatus, 'success' | 'primary' | 'danger'> = {
  confirmed: 'success',
  not_confirmed: 'primary',
  cancelled: 'danger',
}
export const statusBadge = (status: ConfirmationStatus): Badge => [`shared.${status}`, statusTones[status]]

/**
 * The keys also decide which fields of a stay the functions below need. Their order has no effect:
 * stayStates decides which state wins.
 */
const stateTones = {
  is_canceled: 'danger',
  is_fully_approved: 'success',
  is_due_payment_approve: 'primary',
  is_24_hour_approve: 'warning',
} as const

type States = Pick<Stay, keyof typeof stateTones>

/** If several states apply to a stay, the first one is shown. */
const stateOfStay = (stay: States) => stayStates.find(state => stay[state])
/**
 * A stay to which no state applies gets the tone of is_24_hour_approve, "warning", although
 * stayBadges returns an empty list for it.
 */
export const stayTone = (stay: States): Tone => stateTones[stateOfStay(stay) ?? 'is_24_hour_approve']
export const stayBadges = (stay: States): Badge[] => {
  const state = stateOfStay(stay)
  return state ? [[`hms.reservation_state_${state}`, stateTones[state]]] : []
}

/** The title of a stay or rate in a calendar. */
export const titleOf = ({ id, room_type }: { id: number; room_type: string }, what: string) =>
  `[${t(roomTypeLabel(room_type))}] ${t(what)} ${isolated(`#${id}`)}`

/*
 * Builds the filter list for reservations from the shared filter catalogue, the store's fetch
 * functions and the fixed status options. Choosing a property hands the record to the caller
 * through `choose`, and the caller passes it back as `property`, from which the floor choices are
 * made.
 */
import {
  choiceFilter,
  dateRangeFilter,
  numberFilter,
  recordFilter,
  refined,
  textFilter,
} from '@/components/filter/catalogue'
import type { Payout, SmartFilterDefinition } from '@/components/filter/definition'
import { customerFilter } from '@/modules/customers/filters'
import { floorOptions, statusOptions } from './options'
import { useBookingsStore, type Property } from './store'

/** The filters for lists of reservations. Floors depend on the chosen property. */
export const reservationFilters = (
  payout: Payout,
  property: Property | undefined,
  choose: (property?: Property) => void,
): SmartFilterDefinition[] => {
  // The pickers receive the store's fetch functions themselves, so building this list requests
  // nothing here.
  const store = useBookingsStore()
  // The floor choices are computed during this call. After another property is chosen, the list
  // must be built again to offer its floors.
  return [
    dateRangeFilter('date_range', 'shared.created_at'),
    textFilter('search', 'pbs.reservation_name'),
    numberFilter('seats', 'pbs.seats'),
    {
      ...recordFilter('property_id', 'pbs.property', store.fetchProperties, { selected: choose }),
      // A floor number belongs to one property. Without this, floor 7 of the old property would
      // still filter the new one.
      onUpdate: chosen => delete chosen.floor,
    },
    refined(choiceFilter('floor', 'pbs.floor', floorOptions(property)), { disabled: !payout.property_id }),
    recordFilter('entity_id', 'pbs.entity', store.fetchEntities),
    customerFilter(),
    { name: 'phone_number', type: 'phone_number', options: { label: 'shared.phone_number' } },
    textFilter('booked_by', 'pbs.booked_by'),
    recordFilter('category_id', 'shared.category', store.fetchReservationCategories),
    choiceFilter('status', 'shared.status', statusOptions),
    dateRangeFilter('start_range', 'shared.starts_at'),
    recordFilter('timed_event_id', 'pbs.timed_event', store.fetchTimedEvents),
  ]
}

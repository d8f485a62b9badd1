/*
 * Builds the filters for hotels, rooms, room types and room categories. Hotels and rooms are
 * searched through the store, while types and categories come from the option lists.
 */
import { choiceFilter, recordFilter, refined } from '@/components/filter/catalogue'
import type { Payout } from '@/components/filter/definition'
import { roomCategoryOptions, roomTypeOptions } from './options'
import { useHmsStore } from './store'

export const hotelFilter = () => recordFilter('hotel_id', 'hms.hotel', useHmsStore().fetchHotels)

/** The rooms of the hotel in the filter panel, or of the given one. */
export const roomFilter = (payout: Payout, hotel?: number) => {
  // A given hotel wins over the one in the panel. With neither, the filter is disabled below,
  // because the address of a room list contains its hotel.
  const hotel_id = hotel ?? payout.hotel_id
  const search = recordFilter('room_id', 'hms.room', (params, options) =>
    useHmsStore().fetchRooms({ ...params, hotel_id }, options),
  )
  return refined(search, { disabled: !hotel_id })
}

export const roomTypeFilter = () => choiceFilter('room_type', 'hms.room_type', roomTypeOptions)
export const roomCategoryFilter = () => choiceFilter('room_category', 'hms.room_category', roomCategoryOptions)

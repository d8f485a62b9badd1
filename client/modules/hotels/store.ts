/*
 * Gathers the collections of the hotel app and the actions that go beyond them in one store.
 * Records that belong to a hotel have placeholders in their path, which the actions fill through
 * under before they send. Other addresses are reached through at, below a collection, or through
 * from, with a full address.
 */
import type { Hotel, ShortHotel } from '@server/modules/hotels/hotels'
import type { FreeRoom } from '@server/modules/hotels/availability'
import type { Package, Trip } from '@server/modules/hotels/packages'
import type { RoomRate, RoomRatePrice } from '@server/modules/hotels/rates'
import type { Room } from '@server/modules/hotels/rooms'
import type { Stay } from '@server/modules/hotels/stay-record'
import type { SupplierRate } from '@server/modules/hotels/supplier-rates'
import type { Sent } from '@server/core/record'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection, type FetchOptions } from '@/core/store'

export type { Hotel, Package, Room, RoomRate, RoomRatePrice, ShortHotel, Stay, SupplierRate, Trip }
export type FoundRoom = Sent<FreeRoom>

/**
 * The braces are filled later: with hotel_id 3, the rooms are found at /hotels/3/rooms.
 */
const ofHotel = (path: string) => ({ path: `/hotels/{hotel_id}/${path}` })

export const useHmsStore = appStore(
  'hms',
  'modules/hms',
  {
    hotels: collection<Hotel>(),
    rooms: collection<Room>(ofHotel('rooms')),
    room_rates: collection<RoomRate>(ofHotel('room-rates')),
    room_rate_prices: collection<RoomRatePrice>(ofHotel('room-rates/{rate_id}/prices')),
    room_reservations: collection<Stay>(ofHotel('room-reservations')),
    rates: collection<SupplierRate>(),
    reservations: collection<Package>(),
  },
  ({ hotels, rooms, room_rates, room_rate_prices, room_reservations, reservations }, app) => {
    // Makes both actions for the stays of a package, which differ in one word of the address.
    // Attaching stay 9 to package 4 sends room_reservation_id 9 to /4/attach-room-reservation
    // below the packages.
    const stayOfPackage = (action: string) => (id: Id, room_reservation_id: Id) =>
      reservations.at(`/${id}/${action}-room-reservation`).store({ room_reservation_id })
    return {
      importHotels: (file: File, extra?: AnyRecord) => hotels.importFile(file, extra),
      importRooms: (file: File, extra: AnyRecord | undefined, hotel_id: Id) =>
        rooms.under({ hotel_id }).importFile(file, extra),
      findRoomAsync: (id: Id) => rooms.findAsync(id),
      // Availability has an address without a hotel, so the path of the rooms collection is
      // replaced and not extended. A hotel can only be given among the params.
      fetchRoomsAvailability: (params: AnyRecord, { dontStore }: FetchOptions = {}) =>
        rooms.from(`${app.address}/rooms/availability`).fetch(params, dontStore),
      duplicateRoom: (hotel_id: Id, id: Id, copies: AnyRecord) =>
        rooms.under({ hotel_id }).send(`/${id}/duplicate`, copies),
      createBulkRoomRate: (hotel_id: Id, rate: AnyRecord) => room_rates.under({ hotel_id }).send('/bulk', rate),
      // The price serves twice, as the source of the path and as the body. It must therefore
      // contain hotel_id and rate_id, or the placeholders stay without a value.
      storeOrRoomRatePrice: (price: AnyRecord) => room_rate_prices.under(price).store(price),
      /** The stays of all hotels, if none is chosen. */
      fetchGlobalRoomReservations: (params: AnyRecord, { dontStore }: FetchOptions = {}) =>
        room_reservations
          .under({ hotel_id: params.hotel_id || 'all' })
          .at('/global')
          .fetch(params, dontStore),
      /** Without a question. */
      releaseRoom: ({ id, hotel_id }: Pick<Stay, 'id' | 'hotel_id'>) =>
        room_reservations.under({ hotel_id }).destroy(id, false),
      attachReservationRoomReservation: stayOfPackage('attach'),
      detachReservationRoomReservation: stayOfPackage('detach'),
      // The id of the package goes into the path and is taken out of the params. The list is
      // wrapped in data, so callers read it as they read a fetched list.
      fetchReservationTrips: async ({ reservation_id, ...params }: AnyRecord) => ({
        data: await reservations.read<Trip[]>(`/${reservation_id}/trips`, params),
      }),
    }
  },
)

/*
 * Defines how hotels are shown, checked and searched, and builds one resource from that. Values
 * sent for a hotel pass through faultsOfHotel together with the stored row, and contacts are
 * handled as lines of the hotel. The smaller shortHotel serves records that refer to a hotel,
 * while pathHotel and ofHotel tie nested paths to one.
 */
import { carriers } from '@contract/carriers'
import { mealPrices } from '@contract/hotels'
import { and, asc, desc, eq, exists } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Context } from '../../core/context'
import { counted, many, only, record, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, type FieldErrors } from '../../core/refusal'
import { enteredBy, equals, matches, resource } from '../../core/resource'
import { checkPlace, countryField, stateField } from '../central/places'
import { contactLines } from '../customers'
import { hotelContacts, hotels, roomRates, stays, type HotelRow } from './tables'

export const path = 'modules/hms'
export const hotelsPath = `${path}/hotels`

const contactRecord = record(hotelContacts)

const hotelRecord = record(hotels, {
  contacts: many(
    () => contactRecord,
    'hotel_id',
    ({ is_primary, id }) => [desc(is_primary), asc(id)],
  ),
  // Picks from the contacts already loaded for each record. They are sorted with primary ones
  // first and then by id, so the lowest id wins if several are marked, and a hotel without a
  // marked contact gets null.
  primary_contact: (_context, _rows, records: { contacts: RecordFrom<typeof contactRecord>[] }[]) =>
    records.map(({ contacts }) => contacts.find(({ is_primary }) => is_primary) ?? null),
  country: countryField(),
  city: stateField('city_id'),
  room_rates_count: counted(roomRates.hotel_id),
  room_reservations_count: counted(stays.hotel_id),
})

export type Hotel = RecordFrom<typeof hotelRecord>

/** Includes the prices of meals, which are needed for the price of a package. */
export const shortHotel = only(record(hotels), ['id', 'name', ...mealPrices])
export type ShortHotel = RecordFrom<typeof shortHotel>

const faultsOfHotel = async (context: Context, hotel: Partial<HotelRow>): Promise<FieldErrors> => {
  // The place check works with state_id, but a hotel keeps that value in city_id. It goes in under
  // one name, and its fault comes back under the other.
  const asked = { ...hotel, state_id: hotel.city_id }
  const { state_id, ...place } = await checkPlace(context, asked, { needed: true })
  return {
    ...faultsOfNegatives(hotel, ['aqua_park_no', ...mealPrices]),
    ...((hotel.stars ?? 0) < 0 || (hotel.stars ?? 0) > 5 ? { stars: 'wrong' } : {}),
    ...place,
    ...(state_id && { city_id: state_id }),
  }
}

export const hotelResource = resource(hotelsPath, hotelRecord, {
  carriers: carriers.hotels,
  fields: [
    'name',
    'stars',
    'address',
    'map_location',
    'branches_count',
    'company_name',
    'country_code',
    'city_id',
    'postal_code',
    'aqua_park_no',
    'line',
    'wifi',
    'beach',
    'parking_state',
    'pets_state',
    'notes',
    ...mealPrices,
  ],
  lines: { contacts: contactLines(hotelContacts, 'hotel_id') },
  search: ['name'],
  where: {
    name: text => matches([hotels.name], text),
    // Without a usable text there is no condition at all. Otherwise exists would still demand some
    // contact and drop hotels that have none.
    contact_name: (text, { db }) => {
      const named = matches([hotelContacts.name], text)
      const own = and(eq(hotelContacts.hotel_id, hotels.id), named)
      return named && exists(db.select({ id: hotelContacts.id }).from(hotelContacts).where(own))
    },
    stars_no: stars => equals(hotels.stars, stars),
  },
  narrowed: 'member_id',
  complete: enteredBy('member_id'),
  // Stored values fill the gaps, so changing only the city is still checked against the stored
  // country.
  check: (context, values, before) => faultsOfHotel(context, { ...before, ...values }),
})

/** Limits records to the hotel in the path. Paths without a hotel are not limited. */
export const ofHotel = (column: PgColumn) => async (context: Context) =>
  'hotel_id' in context.params ? eq(column, (await pathHotel(context)).id) : undefined

export const pathHotel = (context: Context) => hotelResource.row(context, context.params.hotel_id)

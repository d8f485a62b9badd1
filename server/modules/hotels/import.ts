/*
 * Reads hotels, and the rooms of one hotel, from spreadsheets. Each reader first loads what the
 * rows are compared with, then returns a function that turns the cells of one row into values for
 * the resource. That function notes faults in `wrong` under the name of the column, so a row can
 * report several at once.
 */
import { carriers } from '@contract/carriers'
import { bedKinds } from '@contract/hotels'
import { typedNumber } from '@contract/values'
import { eq } from 'drizzle-orm'
import { readerOf, repeats, spreadsheetImport, type Cells } from '../../core/import'
import type { FieldErrors } from '../../core/refusal'
import { placeReader } from '../central/places'
import { contactsIn } from '../customers'
import { hotelResource, hotelsPath, pathHotel } from './hotels'
import { roomResource } from './rooms'
import { hotels, rooms, type HotelRow } from './tables'
import { categoryWords, serviceWords, typeWords } from './texts'

/** Empty cells leave a field at its usual value. */
const given = (cells: Record<string, string>, names: readonly string[], read = (cell: string): unknown => cell) =>
  Object.fromEntries(names.flatMap(name => (cells[name] ? [[name, read(cells[name])]] : [])))

const services = ['wifi', 'beach', 'parking_state', 'pets_state'] as const
const hotelFigures = [
  'stars',
  'aqua_park_no',
  'line',
  'postal_code',
  'map_location',
  'mp_breakfast_price',
  'mp_half_board_price',
  'mp_full_board_price',
  'mp_soft_inclusive_price',
] as const

export const importHotels = spreadsheetImport(`${hotelsPath}/import`, {
  ...carriers.hotels,
  required: ['name', 'address', 'country', 'city', 'contact_name', 'contact_phone'],
  optional: [...hotelFigures, ...services],
  async reader(context) {
    const placeOf = await placeReader(context)
    // A hotel counts as the same only if country, city and name all agree, so a chain may use one
    // name in two cities.
    const place = ({ name, country_code, city_id }: Pick<HotelRow, 'name' | 'country_code' | 'city_id'>) =>
      `${country_code} ${city_id} ${name}`
    // Importing the same file twice must not double the list.
    const isTaken = repeats((await context.db.select().from(hotels)).map(place))
    return (cells: Cells<string>, wrong: FieldErrors) => {
      const errors: FieldErrors = {}
      // A missing city becomes null, as in stored rows. Left undefined, it would give a different
      // key and a repeated hotel would go unnoticed.
      const { country_code, state_id: city_id = null } = placeOf(cells.country, cells.city, errors)
      // The place reader reports a wrong city as province, but the sheet has no such column, so
      // the fault moves to city.
      const { province, ...others } = errors
      Object.assign(wrong, others, province && { city: province })
      if (!cells.contact_name) wrong.contact_name = 'required'
      if (cells.name && country_code && isTaken(place({ name: cells.name, country_code, city_id })))
        wrong.name = 'taken'
      return {
        ...given(cells, ['name', 'address', ...hotelFigures]),
        ...given(cells, services, readerOf(serviceWords)),
        country_code,
        city_id,
        contacts: contactsIn(cells).map(({ contact_phone, ...contact }) => ({
          ...contact,
          contact_phone: { value: contact_phone, country: country_code },
        })),
      }
    }
  },
  into: hotelResource,
})

/**
 * Accepts Latin and Arabic commas as well as semicolons, and drops empty parts: "a, b;;c" gives a,
 * b and c.
 */
const separated = (cell: string) =>
  cell
    .split(/[,،;]/)
    .map(part => part.trim())
    .filter(Boolean)

const roomFigures = [
  'stock',
  'living_room_num',
  'bathroom_num',
  'size',
  'adults_number',
  'children_number',
  'base_price',
  'group_price',
  'days_rule_value',
  'days_rule_date',
] as const

export const importRooms = spreadsheetImport(`${hotelsPath}/{hotel_id}/rooms/import`, {
  ...carriers.hotels,
  required: ['name', 'category'],
  optional: ['room_type', ...roomFigures, 'smoking', 'big_beds', 'small_beds'],
  async reader(context) {
    const { id } = await pathHotel(context)
    const known = await context.db.select().from(rooms).where(eq(rooms.hotel_id, id))
    // Only rooms of this hotel are compared, and the same name may appear under two categories.
    const isTaken = repeats(known.map(({ name, category }) => `${category} ${name}`))
    const categoryNamed = readerOf(categoryWords)
    // Compares with the category as read, not the text of the cell, because stored rooms hold the
    // read form.
    const categoryOf = ({ name, category }: Cells<string>, wrong: FieldErrors) => {
      const found = categoryNamed(category)
      if (name && isTaken(`${found} ${name}`)) wrong.name = 'taken'
      return found
    }
    return (cells: Cells<string>, wrong: FieldErrors) => ({
      ...given(cells, ['name', 'smoking', ...roomFigures]),
      category: categoryOf(cells, wrong),
      ...(cells.room_type && { type: separated(cells.room_type).map(readerOf(typeWords)) }),
      beds: bedKinds.flatMap(name => {
        // A blank cell counts as 0 and adds no bed entry, while an unreadable one is marked wrong.
        // With 2 in big_beds, the entry is { name: 'big', count: 2 }.
        const count = typedNumber(cells[`${name}_beds`] || '0')
        if (count === null) wrong[`${name}_beds`] = 'wrong'
        return count ? [{ name, count }] : []
      }),
    })
  },
  into: roomResource,
})

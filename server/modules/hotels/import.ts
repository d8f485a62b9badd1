import { carriers } from '@contract/carriers'
import { bedKinds } from '@contract/hotels'
import { typedNumber } from '@contract/values'
import { readerOf, spreadsheetImport, type Cells } from '../../core/import'
import type { FieldErrors } from '../../core/refusal'
import { placeReader } from '../central/places'
import { hotelResource, hotelsPath, pathHotel } from './hotels'
import { roomResource } from './rooms'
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
    return (cells: Cells<string>, wrong: FieldErrors) => {
      const errors: FieldErrors = {}
      const { country_code, state_id: city_id } = placeOf(cells.country, cells.city, errors)
      const { province = cells.city ? undefined : 'required', ...others } = errors
      Object.assign(wrong, others, province && { city: province })
      if (!cells.contact_name) wrong.contact_name = 'required'
      const contact_phone = { value: cells.contact_phone, country: country_code }
      return {
        ...given(cells, ['name', 'address', ...hotelFigures]),
        ...given(cells, services, readerOf(serviceWords)),
        country_code,
        city_id,
        contacts: [{ name: cells.contact_name, contact_phone }],
      }
    }
  },
  into: hotelResource,
})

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
    await pathHotel(context)
    return (cells: Cells<string>, wrong: FieldErrors) => ({
      ...given(cells, ['name', 'smoking', ...roomFigures]),
      category: readerOf(categoryWords)(cells.category),
      ...(cells.room_type && { type: separated(cells.room_type).map(readerOf(typeWords)) }),
      beds: bedKinds.flatMap(name => {
        const count = typedNumber(cells[`${name}_beds`] || '0')
        if (count === null) wrong[`${name}_beds`] = 'wrong'
        return count ? [{ name, count }] : []
      }),
    })
  },
  into: roomResource,
})

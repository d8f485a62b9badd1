import { bedKinds } from '@contract/hotels'
import type { Context } from '../../core/context'
import { readerOf, spreadsheetImport, type Cells } from '../../core/import'
import { readValues } from '../../core/input'
import { invalid, type FieldErrors } from '../../core/refusal'
import { insertAll, raiseCreated } from '../../core/rows'
import { placeReader } from '../central/places'
import { readContacts } from '../customers'
import { faultsOfHotel, hotelRecord, hotelsPath, pathHotel } from './hotels'
import { completeRoom, faultsOfRoom, roomRecord } from './rooms'
import { hotelContacts, hotels, rooms } from './tables'
import { categoryWords, flagWords, serviceWords, typeWords } from './texts'

const given = (cells: Record<string, string>, ...names: string[]) =>
  Object.fromEntries(names.flatMap(name => (cells[name] ? [[name, cells[name]]] : [])))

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

const hotelReader = async (context: Context) => {
  const placeOf = await placeReader(context)
  const service = readerOf(serviceWords)
  return async (cells: Cells<string>) => {
    const errors: FieldErrors = {}
    const { country_code, state_id: city_id } = placeOf(cells.country, cells.city, errors)
    if (errors.province) {
      errors.city = errors.province
      delete errors.province
    }
    if (!cells.city) errors.city = 'required'
    if (!cells.contact_name) errors.contact_name = 'required'
    if (Object.keys(errors).length) throw invalid(errors)
    const read = await readValues(
      context,
      hotels,
      ['name', 'address', 'country_code', 'city_id', ...hotelFigures, ...services],
      {
        ...given(cells, 'name', 'address', ...hotelFigures),
        ...Object.fromEntries(services.flatMap(name => (cells[name] ? [[name, service(cells[name])]] : []))),
        country_code,
        city_id,
      },
    )
    const values = read.values as typeof hotels.$inferInsert
    const faults = { ...(await faultsOfHotel(context, values)), ...read.errors }
    if (Object.keys(faults).length) throw invalid(faults)
    const phone = { name: cells.contact_name, contact_phone: { value: cells.contact_phone, country: country_code } }
    return { values: { ...values, member_id: context.member?.id }, contacts: await readContacts(context, [phone]) }
  }
}

export const importHotels = spreadsheetImport(`${hotelsPath}/import`, {
  required: ['name', 'address', 'country', 'city', 'contact_name', 'contact_phone'],
  optional: [...hotelFigures, ...services],
  reader: hotelReader,
  async store(context, read) {
    const stored = await insertAll(
      context,
      hotels,
      read.map(({ values }) => values),
    )
    await insertAll(
      context,
      hotelContacts,
      read.flatMap(({ contacts }, index) =>
        contacts.map(({ id: _, ...contact }) => ({ ...contact, hotel_id: stored[index].id })),
      ),
    )
    await raiseCreated(context, hotelRecord, stored)
  },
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

const roomReader = async (context: Context) => {
  const { id: hotel_id } = await pathHotel(context)
  const [category, type, flag] = [readerOf(categoryWords), readerOf(typeWords), readerOf(flagWords)]
  return async (cells: Cells<string>) => {
    const read = await readValues(context, rooms, ['name', 'category', 'type', 'smoking', 'beds', ...roomFigures], {
      ...given(cells, 'name', ...roomFigures),
      category: category(cells.category),
      ...(cells.room_type && { type: separated(cells.room_type).map(type) }),
      ...(cells.smoking && { smoking: flag(cells.smoking) }),
      beds: bedKinds.flatMap(name =>
        Number(cells[`${name}_beds`]) ? [{ name, count: Number(cells[`${name}_beds`]) }] : [],
      ),
    })
    const values = read.values as typeof rooms.$inferInsert
    completeRoom(values)
    const faults = { ...faultsOfRoom(values), ...read.errors }
    if (Object.keys(faults).length) throw invalid(faults)
    return { ...values, hotel_id }
  }
}

export const importRooms = spreadsheetImport(`${hotelsPath}/{hotel_id}/rooms/import`, {
  required: ['name', 'category'],
  optional: ['room_type', ...roomFigures, 'smoking', 'big_beds', 'small_beds'],
  reader: roomReader,
  async store(context, read) {
    await raiseCreated(context, roomRecord, await insertAll(context, rooms, read))
  },
})

/*
 * Gives the hotel module its wording in English and Arabic, as pairs with English first. Messages
 * are written out here, while names of fields and of room types and categories are looked up in
 * the client's locale files, so both sides use the same words. The lookups run once, when the
 * module loads.
 */
import arabic from '../../../client/locales/ar/hms.json'
import english from '../../../client/locales/en/hms.json'
import { roomCategories, roomTypes } from '@contract/hotels'
import { defineTexts, type Words } from '../../core/texts'

/**
 * Placeholders such as {room} stand in both languages under the same name, so renaming one means
 * changing both texts.
 */
export const texts = defineTexts({
  room_full: [
    '{room} is fully booked on the night of {night}. Please choose other days or another room',
    'لا توجد غرفة متاحة من {room} ليلة {night}. يرجى اختيار أيام أخرى أو غرفة أخرى',
  ],
  more_are_booked: [
    'More than that of {room} are booked for the night of {night}',
    'عدد الحجوزات من {room} ليلة {night} أكبر من ذلك',
  ],
  no_night: ['A stay has at least one night', 'يجب ألا تقل مدة الإقامة عن ليلة واحدة'],
  too_many_nights: ['A stay lasts a year at most', 'لا يمكن أن تزيد مدة الإقامة على سنة'],
  other_hotel: ['This room does not belong to the selected hotel', 'هذه الغرفة لا تتبع الفندق المختار'],
  other_type: ['The room is not offered as this room type', 'الغرفة غير متاحة بهذا النوع'],
  too_many_guests: ['This room takes {count} at most', 'الحد الأقصى لهذه الغرفة {count}'],
  in_other_package: [
    'This room reservation already belongs to another reservation',
    'حجز الغرفة هذا تابع لحجز آخر بالفعل',
  ],
  has_order: [
    'This reservation has a sales order. Please delete the order first',
    'يوجد أمر مبيعات لهذا الحجز. يرجى حذفه أولًا',
  ],
  rooms_of_hotel: ['Please select rooms of this hotel', 'يرجى اختيار غرف من هذا الفندق'],
  too_many_rooms: [
    'Please select up to {count} rooms at once',
    'يرجى اختيار ما لا يزيد على {count} غرفة في المرة الواحدة',
  ],
  one_to_fifty: ['Please ask for 1 to {count} copies', 'يرجى طلب من نسخة واحدة إلى {count} نسخة'],
  without_package: ['N/A', 'غير محدد'],
})

/**
 * The name has to be a key of both locale files, so one that is missing from either fails the type
 * check instead of leaving a language without words.
 */
const named = <Name extends keyof typeof english & keyof typeof arabic>(name: Name) =>
  [english[name], arabic[name]] as const

/**
 * Keys follow the columns, and one entry serves every table with that column, such as
 * `group_price` of rooms and of their rates. The locale key often differs: `pets_state` reads
 * `pets_company`.
 */
export const fieldNames = defineTexts({
  adults_number: named('adults_no'),
  arrives_at: named('arrival_date'),
  base_price: named('base_price'),
  beds: named('beds'),
  children_number: named('child_no'),
  days_rule_value: named('days_rule_value'),
  group_price: named('group_price'),
  hotel_id: named('hotel'),
  meal_plan: named('meal_plan'),
  retail_price: named('retail_price'),
  room_id: named('room'),
  room_type: named('room_type'),
  stars: named('stars'),
  wholesale_price: named('wholesale_price'),
  aqua_park_no: named('aqua_park_no'),
  line: named('line'),
  wifi: named('wifi'),
  beach: named('beach'),
  parking_state: named('parking'),
  pets_state: named('pets_company'),
  mp_breakfast_price: named('breakfast'),
  mp_half_board_price: named('half_board'),
  mp_full_board_price: named('full_board'),
  mp_soft_inclusive_price: named('soft_inclusive'),
  living_room_num: named('living_room_num'),
  bathroom_num: named('bathroom_num'),
  smoking: named('smoking_allowed'),
  days_rule_date: named('days_rule_date'),
  size: named('room_size'),
  big_beds: named('big_bed'),
  small_beds: named('small_bed'),
})

/**
 * The type 'single' becomes the key `room_type_single` and then its pair of words. The cast names
 * a key found in both files to satisfy `named`, so the compiler checks the real key against
 * English only. A new value therefore needs its Arabic entry added with care.
 */
const wordsOf = <Value extends string>(values: readonly Value[], key: (value: Value) => keyof typeof english) =>
  Object.fromEntries(values.map(value => [value, named(key(value) as 'hotel')])) as Record<Value, Words>

/** The names of the types in the cells of a spreadsheet. */
export const typeWords = wordsOf(roomTypes, type => `room_type_${type}`)
export const categoryWords = wordsOf(roomCategories, category => `room_category_${category}`)
/**
 * Only these two values have words, although the type accepts any string as a key.
 */
export const serviceWords: Record<string, Words> = { no: ['No', 'لا'], free: ['Yes', 'نعم'] }

/*
 * Holds the messages and field names of bookings as pairs, English first and Arabic second. Field
 * names that the client already translates are taken from its locale files, so both sides show the
 * same words.
 */
import arabic from '../../../client/locales/ar/pbs.json'
import english from '../../../client/locales/en/pbs.json'
import { defineTexts } from '../../core/texts'

/**
 * Both languages of a message must use the same placeholders, though their order may differ. A
 * reservation without an end has its own message, as there is no {to} to fill in.
 */
export const texts = defineTexts({
  held_until: ['{place} is reserved for {guest} from {from} to {to}', '{place} محجوز باسم {guest} من {from} إلى {to}'],
  held_from: [
    '{place} is reserved for {guest} from {from}, without an end',
    '{place} محجوز باسم {guest} من {from} دون موعد انتهاء',
  ],
  elsewhere: [
    'This unit is not on the selected floor of this property',
    'هذه الوحدة ليست في الطابق المختار من هذا الكيان',
  ],
  no_such_floor: ['This property has no such floor', 'لا يوجد هذا الطابق في الكيان المختار'],
  floors_in_use: [
    'There are still units on floor {floor}. Please move or delete them first',
    'ما زالت هناك وحدات في الطابق {floor}. يرجى نقلها أو حذفها أولًا',
  ],
  still_has_units: [
    'This property still has units. Please delete them first',
    'ما زالت هناك وحدات في هذا الكيان. يرجى حذفها أولًا',
  ],
  still_reserved: [
    '{place} is reserved now or later. Please cancel or move its reservations first',
    '{place} محجوز حاليًا أو في موعد لاحق. يرجى إلغاء حجوزاته أو نقلها أولًا',
  ],
  one_to_hundred: ['{field} must be from 1 to 100', 'يجب أن تكون قيمة حقل {field} من 1 إلى 100'],
  up_to_hundred: ['{field} must be from 0 to 100', 'يجب أن تكون قيمة حقل {field} من 0 إلى 100'],
})

/**
 * Accepts only keys found in both locale files, so a key missing from either one fails type
 * checking.
 */
const named = <Name extends keyof typeof english & keyof typeof arabic>(name: Name) =>
  [english[name], arabic[name]] as const

/**
 * Keys are field names, which may differ from the locale key: floor and floor_number share one.
 */
export const fieldNames = defineTexts({
  base_tax: ['Tax', 'الضريبة'],
  children_count: named('children_count'),
  entity_id: named('entity'),
  floor: named('floor'),
  floor_number: named('floor'),
  floors: named('floors_count'),
  order_amount: named('order_amount'),
  timed_event: named('timed_event'),
})

import type { PermissionKey } from './apps'

// The fields of real estate units and their possible values. Form, messages, spreadsheet and server all use these.

interface Choices<Value extends string = string> {
  values: readonly [Value, ...Value[]]
  /** The message key of a value, or the text itself. */
  textOf: (value: string) => string
}

/** The names of the values are in the real estate texts. Their keys are a prefix followed by the value. */
const choices = <const Value extends string>(prefix: string, ...values: [Value, ...Value[]]): Choices<Value> => ({
  values,
  textOf: value => `real_estates.${prefix}${value}`,
})

const floorTexts: Record<string, string> = {
  basement: 'real_estates.basement',
  0: 'real_estates.ground_floor',
  roof: 'real_estates.roof',
}
const floors = {
  ...choices('', 'basement', '0', '1', '2', '3', '4', '5', '6', '7', '8', '9', '10', 'roof'),
  textOf: (floor: string) => floorTexts[floor] ?? floor,
}

const legalPositions = choices('legal_', 'registered', 'registerable', 'reconciled', 'reconciliation', 'unlicensed')

// prettier-ignore
export const unitChoices = {
  parent_type: choices('parent_', 'people', 'project'),
  type: choices(
    '', 'flat', 'duplex', 'house', 'hotel_apartment', 'villa', 'land', 'roof', 'penthouse', 'basement',
    'gas_station', 'hotel', 'farm', 'gallery', 'shop', 'other',
  ),
  purpose: choices('', 'commercial', 'administrative', 'residential', 'general_purpose'),
  availability_status: choices('', 'available', 'not_available', 'delayed', 'booked', 'delivered'),
  payment_type: { ...choices('', 'cash', 'installment'), textOf: (type: string) => `shared.${type}` },
  finishing_type: choices('finishing_', 'bricks', 'semi_finish', 'luxe', 'high_luxe', 'super_luxe', 'company'),
  legal_position: legalPositions,
  roof_legal_position: legalPositions,
  reconciliation_type: choices('', 'legal', 'reconciled', 'unlicensed'),
  direction_type: choices('direction_type_', 'frontal', 'backward', 'tribal', 'maritime'),
  view: choices(
    'views_', 'none', 'garden', 'narrow_garden', 'street', 'park', 'wide_garden', 'services', 'stream',
  ),
  villa_type: choices('', 'normal_villa', 'private_villa'),
  floor1: floors,
  floor2: floors,
  rent_type: choices('rent_', 'furnished', 'semi_furnished', 'new_law', 'old_law', 'other'),
  rent_target: choices('', 'individuals', 'investors'),
} satisfies Record<string, Choices>

export type ChoiceField = keyof typeof unitChoices
export type UnitType = (typeof unitChoices.type.values)[number]
export type Availability = (typeof unitChoices.availability_status.values)[number]

/** The possible values of a field, if it has a fixed list. For code that handles many fields. */
export const choicesOf = (field: string): Choices | undefined =>
  Object.hasOwn(unitChoices, field) ? unitChoices[field as ChoiceField] : undefined

/** The record has a flag for rented units. Lists and spreadsheets use a "sale type" instead. */
export const saleTypeText = (isRent: unknown) => (isRent ? 'real_estates.for_rent' : 'real_estates.for_sale')

const isOneOf =
  (...types: UnitType[]) =>
  ({ type }: UnitTerms) =>
    types.includes(type as UnitType)
const not =
  (test: (unit: UnitTerms) => boolean): typeof test =>
  unit =>
    !test(unit)

/** The values that decide which fields a unit has. */
interface UnitTerms {
  type?: string | null
  is_rent?: boolean | null
}

const isBuilt = not(isOneOf('gas_station'))
const hasLevels = isOneOf('villa', 'duplex', 'house', 'hotel', 'gallery', 'penthouse')
const liesOnFloor = not(isOneOf('villa', 'duplex', 'house', 'land', 'farm', 'penthouse'))
const isDuplex = isOneOf('duplex')
const isVilla = isOneOf('villa')
const isLet = ({ is_rent }: UnitTerms) => Boolean(is_rent)

export interface UnitField {
  key: string
  /** The default is a text, or a choice if the field has fixed values. */
  kind?: 'number' | 'money' | 'flag' | 'day' | 'moment' | 'text' | 'notes'
  /** Shown beside a number. */
  unit?: string
  required?: boolean
  shown?: (unit: UnitTerms) => boolean
}

const of = (kind: UnitField['kind'], keys: string[], more?: Partial<UnitField>): UnitField[] =>
  keys.map(key => ({ key, kind, ...more }))
const number = (...keys: string[]) => of('number', keys)
const money = (...keys: string[]) => of('money', keys)
const area = (...keys: string[]) => of('number', keys, { unit: 'm²' })
const text = (...keys: string[]) => of(undefined, keys)
const flag = (...keys: string[]) => of('flag', keys)
const when = (shown: UnitField['shown'], fields: UnitField[]) => fields.map(field => ({ ...field, shown }))
const required = (fields: UnitField[]) => fields.map(field => ({ ...field, required: true }))

/** Fields whose label does not have the field's name as its key. */
export const realEstateFieldLabels: Record<string, string> = {
  parent_type: 'real_estates.item_parent_type',
  is_rent: 'real_estates.sale_type',
  floor1: 'real_estates.first_floor',
  floor_size: 'real_estates.first_floor_size',
  floor2: 'real_estates.second_floor',
  floor2_size: 'real_estates.second_floor_size',
  finishing_type: 'real_estates.finishing',
  is_public_contact_info: 'real_estates.contact_info_visibility',
  is_immediate_delivery: 'real_estates.is_immediate_delivery',
}

const otherLabels: Record<string, string> = {
  project_id: 'real_estates.project',
  customer_id: 'real_estates.owner_customer',
  view: 'real_estates.views',
}
const sharedLabels = ['payment_type', 'delivery_date', 'stock', 'commission', 'location', 'notes']

export const unitLabel = (field: string) =>
  realEstateFieldLabels[field] ??
  otherLabels[field] ??
  (sharedLabels.includes(field) ? `shared.${field}` : `real_estates.${field}`)

/** The sections of the form with their fields, in the order in which they are shown everywhere. */
export const unitSections = {
  main: [
    ...required(text('type')),
    ...text('code', 'parent_type', 'project_id', 'purpose'),
    ...flag('is_rent'),
    ...required(money('price')),
    ...money('offer_price'),
    ...required(number('stock')),
    ...text('availability_status'),
    ...of('moment', ['availability_checked_at']),
  ],
  unit_details: [
    ...text('finishing_type', 'legal_position', 'reconciliation_type', 'direction_type', 'view', 'electricity_meters'),
    ...when(isBuilt, number('rooms_count', 'toilets_count', 'living_room_count', 'receptions_parts')),
    ...when(hasLevels, number('levels_count')),
    ...when(liesOnFloor, [...text('floor1'), ...number('floor_apartments_count')]),
  ],
  area_n_land: [
    ...area('area_size', 'internal_area_size'),
    ...money('internal_area_price'),
    ...area('outer_area_size'),
    ...money('outer_area_price'),
    ...area('roof_area_size', 'garden_size'),
    ...of('number', ['loading'], { unit: '%', required: true }),
    ...text('roof_legal_position', 'area_name'),
    ...number('area_number'),
    ...text('piece_number', 'compound_name', 'location'),
  ],
  duplex_info: when(isDuplex, [
    ...text('floor1'),
    ...area('floor_size'),
    ...text('floor2'),
    ...area('floor2_size'),
    ...flag('internal_stairs'),
  ]),
  villa_info: when(isVilla, [...text('villa_type'), ...number('villa_floor_count', 'villa_legal_floor_count')]),
  // prettier-ignore
  unit_services: when(isBuilt, flag(
    'has_elevator', 'has_garage_share', 'has_land_share', 'has_private_entrance', 'has_conditioning', 'has_garden',
    'has_kitchen', 'has_natural_gas', 'has_landline', 'has_internet', 'has_roof',
  )),
  payment_details: [
    ...required(text('payment_type')),
    ...money('first_payment'),
    ...text('payment_info', 'commission'),
    ...of('day', ['delivery_date']),
    ...flag('is_immediate_delivery'),
    ...when(isLet, [
      ...text('rent_type', 'rent_target'),
      ...money('yearly_rent_price', 'yearly_rent_profit'),
      ...number('rent_contract_period'),
    ]),
  ],
  contact_info: [
    ...text('customer_id', 'holder_name', 'holder_phone_number', 'holder_phone_number2'),
    ...text('guard_name', 'guard_phone_number', 'guard_phone_number2'),
    ...flag('is_public_contact_info'),
  ],
  further: [...text('marketing_agent', 'attach_link'), ...of('notes', ['notes'])],
} satisfies Record<string, UnitField[]>

export type UnitSection = keyof typeof unitSections

/** A duplex has its first floor in a separate section. */
export const unitFields = [
  ...new Map(
    Object.values(unitSections)
      .flat()
      .map((field: UnitField) => [field.key, field]),
  ).values(),
]

/** The fields that the form shows for this unit. */
export const fieldsOfUnit = (unit: UnitTerms) =>
  Object.values(unitSections)
    .flat()
    .filter(({ shown }: UnitField) => !shown || shown(unit)) as UnitField[]

/** The contacts of a unit's owner and guard. Not everybody may see them. */
export const contactFields = [
  'customer_id',
  'holder_name',
  'holder_phone_number',
  'holder_phone_number2',
  'guard_name',
  'guard_phone_number',
  'guard_phone_number2',
  'is_public_contact_info',
] as const

// prettier-ignore
export const unitExportColumns = [
  'code', 'project', 'type', 'price', 'sale_type', 'purpose', 'availability_status', 'availability_checked_at',
  'area_name', 'area_size', 'rooms_count', 'toilets_count', 'legal_position', 'holder_name', 'holder_phone_number',
  'guard_name', 'guard_phone_number', 'floor1', 'floor_size', 'floor2', 'floor2_size',
] as const

/** The ends of the sliders in the filters. A slider at its end means that there is no upper limit. */
export const sliderEnds = { price_range: 10_000_000, area_size: 2_000 }

/** With one of these rights, a member can open both projects and units. */
export const viewingKeys: PermissionKey[] = ['real_estates_project_items_view', 'real_estates_projects_view']

export const areaNameGroup = 'real_estates-item-area_name'

export const mostProjectFiles = 3

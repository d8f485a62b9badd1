import { modelClass } from '@contract/models'
import { unitChoices, type ChoiceField } from '@contract/real-estates'
import { text } from 'drizzle-orm/pg-core'
import { code, day, flag, json, moment, money, quantity, ref, table } from '../../core/columns'
import { ownFieldColumns } from '../common/own-fields'
import { customers } from '../customers/tables'
import { members } from '../team/tables'

const amount = () => money().notNull().default(0)
const size = () => quantity().notNull().default(0)
const choice = <Field extends ChoiceField>(field: Field) =>
  text({ enum: unitChoices[field].values as unknown as (typeof unitChoices)[Field]['values'] })

export const realEstateProjects = table(
  'real_estate_projects',
  {
    name: text().notNull(),
    holder_name: text().notNull(),
    owner_phone_number: code(),
    code: text(),
    area_size: size(),
    units_number: size(),
    from_space_size: size(),
    to_space_size: size(),
    operation_company: text().notNull(),
    area_name: text(),
    area_number: quantity(),
    /** Latitude and longitude, separated by a comma. The next two columns contain them as numbers. */
    location: text(),
    geo_latitude: text(),
    geo_longitude: text(),
    facilities: text().notNull(),
  },
  { model: modelClass.realEstateProject },
)

/** Fields that the company adds to its units. */
export const realEstateItemFields = table(
  'real_estate_item_fields',
  ownFieldColumns(['text', 'email', 'number', 'select', 'date']),
)

/** Units: flats, villas, shops and land. */
export const realEstateItems = table(
  'real_estate_items',
  {
    /** The member who has entered it. */
    creator_id: ref(() => members, 'set null'),
    project_id: ref(() => realEstateProjects),
    code: text(),
    type: choice('type').notNull().default('flat'),
    parent_type: choice('parent_type').notNull().default('project'),
    purpose: choice('purpose'),
    is_rent: flag(),

    price: amount(),
    offer_price: amount(),
    /** How many such units exist. Answers contain the number that is left after all orders. */
    stock: quantity().notNull().default(1),
    /** The status that a member has chosen. The status in answers also depends on how many are left. */
    availability_status: choice('availability_status').notNull().default('available'),
    availability_checked_at: moment(),

    finishing_type: choice('finishing_type'),
    legal_position: choice('legal_position'),
    reconciliation_type: choice('reconciliation_type'),
    direction_type: choice('direction_type'),
    view: choice('view').default('none'),
    electricity_meters: text(),
    rooms_count: size(),
    toilets_count: size(),
    living_room_count: quantity(),
    receptions_parts: quantity(),
    levels_count: size(),
    floor_apartments_count: quantity(),

    area_size: size(),
    internal_area_size: size(),
    internal_area_price: amount(),
    outer_area_size: size(),
    outer_area_price: amount(),
    roof_area_size: size(),
    garden_size: size(),
    /** In percent. */
    loading: size(),
    roof_legal_position: choice('roof_legal_position'),
    area_name: text(),
    area_number: quantity(),
    piece_number: text(),
    compound_name: text(),
    /** Latitude and longitude, separated by a comma. */
    location: text(),

    /** The only floor, or the lower floor of a duplex. */
    floor1: choice('floor1'),
    floor_size: quantity(),
    floor2: choice('floor2'),
    floor2_size: quantity(),
    internal_stairs: flag(),
    villa_type: choice('villa_type'),
    villa_floor_count: quantity(),
    villa_legal_floor_count: quantity(),

    has_elevator: flag(),
    has_garage_share: flag(),
    has_land_share: flag(),
    has_private_entrance: flag(),
    has_conditioning: flag(),
    has_garden: flag(),
    has_kitchen: flag(),
    has_natural_gas: flag(),
    has_landline: flag(),
    has_internet: flag(),
    has_roof: flag(),

    payment_type: choice('payment_type').notNull().default('cash'),
    first_payment: money(),
    payment_info: text(),
    commission: text().default('0'),
    delivery_date: day(),
    is_immediate_delivery: flag(),
    rent_type: choice('rent_type'),
    rent_target: choice('rent_target'),
    yearly_rent_price: amount(),
    yearly_rent_profit: amount(),
    rent_contract_period: size(),

    /** The owner. */
    customer_id: ref(() => customers, 'set null'),
    holder_name: text(),
    holder_phone_number: code(),
    holder_phone_number2: code(),
    guard_name: text(),
    guard_phone_number: code(),
    guard_phone_number2: code(),
    is_public_contact_info: flag(),

    marketing_agent: text(),
    attach_link: text(),
    notes: text(),
    custom: json<Record<string, unknown>>().notNull().default({}),
  },
  { model: modelClass.realEstateItem, indexes: [['created_at'], ['availability_status']] },
)

export type ProjectRow = typeof realEstateProjects.$inferSelect
export type UnitRow = typeof realEstateItems.$inferSelect

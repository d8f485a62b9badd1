import {
  amountTypes,
  callTypes,
  confirmationTypes,
  inquiryTypes,
  invoicingPeriods,
  repairTypes,
  responseUnits,
  serviceContractTypes,
  serviceLocations,
  serviceTypes,
  warrantyTypes,
  type Allowance,
} from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import { completeRef, day, flag, json, list, moment, money, quantity, ref, table } from '../../core/columns'
import { customerBranches, customers, type ContactPhone } from '../customers/tables'
import { invoices } from '../invoices/tables'
import { itemCategories, items } from '../items/tables'
import { warehouses } from '../stock/tables'
import { members } from '../team/tables'

/** Counters of devices, for example for black pages. */
export const consumptionCosts = table('afs_consumption_costs', {
  name: text().notNull(),
  unit: text(),
  /** Spare parts have the same prefix, which tells the counter that measures their wear. */
  prefix: text(),
  enabled: flag(true),
})

/** The categories of items that a contract covers. Without any, it covers all items. */
export const coverageTypes = table('afs_coverage_types', { name: text().notNull(), enabled: flag(true) })

export const coverageCategories = table(
  'afs_coverage_categories',
  {
    coverage_type_id: ref(() => coverageTypes, 'cascade').notNull(),
    category_id: ref(() => itemCategories, 'cascade').notNull(),
  },
  { unique: [['coverage_type_id', 'category_id']] },
)

const named = () => ({ name: text().notNull() })

// Pickers find these by name.
export const faults = table('afs_faults', named(), { unique: [['name']] })
export const repairKinds = table('afs_service_types', named(), { unique: [['name']] })
export const visitCategories = table('afs_visit_categories', named(), { unique: [['name']] })

/** A warranty or paid contract of a customer, for devices at his place. */
export const serviceContracts = table(
  'afs_contracts',
  {
    contractable_id: ref(() => customers).notNull(),
    type: text({ enum: serviceContractTypes }).notNull().default('paid_service'),
    coverage_type_id: ref(() => coverageTypes),
    coverage_starts_at: day().notNull(),
    /** The last covered day. Without it the contract never expires. */
    coverage_ends_at: day(),
    /** Whether prices and allowances are for a month or for the whole contract. */
    amount_type: text({ enum: amountTypes }).notNull().default('monthly'),
    invoicing_period: text({ enum: invoicingPeriods }).notNull().default('monthly'),
    representative_id: ref(() => members, 'set null'),
    response_time: integer(),
    response_unit: text({ enum: responseUnits }).notNull().default('hours'),
    visits_count: integer(),
  },
  { model: modelClass.afsServiceContract, indexes: [['created_at']] },
)

export const contractDevices = table('afs_contract_devices', {
  contract_id: ref(() => serviceContracts, 'cascade').notNull(),
  position: integer().notNull(),
  item_id: ref(() => items).notNull(),
  /** The price for one unit and period. */
  cost: money().notNull().default(0),
  /** The serial numbers, one for each unit. */
  device_unit_codes: list(),
  location_coords: text(),
  customer_branch_id: ref(() => customerBranches, 'set null'),
  /** The allowances by the ids of the counters. */
  consumption_costs: json<Record<string, Allowance>>().notNull().default({}),
})

/** Units that were taken out of a contract, and whose last pages still have to be charged. */
export const formerUnits = table('afs_former_units', {
  contract_id: ref(() => serviceContracts, 'cascade').notNull(),
  item_id: ref(() => items, 'cascade').notNull(),
  unit_code: text().notNull(),
  /** The allowances of the unit when it was taken out. */
  consumption_costs: json<Record<string, Allowance>>().notNull().default({}),
  /** The newest service order at that moment. */
  last_order_id: integer().notNull(),
})

/** What a customer asks for: a repair, an installation or parts. */
export const serviceRequests = table(
  'afs_requests',
  {
    serviceable_id: ref(() => customers).notNull(),
    customer_branch_id: ref(() => customerBranches, 'set null'),
    contact_phone: json<ContactPhone>(),
    /** The member who has entered the order. */
    member_id: ref(() => members, 'set null'),
    /** The member to whom the order is assigned. */
    representative_id: ref(() => members, 'set null'),
    type: text({ enum: serviceTypes }).notNull().default('repair'),
    location_type: text({ enum: serviceLocations }).notNull().default('at_client_location'),
    visit_date: moment(),
    contract_id: ref(() => serviceContracts),
    contract_serial_number: text(),
    /** The warranty on the day on which the contract was chosen. */
    warranty_type: text({ enum: warrantyTypes }).notNull().default('no_warranty'),
    warranty_date: day(),
    /** The repair was audited and can no longer change. */
    repaired: flag(),
  },
  { model: modelClass.afsServiceRequest, indexes: [['created_at']] },
)

completeRef(invoices.service_order_id, serviceRequests)

export const requestFaults = table(
  'afs_request_faults',
  {
    request_id: ref(() => serviceRequests, 'cascade').notNull(),
    fault_id: ref(() => faults).notNull(),
  },
  { unique: [['request_id', 'fault_id']] },
)

export const requestDevices = table('afs_request_devices', {
  request_id: ref(() => serviceRequests, 'cascade').notNull(),
  position: integer().notNull(),
  item_id: ref(() => items).notNull(),
  device_unit_codes: list(),
  location_coords: text(),
})

/** The readings of a unit's counters. A counter that nobody has read has 0. */
export const readings = table(
  'afs_readings',
  {
    request_id: ref(() => serviceRequests, 'cascade').notNull(),
    device_id: ref(() => requestDevices, 'cascade').notNull(),
    contract_device_id: ref(() => contractDevices, 'set null'),
    consumption_id: ref(() => consumptionCosts).notNull(),
    unit_code: text().notNull(),
    amount: money().notNull().default(0),
    previous_amount: money().notNull().default(0),
    cost: money().notNull().default(0),
  },
  { indexes: [['unit_code']] },
)

/** The work for a service order, and the parts that were used. */
export const repairs = table(
  'afs_repairs',
  {
    service_id: ref(() => serviceRequests, 'cascade').notNull(),
    repair_type: text({ enum: repairTypes }).notNull().default('client_visit'),
    visit_category_id: ref(() => visitCategories),
    /** The warehouse of the parts. */
    warehouse_id: ref(() => warehouses),
    contact_phone: json<ContactPhone>(),
    repaired_at: moment(),
    labor_cost: money().notNull().default(0),
    /** Kilometers between the nearest device and the nearest place where the technician has saved the visit. */
    distance: quantity(),
    /** The latest warehouse note for the parts. If it was deleted, the storekeeper has denied them. */
    last_note_id: integer(),
  },
  { unique: [['service_id']], indexes: [['created_at']] },
)

export const repairTypeTies = table(
  'afs_repair_types',
  { repair_id: ref(() => repairs, 'cascade').notNull(), type_id: ref(() => repairKinds).notNull() },
  { unique: [['repair_id', 'type_id']] },
)

export const spareParts = table(
  'afs_spare_parts',
  {
    repair_id: ref(() => repairs, 'cascade').notNull(),
    position: integer().notNull(),
    /** The device and the unit for which the part is used. */
    service_device_id: ref(() => requestDevices, 'set null'),
    unit_code: text(),
    prefix: text(),
    item_id: ref(() => items).notNull(),
    quantity: quantity().notNull().default(0),
    price: money().notNull().default(0),
    /** The counter's reading when this part was last changed in this unit. */
    pervious_consumption_amount: money().notNull().default(0),
    is_confirmed: flag(),
    confirmation_type: text({ enum: confirmationTypes }),
    confirm_member_id: ref(() => members, 'set null'),
  },
  { indexes: [['unit_code']] },
)

/** Calls of customers, and their results. */
export const inquiries = table(
  'afs_inquiries',
  {
    member_id: ref(() => members, 'set null'),
    customer_id: ref(() => customers).notNull(),
    call_type: text({ enum: callTypes }).notNull(),
    type: text({ enum: inquiryTypes }).notNull(),
    /** The name, which stays if the list of sub types changes. */
    sub_type: text().notNull(),
    service_id: ref(() => serviceRequests, 'set null'),
    inquiry_content: text(),
    reply: text(),
  },
  { indexes: [['created_at']] },
)

export type ContractRow = typeof serviceContracts.$inferSelect
export type RequestRow = typeof serviceRequests.$inferSelect
export type RepairRow = typeof repairs.$inferSelect
export type SparePart = typeof spareParts.$inferSelect

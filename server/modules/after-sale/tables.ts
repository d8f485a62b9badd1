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

/** Metered counters of devices, such as black pages. */
export const consumptionCosts = table('afs_consumption_costs', {
  name: text().notNull(),
  unit: text(),
  /** By it a spare part names the counter that tells its wear. */
  prefix: text(),
  enabled: flag(true),
})

/** What a contract covers, by categories of items; without any it is all of them. */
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

// Their pickers go by name.
export const faults = table('afs_faults', named(), { unique: [['name']] })
export const repairKinds = table('afs_service_types', named(), { unique: [['name']] })
export const visitCategories = table('afs_visit_categories', named(), { unique: [['name']] })

/** A customer's warranty or paid contract over devices that stand at his place. */
export const serviceContracts = table(
  'afs_contracts',
  {
    contractable_id: ref(() => customers).notNull(),
    type: text({ enum: serviceContractTypes }).notNull().default('paid_service'),
    coverage_type_id: ref(() => coverageTypes),
    coverage_starts_at: day().notNull(),
    /** The last covered day. Without it a contract never expires. */
    coverage_ends_at: day(),
    /** Whether prices and allowances are those of a month or of the whole contract. */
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
  /** For one unit and period. */
  cost: money().notNull().default(0),
  /** Serial numbers: as many as there are units. */
  device_unit_codes: list(),
  location_coords: text(),
  customer_branch_id: ref(() => customerBranches, 'set null'),
  /** By the id of their counter. */
  consumption_costs: json<Record<string, Allowance>>().notNull().default({}),
})

/** Units that were taken out of a contract, whose last pages are still to be charged. */
export const formerUnits = table('afs_former_units', {
  contract_id: ref(() => serviceContracts, 'cascade').notNull(),
  item_id: ref(() => items, 'cascade').notNull(),
  unit_code: text().notNull(),
  /** As they were granted until then. */
  consumption_costs: json<Record<string, Allowance>>().notNull().default({}),
  /** The newest service order of that moment. */
  last_order_id: integer().notNull(),
})

/** What a customer asks for: a repair, an installation or parts. */
export const serviceRequests = table(
  'afs_requests',
  {
    serviceable_id: ref(() => customers).notNull(),
    customer_branch_id: ref(() => customerBranches, 'set null'),
    contact_phone: json<ContactPhone>(),
    /** Who has taken it. */
    member_id: ref(() => members, 'set null'),
    /** Who serves it. */
    representative_id: ref(() => members, 'set null'),
    type: text({ enum: serviceTypes }).notNull().default('repair'),
    location_type: text({ enum: serviceLocations }).notNull().default('at_client_location'),
    visit_date: moment(),
    contract_id: ref(() => serviceContracts),
    contract_serial_number: text(),
    /** Both as they were on the day on which the contract was attached. */
    warranty_type: text({ enum: warrantyTypes }).notNull().default('no_warranty'),
    warranty_date: day(),
    /** The repair has been audited, and stays as it is. */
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

/** What the counters of a unit showed. Those that nobody has read show 0. */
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

/** What was done for a request, and with which parts. */
export const repairs = table(
  'afs_repairs',
  {
    service_id: ref(() => serviceRequests, 'cascade').notNull(),
    repair_type: text({ enum: repairTypes }).notNull().default('client_visit'),
    visit_category_id: ref(() => visitCategories),
    /** Where its parts come from. */
    warehouse_id: ref(() => warehouses),
    contact_phone: json<ContactPhone>(),
    repaired_at: moment(),
    labor_cost: money().notNull().default(0),
    /** Kilometers between the nearest device and the nearest place from which a visit was saved. */
    distance: quantity(),
    /** The latest note of its parts. Where it is gone, the storekeeper has denied them. */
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
    /** The device and the unit into which it goes. */
    service_device_id: ref(() => requestDevices, 'set null'),
    unit_code: text(),
    prefix: text(),
    item_id: ref(() => items).notNull(),
    quantity: quantity().notNull().default(0),
    price: money().notNull().default(0),
    /** What the counter showed when this part was last changed in this unit. */
    pervious_consumption_amount: money().notNull().default(0),
    is_confirmed: flag(),
    confirmation_type: text({ enum: confirmationTypes }),
    confirm_member_id: ref(() => members, 'set null'),
  },
  { indexes: [['unit_code']] },
)

/** Calls of customers, and what came of them. */
export const inquiries = table(
  'afs_inquiries',
  {
    member_id: ref(() => members, 'set null'),
    customer_id: ref(() => customers).notNull(),
    call_type: text({ enum: callTypes }).notNull(),
    type: text({ enum: inquiryTypes }).notNull(),
    /** A name, which stays when the list of sub types changes. */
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

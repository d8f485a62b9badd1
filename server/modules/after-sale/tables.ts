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
import { sql } from 'drizzle-orm'
import { integer, text } from 'drizzle-orm/pg-core'
import {
  completeRef,
  day,
  flag,
  json,
  list,
  moment,
  money,
  olderRows,
  quantity,
  ref,
  secret,
  table,
} from '../../core/columns'
import { customerBranches, customers, type ContactPhone } from '../customers/tables'
import { invoiceItems, invoices } from '../invoices/tables'
import { itemCategories, items } from '../items/tables'
import { warehouses } from '../stock/tables'
import { members } from '../team/tables'

/** Kinds of counters that devices have, such as black pages. */
export const consumptionCosts = table('afs_consumption_costs', {
  name: text().notNull(),
  unit: text(),
  /** A spare part with the same prefix wears out by this counter. */
  prefix: text(),
  enabled: flag(true),
})

/** What a contract covers: the items of some categories, or all items if there are none. */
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

// People find these by their names in pickers.
export const faults = table('afs_faults', named(), { unique: [['name']] })
export const repairKinds = table('afs_service_types', named(), { unique: [['name']] })
export const visitCategories = table('afs_visit_categories', named(), { unique: [['name']] })

/** A customer's warranty or paid service contract for devices at his place. */
export const serviceContracts = table(
  'afs_contracts',
  {
    contractable_id: ref(() => customers).notNull(),
    type: text({ enum: serviceContractTypes }).notNull().default('paid_service'),
    coverage_type_id: ref(() => coverageTypes),
    coverage_starts_at: day().notNull(),
    /** The last covered day. Without one, the contract never expires. */
    coverage_ends_at: day(),
    /** Whether prices and allowances are for each month or for the whole contract. */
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
  /** The serial numbers of the units, one for each. */
  device_unit_codes: list(),
  location_coords: text(),
  customer_branch_id: ref(() => customerBranches, 'set null'),
  /** What the contract grants on each counter, by the id of the counter. */
  consumption_costs: json<Record<string, Allowance>>().notNull().default({}),
})

/** Units that were taken out of a contract. The next invoice still charges what they have used until then. */
export const formerUnits = table('afs_former_units', {
  contract_id: ref(() => serviceContracts, 'cascade').notNull(),
  item_id: ref(() => items, 'cascade').notNull(),
  unit_code: text().notNull(),
  /** What the contract granted on their counters. */
  consumption_costs: json<Record<string, Allowance>>().notNull().default({}),
  /** The newest service order at that moment. */
  last_order_id: integer().notNull(),
})

/** Service orders: customers ask for a repair, an installation or spare parts. */
export const serviceRequests = table(
  'afs_requests',
  {
    serviceable_id: ref(() => customers).notNull(),
    customer_branch_id: ref(() => customerBranches, 'set null'),
    contact_phone: json<ContactPhone>(),
    /** The member who took the order. */
    member_id: ref(() => members, 'set null'),
    /** The member who serves the customer. */
    representative_id: ref(() => members, 'set null'),
    type: text({ enum: serviceTypes }).notNull().default('repair'),
    location_type: text({ enum: serviceLocations }).notNull().default('at_client_location'),
    visit_date: moment(),
    contract_id: ref(() => serviceContracts),
    contract_serial_number: text(),
    /** This and `warranty_date` are fixed when the contract is attached. */
    warranty_type: text({ enum: warrantyTypes }).notNull().default('no_warranty'),
    warranty_date: day(),
    /** The repair has been confirmed, and cannot be changed any more. */
    repaired: flag(),
  },
  { model: modelClass.afsServiceRequest, indexes: [['created_at']] },
)

completeRef(invoices.service_order_id, serviceRequests)
completeRef(invoiceItems.service_order_id, serviceRequests)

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

/** Counter readings of a unit. Counters that nobody has read have a row with 0. */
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
    /** Whether it shows less than the last reading because the counter was replaced. */
    is_new_counter: flag(),
    cost: money().notNull().default(0),
  },
  { indexes: [['unit_code']] },
)

/** What was done for a service order. */
export const repairs = table(
  'afs_repairs',
  {
    service_id: ref(() => serviceRequests, 'cascade').notNull(),
    repair_type: text({ enum: repairTypes }).notNull().default('client_visit'),
    visit_category_id: ref(() => visitCategories),
    /** The warehouse from which its parts come. */
    warehouse_id: ref(() => warehouses),
    contact_phone: json<ContactPhone>(),
    repaired_at: moment(),
    labor_cost: money().notNull().default(0),
    /** Kilometers from the nearest device to the nearest place from which the repair was saved. */
    distance: quantity(),
    /** The latest delivery note of its parts. If it was canceled or deleted, the storekeeper has denied them. */
    last_note_id: integer(),
    /**
     * Only for data from before 2026-12-30: its parts were handed out before invoices named service orders, so nobody knows
     * whether one bills them.
     */
    is_older: secret(
      olderRows(
        flag(),
        sql`exists (select from stock_transactions note where note.tenant_id = afs_repairs.tenant_id
          and reference_type = ${modelClass.afsServiceRequest} and reference_id = service_id and state = 'completed')`,
      ),
    ),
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
    /** This and `unit_code` name the device and its unit in which the part is built in. */
    service_device_id: ref(() => requestDevices, 'set null'),
    unit_code: text(),
    prefix: text(),
    item_id: ref(() => items).notNull(),
    quantity: quantity().notNull().default(0),
    price: money().notNull().default(0),
    /** The counter reading at which the same part was last changed in this unit. */
    pervious_consumption_amount: money().notNull().default(0),
    is_confirmed: flag(),
    confirmation_type: text({ enum: confirmationTypes }),
    confirm_member_id: ref(() => members, 'set null'),
  },
  { indexes: [['unit_code']] },
)

/** Calls with customers and their results. */
export const inquiries = table(
  'afs_inquiries',
  {
    member_id: ref(() => members, 'set null'),
    customer_id: ref(() => customers).notNull(),
    call_type: text({ enum: callTypes }).notNull(),
    type: text({ enum: inquiryTypes }).notNull(),
    /** The name of the sub type, so that it stays when the list of sub types changes. */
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

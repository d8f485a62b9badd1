import { roundMoney } from './money'
import { numberOrZero } from './values'

export const serviceContractTypes = ['warranty', 'paid_service'] as const
export const amountTypes = ['monthly', 'full'] as const
export const invoicingPeriods = ['monthly', 'quarter'] as const
export const responseUnits = ['hours', 'days'] as const
/** Ten years. Times beyond that are typing errors, and dates cannot be worked out from them. */
export const longestResponse = { hours: 87_600, days: 3650 } as const

export const serviceTypes = ['repair', 'installation', 'repair_parts'] as const
export const serviceLocations = ['at_center', 'at_client_location'] as const
export const warrantyTypes = ['in_warranty', 'contract', 'no_warranty'] as const
export const repairTypes = ['at_center', 'client_visit', 'remotely'] as const
export const confirmationTypes = ['charged', 'free'] as const
export const sparePartsStatuses = ['pending', 'ordered', 'denied', 'confirmed', 'received'] as const
export type SparePartsStatus = (typeof sparePartsStatuses)[number]

export const callTypes = ['incoming', 'outgoing'] as const
export const inquiryTypes = ['sales', 'after_sale'] as const
export type InquiryType = (typeof inquiryTypes)[number]

/** The lists of sub types for each type of inquiry. */
export const inquiryGroups = { sales: 'afs_inquiry_sale_types', after_sale: 'afs_inquiry_after_sale_types' } as const

type Figure = number | string | null

/** What a contract grants on one counter: the amount in each period, and the cost of each page or the like beyond that. */
export interface Allowance {
  amount?: Figure
  free_amount?: Figure
  cost?: Figure
}

interface Coverage {
  type: string
  coverage_starts_at?: string | null
  /** The last covered day. */
  coverage_ends_at?: string | null
}

/** Takes days in the form "2026-03-31". */
export const isExpiredOn = ({ coverage_ends_at }: Pick<Coverage, 'coverage_ends_at'>, today: string) =>
  Boolean(coverage_ends_at && coverage_ends_at < today)

/** Whether a contract covers repairs on this day. Its cover may begin later. */
export const coversOn = ({ coverage_starts_at: from, ...contract }: Omit<Coverage, 'type'>, today: string) =>
  !(from && from > today) && !isExpiredOn(contract, today)

/** What a service order gets from the contract that is attached to it on this day. */
export const warrantyUnder = (contract: Coverage | null | undefined, today: string) => ({
  warranty_type:
    !contract || !coversOn(contract, today)
      ? ('no_warranty' as const)
      : contract.type === 'warranty'
        ? ('in_warranty' as const)
        : ('contract' as const),
  warranty_date: contract?.coverage_starts_at ?? null,
})

const beyond = (used: number, { amount, free_amount }: Allowance, months = 1) =>
  Math.max(0, used - (numberOrZero(amount) + numberOrZero(free_amount)) * months)

/**
 * A hint during the visit at what a reading could cost. It compares what was used since the previous reading with the allowance
 * of one period. Only the invoice knows all readings of its months.
 */
export const excessHint = (
  { amount, previous_amount }: { amount: Figure; previous_amount: number },
  allowance: Allowance = {},
) => Math.max(0, beyond(numberOrZero(amount) - previous_amount, allowance) * numberOrZero(allowance.cost))

interface InvoicingTerms {
  amount_type?: string | null
  invoicing_period?: string | null
}

/** By how much prices and allowances are multiplied: a monthly contract can be invoiced for three months at once. */
export const periodsInvoiced = ({ amount_type, invoicing_period }: InvoicingTerms) =>
  amount_type === 'monthly' && invoicing_period === 'quarter' ? 3 : 1

/** What a unit has used on one counter since the last invoice. */
export interface Used {
  unit_code: string
  consumption_id: number
  contract_device_id: number | null
  amount: number
  name?: string | null
  /** What the contract granted on the counter. Used if the device has been removed from the contract. */
  details?: Allowance
}

interface Counter {
  name?: string | null
  details?: Allowance & { consumption_cost_id?: number }
}

type InvoicedItem = { id: number; name?: string | null } | null

export interface InvoicedDevice {
  id?: unknown
  item?: InvoicedItem
  cost?: Figure
  device_unit_codes?: string[] | null
  customer_branch_id?: number | null
  consumption_costs?: Counter[]
}

interface InvoicedContract extends InvoicingTerms {
  /** The period whose price the invoice charges. Null if all of them have been charged. */
  open_period?: { starts_at: string | null; ends_at: string | null } | null
  /** What each unit has used since the last invoice. Includes units that were taken out of the contract. */
  invoiceable_service_order?: {
    devices: { item_id: number | null; item?: InvoicedItem; consumption_costs: Used[] }[]
  } | null
}

const invoiceLine = (item_id: number | undefined, name: string, price: number, quantity: number) => {
  return {
    item_id,
    name,
    price,
    currency_price: price,
    quantity,
    amount: 0,
    cost: 0,
    tax_value: 0,
    discount_value: 0,
    currency_amount: 0,
    currency_cost: 0,
    currency_discount_amount: 0,
    currency_rate: 1,
    currency_tax_amount: 0,
  }
}

/**
 * The lines of a contract's invoice: one for each device, if its price is still to be charged, followed by one for each of
 * its counters on which units have used more than their allowance. Each unit has the whole allowance. Devices that have been
 * removed from the contract come last.
 */
export const contractInvoiceLines = (
  contract: InvoicedContract,
  devices: InvoicedDevice[],
  extraCostOf: string,
  branch?: { id: number } | null,
  currency?: string | null,
) => {
  const months = periodsInvoiced(contract)
  const served = contract.invoiceable_service_order?.devices ?? []
  const nameOf = (item: InvoicedItem | undefined) => item?.name || 'UNKNOWN'

  const extraLines = (item: InvoicedItem | undefined, used: Used[], counters: Counter[]) =>
    counters
      .flatMap(({ name, details = {} }) => {
        const id = details.consumption_cost_id
        const excess = used
          .filter(({ consumption_id }) => consumption_id === id)
          .reduce((sum, { amount }) => sum + beyond(numberOrZero(amount), details, months), 0)
        const cost = numberOrZero(details.cost) * excess
        return id && cost > 0 ? [{ id, name, cost }] : []
      })
      .sort((one, other) => one.id - other.id)
      .map(({ name, cost }) => ({
        ...invoiceLine(
          item?.id,
          name ? `${nameOf(item)} (${extraCostOf} ${name})` : nameOf(item),
          roundMoney(cost, currency),
          1,
        ),
        is_excess: true,
      }))

  const priceLine = ({ item, cost, device_unit_codes }: InvoicedDevice) => ({
    ...invoiceLine(
      item?.id,
      nameOf(item),
      roundMoney(numberOrZero(cost) * months, currency),
      device_unit_codes?.length ?? 0,
    ),
    is_excess: false,
  })

  const lines = devices
    .filter(({ customer_branch_id }) => !branch || customer_branch_id === branch.id)
    .flatMap(({ id, item, consumption_costs = [], ...device }) => [
      ...(contract.open_period === null ? [] : [priceLine({ item, ...device })]),
      ...extraLines(
        item,
        served
          .filter(({ item_id }) => item_id === item?.id)
          .flatMap(device => device.consumption_costs.filter(({ contract_device_id }) => contract_device_id === id)),
        consumption_costs,
      ),
    ])
  if (branch) return lines

  const isGone = (item_id: number | null, { contract_device_id }: Used) =>
    !devices.some(({ id, item }) => id === contract_device_id && item?.id === item_id)
  const ofFormer = served.flatMap(({ item_id, item, consumption_costs }) =>
    consumption_costs
      .filter(used => isGone(item_id, used))
      .flatMap(used =>
        extraLines(
          item,
          [used],
          [{ name: used.name, details: { ...used.details, consumption_cost_id: used.consumption_id } }],
        ),
      ),
  )
  return [...lines, ...ofFormer]
}

interface ReadRow {
  unit_code: string
  consumption_id: number
  amount: Figure
}

/** The reading that shows how worn a part is: that of the counter with its prefix, or else the last one of its unit. */
export const wearReading = <Row extends ReadRow>(
  readings: Row[],
  unit_code: string | null | undefined,
  prefix: string | null | undefined,
  prefixOf: (consumption_id: number) => string | null | undefined,
) => {
  const ofUnit = readings.filter(row => row.unit_code === unit_code)
  return (prefix && ofUnit.find(row => prefixOf(row.consumption_id) === prefix)) || ofUnit.at(-1)
}

/** How much of a part's lifetime has passed since it was last changed, in percent. */
export const wearPercent = (reading: unknown, lastChange: unknown, lifetime: unknown) => {
  if (!numberOrZero(lastChange)) return 0
  if (!numberOrZero(lifetime)) return 100
  return ((numberOrZero(reading) - numberOrZero(lastChange)) / numberOrZero(lifetime)) * 100
}

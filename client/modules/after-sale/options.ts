/*
 * Turns the types and states of after-sale records into options, labels and badges, and checks the
 * dates of contracts against today. The labels are translation keys, not finished text. Contract
 * dates are cut to their first ten characters, so that they have the same YYYY-MM-DD form as the
 * value of today.
 */
import {
  coversOn,
  isExpiredOn,
  repairTypes,
  serviceLocations,
  serviceTypes,
  sparePartsStatuses,
  type SparePartsStatus,
} from '@contract/after-sale'
import dayjs from 'dayjs'
import type { Badge } from '@/components/list/columns'

/**
 * Object.entries gives its keys back as plain strings, so the cast restores the exact values. The
 * options keep the order in which the table is written.
 */
const labelled = <Value extends string>(labels: Record<Value, string>) =>
  (Object.entries(labels) as [Value, string][]).map(([value, label]) => ({ value, label }))

const warrantyLabels = {
  in_warranty: 'afs.in_warranty',
  contract: 'afs.aftersale_warranty_type_contract',
  no_warranty: 'afs.no_warranty',
}
export const afsWarrantyTypeOptions = () => labelled(warrantyLabels)
export const warrantyLabel = (type: keyof typeof warrantyLabels) => warrantyLabels[type]

const locationLabels: Record<(typeof serviceLocations)[number], string> = {
  at_center: 'afs.in_house',
  at_client_location: 'afs.at_client_location',
}
export const afsLocationTypeOptions = () => labelled(locationLabels)

export const serviceTypeOptions = serviceTypes.map(value => ({ value, label: `afs.service_type_${value}` }))
export const repairTypeOptions = repairTypes.map(value => ({ value, label: `afs.${value}` }))

/**
 * Worked out anew at each call, so a page left open past midnight gets the new day the next time
 * it asks.
 */
export const today = () => dayjs().format('YYYY-MM-DD')

/** Compares with the date on this device. */
export const isContractExpired = (contract: { coverage_ends_at?: string | null }) =>
  isExpiredOn({ coverage_ends_at: contract.coverage_ends_at?.slice(0, 10) }, today())

/** The same for a contract that may also begin later. */
export const coversToday = (contract: { coverage_starts_at?: string | null; coverage_ends_at?: string | null }) =>
  coversOn(
    {
      coverage_starts_at: contract.coverage_starts_at?.slice(0, 10),
      coverage_ends_at: contract.coverage_ends_at?.slice(0, 10),
    },
    today(),
  )

const partsTones: Record<SparePartsStatus, Badge[1]> = {
  pending: 'light',
  ordered: 'primary',
  denied: 'danger',
  confirmed: 'warning',
  received: 'success',
}
/**
 * The status 'ordered' gives the label afs.rsis_ordered in the tone primary. An empty, null or
 * missing status gives the dark badge for unknown.
 */
export const partsBadge = (status?: string | null): Badge =>
  status ? [`afs.rsis_${status}`, partsTones[status as SparePartsStatus]] : ['shared.unknown', 'dark']

export const partsStatusLabels = Object.fromEntries(sparePartsStatuses.map(status => [status, `afs.rsis_${status}`]))

/** With more serial numbers than this, a line shows a warning, because it is hard to read. */
export const mostUnitCodes = 5

/*
 * Adds collections for custody properties and employee custodies to a store, with no actions of
 * their own.
 */
import type { HrCustodyProperty, HrEmployeeCustody } from '@server/modules/people/custodies'
import { collection, storePart } from '@/core/store'

export type { HrCustodyProperty, HrEmployeeCustody }

export const custodiesPart = storePart({
  custody_properties: collection<HrCustodyProperty>(),
  employee_custodies: collection<HrEmployeeCustody>(),
})

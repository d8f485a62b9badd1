/*
 * Joins the parts of the CRM into a single store under a common path. The parts come from the
 * folders of their features, except the one for locations, which is defined here. A new part
 * belongs to the store only once it is added to the list.
 */
import type { MemberLocationRecord } from '@server/modules/locations'
import { collection, joinedStore, storePart } from '@/core/store'
import { callsPart } from './calls/store'
import { complaintsPart } from './complaints/store'
import { callLogsPart } from './dial/store'
import { leadsPart } from './leads/store'
import { plansPart } from './plans/store'
import { projectsPart } from './projects/store'
import { supplierQuotationsPart } from './supplier-quotations/store'
import { quotationsPart } from './quotations/store'
import { targetsPart } from './targets/store'

/**
 * Passed on so that code using the store can take the type from the same place.
 */
export type { MemberLocationRecord }

const locationsPart = storePart({ member_location_records: collection<MemberLocationRecord>({ listUpdate: false }) })

/** Each part of the CRM defines its collections in its own folder. */
// prettier-ignore
export const useCrmStore = joinedStore('crm', 'modules/crm', [
  locationsPart,
  callsPart,
  callLogsPart,
  plansPart,
  leadsPart,
  targetsPart,
  complaintsPart,
  projectsPart,
  supplierQuotationsPart,
  quotationsPart,
])

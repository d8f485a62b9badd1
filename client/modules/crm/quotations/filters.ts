/*
 * Lists the filters for quotations in a fixed order. It is a function of the current filter
 * values, because one filter depends on another: the range of acceptance dates goes with the
 * status 'accepted'. Filters for customers, items and projects come from their own modules, and
 * the others are put together from the shared catalogue.
 */
import { quotationGroups } from '@contract/quotations'
import { allOrOneOf, choiceFilter, dateRangeFilter, refined, shownIf, textFilter } from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import type { AnyRecord } from '@/core/crud'
import { customerFilter, namesFilter } from '@/modules/customers/filters'
import { itemCategoryFilter } from '@/modules/items/filters'
import { projectFilter } from '../projects/filters'
import { customerQuotationStatusOptions } from './statuses'

/**
 * Of the current values only the status matters here, so a change of another filter leaves these
 * definitions the same.
 */
export const quotationFilters = ({ status }: AnyRecord): SmartFilterDefinition[] => [
  dateRangeFilter(),
  refined(textFilter('id', 'shared.id'), { type: 'number' }),
  customerFilter(),
  { name: 'phone_number', type: 'phone_number', options: { label: 'shared.phone_number' } },
  projectFilter(),
  choiceFilter('status', 'shared.status', customerQuotationStatusOptions),
  shownIf(status === 'accepted', dateRangeFilter('accepted_date_range', 'crm.acceptation_date_range')),
  textFilter('item_brand', 'shared.brand'),
  textFilter('item_code', 'shared.item_code'),
  itemCategoryFilter(),
  namesFilter('tag', 'shared.tag', quotationGroups.tag),
  dateRangeFilter('approved_date_range', 'shared.approved_date_range'),
  allOrOneOf('approval', 'shared.approval', { approved: 'shared.approved', not_approved: 'shared.not_approved' }),
]

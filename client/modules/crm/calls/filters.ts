/*
 * Builds the filter definitions for lists of calls, from single filters up to the shared set in
 * `commonCallFilters`. Each function returns a new definition and keeps no state. The status
 * filters also need the current filter values, since the choices for the second depend on the
 * first, so they must be built again when those values change.
 */
import { callResultOptions } from '@contract/crm'
import { choiceFilter, countryFilter, dateRangeFilter, numberFilter } from '@/components/filter/catalogue'
import type { Payout, SmartFilterDefinition } from '@/components/filter/definition'
import { localName } from '@/core/i18n'
import type { CustomerClass } from '@/core/stores/shared-resources'
import { tagsFilter } from '@/modules/customers/filters'

/**
 * The value is undefined and not 0, because 0 is a real choice in the filters below, such as calls
 * as opposed to visits. Code that handles these values must tell the two apart.
 */
const all = { label: 'shared.all', value: undefined }

/**
 * Options without a value are left out, as they name no result to search for. The cast is needed
 * because `filter` with this condition does not narrow the type of `value`. Pass another `name` to
 * send the choice under a different parameter.
 */
export const callResultFilter = (name = 'result') =>
  choiceFilter(
    name,
    'crm.result',
    callResultOptions.filter(({ value }) => value) as { label: string; value: string }[],
    {
      filterable: true,
    },
  )

export const actionTypeFilter = () =>
  choiceFilter('is_visit', 'crm.action_type', [all, { label: 'crm.call', value: 0 }, { label: 'crm.visit', value: 1 }])

/** Finds a customer's first action or all later ones. With `last`, also his last one. */
export const callOrderFilter = ({ last = false } = {}) =>
  choiceFilter('master_call_only', 'shared.call_order', [
    all,
    { label: 'crm.master_call', value: 1 },
    { label: 'crm.follow_call', value: 0 },
    ...(last ? [{ label: 'crm.last_action', value: 'last_action' }] : []),
  ])

export const waitListedFilter = () =>
  choiceFilter('wait_listed', 'crm.wait_listed', [
    all,
    { label: 'shared.yes', value: 1 },
    { label: 'shared.no', value: 0 },
  ])

export const switchFilter = (name: string, label: string): SmartFilterDefinition => ({
  name,
  type: 'checkbox',
  options: { label, checkbox: { switch: true } },
})

/**
 * `hidden` is handed on as an option and does not remove the definition, so the filter keeps its
 * place in the list either way.
 */
export const companyNameFilter = (hidden: boolean): SmartFilterDefinition => ({
  name: 'customer_name',
  type: 'input',
  options: { label: 'shared.company_name', placeholder: 'crm.search_clients_by_company_name', hidden },
})

export const phoneFilter = (): SmartFilterDefinition => ({
  name: 'phone_number',
  type: 'phone_number',
  options: { label: 'shared.phone_number' },
})

/** The filters of all lists of calls. They come after the filter for the customer. */
export const commonCallFilters = ({ last = false } = {}) => [
  callResultFilter(),
  dateRangeFilter(),
  countryFilter({ none: true }),
  phoneFilter(),
  tagsFilter(),
  numberFilter('minimum_sales', 'crm.minimum_sales'),
  actionTypeFilter(),
  callOrderFilter({ last }),
  switchFilter('with_unanswered_comment', 'crm.includes_unanswered_comments'),
]

/** The names are `status_id` and `sub_status_id` with the prefix before them. */
export const customerStatusFilters = (
  statuses: CustomerClass[],
  payout: Payout,
  prefix = 'customer_',
): SmartFilterDefinition[] => {
  // With the default prefix these are `customer_status_id` and `customer_sub_status_id`; with an
  // empty one, `status_id` and `sub_status_id`. The same names serve as filter names and as keys
  // for reading `payout`.
  const [status, subStatus] = [`${prefix}status_id`, `${prefix}sub_status_id`]
  // The default covers the time before a main status is chosen, when there are no children to
  // list.
  const choices = (found: Pick<CustomerClass, 'id' | 'name'>[] = []) =>
    found.map(({ id, name }) => ({ value: id, label: localName(name) }))
  // Entries with a parent are sub-statuses. They are kept out of the first list and reached
  // through the `children` of their parent.
  const main = statuses.filter(({ parent_id }) => !parent_id)
  // If `payout` holds 4, the choices are the children of the main status with id 4. The comparison
  // is strict, so the text '4' would find nothing and leave the second list empty.
  const finer = choices(main.find(({ id }) => id === payout[status])?.children)
  return [
    {
      ...choiceFilter(status, 'shared.company_status', choices(main)),
      // A sub-status belongs to one main status. Without this reset, changing the main status
      // would leave the old sub-status in the filter, although the new list does not offer it.
      onUpdate: changed => (changed[subStatus] = null),
    },
    {
      name: subStatus,
      type: 'select',
      options: { label: 'shared.company_sub_status', selectable: finer, disabled: !payout[status] },
    },
  ]
}

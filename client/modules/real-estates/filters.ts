/*
 * Builds the definitions of the filters that narrow lists of units. Small builders each make one
 * definition from a name, a label and, where needed, a list of choices or a fetch action of the
 * store. useUnitFilters puts them together in a computed, with the filters for the company's own
 * fields at the end.
 */
import { areaNameGroup, saleTypeText, sliderEnds, unitLabel } from '@contract/real-estates'
import { computed } from 'vue'
import { ownFieldFilters } from '@/components/custom-fields/filters'
import { choiceFilter, numberFilter, recordFilter, textFilter } from '@/components/filter/catalogue'
import type { FilterSelectOptions, SmartFilterDefinition } from '@/components/filter/definition'
import { namesFilter } from '@/modules/customers/filters'
import * as options from './options'
import { useRealEstateStore } from './store'

/**
 * The store is looked up when the filter is built, so importing this module does not touch it yet.
 */
export const projectFilter = (label = 'shared.project') =>
  recordFilter('project_id', label, useRealEstateStore().fetchProjects)

/** The user can also type a name that is not in the list. */
export const areaNameFilter = () =>
  namesFilter('area_name', 'real_estates.area_name', areaNameGroup, { multiple: true, tag: true })

/**
 * Units appear in the picker by their code. Its records come through fetchItems, which loads the
 * unit fields before the units.
 */
export const unitFilter = () =>
  recordFilter('real_estate_item_id', 'real_estates.real_estates_item', useRealEstateStore().fetchItems, {
    labelKey: 'code',
  })

/**
 * The slider runs from 0 to the end that sliderEnds sets for this name. A name without an end
 * there does not compile.
 */
const rangeFilter = (name: keyof typeof sliderEnds, label: string): SmartFilterDefinition => ({
  name,
  type: 'slider',
  options: { label, slider: { min: 0, max: sliderEnds[name], editable: true } },
})

/**
 * Takes the function that makes the options and calls it at once, so the labels are in the
 * language of that moment. The label comes from unitLabel; filters with another label call
 * choiceFilter themselves.
 */
export const choices = (name: string, list: () => { label: string; value: unknown }[], select?: FilterSelectOptions) =>
  choiceFilter(name, unitLabel(name), list(), select)

export const unitTypeFilter = () => choiceFilter('type', 'shared.type', options.realEstateUnitTypeOptions())

/** The filters for the list of units and for its export. */
export const useUnitFilters = () => {
  // The store is taken once, but its fields are read inside the computed, so each new run sees the
  // fields loaded by then.
  const store = useRealEstateStore()
  return computed((): SmartFilterDefinition[] => [
    projectFilter(),
    textFilter('code', 'shared.code'),
    textFilter('id', 'shared.id'),
    unitTypeFilter(),
    choices('payment_type', options.realEstatePaymentTypeOptions),
    choices('purpose', options.realEstatePurposeOptions, { multiple: true }),
    choices('parent_type', options.realEstateParentTypeOptions),
    rangeFilter('price_range', 'shared.price'),
    choiceFilter(
      'sale_type',
      'real_estates.sale_type',
      [0, 1].map(value => ({ value, label: saleTypeText(value) })),
    ),
    areaNameFilter(),
    rangeFilter('area_size', 'shared.area_size'),
    choices('rent_type', options.realEstateRentTypeOptions),
    choices('availability_status', options.realEstateAvailabilityOptions),
    ...['levels_count', 'rooms_count', 'toilets_count'].map(name => numberFilter(name, unitLabel(name))),
    choiceFilter('finishing_type', 'real_estates.finishing_type', options.realEstateFinishingOptions()),
    choices('legal_position', options.realEstateLegalPositionOptions),
    textFilter('holder_name', 'real_estates.holder_name'),
    ...ownFieldFilters(store.real_estate_item_fields.data),
  ])
}

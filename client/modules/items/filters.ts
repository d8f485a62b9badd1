/*
 * Builds the filters for lists that concern items. The item and category filters take their
 * choices from the shared resources store, which is looked up when the function is called, so call
 * them where the stores are ready.
 */
import { priceRangeEnd } from '@contract/item-pricing'
import { recordFilter, textFilter } from '@/components/filter/catalogue'
import type { FilterSelectOptions, SmartFilterDefinition } from '@/components/filter/definition'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'

/** Shows the records of one item, or with `multiple` of several. */
export const itemFilter = (name = 'item_id', select?: FilterSelectOptions) =>
  recordFilter(name, 'shared.item', useSharedResourcesStore().fetchItems, select)

/**
 * `select` is spread last, so a caller may replace `labelKey` as well as add options such as
 * `multiple`.
 */
export const itemCategoryFilter = (name = 'item_category_id', select?: FilterSelectOptions) =>
  recordFilter(name, 'shared.category', useSharedResourcesStore().fetchItemCategories, {
    labelKey: 'locale_name',
    ...select,
  })

/** The filters of a list of items. */
export const itemFilters = (): SmartFilterDefinition[] => [
  textFilter('search', 'shared.item_name'),
  textFilter('code', 'shared.code'),
  itemCategoryFilter('category_ids', { multiple: true }),
  {
    name: 'price_range',
    type: 'slider',
    options: { label: 'shared.price_range', slider: { min: 0, max: priceRangeEnd, editable: true } },
  },
]

/*
 * Sets up the store for customers' meetings, categories and branches on top of shared collection
 * tools. Branch actions that take a customer first call `under`, which names the customer whose
 * branches are meant.
 */
import type { ItemPricingRule } from '@contract/item-pricing'
import type { CustomerBranch, CustomerCategory } from '@server/modules/customers/record'
import type { CustomerMeeting } from '@server/modules/meetings/customer-meetings'
import type { AnyRecord, Id } from '@/core/crud'
import { buildFormData } from '@/core/http'
import { appStore, collection } from '@/core/store'

/** Stands for the items' own prices, in the place of a category. */
const basePrices = -1

export const useCommonCustomersStore = appStore(
  'common-customers',
  'modules/common/customers',
  {
    customer_meetings: collection<CustomerMeeting>({ path: '/meetings' }),
    customer_categories: collection<CustomerCategory>({ path: '/categories' }),
    customer_branches: collection<CustomerBranch>({ path: '/{customer_id}/branches' }),
  },
  ({ customer_branches: branches, customer_categories: categories }, store) => ({
    fetchCustomerBranches: async (customer: Id, params?: AnyRecord) => branches.under(customer).refetch(params),
    // Wraps the list in an object, so callers read `data` from the result.
    searchCustomerBranches: async (customer: Id, params?: AnyRecord) => ({
      data: await branches.under(customer).read<CustomerBranch[]>('', params),
    }),
    getCustomerBranch: async (customer: Id, id?: Id | null, params?: AnyRecord) =>
      branches.under(customer).get(id, params, { forceFetch: true }),
    storeCustomerBranch: async (customer: Id, branch: AnyRecord) => branches.under(customer).store(branch),
    updateCustomerBranch: async (customer: Id, branch: AnyRecord) => branches.under(customer).update(branch),
    deleteCustomerBranch: async (customer: Id, id: Id) => branches.under(customer).destroy(id, true),
    // No customer is part of this address, so whatever else the import needs comes in `extra`. A
    // `file` in `extra` would replace the argument, because it is spread last.
    importCustomerBranches: (file: File, extra?: AnyRecord) =>
      store.send('/branches/import', buildFormData({ file, ...extra })),

    /** All of them, whatever page the list in the store contains. */
    allCustomerCategories: (params?: AnyRecord) => categories.read<CustomerCategory[]>('', params),
    // Category 7 gives `/7/bulk-item-prices`, while null and undefined give
    // `/-1/bulk-item-prices`. An id of 0 would be kept, since `??` replaces only missing values.
    bulkUpdateCategoryItemPrices: (category: Id | null | undefined, rule: ItemPricingRule) =>
      categories.send(`/${category ?? basePrices}/bulk-item-prices`, rule),
  }),
)

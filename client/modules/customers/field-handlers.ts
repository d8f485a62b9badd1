/*
 * Connects the general editor of custom fields to the customer fields in the shared store, so that
 * reading, saving, reordering and deleting all work on the same collection.
 */
import type { FieldHandlers } from '@/components/custom-fields/definition'
import { readForForm } from '@/core/crud'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'

export const customerFieldHandlers = (): FieldHandlers => {
  const store = useSharedResourcesStore()
  return {
    fetch: () => readForForm(store.customer_fields, store.fetchCustomerFields),
    get: id => store.getCustomerField(id, {}, true),
    storeOrUpdate: store.storeOrUpdateCustomerField,
    reorder: store.reorderCustomerFields,
    delete: id => store.deleteCustomerField(id),
  }
}

import type { FieldHandlers } from '@/components/custom-fields/definition'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'

export const customerFieldHandlers = (): FieldHandlers => {
  const store = useSharedResourcesStore()
  return {
    fetch: () => store.fetchCustomerFields(),
    get: id => store.getCustomerField(id, {}, true),
    storeOrUpdate: store.storeOrUpdateCustomerField,
    reorder: store.reorderCustomerFields,
    delete: id => store.deleteCustomerField(id),
  }
}

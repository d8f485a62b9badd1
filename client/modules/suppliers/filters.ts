import { recordFilter } from '@/components/filter/catalogue'
import type { FilterSelectOptions } from '@/components/filter/definition'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'

/** The records of a supplier, or with `multiple` of several. */
export const supplierFilter = (name = 'supplier_id', select?: FilterSelectOptions) =>
  recordFilter(name, 'shared.supplier', useSharedResourcesStore().fetchSuppliers, select)

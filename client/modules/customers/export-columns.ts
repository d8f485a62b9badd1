import { customerSheetColumns } from '@contract/customers'
import { localName } from '@/core/i18n'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'

/** All exports of customers use the same stored choice of columns. */
export const exportStorageKey = 'crm_companies_export_advanced'

export const exportableColumns = () => [
  ...customerSheetColumns,
  ...useSharedResourcesStore().customer_fields.data.map(({ id, name }) => ({
    key: `field_${id}`,
    title: localName(name),
  })),
]

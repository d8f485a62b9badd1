/*
 * Defines the customer list's own actions, each with a dialog that is imported when it is needed.
 * `offeredActions` can merge them with those that other apps add.
 */
import { useAuthStore } from '@/core/stores/auth'
import type { CustomerAction } from './panel'

/**
 * Returns a function, so the store is used only when the action is about to be shown, and not
 * while this module loads.
 */
const may = (key: 'common_export_customers' | 'common_create_customers' | 'common_update_customers') => () =>
  useAuthStore().$can(key)

/**
 * Shared by the buttons above the list and those for selected rows, so a change here affects both.
 */
const reassign: CustomerAction = {
  label: 'shared.reassign_customers_member',
  icon: 'la-redo',
  order: 30,
  shown: may('common_update_customers'),
  dialog: () => import('./components/CustomerMemberReassignForm.vue'),
  size: 'small',
}

export const listActions: CustomerAction[] = [
  {
    label: 'shared.export',
    icon: 'la-file-export',
    order: 10,
    shown: may('common_export_customers'),
    dialog: () => import('./components/CustomerCompaniesExport.vue'),
  },
  {
    label: 'shared.import',
    icon: 'la-file-import',
    order: 20,
    shown: may('common_create_customers'),
    dialog: () => import('./components/CustomersImport.vue'),
    size: 'small',
  },
  reassign,
  {
    label: 'shared.import_customer_branches',
    icon: 'la-code-branch',
    order: 70,
    shown: may('common_update_customers'),
    dialog: () => import('./components/CustomerBranchImportForm.vue'),
    size: 'small',
  },
]

export const bulkActions = [reassign]

/**
 * Without `shown`, printing is offered to everybody who sees the row.
 */
export const rowDialogs: CustomerAction[] = [
  {
    label: 'shared.print',
    title: 'shared.customer_info',
    icon: 'la-print',
    order: 70,
    dialog: () => import('./components/CustomerPdfPreview.vue'),
    size: 'large',
  },
]

/*
 * Keeps a title for the mobile header and a list of customer actions; setting the actions replaces
 * the former list.
 */
import { defineStore } from 'pinia'

export interface RowAction {
  label: string
  icon?: string
  callback: (customer: any) => void
}

export const useUiOptionsStore = defineStore('ui-options', {
  state: () => ({
    mobileHeaderTitle: undefined as string | undefined,
    customer_display_options: [] as RowAction[],
  }),
  actions: {
    setCustomerDropdownOptions(options: RowAction[]) {
      this.customer_display_options = options
    },
  },
})

import type { Customer } from '@server/modules/customers/record'
import type { Component } from 'vue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import type { DialogSize } from '@/components/form/FormDialog.vue'
import type { Column } from '@/components/list/columns'

export interface Asking {
  $can(...keys: string[]): boolean
  $worksIn(...apps: string[]): boolean
  $hasApps(...apps: string[]): boolean
  $hasAnyApp(...apps: string[]): boolean
}

/** A button or menu entry of the customer list, and the dialog that it opens. */
export interface CustomerAction {
  /** Message key. */
  label: string
  /** Of the dialog, if not the label. */
  title?: string
  /** Name in the line icon set, as "la-sms". */
  icon: string
  /** Its place among the others; the list's own stand at 10, 20, 30 and 70. */
  order: number
  /** Is given what templates may ask, as `$can`: an app's `index.ts` imports no store. */
  shown?: (asking: Asking) => unknown
  /** Gets the properties named beside its list below; the dialog closes on its "close" and "success". */
  dialog: () => Promise<{ default: Component }>
  size?: DialogSize
}

interface PanelAdditions {
  /** Above the list; the dialog gets `filters`, the values by which the list is narrowed. */
  actions: CustomerAction[]
  /** For the ticked rows; the dialog gets `customers`. */
  bulk: CustomerAction[]
  /** In the menu of each row; the dialog gets `customer`. */
  rowActions: CustomerAction[]
  /** Asked whenever the filters are drawn, also those of exports and mailings. */
  filters: (() => SmartFilterDefinition[])[]
  columns: (() => Column<Customer>[])[]
}

export const panelAdditions: PanelAdditions = { actions: [], bulk: [], rowActions: [], filters: [], columns: [] }

/** What an app adds to every list of customers; it says so in its `index.ts`. */
export const extendCustomerPanel = (added: Partial<PanelAdditions>) => {
  for (const [place, entries] of Object.entries(added)) panelAdditions[place as 'bulk'].push(...(entries as []))
}

export const offeredActions = (own: CustomerAction[], added: CustomerAction[], asking: Asking) =>
  [...own, ...added].filter(({ shown }) => !shown || shown(asking)).sort((one, other) => one.order - other.order)

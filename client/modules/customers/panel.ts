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

/** A button or menu entry in the list of customers, and the dialog that it opens. */
export interface CustomerAction {
  /** Message key. */
  label: string
  /** The message key for the title of the dialog. The default is the label. */
  title?: string
  /** A name in the line icon font, such as "la-sms". */
  icon: string
  /** Its place among the others. The list's own are at 10, 20, 30 and 70. */
  order: number
  /** Gets the functions that templates can use, such as `$can`, because an app's `index.ts` imports no store. */
  shown?: (asking: Asking) => unknown
  /** Gets the props that are listed at its list below. The dialog closes after its events "close" and "success". */
  dialog: () => Promise<{ default: Component }>
  size?: DialogSize
}

interface PanelAdditions {
  /** Buttons above the list. The dialog gets `filters`, the filters of the list. */
  actions: CustomerAction[]
  /** Buttons for selected rows. The dialog gets `customers`. */
  bulk: CustomerAction[]
  /** Entries in the menu of each row. The dialog gets `customer`. */
  rowActions: CustomerAction[]
  /** Called each time the filters are drawn, including those of exports and mailings. */
  filters: (() => SmartFilterDefinition[])[]
  columns: (() => Column<Customer>[])[]
}

export const panelAdditions: PanelAdditions = { actions: [], bulk: [], rowActions: [], filters: [], columns: [] }

/** An app calls it in its `index.ts` to add something to every list of customers. */
export const extendCustomerPanel = (added: Partial<PanelAdditions>) => {
  for (const [place, entries] of Object.entries(added)) panelAdditions[place as 'bulk'].push(...(entries as []))
}

export const offeredActions = (own: CustomerAction[], added: CustomerAction[], asking: Asking) =>
  [...own, ...added].filter(({ shown }) => !shown || shown(asking)).sort((one, other) => one.order - other.order)

import { appRegistry, type PermissionKey } from '@contract/apps'
import type { Id } from '@/core/crud'

export type PurchaseType = 'invoice' | 'purchase_order' | 'bounce_invoice'

/** What is different between invoices, orders and returns on the pages that they share. */
export interface PurchaseKind {
  type: PurchaseType
  collection: `${PurchaseType}s`
  /** The name of the list's route. The names of the form's routes and of the rights begin with it. */
  route: `pms_${PurchaseType}s`
  /** The route parameter of the form, and the field in which the server proposes the next number. */
  idName: 'invoice_id' | 'order_id'
  icon: string
}

const kind = (type: PurchaseType, idName: PurchaseKind['idName'], icon: string): PurchaseKind => ({
  type,
  idName,
  icon,
  collection: `${type}s`,
  route: `pms_${type}s`,
})

export const purchaseKinds = {
  purchase_order: kind('purchase_order', 'order_id', 'clipboard-list'),
  invoice: kind('invoice', 'invoice_id', 'file-invoice-dollar'),
  bounce_invoice: kind('bounce_invoice', 'invoice_id', 'undo'),
}

export const rightTo = ({ route }: PurchaseKind, action: 'view' | 'create' | 'update'): PermissionKey =>
  `${route}_${action}`

export const viewRights = (of: PurchaseKind) => [rightTo(of, 'view'), rightTo(of, 'update')]

export const routeOfDocument = ({ route, idName }: PurchaseKind, id: Id) => ({
  name: `${route}_view`,
  params: { [idName]: Number(id) },
})

export const warehousesApp = appRegistry.WSM.key

import { modelClass, models_translations } from '@contract/models'
import { transactionTypeLabelKey, wsmTransactionTypes, type WsmTransactionType } from '@contract/stock-transactions'
import type { Badge } from '@/components/list/columns'
import { t } from '@/core/i18n'

interface TypeLook {
  icon: string
  tone: Badge[1]
  /** The class of the other party: a customer, a supplier or a warehouse. */
  target?: string
  /**
   * The user picks the items from the whole catalog and enters their cost. For other types he picks them from the
   * warehouse.
   */
  fromCatalog?: boolean
  /** The type of note whose goods this type returns. */
  undoes?: WsmTransactionType
}

export const typeLooks: Record<WsmTransactionType, TypeLook> = {
  opening_stock: { icon: 'la-boxes', tone: 'light', fromCatalog: true },
  transfer_note: { icon: 'la-exchange-alt', tone: 'primary', target: modelClass.wsmWarehouse },
  delivery_note: { icon: 'la-truck', tone: 'success', target: modelClass.customer },
  refund_note: { icon: 'la-undo', tone: 'danger', target: modelClass.customer, undoes: 'delivery_note' },
  receiving_note: { icon: 'la-dolly', tone: 'info', target: modelClass.supplier, fromCatalog: true },
  return_note: { icon: 'la-people-carry', tone: 'warning', target: modelClass.supplier, undoes: 'receiving_note' },
}

/** Only primary warehouses exchange goods with suppliers. */
export const needsPrimary = (type: WsmTransactionType) => typeLooks[type].target === modelClass.supplier

export const transactionTypeOptions = () =>
  wsmTransactionTypes.map(value => ({ value, label: transactionTypeLabelKey(value) }))

const stateTones = { processing: 'primary', pending: 'secondary', completed: 'success', canceled: 'danger' } as const

export const stateBadge = (state: keyof typeof stateTones): Badge => [
  `wsm.transaction_state_${state}`,
  stateTones[state],
]

/** The type of the document for which a note was made. */
export const sourceText = (note: { reference_type?: string | null; sales_order_id?: number | null }) => {
  const kind = note.reference_type ?? (note.sales_order_id ? modelClass.salesOrder : '')
  return kind && t(models_translations[kind] ?? 'shared.reference')
}

import { modelClass } from '@contract/models'
import { wsmIncomingTransactionTypes, type WsmTransactionType } from '@contract/stock-transactions'
import type { Role } from '../books'

// The types of notes.

interface Kind {
  /** The account on the other side of the booking. A transfer stays within the stock accounts. */
  against?: Role
  target?: 'customer_id' | 'supplier_id' | 'target_warehouse_id'
  /** The type of note whose goods it can return. */
  undoes?: WsmTransactionType
}

export const kinds: Record<WsmTransactionType, Kind> = {
  opening_stock: { against: 'opening' },
  transfer_note: { target: 'target_warehouse_id' },
  delivery_note: { against: 'costOfGoods', target: 'customer_id' },
  refund_note: { against: 'costOfGoods', target: 'customer_id', undoes: 'delivery_note' },
  receiving_note: { against: 'purchases', target: 'supplier_id' },
  return_note: { against: 'purchases', target: 'supplier_id', undoes: 'receiving_note' },
}

export const isOutgoing = (type: WsmTransactionType) => !wsmIncomingTransactionTypes.includes(type)

/** A note in the form in which the books and other documents refer to it. */
export const noteReference = (id: number) => ({ type: modelClass.wsmTransaction, id })

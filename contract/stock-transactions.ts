export const wsmTransactionTypes = [
  'opening_stock',
  'transfer_note',
  'delivery_note',
  'refund_note',
  'receiving_note',
  'return_note',
] as const

export type WsmTransactionType = (typeof wsmTransactionTypes)[number]

/** Those that add to the stock of their warehouse; the others take from it. */
export const wsmIncomingTransactionTypes: readonly WsmTransactionType[] = [
  'opening_stock',
  'refund_note',
  'receiving_note',
]

export interface StockTransaction {
  id?: number
  display_id?: number | string
  type: string
  target_type?: string | null
  target?: { company_name?: string | null; name?: string | null; address?: string | null } | null
  warehouse?: { name?: string | null } | null
  operator?: { name?: string | null; user?: { name?: string | null } | null } | null
  state: string
  /** Takes stock out of the warehouse. */
  out?: boolean
  created_at?: string
  items?: StockTransactionItem[]
}

export interface StockTransactionItem {
  name: string
  code?: string | null
  transaction: {
    quantity: number | string
    bounced_quantity?: number | string | null
    /** A list, or its JSON text. */
    serial_numbers?: string[] | string | null
  }
}

/** The message key of a transaction type. */
export const transactionTypeLabelKey = (type: string, _targetType?: string | null) => `wsm.transactions_${type}`

export const transactionTargetName = ({ target }: StockTransaction) => target?.company_name || target?.name || ''

export const hasBouncedQuantities = ({ items }: StockTransaction) =>
  Boolean(items?.some(({ transaction }) => Number(transaction.bounced_quantity) > 0))

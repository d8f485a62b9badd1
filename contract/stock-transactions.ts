import type { AppKey } from './apps'
import { numberOrZero, valueCasts } from './values'

/** These apps have screens for choosing a warehouse or for the stock of an item. Members of others see no stock. */
export const appsWithStock: AppKey[] = ['wsm', 'pms', 'invoices', 'crm', 'afs', 'pos', 'prod']

export const wsmTransactionTypes = [
  'opening_stock',
  'transfer_note',
  'delivery_note',
  'refund_note',
  'receiving_note',
  'return_note',
] as const

export type WsmTransactionType = (typeof wsmTransactionTypes)[number]

/** Types that add goods to their warehouse. All others take goods out. */
export const wsmIncomingTransactionTypes: readonly WsmTransactionType[] = [
  'opening_stock',
  'refund_note',
  'receiving_note',
]

/** The right to create, change and delete notes of this type. */
export const transactionRight = (type: WsmTransactionType) => `wsm_modify_${type}_transactions` as const

/** The rights that a member can have in one warehouse. */
export const warehousePermissions = ['request_items'] as const

export type WarehousePermission = (typeof warehousePermissions)[number]

/** A line of a document, and how much of it notes have moved. */
export interface LineOfGoods {
  item: { is_service: boolean } | null
  quantity: number
  processed_quantity: number
}

/** Whether a document has goods that no note has moved yet. */
export const hasOpenGoods = (lines: LineOfGoods[]) =>
  lines.some(({ item, quantity, processed_quantity }) => item && !item.is_service && quantity > processed_quantity)

export interface StockTransaction {
  id?: number
  branch_id: number
  display_id: number
  type: string
  target_type?: string | null
  target?: { company_name?: string | null; name?: string | null; address?: string | null } | null
  warehouse?: { name?: string | null } | null
  operator?: { name?: string | null; user?: { name?: string | null } | null } | null
  state: string
  /** The type takes goods out of the warehouse. */
  out?: boolean
  created_at?: string
  items?: StockTransactionItem[]
}

interface StockTransactionItem {
  name: string
  code?: string | null
  transaction: {
    quantity: number | string
    bounced_quantity?: number | string | null
    /** A list, or the list as JSON text. */
    serial_numbers?: string[] | string | null
  }
}

/** The message key of a type of transaction. */
export const transactionTypeLabelKey = (type: string, _targetType?: string | null) => `wsm.transactions_${type}`

export const transactionTargetName = ({ target }: Pick<StockTransaction, 'target'>) =>
  target?.company_name || target?.name || ''

export const hasBouncedQuantities = ({ items }: StockTransaction) =>
  Boolean(items?.some(({ transaction }) => Number(transaction.bounced_quantity) > 0))

type Figure = number | string | null

interface CostedItem {
  id: number
  name: string
  cost?: Figure
  transaction: { quantity: Figure; oct_avg_cost: Figure }
}

/** Converts the items of a note into lines of a purchase document, with the cost at which they were received. */
export const transactionItemsToInvoiceLines = (items: CostedItem[]) =>
  items.map(({ id, name, cost, transaction }) => {
    const [price, quantity] = [numberOrZero(transaction.oct_avg_cost), numberOrZero(transaction.quantity)]
    const total = valueCasts.number(price * quantity, 7)
    return {
      item_id: id,
      name,
      quantity,
      cost: numberOrZero(cost),
      currency_cost: numberOrZero(cost),
      price,
      currency_price: price,
      total_amount: total,
      currency_total_amount: total,
      discount_amount: 0,
      discount_value: 0,
      currency_discount: 0,
      percentage_discount: false,
      tax_amount: 0,
      tax_value: 0,
      currency_tax: 0,
      percentage_tax: false,
      taxed_price: 0,
      currency_taxed_price: 0,
      currency_rate: 0,
    }
  })

import { roundMoney } from '@contract/money'
import { exactSum, numberOrZero } from '@contract/values'
import dayjs from 'dayjs'

/** The fields of a sales order that its printed page needs. */
export interface PrintedSalesOrder {
  created_at?: string | null
  customer?: {
    company_name?: string | null
    address?: string | null
    primary_contact?: { contact_phone?: { value?: string | number | null } | null } | null
    area?: { locale_name?: string | null } | null
  } | null
  saleable_type?: string | null
  saleable?: { id?: number; client_received_at?: string | null } | null
  collection?: number | string | null
  sales?: number | string | null
  discount_type?: string | null
  tax_type?: string | null
  discount_total?: number | string | null
  tax_total?: number | string | null
  extra_tax_amount?: number | string | null
  notes?: string | null
  items?: PrintedSalesOrderItem[]
}

interface PrintedSalesOrderItem {
  id?: number
  name?: string | null
  price?: number | string | null
  quantity?: number | string | null
  discount_total?: number | string | null
  tax_total?: number | string | null
  tax_included?: boolean | null
  itemizable?: {
    code?: string | null
    description?: string | null
    files?: { id: number; slug: string }[]
  } | null
}

/** When the customer received the shipment of an order track. */
export const receivedAt = (track?: { client_received_at?: string | null } | null) =>
  track?.client_received_at ? dayjs(track.client_received_at).format('YYYY/MM/DD hh:mm: A') : ''

export const lineTotal = ({ price, quantity }: PrintedSalesOrderItem) => Number(price ?? 0) * Number(quantity ?? 0)

/** Adds amounts as whole thousandths, so that the result is exact. */
export const subTotal = (items: PrintedSalesOrderItem[] = []) =>
  items.reduce((sum, item) => sum + Math.round(lineTotal(item) * 1000), 0) / 1000

/** The tax that is already included in the prices. Otherwise the row of taxes would count it again. */
export const taxInPrices = ({ items, discount_total, tax_total, extra_tax_amount, sales }: PrintedSalesOrder) =>
  items?.some(item => item.tax_included)
    ? roundMoney(
        exactSum([
          subTotal(items),
          -numberOrZero(discount_total),
          tax_total,
          -numberOrZero(extra_tax_amount),
          -numberOrZero(sales),
        ]),
      )
    : 0

export const columnsOf = ({ discount_type, tax_type }: PrintedSalesOrder, detailed = false) => {
  const discount = ['flat_rate', 'percentage'].includes(discount_type ?? '')
  const tax = tax_type === 'percentage'
  return { discount, tax, count: (detailed ? 7 : 4) + Number(discount) + Number(tax) }
}

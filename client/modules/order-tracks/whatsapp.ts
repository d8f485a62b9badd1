import { formatDate, formatMoney } from '@/core/format'
import type { OrderTrack } from './store'

/** The message to a customer about his shipment. */
export const whatsappDetails = ({ id, shipping_cost, customer, created_at, sales_order }: OrderTrack) => ({
  id,
  shipping_cost: formatMoney(shipping_cost),
  client: customer?.company_name,
  contact_phone: customer?.primary_contact?.contact_phone.value,
  city: customer?.state?.name,
  area: customer?.area?.locale_name,
  address: customer?.address,
  date: formatDate(created_at),
  items: sales_order?.items.map(({ name }) => name).join(','),
  total_acmount: sales_order?.sales,
})

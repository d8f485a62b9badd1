import type { Column } from '@/components/list/columns'
import { useAuthStore } from '@/core/stores/auth'
import { countryFilter, dateRangeFilter, installmentStatusFilter, paymentTypeFilter, textFilter } from '../filters'
import type { RowDialogs } from '../frame'

/** The filters that both kinds of details have. */
export const detailFilters = () => [
  dateRangeFilter(),
  countryFilter(),
  paymentTypeFilter('payment_type', 'crm.sales_payment_type'),
  installmentStatusFilter(),
  textFilter('client_name', 'shared.customer'),
  dateRangeFilter('pay_date_range', 'crm.payment_date'),
]

export const paymentTypeColumn = <Row>(key: Column<Row>['key']): Column<Row> => ({
  key,
  title: 'shared.payment_type',
  badges: ({ value }) => [value === 'cash' ? ['shared.cash', 'success'] : ['shared.installments', 'warning']],
})

/** The number of an order. It opens the order for users who may see orders. */
export const orderColumn = <Row>(dialogs: RowDialogs, key: Column<Row>['key']): Column<Row> => ({
  key,
  title: 'shared.sales_order',
  text: ({ value }) => `#${value}`,
  open: useAuthStore().$can('common_sales_orders_view') ? ({ value }) => dialogs.openOrder(value) : undefined,
})

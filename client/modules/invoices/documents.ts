import { appRegistry } from '@contract/apps'
import { invoiceNumber, invoiceState, type InvoiceType } from '@contract/invoices'
import { roundMoney } from '@contract/money'
import { exactSum } from '@contract/values'
import dayjs, { type ConfigType } from 'dayjs'
import type { RouteLocationNormalized } from 'vue-router'
import type { Badge } from '@/components/list/columns'
import { isolated, t } from '@/core/i18n'
import { settingOf } from '@/core/stores/settings'
import { useTenantStore } from '@/core/stores/tenant'
import type { InvoiceValues } from './editor/values'
import type { Invoice } from './store'

export const seriesOf = ({ meta }: RouteLocationNormalized) => (meta.type ?? 'invoices') as InvoiceType

export const editorOf = ({ type, id }: { type: string; id: number }) => ({
  name: `invoices_${type}_edit`,
  params: { invoice_id: id },
})

/** For example "Sales Invoice 1-47". */
export const titleOf = (invoice: Pick<Invoice, 'type' | 'branch_id' | 'display_id'>) =>
  `${t(`invoices.${invoice.type}`)} ${isolated(invoiceNumber(invoice))}`

export const isPublished = (invoice: Invoice) => invoiceState(invoice) === 'published'
export const isSale = (invoice: Invoice) => invoice.type === 'invoices' && isPublished(invoice)

const stateBadges: Record<string, Badge> = {
  published: ['shared.published_document', 'primary'],
  draft: ['shared.draft', 'warning'],
  canceled: ['shared.canceled', 'danger'],
}
export const stateChoices = Object.entries(stateBadges).map(([value, [label]]) => ({ value, label }))
export const stateBadge = (invoice: Invoice) => stateBadges[invoiceState(invoice)]

/** Whether a warehouse has moved goods of it. */
export const stockBadges = ({ items }: Invoice): Badge[] =>
  items.some(({ processed_quantity }) => processed_quantity > 0) ? [['pms.wsm_transaction', 'info']] : []

export const paymentBadges: Record<string, Badge> = {
  paid: ['invoices.paid', 'success'],
  partially_paid: ['invoices.partially_paid', 'info'],
  unpaid: ['invoices.unpaid', 'secondary'],
}
export const paymentBadgesOf = (invoice: Invoice): Badge[] =>
  invoice.balance && isSale(invoice)
    ? [
        paymentBadges[invoice.balance.status],
        ...(invoice.balance.overdue ? [['invoices.over_due', 'danger'] as Badge] : []),
      ]
    : []

/** If the company collects its money on sales orders, an invoice with an order takes no payments itself. */
export const isCollectedOnOrder = ({ sales_order_id }: { sales_order_id?: number | null }) =>
  Boolean(sales_order_id) &&
  !['any', 'invoices'].includes(settingOf('shared.collection_base')) &&
  useTenantStore().$hasApps(appRegistry.CRM.key)

/**
 * Whether saving it takes a payment: all of a cash sale, or a down payment. Once it is published, payments are entered as
 * installments.
 */
export const takesPayment = (values: InvoiceValues, stored?: Invoice) =>
  values.type === 'invoices' &&
  (stored?.is_draft ?? true) &&
  !isCollectedOnOrder(values) &&
  (values.payment_type !== 'installment' || Boolean(values.paid_amount))

/** What came back before it was delivered is not delivered any more. */
export const isReturnedWhole = ({ currency_total, balance }: Invoice) =>
  Boolean(balance?.returned && balance.returned >= currency_total)

/** The amount that the installments of an invoice have to cover. */
export const totalToPay = ({ currency_total, currency, balance }: Invoice) =>
  roundMoney(currency_total - (balance?.returned ?? 0), currency)

export const isPayable = (invoice: Invoice) =>
  isSale(invoice) && (invoice.balance?.due ?? 0) > 0 && !isCollectedOnOrder(invoice)

/** The number of calendar months in a period, including the first and the last. */
export const monthsOf = (start: ConfigType, end: ConfigType) =>
  start && end ? Math.abs(dayjs(end).endOf('month').diff(dayjs(start).startOf('month'), 'month')) + 1 : 1

/**
 * The sum of the lines before their own discounts, which the subtotal no longer contains. False if no line has a
 * discount.
 */
export const beforeDiscounts = (invoice: Invoice, prefix: '' | 'currency_') =>
  invoice[`${prefix}discount`] > 0 && exactSum([invoice[`${prefix}subtotal`], invoice[`${prefix}discount`]])

/**
 * The amounts between the subtotal and the total, other than the discounts and taxes of the lines, in one of the two
 * currencies.
 */
export const adjustmentsOf = (invoice: Invoice, prefix: '' | 'currency_') =>
  [
    { label: 'invoices.document_discount', sign: '- ', amount: invoice[`${prefix}total_discount_amount`] },
    { label: 'shared.extra_tax', sign: '- ', amount: invoice[`${prefix}extra_tax_amount`] },
    { label: 'invoices.shipping_cost', sign: '', amount: invoice[`${prefix}shipping_cost`] },
  ].filter(({ amount }) => amount > 0)

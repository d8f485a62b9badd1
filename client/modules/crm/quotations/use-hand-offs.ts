/*
 * Returns two functions that take a quotation, and both run the one sequence in `handOff`: ask if
 * something was made already, build the document, begin it, then compare its total with the
 * quotation's price. An invoice begins through the invoices store and the router, an order through
 * the caller's `openOrder`. What fails on the way is logged and shown as an alert, so the caller
 * gets no rejection.
 */
import { useRouter } from 'vue-router'
import { formatMoney } from '@/core/format'
import { resolveCurrencyRate } from '@/core/helpers/currency-rate'
import { isolated, t } from '@/core/i18n'
import { useAlertStore } from '@/core/stores/alert'
import { agreed } from '@/core/stores/dialogs'
import { useInvoicesStore } from '@/modules/invoices/store'
import { invoicePrefillOf, orderValuesOf, totalOf, type HandedOver } from './hand-offs'
import { useCrmStore } from '../store'
import type { CrmCustomerQuotation } from './store'

/** Creates an invoice or an order from a quotation. They have the quotation's currency and today's exchange rate. */
export const useHandOffs = (openOrder: (values: ReturnType<typeof orderValuesOf>) => unknown) => {
  const router = useRouter()
  const alerts = useAlertStore()

  /**
   * Asks before a second order or invoice, also if a colleague has made the first one meanwhile. An order is billed, too, so
   * an invoice beside it would be the second one.
   */
  const isWanted = async ({ id }: CrmCustomerQuotation, kind: 'orders' | 'invoices') => {
    const { handed_over } = await useCrmStore().getCustomerQuotation(id)
    // Both kinds are looked up, whichever is wanted. This inner `kind` hides the parameter, which
    // only chooses the title of the dialog.
    const made = (['orders', 'invoices'] as const).flatMap(kind => {
      const numbers = isolated(handed_over[kind].join(', '))
      return handed_over[kind].length ? t(`crm.quotation_has_${kind}`, { numbers }) : []
    })
    // Without earlier documents this is true at once and no dialog appears.
    return (
      !made.length ||
      agreed({
        type: 'warning',
        title: t(kind === 'orders' ? 'shared.create_sales_order' : 'invoices.create_invoice'),
        content: [...made, t('crm.quotation_ask_another')].join(' '),
        positiveText: t('crm.quotation_make_another'),
      })
    )
  }

  const handOff =
    <Document extends HandedOver>(
      kind: 'orders' | 'invoices',
      build: (quotation: CrmCustomerQuotation, rate: number) => Document,
      begin: (document: Document) => unknown,
    ) =>
    async (quotation: CrmCustomerQuotation) => {
      const { currency, currency_rate, price } = quotation
      try {
        if (!(await isWanted(quotation, kind))) return
        // If no rate is found, or it is 0, the quotation's own rate is used.
        const document = build(quotation, (await resolveCurrencyRate(currency)) || currency_rate)
        // Awaited, so that a rejection reaches the `catch` below and the warning about amounts
        // comes only after a successful start.
        await begin(document)
        // The comparison is exact: a price of 100 and a total of 99.99 give the warning.
        if (totalOf(document) === price) return
        const amounts = { price: formatMoney(price, currency), total: formatMoney(totalOf(document), currency) }
        alerts.add({ type: 'warning', message: t('crm.quotation_hand_off_differs', amounts), displaySeconds: 15 })
      } catch (failure) {
        console.error(failure)
        alerts.add({ type: 'error', message: t('crm.quotation_hand_off_failed') })
      }
    }

  return {
    toInvoice: handOff('invoices', invoicePrefillOf, prefill =>
      useInvoicesStore().openPrefilled(router, prefill, { name: 'invoices_invoices_create' }),
    ),
    toOrder: handOff('orders', orderValuesOf, openOrder),
  }
}

import { useRouter } from 'vue-router'
import { formatMoney } from '@/core/format'
import { resolveCurrencyRate } from '@/core/helpers/currency-rate'
import { t } from '@/core/i18n'
import { useAlertStore } from '@/core/stores/alert'
import { useInvoicesStore } from '@/modules/invoices/store'
import { invoicePrefillOf, orderValuesOf, totalOf, type HandedOver } from './hand-offs'
import type { CrmCustomerQuotation } from './store'

/** Creates an invoice or an order from a quotation. They have the quotation's currency and today's exchange rate. */
export const useHandOffs = (openOrder: (values: ReturnType<typeof orderValuesOf>) => unknown) => {
  const router = useRouter()
  const alerts = useAlertStore()

  const handOff =
    <Document extends HandedOver>(
      build: (quotation: CrmCustomerQuotation, rate: number) => Document,
      begin: (document: Document) => unknown,
    ) =>
    async (quotation: CrmCustomerQuotation) => {
      const { currency, currency_rate, price } = quotation
      try {
        const document = build(quotation, (await resolveCurrencyRate(currency)) || currency_rate)
        await begin(document)
        if (totalOf(document) === price) return
        const amounts = { price: formatMoney(price, currency), total: formatMoney(totalOf(document), currency) }
        alerts.add({ type: 'warning', message: t('crm.quotation_hand_off_differs', amounts), displaySeconds: 15 })
      } catch (failure) {
        console.error(failure)
        alerts.add({ type: 'error', message: t('crm.quotation_hand_off_failed') })
      }
    }

  return {
    toInvoice: handOff(invoicePrefillOf, prefill =>
      useInvoicesStore().openPrefilled(router, prefill, { name: 'invoices_invoices_create' }),
    ),
    toOrder: handOff(orderValuesOf, openOrder),
  }
}

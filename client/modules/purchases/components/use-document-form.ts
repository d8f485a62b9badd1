/*
 * Holds the state and the rules of the form that invoices, purchase orders and returns share.
 * `open` resets what belongs to one document, loads the record and, for a new document, applies a
 * waiting prefill and asks for a number to propose. A change of currency goes through
 * `takeCurrency`, which looks up the rate, and a watcher then converts the line prices. Whether a
 * stored document is fixed decides both if the form is read-only and which fields are sent.
 */
import { roundMoney } from '@contract/money'
import { purchaseTotals } from '@contract/purchases'
import { helpers, maxValue, required, requiredIf } from '@vuelidate/validators'
import { computed, reactive, ref, watch } from 'vue'
import { currencyRules } from '@/components/form/currency-rules'
import { useRecordForm, type FormEmit } from '@/components/form/use-record-form'
import type { Id } from '@/core/crud'
import { resolveCurrencyRate } from '@/core/helpers/currency-rate'
import { useAuthStore } from '@/core/stores/auth'
import { useSettingsStore } from '@/core/stores/settings'
import { useTenantStore } from '@/core/stores/tenant'
import { walletRules } from '@/modules/finances/wallet'
import * as documents from '../document'
import type { DocumentValues, FormLine } from '../document'
import { rightTo, warehousesApp, type PurchaseKind } from '../kinds'
import { usePmsStore, type PmsInvoice, type PurchaseInvoicePrefill } from '../store'

const totalsOf = (values: DocumentValues) => purchaseTotals(values, values.items, useSettingsStore().currency)

/** The state and the actions of the form for a purchase invoice, order or return. */
export const useDocumentForm = (kind: PurchaseKind, emit: FormEmit) => {
  const { type, collection } = kind
  const [store, settings] = [usePmsStore(), useSettingsStore()]
  const isInvoice = type === 'invoice'
  const needsNote = computed(() => isInvoice && settings.find('pms.pms_costing_takeover')?.value === true)
  const asDraft = ref(true)

  const rules = (values: DocumentValues) => {
    const { subtotal, total, total_discount, discount_amount } = totalsOf(values)
    // The limit is 100 for a percentage, otherwise the rounded amount, but at least 0. With a
    // subtotal of 200, a total discount of 30 and a discount amount of 20, a fixed discount may be
    // up to 200 - 30 + 20 = 190.
    const most = (isPercentage: boolean, amount: number) =>
      maxValue(isPercentage ? 100 : Math.max(roundMoney(amount, values.currency), 0))
    // The wallet has rules only when an invoice has a paid advance that is not zero or empty.
    const paysAdvance = isInvoice && values.adv_payment_paid && values.adv_payment_value
    return {
      currency: currencyRules,
      // The validation keeps a rule as long as its parameters do not change, so the rule must read the lines that it
      // gets.
      items: {
        minValue: helpers.withParams({ min: 1 }, (lines: FormLine[]) => purchaseTotals({}, lines).subtotal >= 1),
      },
      discount_value: {
        required,
        maxValue: most(values.percentage_discount, subtotal - total_discount + discount_amount),
      },
      adv_payment_value: { required, maxValue: most(values.percentage_adv_payment, total) },
      supplier: { required },
      start_date: { required },
      shipping_cost: { required },
      other_cost: { required },
      ...(type !== 'bounce_invoice' && { due_days: { required } }),
      adv_wallet: paysAdvance ? walletRules(values.adv_method, values.adv_wallet) : {},
      ...(isInvoice && { payment_type: { required }, reference_type: { required: requiredIf(needsNote) } }),
    }
  }

  const form = useRecordForm({
    store,
    collection,
    blank: () => documents.blankDocument(type, settings.currency),
    rules,
    read: documents.valuesOf,
    // Reads `fixedBy`, which is declared further down, so this callback must not run before that
    // line has.
    payload: (values): object =>
      fixedBy.value ? documents.trackingOf(values) : documents.payloadOf(values, asDraft.value),
    sendsAlways: ['is_draft'],
    emit,
  })

  // Also runs for the 0 that is set during a lookup: filled-in prices drop to 0 and come back with
  // the new rate. At a rate of 50, a base price of 100 becomes 2.
  watch(
    () => form.values.currency_rate,
    rate => documents.followRate(form.values.items, rate),
  )

  // A record without an id is a new document, which is never fixed.
  const stored = computed(() => (form.record.id ? (form.record as PmsInvoice) : undefined))
  const fixedBy = computed(() => {
    const hasWarehouses = useTenantStore().$hasApps(warehousesApp)
    return stored.value && documents.whyFixed(type, stored.value, hasWarehouses)
  })
  const mayChange = computed(() => !form.editing || useAuthStore().$can(rightTo(kind, 'update')))

  /** Settings from the prefill that are not fields of the form. */
  const given = ref<Pick<PurchaseInvoicePrefill, 'disableItems' | 'disableItemsQty' | 'reference_display_id'>>({})
  const proposed = ref<number>()

  /** Sets the rate to 0 until the new one has been loaded, so that the document is never saved with an outdated one. */
  const lookUpRate = async () => {
    const { values } = form
    const { currency, start_date } = values
    values.currency_rate = 0
    const rate = await resolveCurrencyRate(currency, start_date).catch(() => 0)
    // The currency or the date may have changed during the request. An answer for the earlier pair
    // is dropped, so a slow response cannot overwrite the rate of a later one.
    if (values.currency === currency && values.start_date === start_date) values.currency_rate = rate
  }

  /** Whether the user has typed the exchange rate. It then stays as it is when the date changes. */
  const typedRate = ref(false)
  const takeRate = (byHand: boolean) => {
    typedRate.value = byHand
    // Only invoices have this field. The other kinds remember the choice just in `typedRate`,
    // which `open` resets.
    if (isInvoice) form.values.custom_currency_rate = byHand
  }
  const takeDate = () => {
    const { currency, custom_currency_rate } = form.values
    if (currency !== settings.currency && !typedRate.value && !custom_currency_rate) return lookUpRate()
  }

  const takeCurrency = async (currency: string) => {
    const { values } = form
    // Choosing the same currency again keeps its rate, but after a failed lookup, when the rate is
    // 0, it tries again.
    if (currency === values.currency && values.currency_rate > 0) return
    Object.assign(values, { currency }, isInvoice && { custom_currency_rate: false })
    typedRate.value = false
    await lookUpRate()
  }

  const takePrefill = async (prefill: PurchaseInvoicePrefill) => {
    const { values } = form
    const { supplier, items, reference_id, reference_type, request_id } = prefill
    if (supplier) values.supplier = supplier
    // Terms, reference and currency are for invoices only. A new order stays in the company's
    // currency at a rate of 1, whatever currency its supplier has.
    if (isInvoice) {
      given.value = prefill
      Object.assign(values, prefill.terms)
      if (reference_id) Object.assign(values, { reference_id, reference_type })
      const currency = prefill.currency ?? supplier?.currency
      if (currency) await takeCurrency(currency)
      // Without a rate, the prices in the company's currency cannot be converted, so the document uses that currency.
      if (!values.currency_rate && items?.some(line => line.currency_price)) await takeCurrency(settings.currency)
    } else values.request_id = request_id ?? null
    // Must come after the currency, because the lines are converted with the rate of this moment.
    if (items) values.items = documents.prefilledLines(items, values.currency_rate)
  }

  const defaults = {
    invoice: async () => (await store.getInvoiceForm()).invoice_id,
    purchase_order: async () => (await store.getPurchaseOrderForm()).order_id,
    bounce_invoice: async () => (await store.getBounceInvoiceForm()).invoice_id,
  }

  const open = async (id?: Id) => {
    given.value = {}
    proposed.value = undefined
    typedRate.value = false
    await form.open(id)
    // A stored document has its number already and must not consume a prefill that waits for a new
    // one.
    if (id) return
    const prefill = type === 'bounce_invoice' ? null : store.takePrefill()
    if (!prefill) form.values.items = [documents.newLine()]
    // Both run side by side. If the request for the number fails, `proposed` stays undefined and
    // the prefill is still applied.
    const [number] = await Promise.all([defaults[type]().catch(() => undefined), prefill && takePrefill(prefill)])
    proposed.value = number
  }

  return {
    form,
    state: reactive({
      stored,
      fixedBy,
      given,
      proposed,
      asDraft,
      needsNote,
      readonly: computed(() => Boolean(fixedBy.value) || !mayChange.value),
      /** The progress of an order can be changed even if its other fields cannot. */
      trackable: computed(() => type === 'purchase_order' && mayChange.value && !stored.value?.canceled),
      totals: computed(() => totalsOf(form.values)),
    }),
    open,
    takeCurrency,
    takeRate,
    takeDate,
    takePrefill,
  }
}

import {
  costAtRate,
  issuerSettings,
  lowersPriceOnly,
  netPricesOf,
  noteTypeOf,
  type InvoiceType,
} from '@contract/invoices'
import { takesTheRest } from '@contract/invoice-returns'
import { withRepairs } from '@contract/repair-parts'
import { numberOrZero, safeJsonParse } from '@contract/values'
import { email, required } from '@vuelidate/validators'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useRecordForm } from '@/components/form/use-record-form'
import type { AnyRecord, Id } from '@/core/crud'
import { resolveCurrencyRate } from '@/core/helpers/currency-rate'
import { settingOf, useSettingsStore } from '@/core/stores/settings'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { useTenantStore } from '@/core/stores/tenant'
import { adoptPrices, keepPrices, renewPrices } from '@/modules/items/catalog-prices'
import { fromOrderLines, type InvoiceFormPrefill } from '../prefill'
import { takesPayment } from '../documents'
import { useInvoicesStore, type Invoice, type InvoiceFormData, type PartToBill } from '../store'
import {
  blankInvoice,
  defaultCurrency,
  filledLines,
  goodsMoved,
  isUntouched,
  knownValues,
  newLine,
  ownLine,
} from './values'
import { sentInvoice, valuesOfInvoice, valuesOfReturn, type InvoiceValues } from './values'

export interface Opening {
  type: InvoiceType
  invoice_id?: Id
  reference_id?: Id
}

/**
 * Saves a document together with its warehouse note, after the user has chosen the warehouse. Rejects if the user
 * cancels.
 */
type SaveWithNote = (body: AnyRecord) => Promise<Invoice>

const fromSettings = ({ default_settings }: InvoiceFormData): Partial<InvoiceValues> => {
  const rowOf = (key: string) => default_settings.find(row => row.key === key)
  const textsOf = (key: string) => safeJsonParse(rowOf(key)?.value) ?? settingOf(`invoices.${key}`)
  return {
    ...Object.fromEntries(Object.entries(issuerSettings).map(([field, key]) => [field, rowOf(key)?.value ?? null])),
    tax_value: numberOrZero(rowOf('default_vat_ratio')?.value),
    notes: textsOf('notes'),
    terms: textsOf('terms'),
    logo_files: rowOf('logo')?.files?.slice(0, 1) ?? [],
    signature_text: settingOf('invoices.signature_text') || null,
  }
}

/**
 * The state of the invoice editor: what a new document begins with, what follows from each change, and how the document
 * is saved.
 */
export const useInvoiceEditor = (saveWithNote: SaveWithNote) => {
  const store = useInvoicesStore()
  const opening = ref<Opening>({ type: 'invoices' })
  /** Whether the first values of a new document are still being loaded. */
  const preparing = ref(false)
  const reference = ref<Invoice>()
  const invoicesCount = ref<number>()
  /** Whether the form still holds the rate of another currency, because the new one could not be loaded. */
  const rateUnknown = ref(false)
  const asDraft = ref(true)

  /** What repairs of the customer have handed out, and no other invoice bills. */
  const parts = shallowRef<PartToBill[]>([])

  const send = async (body: AnyRecord): Promise<Invoice> => {
    const automatic = useTenantStore().$hasApps('wsm') && settingOf('wsm.invoicing_method') === 'auto'
    if (!automatic || body.is_draft || !noteTypeOf(form.values)) return store.updateInvoice(body)
    const goods = goodsMoved(billed.value)
    const moved = stored.value && !stored.value.is_draft ? goodsMoved(stored.value.items) : {}
    // Where the goods stay as they are, the note does too.
    return JSON.stringify(goods) === JSON.stringify(moved) ? store.updateInvoice(body) : saveWithNote(body)
  }

  const form = useRecordForm({
    actions: { get: id => store.getInvoice(id), create: send, update: send },
    blank: () => blankInvoice(opening.value.type),
    read: invoice => valuesOfInvoice(invoice as Invoice),
    // The server takes the lines as they were shown, also if somebody else has billed the same parts meanwhile.
    payload: values => ({
      ...sentInvoice({ ...values, items: withRepairs(values.items, parts.value) }),
      is_draft: asDraft.value,
    }),
    sendsAlways: ['is_draft'],
    waits: isUntouched,
    rules: values => ({
      invoiceable: values.client_type === 'customer' ? { required } : {},
      bank_account:
        values.payment_method === 'money_transfer' && takesPayment(values, stored.value)
          ? { required: (account: unknown) => asDraft.value || Boolean(account) }
          : {},
      invoice_date: { required },
      from_name: { required },
      from_email: { email },
      to_email: { email },
      currency: { required },
      currency_rate: { known: (rate: number) => rate > 0 && !rateUnknown.value },
    }),
    emit: () => {},
  })

  /** The invoice of a service contract charges counters, and a return follows its invoice. */
  const repairsOf = computed(() => {
    const { type, target_type, invoiceable } = form.values
    const billsRepairs = useTenantStore().$hasApps('afs') && type === 'invoices' && target_type === 'sales'
    return billsRepairs ? invoiceable?.id : undefined
  })
  /** The lines, each with the service order whose parts it bills. */
  const billed = computed(() => withRepairs(form.values.items, parts.value))
  watch(
    () => [repairsOf.value, form.record.id] as const,
    async ([customer, invoice]) => {
      parts.value = []
      if (!customer) return
      // An error has already been shown.
      const found = await store.getPartsToBill(customer, invoice).catch(() => [])
      if (customer === repairsOf.value) parts.value = found
    },
  )

  const overrideItemsValues = (field: 'tax_included' | 'tax_value' | 'discount_value', value: unknown) =>
    form.values.items.forEach(line => Object.assign(line, { [field]: value }))

  let lookups = 0
  const setRate = (rate: number | null, typed = false) => {
    const { values } = form
    lookups++
    rateUnknown.value = !rate || rate < 0
    if (rateUnknown.value || rate === values.currency_rate) return
    const { currency_rate } = values
    for (const line of values.items) line.currency_cost = costAtRate({ ...line, currency_rate }, rate!)
    Object.assign(values, { currency_rate: rate, custom_currency_rate: typed })
    renewPrices(values.items, 'currency_price', values)
    overrideItemsValues('tax_included', values.price_includes_tax)
  }

  const lookUpRate = async () => {
    const lookup = ++lookups
    rateUnknown.value = true
    const rate = await resolveCurrencyRate(form.values.currency, form.values.invoice_date).catch(() => 0)
    if (lookup === lookups) setRate(rate)
  }

  /** A corrected date brings its own exchange rate. A return keeps the rate of its invoice, and a typed rate stays. */
  const followDate = async () => {
    const { currency, custom_currency_rate, reference_id } = form.values
    if (currency !== useSettingsStore().currency && !custom_currency_rate && !reference_id) await lookUpRate()
  }

  // Shipping is given back with the last goods. What somebody enters instead stays until then.
  watch(
    () => {
      const { left, items } = form.values
      return { left, isLast: Boolean(left && takesTheRest(filledLines(items), left)) }
    },
    ({ left, isLast }, before) => {
      if (left && left === before.left && isLast !== before.isLast)
        form.values.currency_shipping_cost = isLast ? left.amounts.shipping_cost : 0
    },
  )

  // A credit note proposes which goods come back. A line follows that until somebody decides otherwise.
  const lastPaid = ref<Record<number, number>>({})
  watch(
    () => {
      const { type, reference_id, invoiceable, items } = form.values
      const ids = type === 'credit_note_invoice' && !reference_id ? items.flatMap(({ item_id }) => item_id ?? []) : []
      return JSON.stringify([invoiceable?.id, [...new Set(ids)]])
    },
    async asked => {
      const [customer, items] = JSON.parse(asked)
      lastPaid.value = customer && items.length ? await store.getLastPaid(customer, items).catch(() => ({})) : {}
    },
  )
  watch(
    () => {
      const { type, items, left, currency_rate } = form.values
      const prices = type === 'credit_note_invoice' ? netPricesOf(filledLines(items), form.values) : []
      return prices.map((price, index) => {
        const { id, item_id, sale_line_id } = items[index]
        const sold = left?.lines.find(line => line.id === sale_line_id)
        return { id, keeps: lowersPriceOnly(price, sold?.paid ?? (lastPaid.value[item_id ?? 0] ?? 0) / currency_rate) }
      })
    },
    (proposals, before) => {
      for (const { id, keeps } of proposals) {
        const line = form.values.items.find(line => line.id === id)!
        const former = before.find(line => line.id === id)?.keeps
        if (line.is_price_only === undefined || line.is_price_only === former) line.is_price_only = keeps
      }
    },
  )

  /** An order and its invoice have the same customer and currency, and so have an invoice and its return. */
  const isTied = computed(() => Boolean(form.values.sales_order_id || form.values.reference_id))

  /**
   * Whether the lines came with a currency of their own. The document then keeps it, whatever currency the customer
   * usually pays in.
   */
  const isPriced = ref(false)

  /** What belongs to a customer goes with him. His repairs are not those of the next one. */
  const leaveCustomer = () => {
    form.values.customer_branch = null
    for (const line of form.values.items) line.service_order_id = undefined
  }

  const pickCustomer = async (customer: AnyRecord | null) => {
    const { values } = form
    if (values.client_type === 'anonymous') return
    if (customer?.id !== values.invoiceable?.id) leaveCustomer()
    Object.assign(values, {
      invoiceable: customer,
      to_name: customer?.company_name ?? '',
      to_email: customer?.primary_contact?.email ?? '',
      to_phone: customer?.primary_contact?.contact_phone ?? null,
      to_address: customer?.address ?? '',
    })
    if (!customer || isTied.value || isPriced.value) return
    values.currency = customer.currency || defaultCurrency()
    await lookUpRate()
  }

  const changeClientType = (client_type: string) => {
    leaveCustomer()
    Object.assign(form.values, {
      client_type,
      invoiceable: null,
      to_name: null,
      to_email: null,
      to_phone: null,
      to_address: null,
    })
  }

  /** Applies the prefill, then the settings, then the customer. Later values replace earlier ones. */
  const prepare = async (type: InvoiceType, given: InvoiceFormPrefill, isCurrent: () => boolean) => {
    const { target, invoiceable, customerBranch } = given
    const ordered = target?.sales_order_id
    // An error has already been shown. The document then begins without these values.
    const [settings, order] = await Promise.all([
      store.getFormData(type).catch(() => undefined),
      ordered &&
        useSharedResourcesStore()
          .getSalesOrder(ordered, {}, true)
          .catch(() => undefined),
    ])
    if (!isCurrent()) return
    const prefill = { ...given, ...(order && fromOrderLines(order)) }
    const isInvoice = type === 'invoices'
    Object.assign(form.values, knownValues(prefill), settings && fromSettings(settings), {
      type,
      ...(!isInvoice && { payment_type: 'cash' }),
      ...(target && { targetable_id: target.id, targetable_type: target.model_name }),
      sales_order_id: (isInvoice && (given.sales_order_id ?? (order && order.id))) || null,
      customer_branch: customerBranch ?? null,
    })
    const { values } = form
    if (values.tax_type === 'no') values.tax_value = 0
    invoicesCount.value = settings?.totalInvoices
    isPriced.value = Boolean(prefill.currency)
    if (invoiceable) await pickCustomer(invoiceable)
    if (!isCurrent()) return
    if ((!invoiceable || isTied.value || isPriced.value) && !prefill.currency_rate) await lookUpRate()
    // The lines are set after the rate, because loading the rate would reset their taxes.
    values.items = prefill.items?.length ? prefill.items.map(ownLine) : [newLine(values)]
    for (const line of values.items) line.currency_cost = costAtRate(line, values.currency_rate)
    if (prefill.items?.length) adoptPrices(values.items, 'currency_price', values, values)
  }

  const copyReference = async (id: Id, type: InvoiceType, isCurrent: () => boolean) => {
    const invoice = await store.getInvoice(id, 'invoices').catch(() => undefined)
    if (!isCurrent()) return
    reference.value = invoice
    if (invoice) Object.assign(form.values, valuesOfReturn(invoice, type))
    else form.failed = true
  }

  let openings = 0
  const open = async (wanted: Opening) => {
    const current = ++openings
    const isCurrent = () => current === openings
    const { type, invoice_id, reference_id } = (opening.value = wanted)
    lookups++
    rateUnknown.value = isPriced.value = false
    reference.value = invoicesCount.value = undefined
    preparing.value = !invoice_id
    const opened = form.open(invoice_id)
    if (invoice_id) return opened
    await (reference_id ? copyReference(reference_id, type, isCurrent) : prepare(type, store.takePrefill(), isCurrent))
    if (!isCurrent()) return
    preparing.value = false
    form.forgetChanges()
  }

  const stored = computed(() => (form.record.id ? (form.record as Invoice) : undefined))

  const save = async (draft: boolean): Promise<Invoice | undefined> => {
    if (preparing.value || !form.ready || stored.value?.is_canceled) return
    // Between others a line is left out. At the end it stays, because somebody may be about to type there.
    const { items } = form.values
    const filled = filledLines(items)
    if (!items.every(isUntouched))
      form.values.items = items.filter((line, index) => !isUntouched(line) || index >= filled.length)
    asDraft.value = draft
    const saved = await form.save('stay')
    if (saved) keepPrices(form.values.items)
    return saved
  }

  /** Loads the document again after a payment or a signature, and keeps what the user has typed. */
  const refreshStored = async () => {
    const id = stored.value?.id
    const fresh = await store.getInvoice(id).catch(() => undefined)
    if (!fresh || fresh.id !== stored.value?.id) return
    form.record = fresh
    form.values.template_id = fresh.template_id
  }

  /** The seller can be corrected in a document that can no longer be changed otherwise. */
  const changeMember = async (member: AnyRecord | null) => {
    const item = stored.value
    if (!item?.gf_collected_revenues_count) return
    // An error has already been shown. The new seller is then saved with the document.
    const saved = await store.updateInvoiceParam({ item, param: 'member_id', value: member?.id }).catch(() => undefined)
    if (!saved || saved.id !== stored.value?.id) return
    await refreshStored()
    const { values } = form
    values.member = saved.member
    const others = Object.keys(values).filter(name => name !== 'member')
    if (!others.some(name => form.isChanged(name))) form.forgetChanges()
  }

  return reactive({
    form,
    opening,
    stored,
    reference,
    invoicesCount,
    rateUnknown,
    isTied,
    parts,
    billed,
    loading: computed(() => form.loading || preparing.value),
    frozen: computed(() => Boolean(stored.value?.is_canceled)),
    open,
    followDate,
    save,
    refreshStored,
    pickCustomer,
    changeClientType,
    changeMember,
    setRate,
    lookUpRate,
    overrideItemsValues,
  })
}

export type InvoiceEditor = ReturnType<typeof useInvoiceEditor>

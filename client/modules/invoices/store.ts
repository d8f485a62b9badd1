/*
 * Talks to the server about invoices and keeps the loaded ones in a collection. Plain answers,
 * such as form data and last prices, come through `app.read`, while work on the documents
 * themselves goes through `invoices`, whose list `deleteInvoice` also edits in place. A prefilled
 * form passes between pages through the hand-over slot. Signing takes two calls:
 * `serializeEtaInvoices` gives the texts, and `submitEtaInvoices` sends back their signatures.
 */
import type { InvoiceType } from '@contract/invoices'
import type { Invoice } from '@server/modules/invoices/record'
import { payloadOf, type AnyRecord, type Id } from '@/core/crud'
import { handOver } from '@/core/hand-over'
import { buildFormData } from '@/core/http'
import { appStore, collection } from '@/core/store'
import type { SettingRow } from '@/core/stores/settings'
import type { InvoiceFormPrefill } from './prefill'

export type { Invoice, InvoiceItem } from '@server/modules/invoices/record'

export interface InvoiceFormData {
  default_settings: Pick<SettingRow, 'key' | 'value' | 'files'>[]
  totalInvoices: number
}

export interface PartToBill {
  service_order_id: number
  item_id: number
  item: AnyRecord | null
  quantity: number
  /** In the company's currency. */
  price: number
}

export const useInvoicesStore = appStore(
  'invoices',
  'modules/invoices',
  { invoices: collection<Invoice>({ forcePost: true }) },
  ({ invoices }, app) => {
    const prefilled = handOver<InvoiceFormPrefill, InvoiceFormPrefill>({})

    // Makes the sender for one kind of note. Both ids pass through `Number`, so the path holds
    // numbers even if they came as text: '12' and 3 with 'refund-note' give `/12/refund-note/3`.
    const note = (kind: string) => (id: Id, warehouse: Id) =>
      invoices.send(`/${Number(id)}/${kind}/${Number(warehouse)}`)

    return {
      formParams: prefilled.slot,
      takePrefill: prefilled.take,
      openPrefilled: prefilled.open,
      getFormData: (type: InvoiceType) => app.read<InvoiceFormData>('/form-data', { type }),

      /** What a customer has last paid for a piece of each item, in the company's currency. */
      getLastPaid: (customer_id: Id, items: number[]) =>
        app.read<Record<number, number>>('/last-paid', { customer_id, items }),
      /** What repairs of a customer have handed out, and no other invoice bills. */
      getPartsToBill: (customer_id: Id, invoice_id?: Id) =>
        app.read<PartToBill[]>('/parts-to-bill', { customer_id, invoice_id }),
      getInvoice: (id?: Id | null, type?: string) => invoices.get(id, { type }, { forceFetch: true }),
      updateInvoiceParam: ({ item, param, value }: { item: Invoice; param: keyof Invoice; value?: unknown }) =>
        invoices.updateParam(item, param, value, { type: item.type }),
      /** Cancels a document, which stays in the list. `record` is its name in the question to the user. */
      async deleteInvoice(id: Id, type?: string, record?: string) {
        const asking = {
          alertMessage: 'invoices.invoice_cancel_question',
          alertAction: 'invoices.cancel_document',
          record,
        }
        // The row is marked after the server has agreed. If this call throws, the lines below
        // don't run and the list still shows the document as valid.
        await invoices.destroy(id, true, { crudUpdate: false, ...asking }, { type })
        // Ids in the list are compared strictly with a number, so an id given as text must be
        // converted first. A document that isn't in the loaded list has no row, and nothing is
        // marked.
        const row = invoices.list.data.find(row => row.id === Number(id))
        if (row) Object.assign(row, { is_canceled: true, canceled_at: new Date().toISOString() })
      },

      sendEmailInvoice: (message: AnyRecord) => invoices.send('/email/send', buildFormData(message)),
      // The texts are keyed by invoice id. The signer looks up its own document by that key.
      serializeEtaInvoices: async (asked: { invoices_ids: number[]; invoice_type: string }) =>
        payloadOf(await invoices.send('/eta/serialize', asked)) as Record<number, string>,
      submitEtaInvoices: (signed: { signatures: Record<number, string>; invoice_type: string }) =>
        invoices.send('/eta/submit', signed),
      exportPdfInvoice: (type: string, id: Id) => invoices.send(`/pdf/${Number(id)}`, { type }),
      exportInvoices: (params: AnyRecord) => invoices.exportFile(params),
      createInvoiceDeliveryNote: note('delivery-note'),
      createInvoiceRefundNote: note('refund-note'),
    }
  },
)

import { modelClass } from '@contract/models'
import type { Component } from 'vue'

/** A form in a dialog, which exposes `open(id)` and emits "success" and "close". */
interface SourceForm {
  /** Message key. */
  title: string
  form: () => Promise<{ default: Component }>
  props?: object
}

type SourcePage = (id: number) => { name: string; params?: Record<string, number>; query?: Record<string, string> }

/** Records that an account's lines open in another way than by their page's `init_view`. */
export const journalSources = new Map<string, SourceForm | SourcePage>([
  [modelClass.invoice, id => ({ name: 'invoices_invoices_edit', params: { invoice_id: id } })],
  [modelClass.pmsInvoice, id => ({ name: 'pms_invoices_view', params: { invoice_id: id } })],
])

export const defineJournalSource = (type: string, source: SourceForm | SourcePage) =>
  void journalSources.set(type, source)

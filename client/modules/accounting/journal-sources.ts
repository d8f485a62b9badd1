import { modelClass } from '@contract/models'
import type { Component } from 'vue'

/** A form in a dialog. It exposes `open(id)` and emits "success" and "close". */
interface SourceForm {
  /** Message key. */
  title: string
  form: () => Promise<{ default: Component }>
  props?: object
}

type SourcePage = (id: number) => { name: string; params?: Record<string, number>; query?: Record<string, string> }

/** Kinds of records that are not opened by their page's `init_view` when the user clicks an account's line. */
export const journalSources = new Map<string, SourceForm | SourcePage>([
  [modelClass.invoice, id => ({ name: 'invoices_invoices_edit', params: { invoice_id: id } })],
  [modelClass.pmsInvoice, id => ({ name: 'pms_invoices_view', params: { invoice_id: id } })],
])

export const defineJournalSource = (type: string, source: SourceForm | SourcePage) =>
  void journalSources.set(type, source)

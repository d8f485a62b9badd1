import { modelClass } from '@contract/models'
import type { Component } from 'vue'
import { initViewLink } from '@/core/router/init-view'

/** A form in a dialog, which exposes `open(id)` and emits "success" and "close". */
interface SourceForm {
  /** Message key. */
  title: string
  form: () => Promise<{ default: Component }>
  props?: object
}

type SourcePage = (id: number) => { name: string; params?: Record<string, number>; query?: Record<string, string> }

/** How the record that made a journal is opened from an account's lines, by its class name. */
export const journalSources = new Map<string, SourceForm | SourcePage>([
  [modelClass.wsmTransaction, id => initViewLink(modelClass.wsmTransaction, id)!],
  [modelClass.invoice, id => ({ name: 'invoices_invoices_edit', params: { invoice_id: id } })],
  [modelClass.pmsInvoice, id => ({ name: 'pms_invoices_view', params: { invoice_id: id } })],
])

export const defineJournalSource = (type: string, source: SourceForm | SourcePage) =>
  void journalSources.set(type, source)

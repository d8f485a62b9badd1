/*
 * Sets up purchase returns with the shared document helpers: their endpoints, their return notes
 * for the stock, and the journal that postReturn posts for a document.
 */
import type { Context } from '../../core/context'
import { postJournal, reversed } from '../books'
import { defineStockSource } from '../stock'
import { documentEndpoints, findDocument, stockSourceOf, postingOf } from './documents'
import { returnKind } from './kinds'
import { returnRecord } from './record'
import { purchaseReturns, type DocumentRow } from './tables'

const { type } = returnKind

defineStockSource(type, async (context, id) =>
  stockSourceOf(context, returnKind, 'return_note', await findDocument(context, purchaseReturns, id)),
)

/**
 * Takes the posting of an ordinary purchase document and exchanges its lines for reversed ones.
 * The rest of the posting is kept, and the document's type and id become the journal's source.
 */
export const postReturn = (context: Context, document: DocumentRow) => {
  const posting = postingOf(document)
  return postJournal(context, { type, id: document.id }, 'pms_bounce', { ...posting, lines: reversed(posting.lines) })
}

export default documentEndpoints({
  path: 'bounce-invoices',
  kind: returnKind,
  record: returnRecord,
  rights: {
    view: 'pms_bounce_invoices_view',
    create: 'pms_bounce_invoices_create',
    update: 'pms_bounce_invoices_update',
  },
  proposes: 'invoice_id',
  staysEditable: true,
  follow: postReturn,
})

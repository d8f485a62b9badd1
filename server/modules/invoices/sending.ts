/*
 * Provides the endpoints for signing documents and for mailing one as a PDF. Signing takes two
 * requests: the first returns the text of each document, and the second takes the signatures made
 * for them and stores each with its text. Both pass through the same check of the documents.
 * Mailing stands apart from this and collects all errors of its form before it sends.
 */
import { invoiceNumber } from '@contract/invoices'
import { done } from '../../core/answers'
import { bodySizes } from '../../core/body'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { isAddress, textAsHtml } from '../../core/mail/text'
import { sendMail } from '../../core/outbox'
import { asList, asObject, asText } from '../../core/query'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { updateRow } from '../../core/rows'
import { isPublished } from './documents'
import { invoicesPath, namedInvoice } from './invoices'
import { invoiceRecord } from './record'
import { serializeInvoice } from './signatures'
import { invoiceSignatures } from './tables'
import { texts } from './texts'

// Documents are signed as electronic invoices, and sent by mail.

const mostAtOnce = 50

/**
 * Loads the whole batch before returning, so one unsuitable document refuses the request before
 * the caller handles any. An empty batch is refused like one of more than 50.
 */
const documentsToSign = async (context: Context, ids: unknown[], field: string) => {
  if (!ids.length || ids.length > mostAtOnce) throw invalid({ [field]: 'wrong' })
  const documents = []
  for (const id of ids) {
    const invoice = await namedInvoice(context, id, context.body.invoice_type, 'update')
    if (invoice.type === 'quotations' || !isPublished(invoice)) throw new Refusal(409, texts.not_to_sign)
    // `forgetOutdatedSignature` clears this time when the content has changed, and the document
    // can then be signed again.
    if (invoice.eta_submitted_at) throw new Refusal(409, texts.signed_already)
    documents.push(invoice)
  }
  return documents
}

const serialize = async (context: Context) => {
  const data: Record<number, string> = {}
  for (const invoice of await documentsToSign(context, asList(context.body.invoices_ids), 'invoices_ids'))
    data[invoice.id] = encodeURIComponent(await serializeInvoice(context, invoice))
  return { data }
}

/** Stores the signatures with the signed texts. Nothing is sent to a tax authority. */
const submit = async (context: Context) => {
  const { db, member } = context
  const signatures = asObject(context.body.signatures)
  // The keys of `signatures` are the ids of the documents.
  for (const before of await documentsToSign(context, Object.keys(signatures), 'signatures')) {
    const signature = signatures[before.id]
    // Accepts at least 16 characters of standard base64 and up to two `=` at the end. The URL
    // variant with `-` and `_` is refused.
    if (typeof signature !== 'string' || !/^[A-Za-z\d+/]{16,}={0,2}$/.test(signature))
      throw invalid({ signatures: 'wrong' })
    // The text is built again from the stored document, not taken from the request. It is kept so
    // that later changes can be found by comparison.
    const document = await serializeInvoice(context, before)
    await db.insert(invoiceSignatures).values({ invoice_id: before.id, member_id: member!.id, document, signature })
    await updateRow(context, invoiceRecord, before, { eta_submitted_at: now(context) })
  }
  return done(context, texts.signed)
}

const mostRecipients = 20

const mail = async (context: Context) => {
  const { body } = context
  const invoice = await namedInvoice(context, body.invoice_id, body.type, 'update')
  // Otherwise anything could be sent to anybody in the company's name.
  if (!invoice.customer_id || !isPublished(invoice)) throw new Refusal(409, texts.not_to_mail)
  // Lower case comes before the set, so spellings that differ only in case count once. Empty
  // entries, as after a trailing comma, are dropped.
  const recipients = [...new Set(asText(body.send_emails).toLowerCase().split(',').map(asText).filter(Boolean))]
  const [subject, message] = [asText(body.subject).replace(/\s+/g, ' '), asText(body.message)]
  // Node skips characters that are not base64 instead of throwing, so a bad attachment shows only
  // in the check of its first bytes below.
  const pdf = Buffer.from(asText(body.attachment), 'base64')

  const errors: FieldErrors = {}
  if (!recipients.length) errors.send_emails = 'required'
  else if (recipients.length > mostRecipients || !recipients.every(isAddress)) errors.send_emails = 'wrong'
  if (!subject) errors.subject = 'required'
  if (!message) errors.message = 'required'
  if (pdf.subarray(0, 5).toString() !== '%PDF-') errors.attachment = 'wrong'
  if (Object.keys(errors).length) throw invalid(errors)

  const html = textAsHtml(message)
  const attachment = {
    filename: `invoice-${invoice.type}-${invoiceNumber(invoice)}.pdf`,
    contentType: 'application/pdf',
    content: pdf.toString('base64'),
  }
  // Each recipient gets a separate mail and does not see the others. The first one that `sendMail`
  // does not accept ends the loop.
  for (const to of recipients)
    if (!(await sendMail(context, { to, subject, html, attachment }))) throw new Refusal(409, 'no_mail_provider')
  return done(context, texts.mailed)
}

export default [
  post(`${invoicesPath}/eta/serialize`, serialize),
  post(`${invoicesPath}/eta/submit`, submit),
  post(`${invoicesPath}/email/send`, mail, { largestBody: bodySizes.document }),
]

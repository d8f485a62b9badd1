/*
 * Defines the endpoints that create, change, list and read quotations and move them through their
 * stages. On saving, complete derives the client, rate, price and dates, check collects faults by
 * field, and saved adds what needs the quotation's id: files, approvers and participants. Values
 * hold only what a request changes, so most helpers lay them over the row as it was before.
 * Reading one quotation is open to more people than the list, and the stage has its own endpoint
 * because it depends on other rights.
 */
import { termsOfLine } from '@contract/item-pricing'
import { costAtRate } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { isOfferClosed, mayMoveToStage, quotationStages, statusesAfterAcceptance } from '@contract/quotations'
import { and, eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { put } from '../../core/endpoint'
import { asId, asIds, asNumber } from '../../core/query'
import { tie } from '../../core/record'
import { faultsOfNegatives, forbidden, invalid, type FieldErrors } from '../../core/refusal'
import { enteredBy, resource, type ResourceOptions } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { defineApproval } from '../approvals/agreement'
import { saveApproval } from '../approvals/approvers'
import { readByApprovers } from '../approvals/record'
import { visibleCalls } from '../calls'
import { calls } from '../calls/tables'
import { invoiceTemplates } from '../central/tables'
import { documentRate } from '../common/exchange-rates'
import { contactLines, defaultCountry, faultOfCustomer, readPhone } from '../customers'
import { customers } from '../customers/tables'
import { attachFiles } from '../files/record'
import { withDrawnSignature } from '../files/signature'
import { faultOfProject } from '../projects'
import { members } from '../team/tables'
import { discussedQuotations, eitherApp, quotationsOfTeam, visibleQuotations } from './access'
import { quotationFilters } from './filters'
import { faultsOfLines, priceQuotation, quotationLines } from './lines'
import { quotationRecord } from './record'
import { quotationContacts, quotationParticipants, customerQuotations as quotations, type QuotationRow } from './tables'

export const quotationsPath = 'modules/crm/customer-quotations'

const type = modelClass.customerQuotation
const lines = { items: quotationLines, contacts: contactLines(quotationContacts, 'quotation_id') }

type Options = ResourceOptions<typeof quotations, typeof lines>
type Values = Partial<QuotationRow>

const clientOf = async (context: Context, values: Values, before?: QuotationRow): Promise<Values> => {
  // Judges the quotation as it will be after the change, since an update may send only some of
  // these fields.
  const { is_customer, customer_id, client_name } = { ...before, ...values }
  const phone = values.client_phone && readPhone(values.client_phone, await defaultCountry(context))
  // A number that cannot be read is stored as null. If no phone was sent, nothing is added and the
  // stored one remains.
  const reached = phone && { client_phone: phone.value ? phone : null }
  // Clears the customer when the quotation turns to a client without a record, so no old link
  // stays behind.
  if (!is_customer) return { ...reached, customer_id: null }
  if (client_name || !customer_id) return { ...reached }
  const [{ company_name }] = await context.db.select().from(customers).where(eq(customers.id, customer_id))
  return { ...reached, client_name: company_name }
}

/**
 * A quotation is for a customer whom the member may choose, or for a client without a record whose data are in the
 * quotation itself.
 */
const faultOfClient = async (context: Context, values: Values, before?: QuotationRow): Promise<FieldErrors | void> => {
  const { is_customer, customer_id, client_name } = { ...before, ...values }
  if (!is_customer) return client_name ? undefined : { client_name: 'required' }
  return customer_id ? faultOfCustomer(context, values, before) : { customer_id: 'required' }
}

/** Unless somebody types another one, the exchange rate stays that of the day on which the quotation got its currency. */
const rateOf = async (context: Context, values: Values, before?: QuotationRow): Promise<Values> => {
  const { currency } = { ...before, ...values }
  // Read from the request itself, because currency_rate is not among the fields that the resource
  // accepts.
  const given = asNumber(context.body.currency_rate)
  // A dollar quotation saved at 50 stays at 50 although the rate is now 60. A new currency or a
  // typed rate leads to a fresh lookup.
  if (!currency || (currency === before?.currency && given === undefined)) return {}
  return { currency_rate: await documentRate(context, currency, given, before, now(context)) }
}

const checkLinks = async (context: Context, { call_id, template_id }: Values, before?: QuotationRow) => {
  const { db } = context
  const errors: FieldErrors = {}
  // Only a new call is tested, so a member who can no longer see the linked call can still save
  // the quotation.
  if (call_id && call_id !== before?.call_id) {
    const seen = and(eq(calls.id, call_id), visibleCalls(context))
    if (!(await db.$count(calls, seen))) errors.call_id = 'missing_record'
  }
  if (template_id && !(await db.$count(invoiceTemplates, eq(invoiceTemplates.id, template_id))))
    errors.template_id = 'missing_record'
  return errors
}

const acceptedAt = (context: Context, { status }: QuotationRow, before?: QuotationRow) => {
  // Going from 'accepted' to 'completed' keeps the date. A status outside that group drops it, so
  // accepting again after a refusal gives a new one.
  const kept = statusesAfterAcceptance.includes(status) ? (before?.accepted_at ?? null) : null
  return kept ?? (status === 'accepted' ? now(context) : null)
}

const complete: Options['complete'] = async (context, values, before, { items }) => {
  enteredBy('author_id')(context, values, before)
  // An empty member falls back to the one already responsible, and on a new quotation to the
  // caller.
  values.member_id ??= before?.member_id ?? context.member!.id
  Object.assign(values, await clientOf(context, values, before), await rateOf(context, values, before))
  // Merged after the client and the rate are known, because the costs and prices below are worked
  // out from this copy.
  const quotation = { ...before, ...values } as QuotationRow
  // Empties the array in place, as the caller holds the same one; a new array would leave the old
  // lines there.
  if (quotation.type === 'attachment') items.length = 0
  // If the request contains no lines, the stored lines still have their costs in the old currency.
  if (before && context.body.items === undefined)
    for (const line of items)
      line.cost = costAtRate({ currency_cost: line.cost, currency_rate: before.currency_rate }, quotation.currency_rate)
  // Comes after the costs were converted, so the figures of the lines use the new currency.
  Object.assign(values, priceQuotation(quotation, items), {
    invoice_date: quotation.invoice_date ?? now(context),
    accepted_at: acceptedAt(context, quotation, before),
  })
}

const check: Options['check'] = async (context, values, before, { items }) => {
  const quotation = { ...before, ...values } as QuotationRow
  // Parts without a fault may be undefined or false, which add nothing when spread. If two report
  // the same field, the later one wins.
  return {
    ...(await faultOfClient(context, values, before)),
    ...(await faultOfProject(context, values, before)),
    ...(await checkLinks(context, values, before)),
    ...faultsOfNegatives(quotation, ['tax_value', 'discount_value']),
    // For quotations with items, the price is worked out.
    ...(quotation.type === 'attachment' && faultsOfNegatives(quotation, ['price'])),
    ...faultsOfLines(quotation, items),
  }
}

const storeParticipants = async (context: Context, quotation_id: number, given: unknown) => {
  // Repeated ids are dropped first, because the count of members found is compared with the length
  // of the list: [3, 3] would otherwise find one of two and be refused.
  const ids = [...new Set(asIds(given))]
  const known = ids.every(asId) && (await context.db.$count(members, among(members.id, ids))) === ids.length
  if (!known) throw invalid({ participants_ids: 'missing_record' })
  return tie(context, quotationParticipants, { quotation_id }, 'member_id', ids)
}

const moverOf = ({ member, can }: Context) => ({ isOwner: Boolean(member?.is_owner), can })

/** Who offers what to whom, for how much, and on which terms. */
// prettier-ignore
const offered = [
  'member_id', 'is_customer', 'customer_id', 'client_name', 'client_address', 'type', 'currency', 'price',
  'invoice_date', 'due_date', 'terms', 'notes', 'items', 'attachments',
]
// Names the terms to which an approval is bound. A field outside the list, such as po, can change
// without a new approval, while another customer or a renamed line needs one.
defineApproval(quotations, {
  agreed: offered,
  ofLines: termsOfLine,
  own: ({ member_id, author_id }) => [member_id, author_id],
  isClosed: ({ stage }, context) => isOfferClosed(stage, moverOf(context)),
})

const saved: Options['saved'] = async (context, quotation, body) => {
  const { id } = quotation
  const owner = { type: quotations, id }
  // A logo or signature is one file, so only the first id counts. Undefined is passed on as it is,
  // which keeps "not sent" apart from an empty list.
  const single = (ids: unknown) => (ids === undefined ? ids : asIds(ids).slice(0, 1))
  const attached = await attachFiles(context, owner, body.attachment_file_ids, 'attachments')
  await attachFiles(context, owner, single(body.logo_file_ids), 'company_logo')
  await attachFiles(context, owner, single(body.signature_file_ids), 'signature')

  await saveApproval(context, type, id, body)
  // Participants stay as they are unless the request mentions them.
  if (body.participants_ids === undefined) return attached
  return { ...attached, ...(await storeParticipants(context, id, body.participants_ids)) }
}

/**
 * Neither stage nor currency_rate is among the fields: the first changes through its own endpoint,
 * and the second is read by rateOf.
 */
const changes = resource(quotationsPath, quotationRecord, {
  ...eitherApp,
  methods: ['create', 'update'],
  // prettier-ignore
  fields: [
    'member_id', 'is_customer', 'customer_id', 'client_name', 'client_email', 'client_phone', 'client_address',
    'project_id', 'call_id', 'type', 'status', 'refuse_reason', 'tag', 'invoice_date', 'due_date', 'notes', 'terms',
    'po', 'template_id', 'currency', 'price', 'tax_type', 'tax_value', 'discount_type', 'discount_value', 'extra_tax',
    'is_draft', 'paid_at', 'paid_amount', 'payment_status', 'payment_method', 'bank_account_id',
  ],
  lines,
  scope: visibleQuotations,
  complete,
  check,
  saved,
})

const moveToStage = async (context: Context) => {
  // Asks for the row with the purpose 'update', so somebody who can merely read the quotation,
  // such as an approver, does not get this far.
  const before = await changes.row(context, context.params.id, 'update')
  const stage = quotationStages.find(known => known === context.body.stage)
  if (!stage) throw invalid({ stage: 'wrong' })
  // Sending the current stage again needs no right, so a repeated request does not fail.
  if (stage !== before.stage && !mayMoveToStage(before.stage, stage, moverOf(context))) throw forbidden()
  return done(context, 'updated', await updateRow(context, quotationRecord, before, { stage }))
}

/**
 * The list and the single quotation are separate resources because their scopes differ: somebody
 * named in a comment can open the quotation but does not get it in his list.
 */
export default [
  ...changes.map(withDrawnSignature),
  put(`${quotationsPath}/{id}/stage`, moveToStage, eitherApp),
  ...resource(quotationsPath, quotationRecord, {
    ...eitherApp,
    methods: ['list'],
    fields: [],
    scope: visibleQuotations,
    narrowed: quotationsOfTeam,
    hasReaders: true,
    filters: ['id', 'customer_id', 'project_id', 'call_id', 'stage', 'status', 'tag'],
    where: quotationFilters,
  }),
  ...resource(quotationsPath, quotationRecord, {
    ...eitherApp,
    methods: ['get'],
    fields: [],
    scope: discussedQuotations,
    hasReaders: true,
  }).served({ get: readByApprovers(type) }),
]

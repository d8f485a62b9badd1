/*
 * Defines how leads are listed, checked and stored, and which of them a request for many leads may
 * touch. One set of `options` serves three resources: the public one, one for spreadsheets and one
 * for leads without a phone number. On saving, the values are checked first; tags and items are
 * tied to the lead afterwards, since they need its id. `chosenLeads` uses the update rights of the
 * public resource, so actions on many leads follow the same rules as editing one.
 */
import type { PermissionKey } from '@contract/apps'
import { and, between, eq, inArray, isNotNull, isNull, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { widestLeadRange } from '@contract/leads'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asDay } from '../../core/dates'
import { asId, asIds, asNumber } from '../../core/query'
import { tie } from '../../core/record'
import { invalid, notFound, Refusal, type FieldErrors } from '../../core/refusal'
import { during, enteredBy, equals, matches, resource, type ResourceOptions } from '../../core/resource'
import { filled } from '../../core/texts'
import { checkPlace } from '../central/places'
import { tags } from '../common/tables'
import {
  checkClasses,
  contactLines,
  digitsOf,
  tagNames,
  tagsNamed,
  takenFrom,
  tellGiven,
  type Named,
} from '../customers'
import { items } from '../items/tables'
import { leadRecord } from './record'
import { inheritedFields, leadContacts, leadItems, leads, leadTags, type LeadRow } from './tables'
import { texts } from './texts'

export const leadsPath = 'modules/crm/leads'

const holding = (column: PgColumn) => (text: unknown) => matches([column], text)

/** One word asks for rows where the column is filled, the other for rows where it is empty. */
const whether = (column: PgColumn, filledIn: string, empty: string) => (word: unknown) =>
  word === filledIn ? isNotNull(column) : word === empty ? isNull(column) : undefined

/** Where leads have their names and numbers. */
export const ofLeads: Named = {
  id: leads.id,
  name: leads.company,
  owner: leadContacts.lead_id,
  number: leadContacts.number,
}

/**
 * Checks the lead as it will be after saving, so a change of one field is judged together with
 * those already stored. A province needs a country, and a missing cost counts as 0.
 */
const checkLead = async (context: Context, values: Readonly<Partial<LeadRow>>, before?: LeadRow) => {
  const lead = { ...before, ...values }
  const errors: FieldErrors = await checkClasses(context, lead)
  if (lead.country_code) Object.assign(errors, await checkPlace(context, lead))
  else if (lead.state_id) errors.country_code = 'required'
  if ((lead.cost ?? 0) < 0) errors.cost = 'wrong'
  return errors
}

const storeInterests = async (context: Context, lead_id: number, given: unknown) => {
  // Repeated ids are removed first, or the count of items found would be lower than the count
  // asked for.
  const ids = [...new Set(asIds(given))]
  // An id that cannot be read, or the 0 that the spreadsheet reader gives for unknown items, fails
  // here before the database is asked.
  const known = ids.every(asId) && (await context.db.$count(items, among(items.id, ids))) === ids.length
  if (!known) throw invalid({ items: 'missing_record' })
  return tie(context, leadItems, { lead_id }, 'item_id', ids)
}

const storeTags = async (context: Context, lead_id: number, given: unknown) => {
  const ids = (await tagsNamed(context, given)).map(({ id }) => id)
  return tie(context, leadTags, { lead_id }, 'tag_id', ids)
}

export const tellLeadsGiven = (context: Context, member_id: number, rows: Pick<LeadRow, 'company'>[]) =>
  tellGiven(
    context,
    member_id,
    rows.map(({ company }) => company),
    { one: texts.given_one, many: texts.given_many, route: 'crm_leads' },
  )

const options = {
  fields: ['company', ...inheritedFields],
  member: 'representative_id',
  rights: {
    update: { own: 'crm_leads_update', all: 'crm_leads_update_all' },
    delete: { own: 'crm_leads_delete', all: 'crm_leads_delete_all' },
  },
  search: ['company'],
  filters: ['area_id', 'referral', 'costing_type'],
  where: {
    lead_id: id => equals(leads.id, id),
    client: holding(leads.company),
    client_code: holding(leads.client_code),
    record_number: holding(leads.record_number),
    tax_card_number: holding(leads.tax_card_number),
    status: whether(leads.customer_id, 'linked', 'unlinked'),
    reassign_status: whether(leads.reassigned_at, 'reassigned', 'not_reassigned'),
    date_range: (range, context) => during(leads.created_at, range, context),
    reassign_date_range: (range, context) => during(leads.reassigned_at, range, context),
    birthday: (given, context) => equals(leads.birthday, asDay(given, context)),
    // The word "none" asks for leads without a country.
    country_code: code => (code === 'none' ? isNull(leads.country_code) : equals(leads.country_code, code)),
    marketing_providers: names => equals(leads.marketing_provider, names),
    phone_number(phone) {
      // The phone may come as an object with a `value` or as plain text.
      const text = String(phone?.value ?? phone)
      // If the text holds no digits it is sought as it stands.
      const found = matches([leadContacts.number], digitsOf(text) || text)
      return found && sql`${leads.id} in (select lead_id from ${leadContacts} where ${found})`
    },
    tags(given, { db }) {
      const names = tagNames(given)
      const tagged = db.select({ id: leadTags.lead_id }).from(leadTags).innerJoin(tags, eq(tags.id, leadTags.tag_id))
      // Without names the filter is left out, and the list is not narrowed. A lead with one of the
      // names is enough.
      return names.length ? inArray(leads.id, tagged.where(inArray(tags.name, names))) : undefined
    },
  },
  complete: enteredBy('representative_id'),
  check: checkLead,
  async saved(context, lead, body, before) {
    const { id, representative_id } = lead
    // Only a new lead is announced; a later edit does not tell the representative again.
    if (!before && representative_id) tellLeadsGiven(context, representative_id, [lead])
    // Tags and items are touched only if the request names them, so an edit of other fields leaves
    // them alone.
    return {
      ...(body.tags !== undefined && (await storeTags(context, id, body.tags))),
      ...(body.items !== undefined && (await storeInterests(context, id, body.items))),
    }
  },
} satisfies ResourceOptions<typeof leads>

const lines = { contacts: contactLines(leadContacts, 'lead_id') }

/** The keys of which one lets a member give leads to others. */
export const reassigning: PermissionKey[] = ['crm_leads_update', 'crm_leads_update_all']

/** Other apps create leads through its `create`. */
export const leadResource = resource(leadsPath, leadRecord, {
  ...options,
  lines,
  // Replaces the check in `options` by one that also looks for duplicates, and only if the values
  // themselves are sound. The lead being edited is passed along so that it is not taken for its
  // own duplicate. The error goes to the field that repeats, name or phone, with the id of the
  // other lead.
  async check(context, values, before, { contacts }) {
    const errors = await checkLead(context, values, before)
    if (Object.keys(errors).length) return errors
    const given = { name: values.company, numbers: contacts.map(({ number }) => number) }
    const taken = await takenFrom(context, ofLeads, given, before && { id: before.id, name: before.company })
    if (!taken) return
    return { [taken.field === 'name' ? 'company' : 'contact_phone']: filled(texts.of_other_lead, { id: taken.id }) }
  },
})

/**
 * For spreadsheets, whose reader has looked for duplicates in all rows at once. Who may reassign leads can also enter them
 * for others.
 */
export const importedLeads = resource(leadsPath, leadRecord, {
  ...options,
  methods: [],
  lines,
  complete(context, values) {
    const own = context.member!.id
    // Without a readable representative in the request, the leads go to the member who imports
    // them.
    values.representative_id = asId(context.body.representative_id) ?? own
    if (values.representative_id !== own && !context.can(...reassigning)) throw invalid({ member: texts.only_own })
  },
})

/** The same for leads who were not asked for a phone number. */
export const leadsWithoutPhone = resource(leadsPath, leadRecord, {
  ...options,
  methods: [],
  lines: { contacts: contactLines(leadContacts, 'lead_id', { optional: true }) },
})

const askedRange = ({ idFrom, idTo }: Context['body']) => {
  // 0 is accepted as an end of the range although it is no id, so a range may start from 0.
  const [from, to] = [idFrom, idTo].map(end => (asNumber(end) === 0 ? 0 : asId(end)))
  if (from === undefined) throw invalid({ from: 'required' })
  if (to === undefined || to < from) throw invalid({ to: 'wrong' })
  // Limits the distance, not the number of leads: with a limit of 500, 10 to 510 passes and 10 to
  // 511 does not.
  if (to - from > widestLeadRange) throw new Refusal(422, filled(texts.too_many, { count: widestLeadRange }))
  return between(leads.id, from, to)
}

/**
 * The leads that a request names, locked until it ends: all leads in `ids`, or those between `idFrom` and `idTo` that
 * are not customers yet and that the caller may change.
 */
export const chosenLeads = async (context: Context, touchable?: SQL) => {
  const { body, db } = context
  const allowed = and(await leadResource.visible(context, 'update'), touchable)
  // Locks in the order of the ids, so that two requests for the same leads wait for each other
  // instead of blocking each other.
  const held = (chosen?: SQL) => db.select().from(leads).where(and(chosen, allowed)).orderBy(leads.id).for('update')
  if (body.ids === undefined) {
    // In a range, customers and leads that the caller may not change are passed over; it fails
    // only if nothing remains.
    const rows = await held(and(askedRange(body), isNull(leads.customer_id)))
    if (!rows.length) throw new Refusal(422, texts.none_in_range)
    return rows
  }
  // Repeated ids are removed so that the number of rows can be compared with the number of ids
  // below.
  const ids = [...new Set(asIds(body.ids))]
  if (ids.length > widestLeadRange) throw new Refusal(422, filled(texts.too_many, { count: widestLeadRange }))
  const rows = ids.every(asId) ? await held(among(leads.id, ids)) : []
  // A list is taken whole or not at all: if 3 ids are given and 2 may be changed, the request
  // fails, without telling which one is missing. An empty list fails too.
  if (!rows.length || rows.length < ids.length) throw notFound()
  return rows
}

/*
 * Turns leads into customers, or tells why some of them cannot become one. The three endpoints at
 * the end share one path: the chosen leads without a customer are loaded with their contacts,
 * measured against the form of customers, then compared by name and number with existing customers
 * and with each other. What remains is stored as customers, and their ids are written back to the
 * leads. Verifying stops after the sorting and only reports, so it can be asked before linking.
 * Lists are matched by position all along, so no step may reorder them.
 */
import type { LeadDuplicate } from '@contract/leads'
import { plainLetters } from '@contract/letters'
import { isTruthy } from '@contract/values'
import { isNotNull, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { dealt, idsOf } from '../../core/record'
import { Refusal } from '../../core/refusal'
import { updateAll } from '../../core/rows'
import { filled, say } from '../../core/texts'
import { baseCurrency } from '../common/exchange-rates'
import {
  checkCustomer,
  defaultCountry,
  firstAssignment,
  firstStatus,
  holdersOf,
  ofCustomers,
  storeCustomers,
} from '../customers'
import { customerStatuses } from '../customers/tables'
import { members } from '../team/tables'
import { chosenLeads, leadsPath } from './leads'
import { leadRecord } from './record'
import { inheritedOf, leadContacts, leads, type LeadRow } from './tables'
import { texts } from './texts'

type Candidate = { lead: LeadRow; contacts: (typeof leadContacts.$inferSelect)[] }

/** Those of the requested leads that are not customers yet. */
const candidatesOf = async (context: Context): Promise<Candidate[]> => {
  // Leads that already have a customer drop out here without a message, so repeating a request
  // makes no second customer for them.
  const rows = (await chosenLeads(context)).filter(lead => !lead.customer_id)
  const contacts = await context.db
    .select()
    .from(leadContacts)
    .where(among(leadContacts.lead_id, idsOf(rows)))
    .orderBy(leadContacts.id)
  // One query fetches the contacts of all leads, and this deals them out again, one list for each
  // row in the order of the rows.
  const byLead = dealt(
    rows,
    contacts.map(contact => [contact.lead_id, contact]),
  )
  return rows.map((lead, index) => ({ lead, contacts: byLead[index] }))
}

/**
 * The form in which names are compared, both with the names that customers hold and among the
 * leads themselves.
 */
const nameOf = ({ lead }: Candidate) => plainLetters(lead.company)
/** Two leads without a number do not count as having the same one. */
const numbersOf = ({ contacts }: Candidate) => contacts.flatMap(({ number }) => number || [])

/** The customers that these leads become. They belong to the lead's member, or to the caller if that one has left. */
const customersOf = async (context: Context, candidates: Candidate[]) => {
  // Needs a signed-in member, who takes over the leads of members who have left.
  const own = context.member!.id
  const [home, currency] = [await defaultCountry(context), await baseCurrency(context)]
  const statuses = await context.db.select().from(customerStatuses)
  const gone = await context.db.select({ id: members.id }).from(members).where(isNotNull(members.deleted_at))
  // The set admits null as a question, but holds only ids: a lead without a representative passes
  // null on and does not fall to the caller.
  const hasLeft = new Set<number | null>(idsOf(gone) as number[])
  // The order of the spreads matters. A first status replaces the inherited one only where the
  // lead has no sub-status, and the country at the end fills in the default where the inherited
  // one is null. The result keeps the order of the candidates.
  return candidates.map(({ lead }) => ({
    ...inheritedOf(lead),
    shared_cost: lead.shared_cost,
    ...(!lead.sub_status_id && firstStatus(statuses, lead.status_id)),
    ...firstAssignment(context, hasLeft.has(lead.representative_id) ? own : lead.representative_id),
    company_name: lead.company,
    country_code: lead.country_code ?? home,
    currency,
  }))
}

/**
 * What the form of customers would refuse in what these leads say. Fields that only customers have are asked for when
 * somebody next edits the customer.
 */
const refusedAmong = async (context: Context, candidates: Candidate[]) => {
  const refused: LeadDuplicate[] = []
  // The position of a customer leads back to its lead, as customersOf maps the candidates one to
  // one.
  for (const [index, customer] of (await customersOf(context, candidates)).entries()) {
    const faults = Object.entries(await checkCustomer(context, customer))
    const { id: lead_id, company } = candidates[index].lead
    const told = faults.map(([field, text]) => say(context.locale, text, field)).join(' · ')
    // Without faults the joined text is empty, and the lead is not refused.
    if (told) refused.push({ lead_id, company, faults: told })
  }
  return refused
}

/**
 * Separates leads that can become customers from duplicates of a customer or of an earlier lead, and from those whom the
 * form of customers would refuse.
 */
const sortOut = async (context: Context) => {
  const all = await candidatesOf(context)
  const refused = await refusedAmong(context, all)
  // Refused leads are taken out before names and numbers are compared, so that one that will not
  // be linked cannot make a later lead look like a duplicate.
  const candidates = all.filter(({ lead }) => !refused.some(({ lead_id }) => lead_id === lead.id))
  const held = await holdersOf(context, ofCustomers, {
    names: candidates.map(nameOf),
    numbers: candidates.flatMap(numbersOf),
  })
  // Copies of the keys, because accepted leads are added to them below.
  const [names, numbers] = [new Set(held.byName.keys()), new Set(held.byNumber.keys())]

  const free: Candidate[] = []
  const [byNumber, byName]: LeadDuplicate[][] = [[], []]
  // Earlier leads win. If two chosen leads share a name that no customer has, and names may not
  // repeat, the first becomes free and the second is told as a duplicate.
  for (const candidate of candidates) {
    const { id: lead_id, company } = candidate.lead
    // Numbers are looked at before names, so a lead that repeats both is reported once, with its
    // phone.
    const taken = candidate.contacts.find(({ number }) => numbers.has(number))
    if (taken) byNumber.push({ lead_id, contact_phone: taken.contact_phone.value })
    else if (names.has(nameOf(candidate))) byName.push({ lead_id, company })
    else {
      free.push(candidate)
      // Only an accepted lead claims its name and numbers, and only where customers may not share
      // them. Since the numbers are added after the check, two contacts of one lead may have the
      // same number.
      if (!held.allowed.name) names.add(nameOf(candidate))
      if (!held.allowed.phone) for (const number of numbersOf(candidate)) numbers.add(number)
    }
  }
  return { free, duplicates: [...byNumber, ...byName, ...refused] }
}

/** Creates a customer from each lead, with its contacts and tags. */
const link = async (context: Context, candidates: Candidate[]) => {
  const rows = candidates.map(({ lead }) => lead)
  // The completed records are needed for the tags, which are handed over by name.
  const records = await leadRecord.complete(context, rows)
  const chosen = await customersOf(context, candidates)
  const made = await storeCustomers(
    context,
    candidates.map(({ contacts }, index) => ({
      customer: chosen[index],
      contacts: contacts.map(({ id: _id, lead_id: _lead, created_at: _at, updated_at: _since, ...contact }) => contact),
      tags: records[index].tags.map(({ name }) => name),
    })),
  )
  // Maps lead ids to customer ids, so that a single update serves all rows. If leads 7 and 9
  // became customers 31 and 32, this is {"7":31,"9":32}, and each row looks up its own id as text
  // and casts the answer to an integer.
  const customerOf = JSON.stringify(Object.fromEntries(rows.map(({ id }, index) => [id, made[index].id])))
  await updateAll(context, leadRecord, rows, {
    customer_id: sql`(${customerOf}::text::jsonb ->> ${leads.id}::text)::int`,
  })
}

/** Answers the duplicates that were left out. */
const linkLeads = async (context: Context, leavingOut: boolean) => {
  const { free, duplicates } = await sortOut(context)
  // Unless duplicates may be left out, a single one refuses the whole request before anything is
  // stored.
  if (duplicates.length && !leavingOut) throw new Refusal(409, texts.would_repeat)
  // With nothing left to link there is no message of success, just the duplicates; the list is
  // empty if no unlinked lead was chosen.
  if (!free.length) return { data: duplicates }
  await link(context, free)
  return done(context, filled(texts.linked, { count: free.length }), duplicates)
}

const access = { can: 'crm_leads_link_leads' } as const

/**
 * The first path always leaves duplicates out, the second only if the body asks for it.
 */
export const linking = [
  post(`${leadsPath}/link`, context => linkLeads(context, true), access),
  post(`${leadsPath}/bulk-link`, context => linkLeads(context, isTruthy(context.body.skip_duplicate)), access),
  post(`${leadsPath}/bulk-link/verify`, async context => ({ data: (await sortOut(context)).duplicates }), access),
]

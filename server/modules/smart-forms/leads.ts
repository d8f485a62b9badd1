/*
 * Creates leads from a submission by running the active actions of its form, one after another.
 * They run in a context that acts for the member who created the form. Each action first turns its
 * parameters into plain texts, either fixed ones or answers, and then builds a lead with one
 * contact from them.
 */
import { sfsLeadFields, type SfsAction, type SfsLeadField } from '@contract/smart-forms'
import { clockText, onClock } from '@contract/time-zones'
import { and, eq, sql } from 'drizzle-orm'
import { callers } from '../../core/callers'
import type { Context } from '../../core/context'
import { isEmail } from '../../core/input'
import { companyTimeZone } from '../../core/dates'
import { beginningOf } from '../../core/query'
import type { Found } from '../../core/record'
import { users } from '../auth/tables'
import { userName } from '../auth/users'
import { defaultCountry, plainNumber } from '../customers'
import { leadsWithoutPhone } from '../leads'
import { activeMembers } from '../team/access'
import { members } from '../team/tables'
import { answerOf, type submissionRecord } from './answers'
import { wholeProperties } from './definition'
import type { FormRow } from './tables'

type Submission = Found<typeof submissionRecord>

const longestNotes = 65_535

/** New leads belong to the member who created the form, or to the owner if that member has left. */
const inNameOfMaker = async (context: Context, { member_id }: FormRow): Promise<Context> => {
  // `actAs` changes the context it is given, so it gets a copy and the context of the request
  // stays as it was.
  const acting = { ...context }
  const owner = await callers().ownerUserId(acting)
  await callers().actAs(acting, owner!)
  const [maker] = await context.db
    .select({ id: members.id, user_id: members.user_id, name: sql<string>`${userName}` })
    .from(members)
    .innerJoin(users, eq(users.id, members.user_id))
    .where(and(eq(members.id, member_id), activeMembers))
  if (!maker) return acting
  const { id, user_id, name } = maker
  // Only the ids and the name are those of the maker. The rest of the context stays as it was set
  // for the owner.
  return { ...acting, member: { ...acting.member!, id, user_id, name }, user: { ...acting.user!, id: user_id, name } }
}

/** The values for the fields of the lead, in readable form. */
const readParameters = async (context: Context, { data }: SfsAction, form: FormRow, submission: Submission) => {
  const timeZone = await companyTimeZone()(context)
  // An answer counts only if its field is still in the form. The field itself comes from
  // `wholeProperties`, so an answer with an option that was dropped meanwhile can still be read.
  const present = new Set(form.properties.map(({ id }) => id))
  const fields = new Map(wholeProperties(form).map(property => [property.id, property]))
  const answered = (id?: string) => {
    const property = present.has(id ?? '') && fields.get(id!)
    const answer = property ? answerOf(context, submission, property) : undefined
    // A missing answer becomes an empty string. Dates are written as day and time in the time zone
    // of the company.
    if (!(answer instanceof Date)) return String(answer ?? '').trim()
    const { day, minutes } = onClock(answer, timeZone)
    return `${day} ${clockText(minutes)}`
  }
  return Object.fromEntries(
    sfsLeadFields.map(name => {
      // A parameter that is not set has no type and no id and ends as an empty string, so each
      // name in the result has a text.
      const { type, value } = data.parameters?.[name] ?? {}
      return [name, type === 'static' ? (value ?? '').trim() : answered(value)]
    }),
  ) as Record<SfsLeadField, string>
}

const makeLead = async (context: Context, action: SfsAction, form: FormRow, submission: Submission) => {
  const given = await readParameters(context, action, form, submission)
  const { contact_email, contact_phone_number } = given
  // The first text that is not empty names the lead. If only an email was given, it becomes the
  // name of both the company and the contact. With none of the four there is no lead.
  const company = given.name || given.contact_name || contact_email || contact_phone_number
  if (!company) return
  // Two letters count as a country code, so 'eg' becomes 'EG'. Anything else, such as 'Egypt' or
  // an empty text, leads to the default country.
  const country = /^[a-z]{2}$/i.test(given.contact_phone_country)
    ? given.contact_phone_country.toUpperCase()
    : await defaultCountry(context)
  const email = isEmail(contact_email) ? contact_email : ''
  const phone = plainNumber(contact_phone_number, country) ? contact_phone_number : ''
  // Contact details that fail the checks are added to the notes instead of being lost. An email
  // 'nadia@' would leave `email` empty and stand below the notes.
  const refused = [!phone && contact_phone_number, !email && contact_email]
  const contact = {
    name: given.contact_name || company,
    email,
    contact_phone: { value: phone, country },
    is_primary: true,
  }
  await leadsWithoutPhone.create(context, {
    company,
    referral: given.referral || 'Website',
    notes: beginningOf([given.notes, ...refused].filter(Boolean).join('\n'), longestNotes),
    contacts: [contact],
  })
}

/** Runs the form's actions for a submission. */
export const runActions = async (context: Context, form: FormRow, submission: Submission) => {
  const actions = form.actions.filter(({ active }) => active)
  // Without the 'crm' app the submission is kept, but its actions are skipped silently.
  if (!actions.length || !context.tenant.apps.includes('crm')) return
  const acting = await inNameOfMaker(context, form)
  for (const action of actions) await makeLead(acting, action, form, submission)
}

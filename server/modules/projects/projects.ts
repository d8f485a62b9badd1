/*
 * Defines the project endpoints: which fields can be written, who sees and deletes a project, and
 * how values are completed, checked and saved. Completing sets the member and brings phones and
 * the amount into standard form, checking returns faults by field, and the files are attached once
 * the project has an id. The last function lets other apps check a project they refer to, using
 * the same rule of visibility as the endpoints.
 */
import type { AppKey } from '@contract/apps'
import { roundMoney } from '@contract/money'
import { mostProjectFiles } from '@contract/projects'
import { and, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import type { FieldErrors } from '../../core/refusal'
import { during, enteredBy, matches, resource } from '../../core/resource'
import { baseCurrency } from '../common/exchange-rates'
import { contactLines, defaultCountry, faultOfCustomer, historyOf, readPhone } from '../customers'
import { attachFiles, faultOfFileCount } from '../files/record'
import { projectRecord } from './record'
import { projectContacts, projects, type ProjectRow } from './tables'

export const projectsPath = 'modules/crm/projects'

/** Members who write quotations need projects too. */
export const projectApps: AppKey[] = ['crm', 'quotations']

const projectPhones = ['owner_phone', 'consultant_phone'] as const

/** Country and currency for reading a project's phone numbers and amount. */
const homeOf = async (context: Context) => ({
  country: await defaultCountry(context),
  currency: await baseCurrency(context),
})
type Home = Awaited<ReturnType<typeof homeOf>>

/** Brings phone numbers and amount into their standard form, and refuses impossible values. */
const completeProject = (values: Partial<ProjectRow>, { country, currency }: Home) => {
  for (const name of projectPhones) {
    // In a partial update, a phone that was not sent stays out of the values and is not
    // overwritten.
    if (!values[name]) continue
    const phone = readPhone(values[name], country)
    // A phone with a country but no number is stored as null. With Egypt as its country, 0100 222
    // 3333 becomes +201002223333.
    values[name] = phone.value ? phone : null
  }
  const { expected_finish_amount: amount } = values
  // Zero, null and a missing amount need no rounding and are left as they are.
  if (amount) values.expected_finish_amount = roundMoney(amount, currency)
}

const faultsOfProject = (values: Readonly<Partial<ProjectRow>>): FieldErrors => {
  // Missing values count as 0 and pass. The rate may be 0 or 100 themselves, but not -1 or 101.
  const [amount, rate] = [values.expected_finish_amount ?? 0, values.expected_finish_rate ?? 0]
  return {
    ...(amount < 0 && { expected_finish_amount: 'wrong' }),
    ...((rate < 0 || rate > 100) && { expected_finish_rate: 'wrong' }),
  }
}

const projectFields = [
  'name',
  'type',
  'status',
  'state',
  'owner_name',
  'consultant_name',
  ...projectPhones,
  'location',
  'expected_finish_date',
  'expected_finish_amount',
  'expected_finish_rate',
  'notes',
] as const

export const projectResource = resource(projectsPath, projectRecord, {
  app: projectApps,
  fields: [...projectFields, 'area_id', 'customer_id'],
  lines: { contacts: contactLines(projectContacts, 'project_id', { optional: true }) },
  member: 'member_id',
  alsoRead: context => historyOf(context, projects),
  rights: { delete: 'crm_delete_projects' },
  search: ['name'],
  filters: ['customer_id', 'area_id', 'type', 'status', 'state'],
  where: {
    date_range: (range, context) => during(projects.created_at, range, context),
    owner_name: text => matches([projects.owner_name], text),
  },
  async complete(context, values, before) {
    // The member is settled here from the caller, so a member_id in the request does not decide
    // who owns a new project.
    enteredBy('member_id')(context, values, before)
    completeProject(values, await homeOf(context))
  },
  // The number of files is taken from the request body, because files_ids is not a column of the
  // project and does not appear in the values.
  check: async (context, values, before) => ({
    ...faultsOfProject(values),
    ...(await faultOfCustomer(context, values, before)),
    ...faultOfFileCount(context.body.files_ids, mostProjectFiles),
  }),
  // Files are linked by the project's id, which a new project has only after it is saved.
  saved: (context, { id }, body) => attachFiles(context, { type: projects, id }, body.files_ids),
})

type OfProject = { project_id?: number | null }

/** For the `check` of a record: a newly chosen project must be one that the caller can see. */
export const faultOfProject = async (context: Context, { project_id }: OfProject, before?: OfProject) => {
  // An unchanged project is accepted without a look, so a record can still be edited by someone
  // who cannot see its project.
  if (!project_id || project_id === before?.project_id) return {}
  // A project that does not exist and one that the caller cannot see both count as zero and give
  // the same answer.
  const seen = and(eq(projects.id, project_id), await projectResource.visible(context))
  return ((await context.db.$count(projects, seen)) ? {} : { project_id: 'missing_record' }) as FieldErrors
}

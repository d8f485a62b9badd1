import type { PermissionKey } from '@contract/apps'
import { and, eq, isNull, notInArray } from 'drizzle-orm'
import { reshaped } from '../../core/asking'
import type { Context } from '../../core/context'
import type { Endpoint } from '../../core/endpoint'
import { hiddenChange } from '../../core/events'
import { storeOnce } from '../../core/once'
import { hashPassword } from '../../core/passwords'
import { asWords } from '../../core/query'
import { forbidden } from '../../core/refusal'
import { matches, resource, type ResourceOptions } from '../../core/resource'
import { checkNewPassword } from '../auth/password'
import { portal } from '../auth/portal'
import { endSessions, storePassword } from '../auth/sessions'
import { authCodes, users } from '../auth/tables'
import { userRecord } from '../auth/users'
import { inviteMember } from '../team/invitations'
import { checkNotAbove } from '../team/rights'
import { settingValue } from '../settings/values'
import { members } from '../team/tables'

const path = 'modules/common/resources/users'

/** Each word may be found in another column: "Mona Adel" finds first and last name. */
const search = (text: unknown) =>
  and(...asWords(text).map(word => matches([users.first_name, users.last_name, users.email, users.phone_number], word)))

/** Users who can still become members. Customers' users are only for the portal. */
const withoutMember = ({ db }: Context) =>
  and(
    notInArray(users.id, db.select({ id: members.user_id }).from(members).where(isNull(members.deleted_at))),
    notInArray(users.id, portal().userIds),
  )

const memberOf = async ({ db }: Context, user_id: number) =>
  (await db.select().from(members).where(eq(members.user_id, user_id))).at(0)

/**
 * Only the owner can change the owner's account. Somebody who sets another person's e-mail or password could log in as
 * that person, so he must already have all rights of that person.
 */
const check: ResourceOptions<typeof users>['check'] = async (context, values, before) => {
  if (!before) return
  const holder = await memberOf(context, before.id)
  if (holder?.is_owner && (!context.member!.is_owner || values.active === false)) throw forbidden()
  const { email, active } = { ...before, ...values }
  if (!context.body.password && email === before.email && active === before.active) return
  if (holder) return checkNotAbove(context, holder)
  const ofCustomer = await portal().customerOf(context, before.id)
  if (ofCustomer && !context.can('common_update_customers')) throw forbidden()
}

/** Somebody else may have links that were sent to the old address. */
const renewLinks = async (context: Context, user_id: number) => {
  await context.db.delete(authCodes).where(eq(authCodes.user_id, user_id))
  const holder = await memberOf(context, user_id)
  if (holder && !holder.deleted_at) await inviteMember(context, holder)
}

const saved: ResourceOptions<typeof users>['saved'] = async (context, { id, email, active }, { password }, before) => {
  if (!active) await endSessions(context, id)
  if (password) await storePassword(context, id, password)
  if (before && email !== before.email) await renewLinks(context, id)
  if (password) return { password: hiddenChange }
}

/** Hashing takes long on purpose, so it happens before the transaction. An empty password changes nothing. */
const withPassword = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  ownTransactions: true,
  answer: async context => {
    const given = context.body.password_phrase || context.body.password
    const password = given && (await hashPassword(await checkNewPassword(given, 'password')))
    return storeOnce(context, inner => endpoint.answer({ ...inner, body: reshaped(inner.body, { password }) }))
  },
})

/** Customers have user accounts too. Only somebody who can create members may search among them. */
const hiring: PermissionKey[] = ['team_create_other_members', 'team_create_members', 'team_update_other_members']

const options: ResourceOptions<typeof users> = {
  fields: [
    'first_name',
    'last_name',
    'email',
    'phone_number',
    'country_code',
    'gender',
    'birthday',
    'verified',
    'active',
  ],
  // Setting a customer's password gives access to his data in the portal. So only members who look after him may do it.
  scope: context => notInArray(users.id, portal().othersUserIds(context)),
  where: { search, for: (purpose, context) => (purpose === 'member' ? withoutMember(context) : undefined) },
  rights: { view: hiring, create: hiring, update: 'team_update_other_members' },
  async complete(context, values) {
    // By now, a field that the request leaves out has the value of the column.
    if ('country_code' in values && !context.body.country_code)
      values.country_code = await settingValue<string>(context, 'general', 'app_country_code')
  },
  check,
  saved,
}

export const userChanges = resource(path, userRecord, { ...options, methods: ['create', 'update'] })

export default [
  ...resource(path, userRecord, { ...options, methods: ['list', 'get'] }),
  ...userChanges.map(withPassword),
]

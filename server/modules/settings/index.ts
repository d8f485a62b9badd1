/*
 * Reads and saves the company's settings and gives the core what depends on them: the time zone,
 * the carriers for mail and SMS, and the notice about unsent mails. `save` finds the definition
 * and checks the right to write before it opens a transaction, in which `store` writes the row,
 * attaches files, sends waiting mails and raises the event. The hooks are set when the module
 * loads. Its endpoints also cover third-party sign-in and the whitelists.
 */
import type { SettingDefinition } from '@contract/settings'
import { timeZoneNamed } from '@contract/time-zones'
import { sql } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { done } from '../../core/answers'
import { defineApp } from '../../core/app-module'
import { readAnew, transaction, type Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { hiddenChange, raise } from '../../core/events'
import { sendWaitingMails, tellOfUnsentMail, tenantCarriers } from '../../core/outbox'
import { forbidden, invalid, notFound } from '../../core/refusal'
import { companyTimeZone } from '../../core/dates'
import { attachFiles } from '../files/record'
import { carriesMail, mailCarrier } from './mail-providers'
import { tellOwner } from './unsent-mails'
import { requireWorkingMail } from './second-factor'
import { listPairs, replacePairs } from './secure-access'
import { smsCarrier } from './sms'
import { settings } from './tables'
import {
  completeSignIn,
  signInPage,
  signInPath,
  storeThirdPartyToken,
  thirdPartyAddress,
  thirdPartyToken,
} from './third-party'
import {
  findDefinition,
  mayRead,
  mayWrite,
  readableSettings,
  settingRecord,
  settingValue,
  storable,
  storedSetting,
} from './values'

const at = 'modules/settings'
const security = { can: 'common_access_security_settings' } as const

const show = async (context: Context) => {
  // Only the first part is the group, since a key may contain dots itself: `a.b.c` means key `b.c`
  // in group `a`.
  const [name, ...rest] = context.params.name.split('.')
  const defined = findDefinition(name, rest.join('.'))
  if (!defined) throw notFound()
  if (!mayRead(context, defined)) throw forbidden()
  const { group, key, attachable = false, private: hidden = false } = defined
  // A setting that is defined but was never saved gets this empty answer, while an unknown name
  // gets 404.
  const unset = { id: null, group, key, value: null, files: [], attachable, private: hidden }
  return { data: (await storedSetting(context, defined)) ?? unset }
}

/** Amounts are stored without their currency, so the currency must not change once there are any. */
const isFixed = (group: string, key: string) => group === 'general' && key === 'app_currency'

const save = async (context: Context) => {
  const defined = findDefinition(context.body.group, context.body.key)
  if (!defined) throw invalid({ key: 'wrong' })
  if (!mayWrite(context, defined)) throw forbidden()
  // This runs before the transaction, which the endpoint leaves to `save` through
  // `ownTransactions`, so none is held open meanwhile.
  await requireWorkingMail(context, defined)
  return transaction(context, inside => store(inside, defined))
}

const store = async (context: Context, defined: SettingDefinition) => {
  const { value, files_ids } = context.body
  const { group, key, attachable, private: hidden, cast = (given: unknown) => given } = defined
  const fixed = isFixed(group, key)
  // A request without a value fails here too, because `test` then sees the text `undefined`.
  if (fixed && !/^[A-Z]{3}$/.test(value)) throw invalid({ app_currency: 'wrong' })

  // It has to be read before the write, since the event compares the old value with the new one.
  const before = await storedSetting(context, defined)
  // Without a value in the request, as when only files are sent, the stored one stays.
  const changed = value === undefined ? {} : { value: storable(defined, value) }
  // For the currency, `setWhere` allows an update only if nothing is stored yet or the value is
  // the same. With EUR stored, EUR passes again, but USD updates no row and nothing is returned.
  // Doing this within the statement leaves no gap between looking and writing.
  const [row] = await context.db
    .insert(settings)
    .values({ group, key, ...changed })
    .onConflictDoUpdate({
      target: [settings.tenant_id, settings.group, settings.key],
      set: { ...changed, updated_at: new Date() },
      setWhere: fixed ? sql`coalesce(${settings.value} #>> '{}', '') in ('', ${value})` : undefined,
    })
    .returning()
  if (!row) throw invalid({ app_currency: 'only_once' })
  // The steps below read settings again, `carriesMail` for one, and must see what was just
  // written.
  readAnew(context.db)
  if (attachable) await attachFiles(context, { type: settings, id: row.id }, files_ids)
  if (await carriesMail(context, defined)) await sendWaitingMails(context)

  const [saved] = await settingRecord.complete(context, [row])
  // Without a value, the names of the files are compared instead. A setting that had no row counts
  // as having the definition's value, so saving that same value for the first time is not reported
  // as a change.
  const told = (record: typeof before) =>
    value === undefined ? record?.files.map(({ name }) => name) : cast(record ? record.value : defined.value)
  // The event of a hidden setting carries no values, and it names the key even if nothing has
  // changed.
  const changes = hidden ? hiddenChange : ([told(before), told(saved)] as [unknown, unknown])
  await raise(context, {
    name: 'updated',
    table: settings,
    record: hidden ? { ...saved, value: null } : saved,
    changes: isDeepStrictEqual(...changes) && !hidden ? {} : { [key]: changes },
  })
  return done(context, 'updated', saved)
}

// A name that is not found as a time zone gives UTC, and so does a missing one, which `String`
// turns into text.
companyTimeZone.provide(
  async context => timeZoneNamed(String(await settingValue(context, 'general', 'app_timezone'))) ?? 'UTC',
)
// Only the scope is handed on, because the second parameter of `mailCarrier` would override stored
// settings.
tenantCarriers.mail = scope => mailCarrier(scope)
tenantCarriers.sms = smsCarrier
tellOfUnsentMail.provide(tellOwner)

const endpoints = [
  get(at, async context => ({ data: await readableSettings(context) }), { for: 'user' }),
  post(at, save, { ownTransactions: true }),
  get(`${at}/{name}`, show, { for: 'user' }),
  get(`${at}/third-party/{provider}/auth`, thirdPartyAddress, { for: 'owner' }),
  post(`${at}/third-party/{provider}/token`, storeThirdPartyToken, { for: 'owner' }),
  get(`${at}/third-party/tokens/{name}`, thirdPartyToken),
  get(`${at}/secure-access-whitelists`, listPairs, security),
  post(`${at}/secure-access-whitelists`, replacePairs, security),
  get(signInPath, signInPage, { for: 'anyone', central: true }),
  post(signInPath, completeSignIn, { for: 'anyone', central: true }),
]

export default defineApp({ endpoints })

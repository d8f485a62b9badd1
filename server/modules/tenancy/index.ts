/*
 * Gives a page what it needs to start, installs a company on its first visit and registers the
 * endpoints and routines around that. lookUp and install find the tenant by the subdomain in the
 * path. lookUp then opens a transaction for that tenant and identifies the user first, because the
 * settings and the details of the caller depend on who is asking.
 */
import { and, eq, gt, isNull, ne } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import { bodySizes } from '../../core/body'
import { transaction, type Company, type Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { meetNeeds } from '../../core/needs'
import { forgetAnswers } from '../../core/once'
import { outbox } from '../../core/outbox'
import { findTenantBySubdomain, maintenanceOf, tenants } from '../../core/tenants'
import { storeTraffic } from '../../core/traffic'
import { acceptTransfer, caller, identify } from '../auth/identify'
import { readableSettings } from '../settings/values'
import { memberRecord } from '../team/members'
import { members } from '../team/tables'
import { storeClientLog } from './client-logs'

const central = { for: 'anyone', central: true } as const

const ownerOf = async (context: Context) => {
  const [owner] = await memberRecord.select(context, eq(members.is_owner, true))
  return owner ? { id: owner.id, name: owner.name } : null
}

/** Everything that a page needs to start: the company, its settings and, with a valid token, the user. */
const lookUp = async (outside: Context) => {
  // An unknown subdomain ends here with 404, before a transaction is opened.
  const tenant = await findTenantBySubdomain(outside, outside.params.subdomain)
  const { id, public_key, subdomain, name, state, apps } = tenant
  return transaction({ ...outside, tenant }, async context => {
    await identify(context)
    // A transfer is tried only if identify found no user. The resulting token is sent only
    // together with a user, in the last spread below.
    const session_token = context.user ? undefined : await acceptTransfer(context)
    return {
      tenant: {
        tenant: { id, public_key, subdomain, name, state },
        owner: await ownerOf(context),
        maintenance: maintenanceOf(tenant),
        subscription: { apps: apps.map(key => ({ key })) },
      },
      settings: await readableSettings(context),
      ...(context.user && { ...(await caller(context)), session_token }),
    }
  })
}

/** Creates what every company needs. */
export const installCompany = async ({ database, tenant, locale }: Company & { locale?: Context['locale'] }) => {
  // The state is written only after meetNeeds has finished. If that fails, the tenant stays
  // uninstalled and the next call runs the needs again, so they must tolerate being repeated.
  if (tenant.state === 'installed') return
  await meetNeeds({ database, tenant, locale })
  await database.system(db => db.update(tenants).set({ state: 'installed' }).where(eq(tenants.id, tenant.id)))
}

/** The first visit installs a company completely. The client repeats its request until the answer is "installed". */
const install = async (context: Context) => {
  const { database, params, locale } = context
  await installCompany({ database, tenant: await findTenantBySubdomain(context, params.subdomain), locale })
  return 'installed'
}

const endpoints = [
  get('tenants/{subdomain}', lookUp, central),
  get('tenants/{subdomain}/install', install, central),
  post('client-logs', storeClientLog, { for: 'anyone', ownTransactions: true, largestBody: bodySizes.usual }),
]

const routines = {
  store_traffic: { everyMinutes: 1, onEachServer: true, run: storeTraffic },
  forget_answers: { everyMinutes: 60, run: forgetAnswers },
}

/** Only for data from before 2026-12-31: messages kept their texts. */
const forgetTexts = ({ db }: Context) =>
  db
    .update(outbox)
    .set({ body: '' })
    .where(and(gt(outbox.attempts, 0), isNull(outbox.due_at), ne(outbox.body, '')))

/**
 * forgetTexts clears only messages that were attempted at least once and have no due time left, so
 * one that is still due keeps its text.
 */
export default defineApp({ endpoints, routines, needs: { texts_of_sent_messages: forgetTexts } })

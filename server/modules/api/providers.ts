/*
 * Manages the outside services to which changes are sent, the events that say what is sent, and
 * the list of requests made. Headers, parameters and fixed values are sealed in the `complete`
 * steps before they are stored, and opened again by the two records when rows are read. Events and
 * requests lie below a provider's address, so both pass through `ofProvider`, which answers with
 * not found if that provider is missing.
 */
import { and, desc, eq, getTableColumns, getTableName, inArray, isNotNull, or } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { kindOf, markOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { changingTables } from '../../core/events'
import { asId, asObject } from '../../core/query'
import { record, type RecordFrom } from '../../core/record'
import { notFound } from '../../core/refusal'
import { resource } from '../../core/resource'
import { fieldLabel } from '../../core/texts'
import { openPairs, readPairs, sealPairs } from './pairs'
import { apiClients, apiProviderCalls, apiProviderEvents, apiProviders } from './tables'

const at = 'modules/settings/api'
const can = 'superAdmin'
const rights = { view: can, create: can, update: can, delete: can } as const

type Row = typeof apiProviders.$inferSelect

const providerRecord = record(apiProviders, {
  headers: (_, rows: Row[]) => rows.map(row => openPairs(row.headers)),
  params: (_, rows: Row[]) => rows.map(row => openPairs(row.params)),
  /** The error of the latest finished request, if it has failed. */
  last_error: async ({ db }, rows: Row[]) => {
    const ids = rows.map(({ id }) => id)
    const { provider_id, error, sent_at } = apiProviderCalls
    // Postgres keeps the first row of each provider, so the order must begin with `provider_id`,
    // and the descending id makes that row the newest. Requests still waiting have neither an
    // error nor `sent_at` and are skipped. If request 7 failed, 8 was sent and 9 waits, row 8 is
    // taken and the result is null.
    const newest = await db
      .selectDistinctOn([provider_id], { provider_id, error })
      .from(apiProviderCalls)
      .where(and(inArray(provider_id, ids), or(isNotNull(error), isNotNull(sent_at))))
      .orderBy(provider_id, desc(apiProviderCalls.id))
    // Goes through `ids` again because the values must line up with `rows`, and a provider without
    // finished requests has no row in `newest`.
    return ids.map(id => newest.find(call => call.provider_id === id)?.error ?? null)
  },
})

const eventRecord = record(apiProviderEvents, {
  fields: (_, rows: (typeof apiProviderEvents.$inferSelect)[]) =>
    rows.map(({ fields: { model, manual } }) => ({ model, manual: openPairs(manual) })),
})

export type ApiProvider = RecordFrom<typeof providerRecord>
export type ApiProviderEvent = RecordFrom<typeof eventRecord>
export type ApiProviderCall = RecordFrom<ReturnType<typeof record<typeof apiProviderCalls>>>

const isWebAddress = (text: string) => /^https?:$/.test(URL.parse?.(text)?.protocol ?? '')

/** The kinds of records whose changes can be sent, with their fields. */
const eventResources = ({ locale }: Context) =>
  [...changingTables]
    .filter(table => table !== apiClients && table !== apiProviders && table !== apiProviderEvents)
    .map(table => {
      const columns = Object.entries(getTableColumns(table) as Record<string, PgColumn>)
      // Columns marked as secret are not offered as fields to send, and neither is the tenant's
      // id.
      const fields = columns.filter(([name, column]) => name !== 'tenant_id' && !markOf(column).secret)
      return {
        name: getTableName(table),
        kind: kindOf(table),
        fields: fields.map(([name]) => ({ name, label: fieldLabel(locale, name) })),
      }
    })

export type EventResource = ReturnType<typeof eventResources>[number]

/** Records below a provider's address can be reached only while the provider exists. */
const ofProvider = async ({ db, params }: Context, column: PgColumn) => {
  // An id that cannot be read becomes 0, so it ends in the same not found answer as an unknown
  // one.
  const id = asId(params.provider_id) ?? 0
  const [found] = await db.select().from(apiProviders).where(eq(apiProviders.id, id))
  if (!found) throw notFound()
  return eq(column, id)
}

export default [
  get(`${at}/resources`, context => ({ data: eventResources(context) }), { can }),

  ...resource(`${at}/providers`, providerRecord, {
    fields: ['name', 'base_url', 'headers', 'params', 'is_preset'],
    search: ['name'],
    rights,
    complete: (_, values) => {
      // Runs only if headers were sent, so an update without them leaves the stored ones alone.
      // `readPairs` drops rows without a name before sealing.
      if (values.headers) values.headers = sealPairs(readPairs(values.headers))
      if (values.params) values.params = sealPairs(readPairs(values.params))
    },
    // An update may leave `base_url` out, and then there is nothing to check.
    check: (_, { base_url }) =>
      base_url === undefined || isWebAddress(base_url) ? undefined : { base_url: 'wrong' as const },
  }),

  ...resource(`${at}/providers/{provider_id}/events`, eventRecord, {
    fields: ['name', 'model_name', 'event', 'request_uri', 'request_method', 'primary_key', 'fields', 'active'],
    search: ['name'],
    rights,
    scope: context => ofProvider(context, apiProviderEvents.provider_id),
    complete: async (context, values, before) => {
      if (values.fields) {
        const { model, manual } = asObject(values.fields)
        // Both lists are rebuilt together, so sent `fields` replace the stored ones as a whole.
        // Only `manual` is sealed, as `model` holds just names.
        values.fields = { model: readPairs(model), manual: sealPairs(readPairs(manual)) }
      }
      // A new event takes its provider from the address and not from the body, after making sure
      // that this provider exists.
      if (!before) {
        await ofProvider(context, apiProviderEvents.provider_id)
        values.provider_id = Number(context.params.provider_id)
      }
    },
    check: (context, values, before) => {
      // Sent values win over stored ones. An update with just `active` therefore checks the stored
      // `model_name` again, and a new event without any is refused.
      const known = eventResources(context).some(({ name }) => name === { ...before, ...values }.model_name)
      if (!known) return { model_name: 'wrong' }
    },
  }),

  ...resource(`${at}/providers/{provider_id}/requests`, apiProviderCalls, {
    methods: ['list'],
    fields: [],
    rights,
    scope: context => ofProvider(context, apiProviderCalls.provider_id),
  }),
]

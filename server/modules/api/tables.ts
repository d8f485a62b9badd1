import { boolean, integer, text } from 'drizzle-orm/pg-core'
import { json, list, ref, secret, table } from '../../core/columns'
import { sending } from '../../core/queue'

/** Credentials of outside programs that read and change the company's records. */
export const apiClients = table('api_clients', {
  /** Encrypted and not hashed, because the company can display it again. */
  private_key: secret(text()).notNull(),
  /** "access_" followed by the app's key for each app, and rights of these apps. */
  permissions: list(),
})

export interface Pair {
  key: string
  value: string
}

/** Headers and parameters often contain credentials, so both are encrypted. */
export type SealedPairs = { sealed: string } | never[]

/** Outside services to which changes are sent. */
export const apiProviders = table('api_providers', {
  name: text().notNull(),
  base_url: text().notNull(),
  headers: secret(json<SealedPairs>().notNull().default([])),
  params: secret(json<SealedPairs>().notNull().default([])),
  is_preset: boolean().notNull().default(false),
})

const providerEventNames = ['create', 'update', 'delete'] as const
const requestMethods = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'] as const

interface ProviderFields {
  /** Fields of the record, with the names under which they are sent. */
  model: Pair[]
  /** Fixed values that are always sent, such as a key. */
  manual: SealedPairs
}

export const apiProviderEvents = table('api_provider_events', {
  provider_id: ref(() => apiProviders, 'cascade').notNull(),
  name: text().notNull(),
  /** The table with the records. */
  model_name: text().notNull(),
  event: text({ enum: providerEventNames }).notNull().default('create'),
  request_uri: text().notNull(),
  request_method: text({ enum: requestMethods }).notNull().default('POST'),
  primary_key: text().notNull().default('id'),
  fields: secret(json<ProviderFields>().notNull().default({ model: [], manual: [] })),
  active: boolean().notNull().default(true),
})

/**
 * Requests to providers. Headers and parameters are added only when a request is sent, so that their credentials are
 * not stored here.
 */
export const apiProviderCalls = table(
  'api_provider_calls',
  {
    provider_id: ref(() => apiProviders, 'cascade').notNull(),
    event_name: text().notNull(),
    record_id: integer(),
    /** The same for all requests to one host about one record, which are sent one after the other. */
    sequence: text(),
    method: text({ enum: requestMethods }).notNull(),
    address: text().notNull(),
    values: json<Record<string, unknown>>().notNull(),
    /** The fixed values of the event. */
    manual: secret(json<SealedPairs>().notNull().default([])),
    ...sending(),
  },
  { indexes: [['due_at'], ['created_at'], ['provider_id', 'id'], ['sequence']] },
)

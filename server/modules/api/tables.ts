import { boolean, integer, text } from 'drizzle-orm/pg-core'
import { json, list, ref, secret, table } from '../../core/columns'
import { sending } from '../../core/queue'

/** Credentials of outside programs that read and change the tenant's records. */
export const apiClients = table('api_clients', {
  /** Sealed, because the tenant can look it up again. */
  private_key: secret(text()).notNull(),
  /** "access_" and the app for each app, and keys of these apps. */
  permissions: list(),
})

export interface Pair {
  key: string
  value: string
}

/** Credentials often stand among the headers and parameters, so both are sealed. */
export type SealedPairs = { sealed: string } | never[]

/** Outside services that are told of changes. */
export const apiProviders = table('api_providers', {
  name: text().notNull(),
  base_url: text().notNull(),
  headers: secret(json<SealedPairs>().notNull().default([])),
  params: secret(json<SealedPairs>().notNull().default([])),
  is_preset: boolean().notNull().default(false),
})

export const providerEventNames = ['create', 'update', 'delete'] as const
export const requestMethods = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'] as const

export interface ProviderFields {
  /** Fields of the record, each with the name under which it is sent. */
  model: Pair[]
  /** What is sent as it stands, such as a key. */
  manual: SealedPairs
}

export const apiProviderEvents = table('api_provider_events', {
  provider_id: ref(() => apiProviders, 'cascade').notNull(),
  name: text().notNull(),
  /** The table whose records are meant. */
  model_name: text().notNull(),
  event: text({ enum: providerEventNames }).notNull().default('create'),
  request_uri: text().notNull(),
  request_method: text({ enum: requestMethods }).notNull().default('POST'),
  primary_key: text().notNull().default('id'),
  fields: secret(json<ProviderFields>().notNull().default({ model: [], manual: [] })),
  active: boolean().notNull().default(true),
})

/** Requests to providers. Headers and parameters are added when they are sent, so that none is kept here. */
export const apiProviderCalls = table(
  'api_provider_calls',
  {
    provider_id: ref(() => apiProviders, 'cascade').notNull(),
    event_name: text().notNull(),
    record_id: integer(),
    method: text({ enum: requestMethods }).notNull(),
    address: text().notNull(),
    values: json<Record<string, unknown>>().notNull(),
    /** What the event sends as it stands. */
    manual: secret(json<SealedPairs>().notNull().default([])),
    ...sending(),
  },
  { indexes: [['due_at'], ['created_at'], ['provider_id', 'id']] },
)

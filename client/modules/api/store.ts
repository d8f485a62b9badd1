/*
 * Builds the store for API clients and for providers with their events and requests. The path of
 * an event contains {provider_id}, so the event actions first bind the collection to a provider
 * with under and then act on it. A client gets a new key or new rights through paths below its own
 * id.
 */
import type { ApiClient } from '@server/modules/api/clients'
import type { ApiProvider, ApiProviderCall, ApiProviderEvent, EventResource } from '@server/modules/api/providers'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'

export type { ApiClient, ApiProvider, ApiProviderCall, ApiProviderEvent, EventResource }

export const useApiSettingsStore = appStore(
  'api-settings',
  'modules/settings/api',
  {
    clients: collection<ApiClient>(),
    providers: collection<ApiProvider>(),
    provider_events: collection<ApiProviderEvent>({ path: '/providers/{provider_id}/events' }),
    provider_requests: collection<ApiProviderCall>({ path: '/providers/{provider_id}/requests' }),
    event_resources: collection<EventResource>({ path: '/resources' }),
  },
  ({ clients, provider_events: events }) => ({
    generateClient: (payload: AnyRecord = {}) => clients.store(payload),
    // The reply carries the id of the client, so the new key goes into the existing row and no
    // second row appears.
    regenerateClient: ({ id }: { id: Id }) => clients.at(`/${id}/regenerate`).store(),
    /** The key stays on the server. */
    updateClientPermissions: ({ id, private_key: _, ...changes }: AnyRecord) =>
      clients.at(`/${id}/permissions`).update(changes),

    fetchProviderEvents: (provider_id: Id, params: AnyRecord = {}) => events.under(provider_id).fetch(params),
    // Asks the server again even if the event was loaded before.
    getProviderEvent: (provider_id: Id, id: Id) => events.under(provider_id).get(id, {}, { forceFetch: true }),
    storeProviderEvent: (provider_id: Id, event: AnyRecord) => events.under(provider_id).store(event),
    updateProviderEvent: (provider_id: Id, event: AnyRecord) => events.under(provider_id).update(event),
    deleteProviderEvent: (provider_id: Id, id: Id) => events.under(provider_id).destroy(id, true),
  }),
)

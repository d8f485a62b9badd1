import type { CrmCall, CrmCallField, CrmDatedAction, CrmMeetingRoom } from '@server/modules/calls'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection, storePart, type CollectionTools, type FetchOptions } from '@/core/store'

export type { CrmCall, CrmCallField, CrmDatedAction, CrmMeetingRoom }

export const callsPart = storePart(
  {
    calls: collection<CrmCall>(),
    call_fields: collection<CrmCallField>({ path: '/calls/fields', cached: true }),
    unanswered_calls: collection<CrmCall>(),
    scheduled_actions: collection<CrmDatedAction>(),
    delayed_actions: collection<CrmDatedAction>(),
    dated_actions: collection<CrmDatedAction>(),
  },
  ({ calls, call_fields, unanswered_calls, scheduled_actions, delayed_actions }) => {
    /** A call may stand in either list; one that stands in neither joins none. */
    const renewed = (call: CrmCall) => {
      for (const { list } of [calls, unanswered_calls])
        Object.assign(list.data.find(({ id }) => id === call.id) ?? {}, call)
      return call
    }

    /** Brings the total without the rows, and leaves a list alone that a page has filled meanwhile. */
    const count = async ({ list, client, address }: CollectionTools<CrmDatedAction>, isShown: () => boolean) => {
      if (isShown()) return
      const { data } = await client.get(address, { params: { per_page: 1 } })
      if (!isShown()) list.pagination = { total: data.total }
    }

    return {
      async fetchCalls(params: AnyRecord = {}, { dontStore }: FetchOptions = {}) {
        if (!call_fields.list.data.length && !call_fields.list.loading) call_fields.fetch().catch(() => {})
        return calls.fetch(params, dontStore)
      },
      getCall: async (id?: Id | null, forceFetch = false) => renewed(await calls.get(id, {}, { forceFetch })),
      updateCall: async (call: AnyRecord) => renewed(await calls.update(call, { crudUpdate: false })),
      async deleteCall(id: Id) {
        await calls.destroy(id, true)
        unanswered_calls.list.data = unanswered_calls.list.data.filter(call => call.id !== Number(id))
      },
      async syncCallSaleSOrder(id: Id, sales_order_id: number | null) {
        const { data } = await calls.client.put(`${calls.address}/${id}/sync-sales-order`, { sales_order_id })
        return renewed(data.data)
      },

      async storeOrUpdateCallField(field: AnyRecord) {
        const saved = await call_fields.store(field, { crudUpdate: false })
        await call_fields.refetch()
        return saved
      },
      async reorderCallFields(order: AnyRecord) {
        await call_fields.send('/reorder', order)
        await call_fields.refetch()
      },

      countScheduledActions: (isShown: () => boolean) => count(scheduled_actions, isShown),
      countDelayedActions: (isShown: () => boolean) => count(delayed_actions, isShown),
    }
  },
)

export const useCrmMeetingsStore = appStore(
  'crm-meetings',
  'modules/crm/meetings',
  { meeting_rooms: collection<CrmMeetingRoom>({ path: '/rooms' }) },
  ({ meeting_rooms: rooms }) => ({
    fetchMeetingRoomAppointments: (id: Id, params?: AnyRecord) => rooms.at(`/${id}/appointments`).fetch(params, true),
    checkMeetingRoomAppointmentsDate: (id: Id, body: { date: string }) =>
      rooms.send<{ available: boolean }>(`/${id}/appointments`, body),
  }),
)

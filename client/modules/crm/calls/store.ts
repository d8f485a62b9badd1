/*
 * Provides the collections and actions for calls, their custom fields, follow-up actions and
 * meeting rooms. One call can be a row in several lists at once, so reads and changes of a single
 * call pass through `renewed`, which brings the loaded copies up to date, and deletion clears them
 * all. Follow-up lists can also be asked for just their totals. Meeting rooms have a separate
 * store.
 */
import type { CrmCall, CrmCallField, CrmDatedAction, CrmMeetingRoom } from '@server/modules/calls'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection, storePart, type CollectionTools } from '@/core/store'

export type { CrmCall, CrmCallField, CrmDatedAction, CrmMeetingRoom }

export const callsPart = storePart(
  {
    calls: collection<CrmCall>(),
    customer_calls: collection<CrmCall>({ path: '/calls' }),
    call_fields: collection<CrmCallField>({ path: '/calls/fields', cached: true }),
    unanswered_calls: collection<CrmCall>(),
    scheduled_actions: collection<CrmDatedAction>(),
    delayed_actions: collection<CrmDatedAction>(),
    dated_actions: collection<CrmDatedAction>(),
  },
  ({ calls, customer_calls, call_fields, unanswered_calls, scheduled_actions, delayed_actions }, { address: base }) => {
    // These are the lists whose rows are calls. A further list of calls has to be added here, or
    // its rows will go stale after updates and remain after deletions.
    const lists = [calls, customer_calls, unanswered_calls]

    /** Updates a call in all lists that contain it. Does not add it to others. */
    const renewed = (call: CrmCall) => {
      // `Object.assign` changes the row in place, so it keeps its position and identity. If a list
      // lacks the call, the copy goes into a throwaway object and nothing happens.
      for (const { list } of lists) Object.assign(list.data.find(({ id }) => id === call.id) ?? {}, call)
      return call
    }

    /** Loads only the total, without rows. If a page has filled the list in the meantime, it stays unchanged. */
    const count = async ({ list, client, address }: CollectionTools<CrmDatedAction>, isShown: () => boolean) => {
      // `isShown` is asked twice: here to save the request, and again after the wait, because a
      // page may have opened in the meantime and its pagination must not be overwritten.
      if (isShown()) return
      // One row per page keeps the answer small; `total` still counts every match.
      const { data } = await client.get(address, { params: { per_page: 1 } })
      if (!isShown()) list.pagination = { total: data.total }
    }

    return {
      getCall: async (id?: Id | null, forceFetch = false) => renewed(await calls.get(id, {}, { forceFetch })),
      // `crudUpdate` is off because `renewed` updates the rows itself, in all three lists.
      updateCall: async (call: AnyRecord) => renewed(await calls.update(call, { crudUpdate: false })),
      async deleteCall(id: Id) {
        // The server comes first: if the request fails, the error skips the loop and the lists
        // keep the row.
        await calls.destroy(id, true)
        // An id may arrive as text, for example from a route, while rows hold numbers. Without
        // `Number`, '7' would not match 7 and the row would stay.
        for (const { list } of lists) list.data = list.data.filter(call => call.id !== Number(id))
      },
      // The answer contains the changed call, which is copied into the lists, so no reload is
      // needed.
      async syncCallSaleSOrder(id: Id, sales_order_id: number | null) {
        const { data } = await calls.client.put(`${calls.address}/${id}/sync-sales-order`, { sales_order_id })
        return renewed(data.data)
      },

      // The fields are loaded again after saving, and the promise resolves only after that, so
      // callers can rely on the new list.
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

      // Follow-ups of quotations are also follow-ups of calls, so they are in the same lists.
      fetchScheduledCustomerQuotations: (params?: AnyRecord) =>
        scheduled_actions.from(`${base}/scheduled-customer-quotations`).fetch(params),
      fetchDelayedCustomerQuotations: (params?: AnyRecord) =>
        delayed_actions.from(`${base}/delayed-customer-quotations`).fetch(params),
      resetScheduledCustomerQuotations: scheduled_actions.reset,
      resetDelayedCustomerQuotations: delayed_actions.reset,
    }
  },
)

export const useCrmMeetingsStore = appStore(
  'crm-meetings',
  'modules/crm/meetings',
  { meeting_rooms: collection<CrmMeetingRoom>({ path: '/rooms' }) },
  ({ meeting_rooms: rooms }) => ({
    // `true` is for not storing the result: appointments are not rooms and must not replace the
    // list of rooms.
    fetchMeetingRoomAppointments: (id: Id, params?: AnyRecord) => rooms.at(`/${id}/appointments`).fetch(params, true),
    checkMeetingRoomAppointmentsDate: (id: Id, body: { date: string; customer_id?: number }) =>
      rooms.send<{ available: boolean }>(`/${id}/appointments`, body),
  }),
)

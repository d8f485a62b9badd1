/*
 * Puts together the endpoints for calls. Several resources share one path and one record but
 * differ in scope: lists show what the caller may see, changes reach only what he may change, and
 * reading a single call also includes those where he is named in a comment. Creating and updating
 * go through the same completion, checks and follow-up work, which the order link reuses.
 */
import { and, eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { post, put } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asList, asObject } from '../../core/query'
import { invalid, Refusal } from '../../core/refusal'
import { resource } from '../../core/resource'
import { ownFieldEndpoints } from '../common/own-fields'
import { texts as customerTexts } from '../customers'
import { callsOfTeam, changeableCalls, discussedByTeam, discussedCalls, visibleCalls } from './access'
import { awaitsAnswer } from './comments'
import { callFilters } from './filters'
import { releaseOrder } from './orders'
import { renewCustomer } from './progress'
import { callRecord, saleItems } from './record'
import { refuseTakenRooms } from './rooms'
import { check, complete, saved, worksWith } from './rules'
import { callFields, calls, catalogueViews } from './tables'

export const callsPath = 'modules/crm/calls'

const callList = resource(callsPath, callRecord, {
  methods: ['list'],
  fields: [],
  scope: visibleCalls,
  narrowed: callsOfTeam,
  where: callFilters,
})

/** Other apps use it to create and change calls. */
const callChanges = resource(callsPath, callRecord, {
  methods: ['create', 'update'],
  // The files know their disk themselves.
  ignores: ['upload_disk'],
  // prettier-ignore
  fields: [
    'customer_id', 'assigned_member_id', 'action_type', 'visit_type', 'meeting_room_id',
    'result', 'result_data', 'notes', 'possibility', 'forecasted_sales', 'delivery_at', 'wait_listed',
    'sales_order_id', 'real_estate_project_id', 'lead_id', 'link_call_log_id',
  ],
  lines: { sale_items: saleItems },
  scope: changeableCalls,
  complete,
  check,
  saved,
})

/**
 * Leaving out sales_order_id means null and takes the order off the call. It runs as an ordinary
 * update, so the scope and checks of callChanges hold here too.
 */
const syncOrder = async (context: Context) => {
  const { sales_order_id = null } = context.body
  return done(context, 'updated', await callChanges.update(context, context.params.id, { sales_order_id }))
}

const mostViews = 500

/**
 * Takes up to 500 views in one request; 501 are refused before anything is written.
 */
const registerViews = async (context: Context) => {
  const given = asList(context.body.views).map(asObject)
  if (given.length > mostViews) throw invalid({ views: 'wrong' })
  for (const view of given) {
    // Looks the call up as for an update, so views are stored only for calls that the caller may
    // change.
    const { id } = await callChanges.row(context, view.call_id, 'update')
    const values = await readInput(context, catalogueViews, ['item_id', 'seconds', 'date'], view)
    if (Number(values.seconds) < 0) throw invalid({ seconds: 'wrong' })
    await context.db.insert(catalogueViews).values({ ...values, call_id: id } as typeof catalogueViews.$inferInsert)
  }
  // No message, because this happens without the user asking for it.
  return { data: { count: given.length } }
}

export default [
  ...ownFieldEndpoints(`${callsPath}/fields`, callFields, { can: 'admin' }),
  put(`${callsPath}/{id}/sync-sales-order`, syncOrder),
  ...callList,
  ...callChanges,
  ...resource(callsPath, callRecord, { methods: ['get'], fields: [], scope: discussedCalls }),
  ...resource(callsPath, callRecord, {
    methods: ['delete'],
    fields: [],
    scope: visibleCalls,
    author: 'representative_id',
    rights: { delete: { own: 'crm_crm_calls_delete', all: 'crm_calls_delete_all' } },
    // The delete rights alone do not suffice: without the key for all calls, the caller must also
    // work with the customer. The order is released while the call still exists. The customer is
    // renewed after the delete, so that the call no longer counts, and a meeting reopened by this
    // can still be refused if its room is taken.
    async remove(context, call) {
      const mayDelete = context.can('crm_calls_delete_all') || (await worksWith(context, call.customer_id))
      if (!mayDelete) throw new Refusal(403, customerTexts.not_looked_after)
      await releaseOrder(context, call)
      await context.db.delete(calls).where(eq(calls.id, call.id))
      await refuseTakenRooms(context, await renewCustomer(context, call.customer_id))
    },
  }),
  ...resource('modules/crm/unanswered-calls', callRecord, {
    methods: ['list'],
    fields: [],
    // If the caller's scope is undefined because nothing limits him, and() leaves it out and the
    // list still holds only calls that await an answer.
    scope: context => and(awaitsAnswer, discussedCalls(context)),
    narrowed: discussedByTeam,
    where: callFilters,
  }),
  post('modules/common/resources/items/catalogue-views', registerViews, { app: 'crm' }),
]

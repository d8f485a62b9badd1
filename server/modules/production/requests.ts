/*
 * Serves requests for goods, which may refer to another record such as a sales order. Reading,
 * changing and deleting come from the common resource with fixed rights. Creating has its own
 * endpoint, because the right that it needs depends on the reference in the body, and then hands
 * over to the same resource.
 */
import { modelClass } from '@contract/models'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { post, refusalOf } from '../../core/endpoint'
import { takingLines } from '../../core/lines'
import { unlessRefused, type FieldErrors } from '../../core/refusal'
import { during, enteredBy, resource } from '../../core/resource'
import { visibleRecord } from '../../core/visible-record'
import { requestItems, requestRecord } from './record'
import { path } from './resources'
import { requests } from './tables'

const requestsPath = `${path}/requests`

/**
 * A refusal to show the record counts as "not open" here and does not end the call.
 */
const isOpen = async (context: Context, type: unknown, id: unknown) =>
  Boolean(await unlessRefused(visibleRecord(context, type, id)))

const requestResource = resource(requestsPath, requestRecord, {
  methods: ['list', 'get', 'update', 'delete'],
  fields: ['type', 'notes', 'reference_type', 'reference_id'],
  lines: { items: requestItems },
  filters: ['id'],
  where: { date_range: (range, context) => during(requests.created_at, range, context) },
  rights: { view: 'prod_view_requests', update: 'prod_update_requests', delete: 'prod_delete_requests' },
  complete: enteredBy('member_id'),
  async check(context, values, before): Promise<FieldErrors> {
    // An update may send only one of the two values, so the other is taken from the stored row.
    const { reference_type: type, reference_id: id } = { ...before, ...values }
    // A reference that stays the same is not looked up again, so the notes can still be edited by
    // someone who cannot open that record.
    const isStored = type === before?.reference_type && id === before?.reference_id
    return (type || id) && !isStored && !(await isOpen(context, type, id)) ? { reference_id: 'missing_record' } : {}
  },
})

/** Whoever can open a sales order can also request its goods. He needs no right of the production app. */
const create = post(
  requestsPath,
  async context => {
    // The right is only asked for if the body does not name a sales order that the user can open.
    // A request without a reference therefore needs prod_create_requests.
    const { reference_type, reference_id } = context.body
    const ofSale = reference_type === modelClass.salesOrder && (await isOpen(context, reference_type, reference_id))
    const refusal = !ofSale && refusalOf(context, { path: requestsPath, can: 'prod_create_requests' })
    if (refusal) throw refusal
    return done(context, 'created', await requestResource.create(context, context.body))
  },
  { app: 'common', ...takingLines('items') },
)

export default [...requestResource, create]

/*
 * Serves the list, forms, export and step counts of order tracks. Clients send timestamps, never
 * the step itself: `complete` works out the step and completion from them, while `check` refuses
 * stamps without the right and gathers the faults of the other fields. Both look at the given
 * values laid over the stored row, because a rule can depend on fields that the request leaves
 * out.
 */
import { chosenFor, missingFor, pendingStep, rightToStamp, shownSteps, stepAfter } from '@contract/order-tracks'
import { isTruthy } from '@contract/values'
import { desc, inArray, isNotNull } from 'drizzle-orm'
import { asking } from '../../core/asking'
import type { Context } from '../../core/context'
import type { SheetColumn } from '../../core/export'
import { only, record, type Found } from '../../core/record'
import { faultsOfNegatives, forbidden, type FieldErrors } from '../../core/refusal'
import { during, enteredBy, equals, resource, type ListFilter, type ResourceOptions } from '../../core/resource'
import { countRowsBy } from '../../core/totals'
import { customerFilters, faultOfCustomer } from '../customers'
import { customers } from '../customers/tables'
import { ownsOrder, printsOwner } from '../sales'
import { orderTrackRecord } from './record'
import { orderTracks, type OrderTrackRow } from './tables'
import { texts } from './texts'

export const tracksPath = 'modules/ot/order-tracks'

/**
 * Partial, because a new track may lack many fields and an update is merged from what is there.
 */
type Track = Partial<OrderTrackRow>

/**
 * Query values are matched against the known steps, so an unknown one becomes undefined and can
 * never name a column.
 */
export const asShownStep = (given: unknown) => shownSteps.find(step => step === given)

/** The list for a step shows tracks that have completed it and wait for the next one. */
export const atStep = (given: unknown) => {
  const step = asShownStep(given)
  // Without a known step there is no condition, and the list is not narrowed.
  return step && equals(orderTracks.step, stepAfter(step))
}

/** Country and city are those of the customer; the area is the destination. */
const ofCustomers =
  (name: 'country_id' | 'state_id'): ListFilter =>
  async (value, context) => {
    const where = await customerFilters[name](value, context)
    return (
      where && inArray(orderTracks.customer_id, context.db.select({ id: customers.id }).from(customers).where(where))
    )
  }

/**
 * Two Date objects are never identical, so their times are compared. Null and undefined count as
 * the same, so leaving a stamp out equals clearing one that was empty.
 */
const same = (one: unknown, other: unknown) =>
  (one instanceof Date ? one.getTime() : (one ?? null)) === (other instanceof Date ? other.getTime() : (other ?? null))

const checkRights = ({ can }: Context, track: Track, before?: Track) => {
  // Setting, moving and clearing a stamp all need its right. On creation there is no earlier row,
  // so each stamp given counts as a change.
  for (const step of shownSteps) if (!same(track[step], before?.[step]) && !can(rightToStamp(step))) throw forbidden()
}

/** Forms too can move a track by several steps at once. */
const faultsOfCourse = (track: Track, before?: Track): FieldErrors => {
  const stamped = shownSteps.filter(step => track[step])
  const errors: FieldErrors = Object.fromEntries(
    stamped.flatMap(step => missingFor(track, step)).map(field => [field, 'required']),
  )
  // Fields chosen for a step are fixed once its stamp stands unchanged. They may still change in
  // the request that sets, moves or clears that stamp. This message replaces 'required' on the
  // same field.
  for (const step of stamped.filter(step => same(track[step], before?.[step])))
    for (const field of chosenFor(step)) if (!same(track[field], before?.[field])) errors[field] = texts.stands
  // Looks at the stored row, so the request that cancels may still add stamps. Afterwards the
  // stamps and canceled_at are fixed, while fields such as the notes are not held by this rule.
  if (before?.canceled_at)
    for (const field of [...shownSteps, 'canceled_at'] as const)
      if (!same(track[field], before[field])) errors[field] = texts.canceled
  return errors
}

/**
 * A window may end at the moment it starts, and one with only one end given passes.
 */
export const faultOfWindow = ({ shipping_starts_at: from, shipping_ends_at: to }: Track): FieldErrors =>
  from && to && to < from ? { shipping_ends_at: 'before_start' } : {}

/**
 * The arrow function delays reading trackResource, which is defined further down.
 */
const faultOfOrder = ownsOrder(orderTracks, (context, id) => trackResource.row(context, id, 'update'))
printsOwner(only(record(orderTracks), ['id', 'client_received_at']))

/** The values that are worked out from the timestamps. */
export const following = (track: Track) => ({
  step: pendingStep(track),
  completed_at: track.shipper_paid_at ?? null,
})

const sheet: SheetColumn<Found<typeof orderTrackRecord>>[] = [
  { key: 'id' },
  { key: 'client', value: ({ customer }) => customer?.company_name },
  { key: 'contact_phone', value: ({ customer }) => customer?.primary_contact?.contact_phone?.value },
  { key: 'city', value: ({ customer }) => customer?.state },
  { key: 'area' },
  { key: 'address', value: ({ customer }) => customer?.address },
  { key: 'items', value: ({ sales_order }) => sales_order?.items },
  { key: 'total', amount: true, value: ({ sales_order }) => sales_order?.sales },
  { key: 'shipping_cost' },
  { key: 'shipping_company' },
  { key: 'source' },
  { key: 'notes' },
  { key: 'created_at' },
]

/** How many tracks wait at each step. All filters of the list apply except the step itself. */
const countSteps = async (context: Context): Promise<Record<string, number>> =>
  countRowsBy(context, orderTracks.step, await trackResource.listed(asking(context, { step: undefined })))

type Options = ResourceOptions<typeof orderTracks>

const complete: Options['complete'] = (context, values, before) => {
  enteredBy('member_id')(context, values, before)
  // Merged with the stored row first: an update that sends only the notes would otherwise look
  // like a track without stamps and fall back to the first step.
  Object.assign(values, following({ ...before, ...values }))
}

/**
 * The step and completed_at are missing from the fields on purpose, since they are derived.
 */
export const trackResource = resource(tracksPath, orderTrackRecord, {
  fields: [
    'customer_id',
    'area_id',
    'source',
    'notes',
    ...shownSteps,
    'canceled_at',
    'cancelation_reason',
    'shipping_type',
    'shipping_cost',
    'shipping_company_id',
    'shipping_starts_at',
    'shipping_ends_at',
    'orderable_type',
    'orderable_id',
    'items_in_orderable',
  ],
  search: ['id'],
  filters: ['customer_id', 'cancelation_reason', 'sales_order_id', 'area_id', 'source'],
  where: {
    track_id: id => equals(orderTracks.id, id),
    step: atStep,
    /** Says which date `date_range` is about. */
    date_type: () => undefined,
    // An absent or unknown date_type falls back to the date of creation.
    date_range: (range, context) =>
      during(orderTracks[asShownStep(context.query.date_type) ?? 'created_at'], range, context),
    // A false value adds no condition, so canceled tracks stay in the list beside the others.
    only_canceled: wanted => (isTruthy(wanted) ? isNotNull(orderTracks.canceled_at) : undefined),
    country_code: ofCustomers('country_id'),
    state_id: ofCustomers('state_id'),
  },
  order: [desc(orderTracks.id)],
  member: 'member_id',
  hasReaders: true,
  rights: {
    view: { led: 'common_order_tracks_view', all: 'common_order_tracks_view_all' },
    create: 'common_order_tracks_create',
    update: { led: 'common_order_tracks_update', all: 'common_order_tracks_update_all' },
    delete: {
      led: ['common_order_tracks_delete', 'common_order_track_delete'],
      all: 'common_order_tracks_delete_all',
    },
  },
  sheet,
  rangedExport: 'POST',
  // Counting takes a further query, so it runs only when the client asks for it.
  extra: async context =>
    isTruthy(context.query.with_counts) ? { order_track_counts: await countSteps(context) } : undefined,
  complete,
  async check(context, values, before) {
    const track = { ...before, ...values }
    // Throws before the other checks run, so a missing right ends the request instead of becoming
    // a field error.
    checkRights(context, track, before)
    // When two checks name the same field, the later one wins: 'before_start' replaces an earlier
    // message on shipping_ends_at.
    return {
      ...faultsOfCourse(track, before),
      ...faultOfWindow(track),
      ...faultsOfNegatives(track, ['shipping_cost']),
      ...faultOfOrder(values, before),
      ...(await faultOfCustomer(context, values, before)),
    }
  },
})

/**
 * The steps of a shipment to a customer, in their order. Each has a timestamp. The last one comes with the payment and
 * is never shown.
 */
export const orderTrackSteps = [
  'booked_at',
  'preparing_started_at',
  'requested_shipping_at',
  'shipping_started_at',
  'client_received_at',
  'shipper_paid_at',
  'completed_at',
] as const
export type OrderTrackStep = (typeof orderTrackSteps)[number]
export type ShownStep = Exclude<OrderTrackStep, 'completed_at'>

export const shownSteps = orderTrackSteps.slice(0, -1) as readonly ShownStep[]

export const stepAfter = (step: ShownStep) => orderTrackSteps[orderTrackSteps.indexOf(step) + 1]
export const stepBefore = (step: OrderTrackStep) =>
  shownSteps[orderTrackSteps.indexOf(step) - 1] as ShownStep | undefined

type Stem<Step> = Step extends `${infer Name}_at` ? Name : never
/** The name of a step in texts and rights. */
export const stemOf = <Step extends OrderTrackStep>(step: Step) => step.slice(0, -'_at'.length) as Stem<Step>
export const rightToStamp = (step: ShownStep) => `common_order_track_modify_${stemOf(step)}_step` as const

export const shippingTypes = ['free', 'charged'] as const
export const orderTrackCancelationReasons = [
  'refused',
  'not_reached',
  'out_of_stock',
  'wrong_address',
  'other',
] as const

/** Moments are texts in the browser and dates on the server. */
type Course = { [Step in OrderTrackStep]?: unknown } & {
  canceled_at?: unknown
  shipping_company_id?: unknown
  shipping_starts_at?: unknown
  shipping_ends_at?: unknown
}

/** The fields that must be chosen before a step can be completed. After that they can no longer change. */
export const chosenFor = (step: OrderTrackStep) =>
  step === 'requested_shipping_at'
    ? (['shipping_company_id'] as const)
    : step === 'shipping_started_at'
      ? (['shipping_starts_at', 'shipping_ends_at'] as const)
      : []

/** The value of a track's `step`: the first one without a timestamp. */
export const pendingStep = (track: Course): OrderTrackStep => shownSteps.find(step => !track[step]) ?? 'completed_at'

/** The missing fields that prevent completing a step. */
export const missingFor = (track: Course, step: ShownStep) =>
  [stepBefore(step), ...chosenFor(step)].filter(field => field && !track[field]) as (keyof Course)[]

/** The changes for completing the next step. Undefined if that is not possible. */
export const advanced = <Moment>(track: Course, moment: Moment) => {
  const step = pendingStep(track)
  return step === 'completed_at' || track.canceled_at || missingFor(track, step).length
    ? undefined
    : { [step]: moment, step: stepAfter(step) }
}

/** The changes for undoing the last completed step. */
export const undoneStep = (track: Course) => {
  const pending = pendingStep(track)
  const last = stepBefore(pending)
  return last && !track.canceled_at ? { [pending]: null, [last]: null, step: last } : undefined
}

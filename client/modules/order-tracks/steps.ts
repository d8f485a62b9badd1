/*
 * Derives the display data of each shown step, in the order of the contract, with message keys
 * built from the step's stem.
 */
import { shownSteps, stemOf, type ShownStep } from '@contract/order-tracks'

/**
 * The `Record` type makes a step without an icon a type error.
 */
const icons: Record<ShownStep, string> = {
  booked_at: 'la-clipboard-check',
  preparing_started_at: 'la-box-open',
  requested_shipping_at: 'la-file-invoice',
  shipping_started_at: 'la-shipping-fast',
  client_received_at: 'la-people-carry',
  shipper_paid_at: 'la-hand-holding-usd',
}

/** The names (message keys) and icons of the steps. */
export const steps = shownSteps.map(key => ({
  key,
  icon: icons[key],
  label: `shared.order_track_${stemOf(key)}` as const,
  tab: `shared.order_tracks_${stemOf(key)}` as const,
  total: `ot.order_track_${stemOf(key)}_total` as const,
}))

export const labelOf = (step: ShownStep) => `shared.order_track_${stemOf(step)}` as const

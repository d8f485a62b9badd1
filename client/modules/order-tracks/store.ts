import type { ShownStep } from '@contract/order-tracks'
import type { OrderTrack } from '@server/modules/order-tracks/record'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'

export type { OrderTrack }

const tracks = () => collection<OrderTrack>({ path: '/order-tracks' })

/** The list of all tracks, and one list for each step with the tracks that have just passed it. */
const lists = {
  order_tracks: tracks(),
  order_tracks_booked_at: tracks(),
  order_tracks_preparing_started_at: tracks(),
  order_tracks_requested_shipping_at: tracks(),
  order_tracks_shipping_started_at: tracks(),
  order_tracks_client_received_at: tracks(),
  order_tracks_shipper_paid_at: tracks(),
}

export const listAt = (step?: ShownStep): keyof typeof lists => (step ? `order_tracks_${step}` : 'order_tracks')

export interface BulkStep {
  currentStep?: ShownStep
  nextStep?: ShownStep
  shipping_company_id: Id | null
  shipping_starts_at: string | null
  shipping_ends_at: string | null
  order_ids: Id[]
}

export const useOrderTracksStore = appStore('order-tracks', 'modules/ot', lists, tools => {
  const { order_tracks } = tools
  return {
    /** Loads a track again after its sales order has changed. Resolves with undefined if that fails. */
    refreshOrderTrack: (id: Id, step?: ShownStep) =>
      tools[listAt(step)].get(id, {}, { forceFetch: true, crudUpdate: true }).catch(() => undefined),
    confirmOrderTrackBulk: (move: BulkStep) => order_tracks.send('/confirm-bulk', move),
    exportOrderTracks: (request: AnyRecord) => order_tracks.exportFile(request, '/export', 'POST'),
  }
})

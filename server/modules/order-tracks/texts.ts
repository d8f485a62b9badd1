/*
 * Holds the messages and field names of order tracks, each as a pair with English first and Arabic
 * second. The names of the stamps come from the client's shared locales, so both sides show the
 * same words.
 */
import arabic from '../../../client/locales/ar/shared.json'
import english from '../../../client/locales/en/shared.json'
import { defineTexts } from '../../core/texts'

/**
 * A placeholder such as {tracks} has to appear in both languages under the same name.
 */
export const texts = defineTexts({
  canceled: ['This order track is canceled and stays as it is', 'مسار الطلب هذا ملغى ولا يمكن تغييره'],
  stands: ['This can only be changed after going back a step', 'لا يمكن تغيير هذه القيمة إلا بعد الرجوع خطوة'],
  no_next_step: [
    'Please select orders that are confirmed and still have a step ahead',
    'يرجى اختيار طلبات مؤكدة لا تزال أمامها خطوة تالية',
  ],
  moved_meanwhile: [
    'These orders are no longer at the same step, or are canceled: {tracks}',
    'لم تعد هذه الطلبات في الخطوة نفسها أو تم إلغاؤها: {tracks}',
  ],
})

/**
 * The keys are the column names of the stamps.
 */
export const fieldNames = defineTexts({
  booked_at: [english.order_track_booked, arabic.order_track_booked],
  preparing_started_at: [english.order_track_preparing_started, arabic.order_track_preparing_started],
  requested_shipping_at: [english.order_track_requested_shipping, arabic.order_track_requested_shipping],
  shipping_started_at: [english.order_track_shipping_started, arabic.order_track_shipping_started],
  client_received_at: [english.order_track_client_received, arabic.order_track_client_received],
  shipper_paid_at: [english.order_track_shipper_paid, arabic.order_track_shipper_paid],
})

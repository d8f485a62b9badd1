/*
 * Wraps the meetings of the customer portal in a store with one collection at
 * `/customers/meetings`, and adds two actions that both work through that collection.
 */
import type { PortalMeeting } from '@server/modules/meetings/portal'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'

export type { PortalMeeting }
export type Participant = PortalMeeting['participants'][number]

export const useCustomerPortalStore = appStore(
  'customer-internal-user',
  'modules/ciu',
  { customer_meetings: collection<PortalMeeting>({ path: '/customers/meetings' }) },
  ({ customer_meetings: meetings }) => ({
    // `forcePost` is passed on with the update of the given times.
    rescheduleCustomerMeeting: (times: AnyRecord) => meetings.update(times, { forcePost: true }),
    updateCustomerMeetingStatus: ({ id, status }: { id: Id; status: 'accepted' | 'refused' }) =>
      meetings.at(`/${id}/status`).store({ status }),
  }),
)

import type { PlannedQuantity, PlanRate } from '@contract/planner'
import type { PlannedItem } from '@server/modules/planner/items'
import type { MeetingParticipant, PlannedMeeting } from '@server/modules/planner/meetings'
import type { Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'

export type { MeetingParticipant, PlannedItem, PlannedMeeting }

export const useMeetingsStore = appStore('common-meetings', 'modules/common/meetings', {
  meetings: collection<PlannedMeeting>({ path: '' }),
  // A member takes part only once, so the address of a participant ends with the id of the member.
  meeting_participants: collection<MeetingParticipant>({ path: '/{meeting_id}/participants', idKey: 'member_id' }),
})

interface OfMonth {
  id: Id
  year: number
  month: number
}

export const usePlannerStore = appStore('opsi', 'modules/opsi', { items: collection<PlannedItem>() }, ({ items }) => ({
  /** Resolves with the item, including all figures that depend on the changed quantity. */
  updateItemAmount: ({ id, ...change }: OfMonth & Partial<Record<PlannedQuantity, number>>) =>
    items.at(`/${id}/amounts`).update(change, { crudUpdate: false }),
  updateItemRateAmount: ({ id, ...change }: OfMonth & { key: PlanRate } & Record<PlanRate, number>) =>
    items.at(`/${id}/rates`).update(change),
}))

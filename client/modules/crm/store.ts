import type { MemberLocationRecord } from '@server/modules/locations'
import { appStore, collection } from '@/core/store'

export type { MemberLocationRecord }

export const useCrmStore = appStore('crm', 'modules/crm', {
  member_location_records: collection<MemberLocationRecord>({ listUpdate: false }),
})

import { record, type RecordFrom } from '../../core/record'
import { during, resource } from '../../core/resource'
import { channelRules } from '../realtime'
import { liveLocationRule, ofSeenMembers } from './live'
import { readPosition } from './position'
import { memberLocationRecords } from './tables'

channelRules.push(liveLocationRule)

const locationRecord = record(memberLocationRecords)

/** A member's position at a moment. */
export type MemberLocationRecord = RecordFrom<typeof locationRecord>

export default resource('modules/crm/member-location-records', locationRecord, {
  methods: ['list', 'create'],
  events: false,
  fields: ['coords'],
  scope: context => ofSeenMembers(context, memberLocationRecords.member_id),
  where: { date_range: value => during(memberLocationRecords.created_at, value) },
  // A phone leaves a point every five minutes: a page is a day.
  perPage: 300,
  check: ({ member }, values) => {
    const coords = readPosition(values.coords)
    if (!coords) return { coords: 'wrong' }
    Object.assign(values, { coords, member_id: member!.id })
  },
})

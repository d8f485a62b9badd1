import { defineApp } from '../../core/app-module'
import { readPosition } from '../../core/places'
import { record, type RecordFrom } from '../../core/record'
import { during, enteredBy, resource } from '../../core/resource'
import { channelRules } from '../realtime'
import { liveLocationRule, ofSeenMembers } from './live'
import { sample } from './seed'
import { memberLocationRecords } from './tables'

channelRules.push(liveLocationRule)

const locationRecord = record(memberLocationRecords)

/** A member's position at one moment. */
export type MemberLocationRecord = RecordFrom<typeof locationRecord>

const path = 'modules/crm/member-location-records'

const endpoints = [
  ...resource(path, locationRecord, {
    methods: ['list'],
    fields: [],
    scope: context => ofSeenMembers(context, memberLocationRecords.member_id),
    narrowed: 'member_id',
    where: { date_range: (value, context) => during(memberLocationRecords.created_at, value, context) },
    // A phone sends a position every five minutes, so a page covers one day.
    perPage: 300,
  }),
  ...resource(path, locationRecord, {
    methods: ['create'],
    // The company may want to follow any member, whatever his apps.
    for: 'person',
    app: 'common',
    events: false,
    fields: ['coords'],
    complete: (context, values) => {
      enteredBy('member_id')(context, values)
      values.coords = readPosition(values.coords)!
    },
    check: (_context, { coords }) => (coords ? undefined : { coords: 'wrong' }),
  }),
]

export default defineApp({ endpoints, sample })

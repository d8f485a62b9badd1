import { liveLocationChannelName, privateChannel } from '@contract/realtime'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Caller, Context } from '../../core/context'
import { refusalOf } from '../../core/endpoint'
import { readPosition } from '../../core/places'
import type { ChannelPart } from '../../core/realtime'
import { byLedMembers } from '../team/access'
import { members } from '../team/tables'

/** A member's position is visible only to those who lead him and those who may read everybody's reports. */
export const ofSeenMembers = (context: Caller, column: PgColumn) =>
  byLedMembers(context, column, ['crm_view_others_reports'])

/** What a member's phone sends to the others while he moves. */
export interface LiveLocationMessage {
  name: string
  user_id: number
  member_id: number
  /** A `Position` as JSON text. */
  coords: string
}

/**
 * Every member may send his position. He receives those of others only if he works in the CRM and can see their
 * records.
 */
export const liveLocationRule = async (context: Context, channel: string): Promise<ChannelPart | undefined> => {
  const { db, tenant, member } = context
  if (!member || channel !== privateChannel(liveLocationChannelName(tenant.public_key))) return undefined
  const rows = refusalOf(context, { path: 'modules/crm' })
    ? []
    : await db.select({ id: members.id }).from(members).where(ofSeenMembers(context, members.id))
  const seen = new Set(rows.map(({ id }) => id))
  return {
    // The sender is taken from the session, whatever the message says.
    says(message): LiveLocationMessage | undefined {
      const position = readPosition(message?.coords)
      if (!position) return undefined
      return { name: member.name, user_id: member.user_id, member_id: member.id, coords: JSON.stringify(position) }
    },
    hears: ({ member_id }: LiveLocationMessage) => seen.has(member_id),
  }
}

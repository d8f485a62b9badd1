import { liveLocationChannelName, privateChannel } from '@contract/realtime'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Context } from '../../core/context'
import { refusalOf } from '../../core/endpoint'
import { readPosition } from '../../core/places'
import type { ChannelPart } from '../../core/realtime'
import { recordAccess } from '../team/access'
import { members } from '../team/tables'

/** Where somebody is and was concerns those who lead him and those who may read everybody's reports, nobody else. */
export const ofSeenMembers = (context: Context, column: PgColumn) =>
  recordAccess(context, column, ['crm_view_others_reports'])

/** What a member's phone tells the others while he moves. */
export interface LiveLocationMessage {
  name: string
  user_id: number
  member_id: number
  /** JSON text of a `Position`. */
  coords: string
}

/** Every member may tell where he is; of others he hears only in the CRM, and only of those whose records he sees. */
export const liveLocationRule = async (context: Context, channel: string): Promise<ChannelPart | undefined> => {
  const { db, tenant, member } = context
  if (!member || channel !== privateChannel(liveLocationChannelName(tenant.public_key))) return undefined
  const rows = refusalOf(context, { path: 'modules/crm' })
    ? []
    : await db.select({ id: members.id }).from(members).where(ofSeenMembers(context, members.id))
  const seen = new Set(rows.map(({ id }) => id))
  return {
    // Who it is, the session tells, whatever the message says.
    says(message): LiveLocationMessage | undefined {
      const position = readPosition(message?.coords)
      if (!position) return undefined
      return { name: member.name, user_id: member.user_id, member_id: member.id, coords: JSON.stringify(position) }
    },
    hears: ({ member_id }: LiveLocationMessage) => seen.has(member_id),
  }
}

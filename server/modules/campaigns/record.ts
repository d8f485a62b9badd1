import { eq, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { outbox } from '../../core/outbox'
import { idsOf, one, record, type RecordFrom } from '../../core/record'
import { shortMember } from '../team/members'
import { campaignMails, campaigns, type CampaignRow } from './tables'

export interface Progress {
  total: number
  sent: number
  /** Mails that are not yet in the outbox, or not yet tried. All others have been sent or have failed. */
  waiting: number
  /** The error of one failed mail. */
  error: string | null
}

const progress = async ({ db }: Context, rows: CampaignRow[]): Promise<Progress[]> => {
  const waits = sql`${outbox.due_at} is not null or ${campaignMails.outbox_id} is null and not ${campaignMails.dropped}`
  const found = await db
    .select({
      id: campaignMails.campaign_id,
      total: sql<number>`count(*)`,
      sent: sql<number>`count(${outbox.sent_at})`,
      waiting: sql<number>`count(*) filter (where ${waits})`,
      error: sql<string | null>`max(${outbox.error})`,
    })
    .from(campaignMails)
    .leftJoin(outbox, eq(outbox.id, campaignMails.outbox_id))
    .where(among(campaignMails.campaign_id, idsOf(rows)))
    .groupBy(campaignMails.campaign_id)
  const byId = new Map(found.map(({ id, ...figures }) => [id, figures]))
  return rows.map(({ id }) => byId.get(id) ?? { total: 0, sent: 0, waiting: 0, error: null })
}

/** A draft is pending. A started campaign is "ready" until its last mail has been sent or has failed. */
const statusOf = ({ total, sent, waiting }: Progress) =>
  !total ? 'pending' : waiting ? 'ready' : sent ? 'sent' : 'failed'

export const campaignRecord = record(campaigns, {
  member: one('member_id', () => shortMember),
  progress,
  status: (_context, _rows, records: { progress: Progress }[]) => records.map(entry => statusOf(entry.progress)),
})

export type EmsCampaign = RecordFrom<typeof campaignRecord>

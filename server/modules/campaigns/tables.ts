import { campaignTargetTypes } from '@contract/messages'
import { text } from 'drizzle-orm/pg-core'
import { flag, html, json, list, moment, ref, table } from '../../core/columns'
import { outbox } from '../../core/outbox'
import type { Query } from '../../core/query'
import { members } from '../team/tables'

export const campaigns = table('ems_campaigns', {
  name: text().notNull(),
  subject: text().notNull(),
  message: html().notNull(),
  target_type: text({ enum: campaignTargetTypes }).notNull().default('recipients'),
  /** E-mail addresses, if `target_type` is "recipients". */
  recipients: list(),
  /** Filters of the customer list, if `target_type` is "group". They are applied when the campaign is sent. */
  filters: json<Query>(),
  member_id: ref(() => members).notNull(),
  started_at: moment(),
})

/** The recipients of a campaign, as found when it was started. */
export const campaignMails = table(
  'ems_campaign_mails',
  {
    campaign_id: ref(() => campaigns, 'cascade').notNull(),
    to: text().notNull(),
    /** Set when the mail is in the outbox. */
    outbox_id: ref(() => outbox),
    /** The campaign was stopped before this mail was sent. */
    dropped: flag(),
  },
  { unique: [['campaign_id', 'to']] },
)

export type CampaignRow = typeof campaigns.$inferSelect

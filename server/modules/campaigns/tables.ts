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
  /** Addresses, for the target type "recipients". */
  recipients: list(),
  /** Filter values of the customer list, for a "group". They are read when the campaign goes out. */
  filters: json<Query>(),
  member_id: ref(() => members).notNull(),
  started_at: moment(),
})

/** Whom a campaign goes to, as found when it was started. */
export const campaignMails = table(
  'ems_campaign_mails',
  {
    campaign_id: ref(() => campaigns, 'cascade').notNull(),
    to: text().notNull(),
    /** Once the mail has been handed to the outbox. */
    outbox_id: ref(() => outbox),
    /** The campaign broke off before that. */
    dropped: flag(),
  },
  { unique: [['campaign_id', 'to']] },
)

export type CampaignRow = typeof campaigns.$inferSelect

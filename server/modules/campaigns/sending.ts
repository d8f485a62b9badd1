import { and, eq, isNotNull, isNull, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { hasCarrier, sendAll, withdraw } from '../../core/outbox'
import { idsOf } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { updateRow } from '../../core/rows'
import { backgroundTask } from '../../core/tasks'
import { publicAddress } from '../../settings'
import { addressees, askingBy, eachAddressOnce, filteredAudience } from '../messages'
import { campaignRecord } from './record'
import { campaignMails, campaigns, type CampaignRow } from './tables'
import { texts } from './texts'

/** For a group, the filters search only the customers whom the caller may see. */
export const addressesOf = async (context: Context, { target_type, recipients, filters }: CampaignRow) => {
  if (target_type === 'recipients') return recipients
  const found = await addressees(context, 'mail', await filteredAudience(askingBy(context, filters ?? {})))
  return eachAddressOnce(found).map(({ to }) => to)
}

/** The editor stores pictures by their path, which would lead nowhere in a mail. */
const asMail = ({ origin }: Context, message: string) =>
  `<div dir="auto">${message.replace(/(<[^<>]* (?:src|href)=")\/(?!\/)/g, (_, tag) => tag + publicAddress('/', origin))}</div>`

const notHandedOver = (id: number) => and(eq(campaignMails.campaign_id, id), isNull(campaignMails.outbox_id))

/** Mail servers refuse larger mails. Pictures do not count, because the mail contains only their addresses. */
const mostBytes = 500_000

export const isTooLong = ({ message }: Pick<CampaignRow, 'message'>) => Buffer.byteLength(message) > mostBytes

/** Each mail is stored with its whole text. */
const mailsInStep = (body: string) => Math.min(200, Math.ceil(4_000_000 / Buffer.byteLength(body)))

const handOver = backgroundTask<{ id: number }>('ems_campaigns', {
  async step(context, { id }) {
    const { db } = context
    // Whoever deletes the campaign waits for this step, and then finds its mails.
    const [campaign] = await db.select().from(campaigns).where(eq(campaigns.id, id)).for('share')
    if (!campaign) return
    const [subject, body] = [campaign.subject.replace(/\s+/g, ' '), asMail(context, campaign.message)]
    const next = await db.select().from(campaignMails).where(notHandedOver(id)).limit(mailsInStep(body))
    if (!next.length) return
    const { ids } = await sendAll(
      context,
      'mail',
      next.map(({ to }) => ({ to, subject, body })),
    )
    await db.execute(sql`update ${campaignMails} set outbox_id = handed.outbox_id
      from unnest(${sql.param(next.map(mail => mail.id))}::int[], ${sql.param(ids)}::int[]) handed (id, outbox_id)
      where ${campaignMails.id} = handed.id`)
    return { id }
  },
  givenUp: ({ db }, { id }) => db.update(campaignMails).set({ dropped: true }).where(notHandedOver(id)),
})

/** The row is locked, so a second click finds that the campaign has already started. */
export const startCampaign = async (context: Context, before: CampaignRow) => {
  const { db } = context
  const { id } = before
  if (before.started_at) throw new Refusal(409, texts.started_already)
  if (isTooLong(before)) throw invalid({ message: 'too_long' })
  if (!(await hasCarrier(context, 'mail'))) throw new Refusal(409, 'no_mail_provider')
  await db.execute(sql`insert into ${campaignMails} (campaign_id, "to")
    select ${id}::int, unnest(${sql.param(await addressesOf(context, before))}::text[])`)
  return updateRow(context, campaignRecord, before, { started_at: now(context) }, () => handOver(context, { id }))
}

/** Deletes a campaign, and keeps back its mails that have not left yet. */
export const removeCampaign = async (context: Context, { id }: CampaignRow) => {
  const { db } = context
  // As a part of the change, PostgreSQL would look for them mail by mail.
  const handed = await db
    .select({ id: campaignMails.outbox_id })
    .from(campaignMails)
    .where(and(eq(campaignMails.campaign_id, id), isNotNull(campaignMails.outbox_id)))
  await withdraw(context, idsOf(handed))
  await db.delete(campaigns).where(eq(campaigns.id, id))
}

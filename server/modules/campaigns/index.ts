/*
 * Offers the endpoints of campaigns: the usual ones for a stored record, one that counts the
 * addresses a campaign would reach, and one that sends it. Before saving, the target is brought
 * into one form and checked, and a started campaign is refused. Counting and sending load the
 * campaign in the same way, so both ask for the same right.
 */
import { done } from '../../core/answers'
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { get, post, type Access } from '../../core/endpoint'
import { asText } from '../../core/query'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { during, enteredBy, resource } from '../../core/resource'
import { faultOfAddresses } from '../messages'
import { campaignRecord } from './record'
import { sample } from './seed'
import { addressesOf, isTooLong, removeCampaign, startCampaign } from './sending'
import { campaigns, type CampaignRow } from './tables'
import { fieldNames, texts } from './texts'

/** Stores only the recipients that belong to the campaign's type. */
const keepTarget = (values: Partial<CampaignRow>, before?: CampaignRow) => {
  // An update may bring only some fields, so the stored ones fill the gaps. The results are
  // written into `values`, which is what gets saved.
  const { target_type, recipients = [] } = { ...before, ...values }
  if (target_type === 'group') values.recipients = []
  else {
    values.recipients = [...new Set(recipients.map(given => asText(given).toLowerCase()))]
    values.filters = null
  }
}

const faultOfTarget = ({ target_type, recipients, filters }: CampaignRow): FieldErrors | void => {
  // An empty object is accepted and means no restriction by filters. Null, a list or a missing
  // value is not.
  if (target_type === 'group')
    return filters && typeof filters === 'object' && !Array.isArray(filters) ? undefined : { filters: 'required' }
  // An empty list is reported as missing, and only a filled one has its addresses examined.
  const fault = recipients.length ? faultOfAddresses(recipients) : 'required'
  if (fault) return { recipients: fault }
}

const path = 'modules/ems/campaigns'

const campaignResource = resource(path, campaignRecord, {
  fields: ['name', 'subject', 'message', 'target_type', 'recipients', 'filters'],
  member: 'member_id',
  search: ['name', 'subject'],
  where: { date_range: (range, context) => during(campaigns.created_at, range, context) },
  rights: {
    view: { own: 'ems_view_campaigns', all: 'ems_view_campaigns_all' },
    create: 'ems_create_campaigns',
    update: { own: 'ems_update_campaigns', all: 'ems_update_campaigns_all' },
    delete: { own: ['ems_delete_campaigns', 'crm_delete_campaigns'], all: 'ems_delete_campaigns_all' },
  },
  complete(context, values, before) {
    enteredBy('member_id')(context, values, before)
    keepTarget(values, before)
  },
  check(_context, values, before) {
    // A new campaign has no `before`, so this concerns only changes.
    if (before?.started_at) throw new Refusal(409, texts.started_already)
    // The checks need the whole campaign, because a change of the type alone can make the stored
    // fields unfit.
    const campaign = { ...before, ...values } as CampaignRow
    return isTooLong(campaign) ? { message: 'too_long' } : faultOfTarget(campaign)
  },
  remove: removeCampaign,
})

/** Whoever may write campaigns can send his own. Sending those of others needs the right to change all campaigns. */
const sender: Access = { can: ['ems_create_campaigns', 'ems_update_campaigns', 'ems_update_campaigns_all'] }

/**
 * Loads the campaign under the right to update, so being able to see it is not enough.
 */
const toSend = (context: Context) => campaignResource.row(context, context.params.id, 'update')

const endpoints = [
  ...campaignResource,
  get(`${path}/{id}/reach`, async context => (await addressesOf(context, await toSend(context))).length, sender),
  post(
    `${path}/{id}/send`,
    async context => done(context, texts.started, await startCampaign(context, await toSend(context))),
    sender,
  ),
]

export default defineApp({ endpoints, sample, fieldNames })

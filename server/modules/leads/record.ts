/*
 * Describes which related records accompany a lead and a referral cost when they are read. Other
 * modules complete rows through these definitions, as linking does to get the names of tags, and
 * the exported types are derived from them, so a relation changed here changes the types as well.
 */
import { linked, many, one, only, record, type RecordFrom } from '../../core/record'
import { countryField } from '../central/places'
import { areaRecord } from '../common/areas'
import { tags } from '../common/tables'
import { industryRecord } from '../customers'
import { items } from '../items/tables'
import { shortMember } from '../team/members'
import { leadContacts, leadItems, leadReferralCosts, leads, leadTags } from './tables'

/**
 * Items are cut down to four fields, and both members to their short form.
 */
export const leadRecord = record(leads, {
  contacts: many(() => record(leadContacts), 'lead_id'),
  tags: linked(leadTags, 'lead_id', 'tag_id', () => record(tags)),
  items: linked(leadItems, 'lead_id', 'item_id', () => only(record(items), ['id', 'name', 'code', 'price'])),
  industry: one('industry_id', () => industryRecord),
  area: one('area_id', () => areaRecord),
  representative: one('representative_id', () => shortMember),
  reassign_member: one('reassign_member_id', () => shortMember),
})

export const referralCostRecord = record(leadReferralCosts, {
  member: one('member_id', () => shortMember),
  country: countryField(),
})

export type CrmLead = RecordFrom<typeof leadRecord>
export type CrmLeadReferralCost = RecordFrom<typeof referralCostRecord>

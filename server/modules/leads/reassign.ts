/*
 * Gives chosen leads to another member and, if an area is sent, moves them there too. The
 * receiver, the leads and the place are all settled before anything is handed over, so an unknown
 * area changes nothing; the receiver is told afterwards.
 */
import { eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { filled } from '../../core/texts'
import { areaRecord } from '../common/areas'
import { receivingMember } from '../team/handover'
import { giveLeads } from './handover'
import { chosenLeads, tellLeadsGiven } from './leads'
import { leads } from './tables'
import { texts } from './texts'

/** Country and province are taken from the area. */
const newPlace = async (context: Context) => {
  // Without an area the leads keep the place they have.
  if (!context.body.area_id) return {}
  const area = await areaRecord.find(context, context.body.area_id)
  if (!area) throw invalid({ area_id: 'missing_record' })
  return { area_id: area.id, state_id: area.state_id, country_code: area.country_code }
}

export const reassignLeads = async (context: Context) => {
  const caller = context.member!.id
  const representative_id = await receivingMember(context)
  // Whoever may not update all leads can only give away his own; undefined adds no such condition.
  const own = context.can('crm_leads_update_all') ? undefined : eq(leads.representative_id, caller)
  const rows = await chosenLeads(context, own)
  await giveLeads(context, rows, representative_id, await newPlace(context))
  tellLeadsGiven(context, representative_id, rows)
  return done(context, filled(texts.reassigned, { count: rows.length }))
}

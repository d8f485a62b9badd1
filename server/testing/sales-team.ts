/*
 * Sets up a small sales hierarchy on the company that the suite supplies: three CRM members, one
 * lead over another, and two areas and two customers stored as the owner. The members come first,
 * because the lead and the customers refer to their ids. Everything is returned in one flat
 * object.
 */
import type { PermissionKey } from '@contract/apps'
import { asOwner } from '../core/callers'
import { areas } from '../modules/common/tables'
import { customers } from '../modules/customers/tables'
import { lead } from './crm'
import { company } from './suite'

/**
 * Mona leads Karim, whose customer is Lotus. Sara, whose customer is Palm, is in nobody's team. All three read the
 * CRM's reports.
 */
export const salesTeam = async (keys: Partial<Record<'mona' | 'karim' | 'sara', PermissionKey[]>> = {}) => {
  const here = await company()
  const seller = (own: PermissionKey[] = []) => here.member({ apps: ['crm'], keys: ['crm_view_reports', ...own] })
  // The awaits run one after another, so the members are always created in this order.
  const [mona, karim, sara] = [await seller(keys.mona), await seller(keys.karim), await seller(keys.sara)]
  await lead(here, mona, karim)

  const records = await asOwner(here, async ({ db }) => {
    const area = (en: string, ar: string) => ({ name: { en, ar }, country_code: 'EG' })
    const [dokki, maadi] = await db
      .insert(areas)
      .values([area('Dokki', 'الدقي'), area('Maadi', 'المعادي')])
      .returning()
    // Both customers lie in Dokki, so Maadi is an area without customers.
    const customer = (company_name: string, member_id: number) => ({
      company_name,
      member_id,
      area_id: dokki.id,
      country_code: 'EG',
      referral: 'Google',
    })
    const [lotus, palm] = await db
      .insert(customers)
      .values([customer('Lotus', karim.id), customer('Palm', sara.id)])
      .returning()
    return { dokki, maadi, lotus, palm }
  })
  // The spread comes first, so a later name wins over a field of the company with the same name.
  return { ...here, here, mona, karim, sara, ...records }
}

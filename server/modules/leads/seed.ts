/*
 * Fills a sample database with leads and what happens to them later. Nearly everything goes
 * through the same endpoints that members use, posted as a certain member on a certain day, so the
 * usual checks and side effects apply. The order counts: rights and campaigns come first, then
 * leads, then costs, and at last the reassigning and linking that need the ids of the leads.
 */
import { leadCampaignGroup } from '@contract/leads'
import type { Seeding } from '../../core/seeding'
import { areas } from '../common/tables'
import { agencyOf, firstStatus } from '../customers'
import { customerStatuses } from '../customers/tables'
import { items } from '../items/tables'
import { leadsPath } from './leads'

/** Each company with its contact. */
const companies = Object.entries({
  'Nile Print House': 'Sherif Adel',
  'عيادات الرحمة': 'د. هبة سالم',
  'Horizon Logistics': 'Mina Girgis',
  'مخبز السنابل': 'محمود جاد',
  'Papyrus Law Office': 'Yasmin Hafez',
  'أكاديمية النور': 'إيمان عثمان',
  'Coral Bay Hotel': 'Tamer Nabil',
  'شركة الصفا للتوريدات': 'أشرف بدوي',
  'Sphinx Engineering': 'Hossam Ezzat',
  'حضانة البراعم': 'نهى مجدي',
  'Falcon Security': 'Wael Sabry',
  'معمل ابن سينا': 'د. عمرو فتحي',
  'Jasmine Cosmetics': 'Salma Ragab',
  'مكتب الريادة للمحاسبة': 'وليد شاكر',
  'Citadel Insurance Brokers': 'Ramy Boulos',
  'نادي الشروق الرياضي': 'ياسر حمدي',
  'Orbit Media Studio': 'Farida Osman',
  'مطابع الهلال': 'سعيد رمضان',
  'Marina Dental Center': 'Nour Hegazy',
  'شركة الوادي للأغذية': 'مروة السيد',
})

/**
 * The two paid sources come with their agency and campaign; the costs further down are entered for
 * the same two.
 */
const paid = ['Facebook', 'Google'].map(referral => ({ referral, ...agencyOf[referral]! }))
const sources = [...paid, { referral: 'Website' }, { referral: 'Recommendation' }]

export const sample = async ({ db, as, grant, memberId, daysAgo, pick }: Seeding) => {
  await grant('karim', { crm: ['crm_leads_update', 'crm_leads_link_leads'] })
  await grant('mona', { crm: ['crm_leads_update_all', 'crm_leads_delete_all', 'crm_leads_link_leads'] })

  for (const { campaign_name: name } of paid)
    await as('omar').post('modules/common/resources/named-records', { group: leadCampaignGroup, name })

  const status = firstStatus(await db.select().from(customerStatuses))
  const [places, catalog] = [await db.select().from(areas), await db.select().from(items)]
  const ids: number[] = []
  // The cube crowds the leads towards today: of the 20 companies the first is 350 days old, index
  // 5 is 140, index 10 is 37 and the last is 0.
  const ageOf = (index: number) => Math.floor(350 * (1 - index / (companies.length - 1)) ** 3)
  for (const [index, [company, name]] of companies.entries()) {
    const { id: area_id, state_id, country_code } = pick(places)
    // Members take turns by index, and so do the four sources. Phones grow by 137 for each lead,
    // so no two leads share a number and linking finds no duplicates among them.
    const { id } = await as((['karim', 'sara', 'mona'] as const)[index % 3], { on: daysAgo(ageOf(index)) }).post(
      leadsPath,
      {
        company,
        area_id,
        state_id,
        country_code,
        ...status,
        ...sources[index % sources.length],
        items: [pick(catalog).id, pick(catalog).id],
        tags: index % 3 === 1 ? ['Hot'] : index % 8 ? [] : ['VIP', 'Exhibition'],
        contacts: [{ name, contact_phone: `+2011${40001200 + index * 137}` }],
      },
    )
    // Kept in the order of the companies, so that the indexes below pick known leads.
    ids.push(id)
  }

  // From a year ago until tomorrow, which spans even the oldest lead. Customers are not covered
  // themselves, so they take over what their lead bears.
  const period = { from: daysAgo(365), to: daysAgo(-1), country_code: 'EG', override_customers: false }
  for (const [index, { referral, marketing_provider }] of paid.entries()) {
    // The first source costs 4500, the second 3200.
    const cost = { ...period, referral, marketing_provider, cost_amount: 4500 - index * 1300 }
    await as('mona').post('modules/crm/lead-referral-costs', cost)
  }

  // Acts as mona a number of days after the lead was created; the days must not exceed its age, or
  // the date would lie in the future.
  const later = (index: number, days: number) => as('mona', { on: daysAgo(ageOf(index) - days) })
  // These three indexes leave a remainder of 2 when divided by 3, so the leads are mona's own
  // until karim gets them.
  for (const index of [5, 8, 11])
    await later(index, 2).post(`${leadsPath}/reassign`, { ids: [ids[index]], member_id: await memberId('karim') })
  // Lead 5 was reassigned seven days before it is linked. The youngest one here, index 12, is 17
  // days old, so it is linked 8 days ago.
  for (const index of [0, 1, 5, 9, 12]) await later(index, 9).post(`${leadsPath}/link`, { ids: [ids[index]] })
}

/*
 * Creates two sample campaigns through the endpoint that clients use too, one with fixed addresses
 * and one for a group of customers. The right to create must be granted to mona before her
 * campaign is posted.
 */
import type { Seeding } from '../../core/seeding'

const path = 'modules/ems/campaigns'

/** Only drafts, because the sample company has no mail provider. */
export const sample = async ({ as, grant, daysAgo }: Seeding) => {
  await grant('mona', { ems: ['ems_view_campaigns', 'ems_create_campaigns', 'ems_update_campaigns'] })
  await as('omar', { on: daysAgo(18) }).post(path, {
    name: 'Trade fair invitation',
    subject: 'Meet us at the Cairo trade fair',
    message:
      '<p>Dear partner,</p><p>You will find us in <strong>hall 2, stand 14</strong>. We look forward to you.</p>',
    target_type: 'recipients',
    recipients: ['rania@delta.example', 'george@cedar.example', 'peter@oasis.example'],
  })
  // This one stores filters and no addresses. The customers are looked up only on sending.
  await as('mona', { on: daysAgo(6) }).post(path, {
    name: 'عروض بداية العام',
    subject: 'عروض خاصة لعملائنا مع بداية العام',
    message: '<p>عميلنا العزيز،</p><p>يسعدنا أن نقدم لكم <strong>خصم 15%</strong> على أول طلب في العام الجديد.</p>',
    target_type: 'group',
    filters: { records_access_type: 'team_records', state: 'active' },
  })
}

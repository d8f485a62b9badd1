/*
 * Creates four sample assets through the same endpoints that users call, so they are checked and
 * booked like real ones. They name no cash account and are therefore booked against 'opening'.
 */
import { firstDay, type Seeding } from '../../core/seeding'
import { standardAccounts } from '../books'

const path = 'modules/ams/assets'

/** What the company already owned when its books began. */
export const sampleAssets = async ({
  context,
  as,
  grant,
  memberId,
  daysAgo,
  branches: [cairo, alexandria],
}: Seeding) => {
  // The rights must be granted first, as all the posts below are made in this member's name.
  await grant('youssef', {
    ams: ['ams_assets_view_all', 'ams_assets_create', 'ams_assets_update_all', 'ams_assets_delete', 'ams_view_reports'],
  })
  const { equipment } = await standardAccounts(context)
  const maintenance_member_id = await memberId('tarek')

  const owned = [
    {
      name: 'Delivery Van',
      category: 'vehicles',
      price: 480_000,
      lifetime: 8,
      salvage_amount: 80_000,
      quarterly: 12_500,
    },
    { name: 'Office Laptops', category: 'computers', price: 132_000, lifetime: 4, quantity: 6, quarterly: 8250 },
    {
      name: 'Warehouse Shelving',
      category: 'furniture',
      price: 64_000,
      lifetime: 10,
      quarterly: 1600,
      branch: alexandria,
    },
    { name: 'Old Copier', category: 'machinery', price: 4500, lifetime: 1, quarterly: 0 },
  ]
  // `quarterly` and `branch` are taken out because they steer the seeding and are not fields of an
  // asset.
  for (const { quarterly, branch = cairo, ...asset } of owned) {
    const youssef = (days: number) => as('youssef', { on: daysAgo(days), branch })
    const { id } = await youssef(firstDay).post(path, {
      ...asset,
      maintenance_member_id,
      main_account_id: equipment,
      purchase_date: daysAgo(firstDay),
      service_start_date: daysAgo(firstDay - 5),
      ...(quarterly && { depreciation_method: 'flat', depreciation_value: quarterly }),
    })
    // The asset without depreciation is written off instead. The others get four entries 91 days
    // apart: the van loses 50,000 and stands at 430,000, well above its salvage value.
    if (!quarterly) await youssef(120).post(`${path}/${id}/operations`, { type: 'write_off', starts_at: daysAgo(120) })
    else
      for (const days of [284, 193, 102, 11])
        await youssef(days).post(`${path}/${id}/deprecations`, { depreciated_at: daysAgo(days), amount: quarterly })
  }
}

import { sql } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { states } from '../central/tables'
import { areas, currencyExchangeRates, filters, shippingCompanies, tags } from './tables'

const places = [
  ['Heliopolis', 'مصر الجديدة', 'Cairo'],
  ['Nasr City', 'مدينة نصر', 'Cairo'],
  ['Maadi', 'المعادي', 'Cairo'],
  ['Dokki', 'الدقي', 'Giza'],
  ['Zamalek', 'الزمالك', 'Cairo'],
  ['New Cairo', 'القاهرة الجديدة', 'Cairo'],
  ['Smouha', 'سموحة', 'Alexandria'],
  ['Sidi Gaber', 'سيدي جابر', 'Alexandria'],
]

export const seedCommon = async ({ db, daysAgo }: Seeding) => {
  const provinces = new Map(
    (
      await db
        .select()
        .from(states)
        .where(sql`name->>'en' in ${['Cairo', 'Giza', 'Alexandria']}`)
    ).map(({ id, name }) => [name.en, id]),
  )
  await db.insert(areas).values(
    places.map(([en, ar, province]) => ({
      name: { en, ar },
      country_code: 'EG',
      state_id: provinces.get(province),
    })),
  )
  await db.insert(shippingCompanies).values([{ name: 'Delta Express' }, { name: 'Canal Cargo' }])
  await db.insert(filters).values([{ name: 'Wholesale' }, { name: 'Retail' }])
  await db.insert(tags).values([{ name: 'VIP' }, { name: 'New' }])
  await db.insert(currencyExchangeRates).values([
    { from_currency: 'USD', to_currency: 'EGP', rate: 48.6, starts_at: daysAgo(30) },
    { from_currency: 'SAR', to_currency: 'EGP', rate: 12.95, starts_at: daysAgo(30) },
  ])
}

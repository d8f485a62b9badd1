import type { Seeding } from '../../core/seeding'
import { areas, currencyExchangeRates, filters, shippingCompanies, tags } from './tables'

const places = [
  ['Heliopolis', 'مصر الجديدة'],
  ['Nasr City', 'مدينة نصر'],
  ['Maadi', 'المعادي'],
  ['Dokki', 'الدقي'],
  ['Zamalek', 'الزمالك'],
  ['New Cairo', 'القاهرة الجديدة'],
  ['Smouha', 'سموحة'],
  ['Sidi Gaber', 'سيدي جابر'],
]

export const seedCommon = async ({ db, daysAgo }: Seeding) => {
  await db.insert(areas).values(places.map(([en, ar]) => ({ name: { en, ar }, country_code: 'EG' })))
  await db.insert(shippingCompanies).values([{ name: 'Delta Express' }, { name: 'Canal Cargo' }])
  await db.insert(filters).values([{ name: 'Wholesale' }, { name: 'Retail' }])
  await db.insert(tags).values([{ name: 'VIP' }, { name: 'New' }])
  await db.insert(currencyExchangeRates).values([
    { from_currency: 'USD', to_currency: 'EGP', rate: 48.6, starts_at: daysAgo(30) },
    { from_currency: 'SAR', to_currency: 'EGP', rate: 12.95, starts_at: daysAgo(30) },
  ])
}

/*
 * Fills a company's database with starting data. `needs.first_branch` looks before it inserts, so
 * running it again adds nothing once a branch exists. `sample` inserts its rows without looking
 * first, and it reads the central `states` beforehand because areas refer to them by id.
 */
import { valueCasts } from '@contract/values'
import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import type { Seeding } from '../../core/seeding'
import { states } from '../central/tables'
import { areas, branches, currencyExchangeRates, filters, shippingCompanies, tags } from './tables'

export const needs = {
  first_branch: async ({ db, locale }: Context) => {
    const name = { en: 'Main Branch', ar: 'الفرع الرئيسي' }[locale]
    if (!(await db.$count(branches))) await db.insert(branches).values({ name, is_default: true })
  },
}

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

const dollarByMonth = [50.8, 50.3, 50.6, 50.55, 51.1, 49.9, 49.7, 49.3, 48.5, 48.1, 47.6, 47.9, 48.6]
/** These currencies have a fixed value in dollars. */
const inDollars = { USD: 1, JOD: 1.4104, SAR: 0.2665 }

export const sample = async ({ db, daysAgo }: Seeding) => {
  // Maps English names to ids. The third column of `places` must match these names exactly, or the
  // area gets no `state_id`.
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
  // Makes 13 × 3 = 39 rates, oldest first: index 0 starts 390 days ago and index 12 starts 30 days
  // ago. The first SAR rate is 50.8 × 0.2665 = 13.5382 pounds.
  await db.insert(currencyExchangeRates).values(
    dollarByMonth.flatMap((dollar, month) =>
      Object.entries(inDollars).map(([from_currency, worth]) => ({
        from_currency,
        to_currency: 'EGP',
        rate: valueCasts.number(dollar * worth),
        starts_at: daysAgo(390 - month * 30),
      })),
    ),
  )
}

import type { Seeding } from '../../core/seeding'
import { areas } from '../common/tables'
import { supplierContacts, suppliers } from './tables'

const samples = [
  ['Horus Computer Distribution', 'products', 'EGP', 'Nasr City', 'Ashraf Galal', 'ashraf@horus.example'],
  ['شركة الدلتا للورق والأدوات المكتبية', 'products', 'EGP', 'Dokki', 'محمود السيد', 'sales@deltapaper.example'],
  ['Eastgate Electronics', 'products', 'USD', 'New Cairo', 'Helen Park', 'helen@eastgate.example'],
  ['مصنع دمياط للأثاث المكتبي', 'products', 'EGP', 'Maadi', 'إبراهيم شطا', 'orders@domyat.example'],
  ['Petra Foods and Hygiene', 'products', 'JOD', 'Smouha', 'Rami Haddad', 'rami@petra.example'],
  ['النورس للشحن والتخليص', 'services', 'EGP', 'Sidi Gaber', 'نهى فاروق', 'noha@nawras.example'],
] as const

export const sample = async ({ db, members: [owner], daysAgo }: Seeding) => {
  const places = new Map((await db.select().from(areas)).map(({ id, name }) => [name.en, id]))
  const stored = await db
    .insert(suppliers)
    .values(
      samples.map(([name, type, currency, area], index) => ({
        ...{ name, type, currency, area_id: places.get(area)!, member_id: owner },
        tax_card: `41${index}-582-${730 + index * 11}`,
        created_at: daysAgo(385 - index),
      })),
    )
    .returning()
  await db.insert(supplierContacts).values(
    samples.map(([, , , area, name, email], index) => {
      const number = `+2012${23000000 + index * 1111}`
      const contact = { name, email, number, contact_phone: { value: number, country: 'EG' }, address: area }
      return { ...contact, supplier_id: stored[index].id, is_primary: true }
    }),
  )
}

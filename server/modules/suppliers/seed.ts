/*
 * Enters six sample suppliers through the public endpoint, so they pass the same checks as those
 * of a user. The areas must be stored before, because each sample names its area in English and
 * gets the id from there.
 */
import { firstDay, type Seeding } from '../../core/seeding'
import { areas } from '../common/tables'

const samples = [
  ['Horus Computer Distribution', 'products', 'EGP', 'Nasr City', 'Ashraf Galal', 'ashraf@horus.example'],
  ['شركة الدلتا للورق والأدوات المكتبية', 'products', 'EGP', 'Dokki', 'محمود السيد', 'sales@deltapaper.example'],
  ['Eastgate Electronics', 'products', 'USD', 'New Cairo', 'Helen Park', 'helen@eastgate.example'],
  ['مصنع دمياط للأثاث المكتبي', 'products', 'EGP', 'Maadi', 'إبراهيم شطا', 'orders@domyat.example'],
  ['Petra Foods and Hygiene', 'products', 'JOD', 'Smouha', 'Rami Haddad', 'rami@petra.example'],
  ['النورس للشحن والتخليص', 'services', 'EGP', 'Sidi Gaber', 'نهى فاروق', 'noha@nawras.example'],
] as const

export const sample = async ({ as, db, daysAgo }: Seeding) => {
  const places = new Map((await db.select().from(areas)).map(({ id, name }) => [name.en, id]))
  for (const [index, [name, type, currency, area, contact, email]] of samples.entries()) {
    // The index keeps the numbers apart and the length equal: index 0 gives +201223000000, index 5
    // gives +201223005555.
    const contact_phone = { value: `+2012${23000000 + index * 1111}`, country: 'EG' }
    // The suppliers are entered one day after another: index 0 at firstDay + 5 days ago, index 5
    // at firstDay.
    await as('omar', { on: daysAgo(firstDay + 5 - index) }).post('modules/common/resources/suppliers', {
      name,
      type,
      currency,
      area_id: places.get(area),
      tax_card: `41${index}-582-${730 + index * 11}`,
      contacts: [{ name: contact, email, contact_phone, address: area }],
    })
  }
}

import type { Seeding } from '../../core/seeding'
import { users } from '../auth/tables'
import { areas } from '../common/tables'
import { customerCategories, customerContacts, customerFields, customers } from './tables'

/** Name, area, source, then each contact's name, job and e-mail. */
const companies: [string, string, string, ...[string, string, string][]][] = [
  [
    'Lotus Furniture',
    'Heliopolis',
    'Recommendation',
    ['Nadia Fouad', 'Owner', 'portal@demo.example'],
    ['Hany Lotfy', 'Accountant', 'accounts@lotus.example'],
  ],
  ['مكتبة الفجر', 'Nasr City', 'Facebook', ['سمير عبد الله', 'مدير المشتريات', 'samir@alfagr.example']],
  ['Delta Medical Supplies', 'Dokki', 'Google', ['Rania Kamal', 'Purchasing Manager', 'rania@delta.example']],
  [
    'شركة النخيل للمقاولات',
    'New Cairo',
    'Showrooms/Store',
    ['م. خالد منصور', 'مدير المشروعات', 'khaled@nakheel.example'],
  ],
  [
    'Blue Wave Travel',
    'Smouha',
    'Instagram',
    ['Maged Wahba', 'General Manager', 'maged@bluewave.example'],
    ['Dina Sherif', 'Reservations', 'dina@bluewave.example'],
  ],
  ['مطعم بيت الجد', 'Maadi', 'Recommendation', ['هالة يوسف', 'المالكة', 'hala@beitelgad.example']],
  ['Cedar Software', 'Zamalek', 'Linkedin', ['George Samaan', 'Office Manager', 'george@cedar.example']],
  ['صيدلية الشفاء', 'Sidi Gaber', 'WhatsApp', ['د. منى رشاد', 'صيدلانية', 'mona@shifa.example']],
  ['Sunrise Language School', 'Nasr City', 'Website', ['Amal Tawfik', 'Principal', 'amal@sunrise.example']],
  ['مصنع الأمل للنسيج', 'Smouha', 'Hotline', ['عادل حسني', 'مدير المصنع', 'adel@amal.example']],
  ['Green Oasis Farms', 'New Cairo', 'Email', ['Peter Naguib', 'Export Manager', 'peter@oasis.example']],
  ['معرض الزهراء للسيارات', 'Dokki', 'Olx', ['طارق الشناوي', 'مدير المبيعات', 'tarek@zahraa.example']],
]

export const sample = async ({ db, members, pick, daysAgo, password }: Seeding) => {
  const [taxOffice, visit] = await db
    .insert(customerFields)
    .values([
      { name: { en: 'Tax Office', ar: 'مأمورية الضرائب' }, is_searchable: true, is_public: true, order: 0 },
      {
        name: { en: 'Preferred Visit Time', ar: 'الموعد المفضل للزيارة' },
        type: 'select',
        user_editable: true,
        order: 1,
        options: {
          selectable: [
            { key: 'صباحًا · Morning', value: 'morning' },
            { key: 'مساءً · Evening', value: 'evening' },
          ],
        },
      },
    ])
    .returning()
  const categories = await db
    .insert(customerCategories)
    .values([
      { name: { en: 'Wholesale', ar: 'جملة' } },
      { name: { en: 'Retail', ar: 'تجزئة' } },
      { name: { en: 'Corporate', ar: 'شركات' } },
    ])
    .returning()
  const places = new Map((await db.select().from(areas)).map(area => [area.name.en, area]))

  for (const [index, [company_name, place, referral, ...contacts]] of companies.entries()) {
    const area = places.get(place)
    const [name, , email] = contacts[0]
    const [first_name, last_name] = name.split(' ')
    const [user] =
      index === 0
        ? await db.insert(users).values({ first_name, last_name, email, gender: 'female', password }).returning()
        : []
    const [customer] = await db
      .insert(customers)
      .values({
        company_name,
        referral,
        user_id: user?.id,
        gender: user?.gender,
        member_id: pick(members),
        country_code: 'EG',
        state_id: area?.state_id,
        area_id: area?.id,
        currency: 'EGP',
        category_id: categories[index % 4]?.id,
        custom: { [`field_${taxOffice.id}`]: place, [`field_${visit.id}`]: pick(['morning', 'evening']) },
        created_at: daysAgo(340 - index * 25),
      })
      .returning()
    await db.insert(customerContacts).values(
      contacts.map(([name, job_title, email], place) => {
        const number = `+2010${String(20000000 + index * 10 + place)}`
        const contact_phone = { value: number, country: 'EG' }
        return { customer_id: customer.id, is_primary: !place, name, job_title, email, contact_phone, number }
      }),
    )
  }
}

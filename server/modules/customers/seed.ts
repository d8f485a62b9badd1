/*
 * Fills a new company with its customer statuses and, for a demonstration, with kinds, own fields,
 * categories and customers. `sample` finds the statuses by their English names, so those in
 * `needs` must be stored before it runs. The customers go through the same kind of request that
 * members send, each in the name of a member and on a day in the past, while the classes and the
 * portal login are written straight to the tables. The lists of companies, ages, locations and
 * trades belong together by position, so an entry added to one needs its counterpart in the
 * others.
 */
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import type { Seeding } from '../../core/seeding'
import { users } from '../auth/tables'
import { industries } from '../central/tables'
import { areas } from '../common/tables'
import {
  customerBranches,
  customerCategories,
  customerFields,
  customerKinds,
  customers,
  customerStatuses,
} from './tables'

type Names = [en: string, ar: string]

/**
 * The first pair of each group is the main entry and the others lie below it. A group needs at
 * least one finer entry, because drizzle refuses an insert without values.
 */
const addClasses = async (
  { db }: Context,
  table: typeof customerStatuses | typeof customerKinds,
  given: [Names, ...Names[]][],
) => {
  for (const [[en, ar], ...finer] of given) {
    // Stored before the finer entries because they need its id: if Prospect gets 1, then New,
    // Contacted and Negotiating get `parent_id` 1.
    const [main] = await db.insert(table).values({ name: { en, ar } }).returning()
    await db.insert(table).values(finer.map(([en, ar]) => ({ name: { en, ar }, parent_id: main.id })))
  }
}

/**
 * `sample` looks up Regular, Occasional, Negotiating, Contacted and New by these English names.
 * Renaming one here without changing it there makes the search come back empty and the sample
 * fail.
 */
export const needs = {
  customer_statuses: (context: Context) =>
    addClasses(context, customerStatuses, [
      [
        ['Prospect', 'عميل محتمل'],
        ['New', 'جديد'],
        ['Contacted', 'تم التواصل'],
        ['Negotiating', 'قيد التفاوض'],
      ],
      [
        ['Customer', 'عميل حالي'],
        ['Regular', 'منتظم'],
        ['Occasional', 'غير منتظم'],
      ],
      [
        ['Former Customer', 'عميل سابق'],
        ['Dormant', 'متوقف'],
        ['Lost', 'مفقود'],
      ],
    ]),
}

/** Name, area and source, then the name, job and e-mail of each contact. */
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

/** How many days ago each of them became a customer. */
const ages = [379, 378, 377, 376, 330, 290, 245, 200, 150, 90, 65, 40]

// prettier-ignore
const locations = [
  '30.0911,31.3225', '30.0561,31.3301', '30.0385,31.2118', '30.0287,31.4712', '31.2156,29.9553', '29.9602,31.2569',
  '30.0609,31.2197', '31.2196,29.9425', '30.0626,31.3469', '31.2087,29.9461', '30.0074,31.4913', '30.0421,31.2056',
]

/** Name, country, source, age in days, and the contact with his phone number. */
const abroad = [
  ['Jerash Office Supplies', 'JO', 'Website', 375, 'Laith Masri', '+962795550142'],
  ['مؤسسة الرياض للتجهيزات', 'SA', 'Google', 300, 'فهد العتيبي', '+966501234567'],
] as const

/**
 * The keys are columns of the customer, so that the whole object can be spread into a posted
 * customer.
 */
const social = { marketing_provider: 'Bright Ads', campaign_name: 'Back to Office', costing_type: 'sponsored' }
const search = { marketing_provider: 'Click Wise', campaign_name: 'Office Upgrade', costing_type: 'sponsored' }

/** The agency that advertises for the sample company in each source. */
export const agencyOf: Record<string, typeof social | undefined> = {
  Facebook: social,
  Instagram: social,
  WhatsApp: social,
  Google: search,
  Linkedin: search,
  Website: search,
}

/** The industry of each of them. */
// prettier-ignore
const trades = [
  'Furniture and home goods', 'Retail trade', 'Pharmacies and medical supplies', 'Contracting and construction',
  'Travel and tourism', 'Restaurants and cafés', 'Software and IT services', 'Pharmacies and medical supplies',
  'Schools and nurseries', 'Textile and garment manufacturing', 'Agriculture and livestock', 'Car sales and rental',
]

export const sample = async ({ context, db, as, memberId, pick, daysAgo, password }: Seeding) => {
  await addClasses(context, customerKinds, [
    [
      ['Business', 'منشأة'],
      ['Trade', 'تجارة'],
      ['Services', 'خدمات'],
      ['Industry', 'صناعة'],
    ],
    [
      ['Individual', 'فرد'],
      ['Professional', 'صاحب مهنة'],
      ['Household', 'استخدام منزلي'],
    ],
  ])
  // `addClasses` returns nothing, so the entries are read back to learn their ids.
  const statuses = await db.select().from(customerStatuses)
  const kinds = await db.select().from(customerKinds)
  // The rows are needed for their ids: the values of a customer are kept under keys such as
  // `field_12`. The option values `morning` and `evening` must stay the same as those picked for
  // the customers below.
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
  // Areas and industries are found by their English names. An unknown name gives undefined, and
  // the customer is then sent without that place or industry.
  const places = new Map((await db.select().from(areas)).map(area => [area.name.en, area]))
  const industryIds = new Map((await db.select().from(industries)).map(({ id, name }) => [name.en, id]))

  const representatives = ['karim', 'sara', 'mona'] as const

  for (const [index, [company_name, place, referral, ...contacts]] of companies.entries()) {
    const area = places.get(place)
    // The first seven are Regular. Index 7 and 8 give Occasional, 9 Negotiating, 10 Contacted and
    // 11 New, so a thirteenth company would need another entry in this list.
    const statusName =
      index < 7 ? 'Regular' : ['Occasional', 'Occasional', 'Negotiating', 'Contacted', 'New'][index - 7]
    const status = statuses.find(({ name }) => name.en === statusName)!
    // Picks only among the entries below the first kind. The main kind is then taken from the
    // picked one, so the two ids always fit together.
    const kind = pick(kinds.filter(({ parent_id }) => parent_id === kinds[0].id))
    const member = representatives[index % 3]
    // Omar enters every fourth company for its representative: index 0 for Karim, 4 for Sara and 8
    // for Mona. The others are entered by the representatives themselves. Other values also follow
    // from the index. Index 3, 7 and 11 have no category, since there are only three, and 0, 5 and
    // 10 have a tag. Index 2 came through Google and so has an agency and a cost of 4500 + 750 * 2
    // = 6000. Inside the contacts, `place` is the position of the contact, not the area: the
    // second contact of index 4 gets +201020000041.
    const { id } = await as(index % 4 ? member : 'omar', { on: daysAgo(ages[index]) }).post(
      'modules/common/resources/customers',
      {
        company_name,
        referral,
        member_id: await memberId(member),
        category_id: categories[index % 4]?.id,
        status_id: status.parent_id,
        sub_status_id: status.id,
        kind_id: kind.parent_id,
        sub_kind_id: kind.id,
        country_code: 'EG',
        state_id: area?.state_id,
        area_id: area?.id,
        address: `${12 + index * 7} El Nasr St., ${place}`,
        ...(agencyOf[referral] && { ...agencyOf[referral], cost: 4500 + 750 * (index % 7) }),
        location: locations[index],
        industry_id: industryIds.get(trades[index]),
        tax_card_number: `2${10 + index}-417-${300 + index * 13}`,
        company_state: index === 8 ? 'semi_active' : 'active',
        tags: index % 5 ? [] : [index < 10 ? 'VIP' : 'New'],
        custom: { [`field_${taxOffice.id}`]: place, [`field_${visit.id}`]: pick(['morning', 'evening']) },
        contacts: contacts.map(([name, job_title, email], place) => ({
          name,
          job_title,
          email,
          contact_phone: `+2010${20000000 + index * 10 + place}`,
        })),
      },
    )
    // Only the first company goes on to get a portal login and branches.
    if (index) continue

    const [name, , email] = contacts[0]
    // Expects a name of exactly two words, as the first contact has; a third word would be
    // dropped.
    const [first_name, last_name] = name.split(' ')
    const [user] = await db
      .insert(users)
      .values({ first_name, last_name, email, gender: 'female', password })
      .returning()
    // The user must exist first, as the customer refers to his id. The gender is copied so that
    // both records agree.
    await db.update(customers).set({ user_id: user.id, gender: user.gender }).where(eq(customers.id, id))
    await db.insert(customerBranches).values([
      { customer_id: id, name: 'Korba Showroom', code: 'LF-1', location: '30.0911,31.3225' },
      { customer_id: id, name: 'Obour Workshop', code: 'LF-2', location: '30.2283,31.4799' },
    ])
  }

  // These send no status, kind, category or area, so they show customers with only the basic
  // values given. Mona both enters and looks after them.
  for (const [company_name, country_code, referral, age, name, contact_phone] of abroad)
    await as('mona', { on: daysAgo(age) }).post('modules/common/resources/customers', {
      company_name,
      country_code,
      referral,
      member_id: await memberId('mona'),
      industry_id: industryIds.get('Import and export'),
      contacts: [{ name, contact_phone }],
    })
}

import type { Seeding } from '../../core/seeding'
import { namedRecords } from '../common/tables'
import { itemCategories, itemIngredients, items } from './tables'

type Sample = [code: string, name: string, unit: string, cost: number, price: number, more?: object]

const expiring = { tracking_method: 'expiration' }
const atLeast = (minimum_amount: number) => ({ minimum_alert: true, minimum_amount })
const service = { is_service: true, commission_rate: 10 }

/** Each main category, then the categories below it with their items. */
const catalogue: [en: string, ar: string, below: [en: string, ar: string, samples: Sample[]][]][] = [
  [
    'Equipment',
    'الأجهزة',
    [
      [
        'Computers',
        'أجهزة الحاسب',
        [
          ['LAP-14', 'Business Laptop 14"', 'Piece', 24500, 29900, { ...atLeast(3), alternative_codes: ['LAP-15'] }],
          ['LAP-15', 'Business Laptop 15"', 'Piece', 28200, 34500, { alternative_codes: ['LAP-14'] }],
          ['MON-24', 'Monitor 24"', 'Piece', 4300, 5450],
          ['KBD-01', 'لوحة مفاتيح وفأرة لاسلكية', 'Set', 520, 790, atLeast(10)],
        ],
      ],
      [
        'Printers',
        'الطابعات',
        [
          ['PRN-LS', 'Laser Printer', 'Piece', 7600, 9400],
          ['TNR-85', 'Toner Cartridge', 'Piece', 640, 950, { ...atLeast(12), lifetime: 1600 }],
        ],
      ],
    ],
  ],
  [
    'Office Supplies',
    'مستلزمات المكاتب',
    [
      [
        'Stationery',
        'الأدوات المكتبية',
        [
          ['PAP-A4', 'ورق تصوير A4 وزن 80 جم', 'Box', 690, 850, atLeast(40)],
          ['PEN-BL', 'أقلام جاف زرقاء (50 قلمًا)', 'Box', 135, 195],
          ['FIL-LV', 'Lever Arch File', 'Piece', 38.5, 57.5],
          ['KIT-01', 'New Desk Starter Kit', 'Set', 963, 1390],
        ],
      ],
      [
        'Furniture',
        'الأثاث',
        [
          ['CHR-ER', 'Ergonomic Office Chair', 'Piece', 3100, 4350],
          ['DSK-14', 'مكتب خشبي 140 سم', 'Piece', 4800, 6600],
        ],
      ],
      [
        'Pantry and Hygiene',
        'الضيافة والنظافة',
        [
          ['COF-1K', 'بن محوج', 'Kg', 480, 640, { ...expiring, ...atLeast(15) }],
          ['TEA-10', 'Black Tea, 100 Bags', 'Box', 72, 99.75, expiring],
          ['SAN-5L', 'Hand Sanitizer 5 L', 'Piece', 210, 315, expiring],
        ],
      ],
    ],
  ],
  [
    'Services',
    'الخدمات',
    [
      [
        'On-site Services',
        'خدمات لدى العميل',
        [
          ['SRV-IN', 'Installation and Setup', 'Hour', 150, 400, service],
          ['SRV-MT', 'زيارة صيانة دورية', 'Visit', 300, 750, service],
        ],
      ],
    ],
  ],
]

const starterKit = { 'KBD-01': 1, 'PEN-BL': 1, 'FIL-LV': 8 }

export const sample = async ({ db, daysAgo }: Seeding) => {
  const rows: (typeof items.$inferInsert)[] = []
  for (const [en, ar, below] of catalogue) {
    const [main] = await db.insert(itemCategories).values({ name: { en, ar }, pos_module: true }).returning()
    const categories = await db
      .insert(itemCategories)
      .values(below.map(([en, ar]) => ({ name: { en, ar }, parent_id: main.id, pos_module: true })))
      .returning()
    for (const [index, [, , samples]] of below.entries())
      for (const [code, name, unit, cost, price, more] of samples)
        rows.push({
          ...{ code, name, unit, cost, price, category_id: categories[index].id, commission_rate: 2 },
          barcode: more === service ? null : String(6221000100000 + rows.length * 17),
          created_at: daysAgo(380),
          ...more,
        })
  }
  const stored = await db.insert(items).values(rows).returning()
  const idOf = (code: string) => stored.find(item => item.code === code)!.id
  await db.insert(itemIngredients).values(
    Object.entries(starterKit).map(([code, quantity]) => ({
      item_id: idOf('KIT-01'),
      ingredient_id: idOf(code),
      quantity,
    })),
  )
  const units = [...new Set(rows.map(({ unit }) => unit!))]
  await db.insert(namedRecords).values(units.map(name => ({ group: 'item-unit', name })))
}

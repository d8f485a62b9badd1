/*
 * Fills a company with sample categories, items, one kit and one price list by posting to the same
 * endpoints that users call, so the server's own checks apply. The nested `catalogue` is walked
 * from the outside in, because a lower category needs the id of its main category and an item
 * needs the id of its category. The ids returned for items are kept by code, and the kit is put
 * together from them afterwards. The price list comes last, when there are items to price.
 */
import { firstDay, type Seeding } from '../../core/seeding'
import { customerCategories } from '../customers/tables'
import { itemsPath } from './rules'

/**
 * `more` is spread over the finished item, so its keys must be fields of an item and win over the
 * defaults set in `sample`.
 */
type Sample = [code: string, name: string, unit: string, cost: number, price: number, more?: object]

const expiring = { tracking_method: 'expiration' }
/**
 * `atLeast(3)` gives `{ minimum_alert: true, minimum_amount: 3 }`, so an amount is not set without
 * its alert.
 */
const atLeast = (minimum_amount: number) => ({ minimum_alert: true, minimum_amount })
/**
 * Rows must pass this very object, not a copy: `sample` compares by identity to decide which items
 * get no barcode.
 */
const service = { is_service: true, commission_rate: 10 }

/** Each main category, followed by the categories below it with their items. */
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

/**
 * Quantities by item code for one KIT-01. The codes must occur in `catalogue`, or no id is found
 * for them. At cost they come to 520 + 135 + 8 × 38.5 = 963, the cost entered for the kit, so
 * change both together.
 */
const starterKit = { 'KBD-01': 1, 'PEN-BL': 1, 'FIL-LV': 8 }

export const sample = async ({ as, db, daysAgo }: Seeding) => {
  const omar = as('omar', { on: daysAgo(firstDay) })
  // Without `parent_id` the result is a main category.
  const addCategory = (en: string, ar: string, parent_id?: number) =>
    omar.post('modules/common/resources/item-categories', { name: { en, ar }, parent_id, pos_module: true })

  // Its size also numbers the barcodes, so the items have to be posted one after another.
  const ids = new Map<string, number>()
  for (const [en, ar, below] of catalogue) {
    const main = await addCategory(en, ar)
    for (const [en, ar, samples] of below) {
      const category = await addCategory(en, ar, main.id)
      for (const [code, name, unit, cost, price, more] of samples) {
        // The first item gets 6221000100000, the second 6221000100017, and so on in steps of 17.
        const barcode = more === service ? null : String(6221000100000 + ids.size * 17)
        // `more` comes last so that a service's commission rate of 10 replaces the usual 2.
        const item = { code, barcode, name, unit, cost, price, category_id: category.id, commission_rate: 2, ...more }
        ids.set(code, (await omar.post(itemsPath, item)).id)
      }
    }
  }
  // Runs after the loops because it needs the ids of the kit and its ingredients.
  for (const [code, quantity] of Object.entries(starterKit))
    await omar.post(`${itemsPath}/${ids.get('KIT-01')}/ingredients`, { ingredient_id: ids.get(code), quantity })

  // Takes the customer category with the lowest id; if there is none, no special prices are asked
  // for.
  const [favoured] = await db.select().from(customerCategories).orderBy(customerCategories.id).limit(1)
  if (favoured)
    await omar.post(`modules/common/customers/categories/${favoured.id}/bulk-item-prices`, {
      fund: 'base',
      target: 'price',
      type: 'multiply',
      amount: 0.92,
    })
}

/*
 * Fills a demo company with a shop and about half a year of orders. The lists at the top refer to
 * each other by key, item code or position, and `sample` replaces these with database ids while it
 * creates the rows. It therefore works in order of dependency: categories and brands, then
 * products, then coupons, then orders. Nearly everything is sent as a request of a member on a day
 * in the past, so each row gets there by the same way as a real one.
 */
import type { EComOrderStatus } from '@contract/marketplace'
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import { fixedRandom, type Seeding } from '../../core/seeding'
import { users } from '../auth/tables'
import { items } from '../items/tables'
import { base } from './catalog'
import { ordersPath, type EComOrder } from './orders'
import { productResource } from './products'

/**
 * The order matters, because `sample` takes English from position 0 and Arabic from position 1.
 */
type Names = [en: string, ar: string]

/**
 * `satisfies` checks the pairs but keeps the four keys, so that an offer with a misspelled
 * category does not compile.
 */
const categories = {
  furniture: ['Office Furniture', 'أثاث المكاتب'],
  desk: ['On the Desk', 'على المكتب'],
  paper: ['Paper and Files', 'الورق والملفات'],
  pantry: ['Pantry', 'الضيافة'],
} satisfies Record<string, Names>
type Category = keyof typeof categories

/**
 * Offers name a brand by its position here. Add new ones at the end, or existing products change
 * their brand.
 */
const brands = ['Deskline', 'Papyrine', 'Nile Pantry']

/**
 * An offer either names an item, which then gives it price, code and stock, or brings its own
 * price in `more`.
 */
interface Offer {
  names: Names
  about: Names
  category: Category
  /**
   * A position in `brands`. As 0 is a real brand, test for undefined and not for a falsy value.
   */
  brand?: number
  /** The code of the item that it sells. */
  item?: string
  /**
   * Further fields of the request. They are spread in last and so win over the common ones, as
   * `published: false` does for the gift box.
   */
  more?: object
}

/**
 * The item codes must exist in the items table before this runs. The baskets use the same codes to
 * find the products.
 */
const offers: Offer[] = [
  {
    names: ['Ergonomic Office Chair', 'كرسي مكتب مريح'],
    about: ['Supports the back through long days, with arms that move.', 'يسند الظهر طوال اليوم وله مساند متحركة.'],
    category: 'furniture',
    brand: 0,
    item: 'CHR-ER',
    more: { weight: 14.5 },
  },
  {
    names: ['Wooden Desk, 140 cm', 'مكتب خشبي 140 سم'],
    about: ['Solid beech with two drawers.', 'من خشب الزان المتين وبه درجان.'],
    category: 'furniture',
    brand: 0,
    item: 'DSK-14',
    more: { weight: 32 },
  },
  {
    names: ['Monitor 24"', 'شاشة 24 بوصة'],
    about: ['Full HD, with a stand that turns.', 'دقة عالية مع حامل يدور.'],
    category: 'desk',
    item: 'MON-24',
    more: { weight: 3.9 },
  },
  {
    names: ['Wireless Keyboard and Mouse', 'لوحة مفاتيح وفأرة لاسلكية'],
    about: ['With Arabic and English letters.', 'بحروف عربية وإنجليزية.'],
    category: 'desk',
    item: 'KBD-01',
    more: { sale_price: 690, weight: 850, weight_type: 'g' },
  },
  {
    names: ['Toner Cartridge', 'خرطوشة حبر'],
    about: ['Lasts for about 1,600 pages.', 'تكفي نحو 1600 صفحة.'],
    category: 'desk',
    item: 'TNR-85',
    more: { weight: 1.1 },
  },
  {
    names: ['New Desk Starter Kit', 'مجموعة تجهيز المكتب'],
    about: ['Keyboard, mouse, pens and files in one box.', 'لوحة مفاتيح وفأرة وأقلام وملفات في صندوق واحد.'],
    category: 'desk',
    item: 'KIT-01',
    more: { weight: 5 },
  },
  {
    names: ['Copy Paper A4, 80 g', 'ورق تصوير A4 وزن 80 جم'],
    about: ['Five reams in a box.', 'خمس رزم في الصندوق.'],
    category: 'paper',
    brand: 1,
    item: 'PAP-A4',
    more: { weight: 12.5 },
  },
  {
    names: ['Blue Ballpoint Pens, Box of 50', 'أقلام جاف زرقاء، علبة 50 قلمًا'],
    about: ['They write to the last drop.', 'تكتب حتى آخر نقطة.'],
    category: 'paper',
    item: 'PEN-BL',
    more: { weight: 400, weight_type: 'g' },
  },
  {
    names: ['Lever Arch File', 'ملف برافعة معدنية'],
    about: ['Holds 500 sheets.', 'يتسع لنحو 500 ورقة.'],
    category: 'paper',
    brand: 1,
    item: 'FIL-LV',
    more: { weight: 350, weight_type: 'g' },
  },
  {
    names: ['Ground Coffee, 1 kg', 'بن محوج، كيلوجرام'],
    about: ['Medium roast with cardamom.', 'تحميص متوسط مع الحبهان.'],
    category: 'pantry',
    brand: 2,
    item: 'COF-1K',
    more: { weight: 1 },
  },
  {
    names: ['Black Tea, 100 Bags', 'شاي أسود، 100 فتلة'],
    about: ['Strong, as it is drunk at work.', 'ثقيل كما يُشرب في العمل.'],
    category: 'pantry',
    brand: 2,
    item: 'TEA-10',
    more: { weight: 200, weight_type: 'g' },
  },
  {
    names: ['Hand Sanitizer, 5 L', 'معقم يدين 5 لتر'],
    about: ['Refills about ten dispensers.', 'يكفي لملء نحو عشر عبوات.'],
    category: 'pantry',
    item: 'SAN-5L',
    more: { weight: 5.2 },
  },
  {
    names: ['Office Letter Templates', 'قوالب خطابات المكتب'],
    about: ['40 letters in English and Arabic, to download.', '40 خطابًا بالعربية والإنجليزية للتنزيل.'],
    category: 'paper',
    more: { type: 'digital', price: 120, sku: 'TPL-40' },
  },
  {
    names: ['Gift Box for New Colleagues', 'صندوق هدايا للزملاء الجدد'],
    about: ['Coffee, a cup and a notebook.', 'بن وكوب ومفكرة.'],
    category: 'pantry',
    more: { price: 450, published: false },
  },
  {
    names: ['Wall Calendar', 'تقويم حائط'],
    about: ['One month a page.', 'شهر في كل صفحة.'],
    category: 'paper',
    more: { price: 85 },
  },
]

/** Quantities by item code. They are small, so that the shop takes little from the warehouse. */
const baskets: Record<string, number>[] = [
  { 'CHR-ER': 1, 'TEA-10': 2 },
  { 'KBD-01': 1 },
  { 'PAP-A4': 2 },
  { 'COF-1K': 1, 'TEA-10': 3, 'SAN-5L': 1 },
  { 'TPL-40': 1 },
  { 'TNR-85': 2 },
  { 'KIT-01': 1 },
  { 'SAN-5L': 2, 'TPL-40': 1 },
]

/**
 * Orders take these in turn, so with five numbers orders 0, 5 and 10 share the first one.
 */
const phones = ['+201001234561', '+201001234562', '+201201234563', '+201101234564', '+201551234565']
/**
 * Every fourth order has a note, again in turn: order 0 takes the first, 4 the second, 8 the third
 * and 12 the first again.
 */
const notes = ['Please call before you come', 'يرجى ترك الطلب مع الحارس', 'The entrance is on the side street']

/** From the oldest order to today's: how many days ago it was placed, and its status. */
const orders: [days: number, status: EComOrderStatus][] = [
  ...[178, 170, 163, 154, 147, 139, 128, 120, 112, 101, 92, 84, 73, 66, 55, 47, 38, 29, 21].map(
    (days, index): [number, EComOrderStatus] => [days, index % 6 === 4 ? 'canceled' : 'completed'],
  ),
  [14, 'completed'],
  [9, 'completed'],
  [5, 'canceled'],
  [2, 'pending'],
  [1, 'pending'],
  [0, 'pending'],
]

export const sample = async ({ db, as, grant, daysAgo }: Seeding) => {
  // The requests below are made in this member's name, so the permissions have to come first.
  await grant('sara', {
    ecom: [
      'ecom_view_products',
      'ecom_modify_products',
      'ecom_view_brands',
      'ecom_modify_brands',
      'ecom_view_categories',
      'ecom_modify_categories',
      'ecom_view_slides',
      'ecom_modify_slides',
      'ecom_view_orders',
      'ecom_modify_orders',
      'ecom_view_coupons',
      'ecom_create_coupons',
      'ecom_update_coupons',
      'ecom_delete_coupons',
      'ecom_view_reports',
    ],
  })
  // The oldest order is 178 days old. Starting 185 days ago puts the catalog in place a week
  // before it.
  const sara = as('sara', { on: daysAgo(185) })
  const published = true

  const categoryIds = new Map<string, number>()
  for (const [key, [en, ar]] of Object.entries(categories)) {
    const translations = { en: { name: en }, ar: { name: ar } }
    categoryIds.set(key, (await sara.post(`${base}/categories`, { published, translations })).id)
  }
  // Filled one by one in the order of `brands`, so that a position there finds its id here.
  const brandIds: number[] = []
  for (const name of brands) brandIds.push((await sara.post(`${base}/brands`, { name, published })).id)
  await sara.post(`${base}/slides`, { name: 'A better chair for every desk', published })
  await sara.post(`${base}/slides`, { name: 'عروض العودة إلى العمل' })

  // From item code to item id, for linking products to the items they sell.
  const catalog = new Map((await db.select().from(items)).map(item => [item.code, item.id]))
  const products = new Map<string, number>()
  for (const { names, about, category, brand, item, more } of offers) {
    // Turns the two pairs into one object for each language: side 0 gives the English name and
    // description, side 1 the Arabic ones.
    const [en, ar] = [0, 1].map(side => ({ name: names[side], description: `<p>${about[side]}</p>` }))
    const { id, sku } = await sara.post(`${base}/products`, {
      published,
      translations: { en, ar },
      category_id: categoryIds.get(category),
      brand_id: brand === undefined ? null : brandIds[brand],
      ...(item && { resource_type: modelClass.item, resource_id: catalog.get(item) }),
      ...more,
    })
    // Baskets look products up by item code, so this relies on the answer giving the item's code
    // as `sku`. A product without a code, like the wall calendar, is kept under its English name.
    products.set(sku ?? names[0], id)
  }
  // Leaves an example of a deleted product. No basket contains it, so no order depends on it.
  await as('sara', { on: daysAgo(60) }).run(context => productResource.remove(context, [products.get('Wall Calendar')]))

  // The caps take effect on larger orders: 10% reaches 200 at 2,000, and 15% reaches 500 at about
  // 3,333. OFFICE15 ended 60 days ago, and the only order that uses it was placed 178 days ago.
  const coupons = [
    {
      code: 'WELCOME',
      discount_type: 'percentage',
      discount_value: 10,
      discount_max: 200,
      display_discount_max: true,
      use_per_customer: 1,
    },
    { code: 'COFFEE50', discount_value: 50, minimum_sales: 500, included_categories: [categoryIds.get('pantry')] },
    {
      code: 'OFFICE15',
      discount_type: 'percentage',
      discount_value: 15,
      discount_max: 500,
      exclude_onsale: true,
      ends_at: daysAgo(60),
      excluded_products: [products.get('TPL-40')],
    },
  ]
  for (const coupon of coupons) await sara.post(`${base}/coupons`, coupon)

  // Without this user, `login` is undefined and all orders are placed by the shop's own member,
  // with no `user_id`.
  const [login] = await db.select().from(users).where(eq(users.email, 'portal@demo.example'))
  // The fixed seed gives the same times of day in each run.
  const random = fixedRandom(35)
  // The index decides basket, phone number, note, customer and coupon. Inserting an order in the
  // middle of the list shifts all of these for the later ones, and the coupons at 0, 3 and 18 then
  // meet other baskets.
  for (const [index, [days, status]] of orders.entries()) {
    // The random part is a whole number from 0 to 5, so the second argument lies between 8 and 13.
    const on = daysAgo(days, 8 + Math.floor(random() * 6))
    // There are eight baskets for 25 orders, so order 9 gets the same goods as order 1.
    const basket = Object.entries(baskets[index % baskets.length])
    // The shop's program places orders for customers, as the owner.
    const customer = index % 5 === 3 && login
    // Order 3 holds only pantry goods, which suits COFFEE50. Orders 3, 8, 13, 18 and 23 belong to
    // the customer with a login, so WELCOME on order 18 is used by a known customer.
    const order = await as(customer ? 'omar' : 'sara', { on }).post<EComOrder>(ordersPath, {
      items: basket.map(([code, qty]) => ({ product_id: products.get(code), qty })),
      phone_number: phones[index % phones.length],
      notes: index % 4 ? null : notes[(index / 4) % notes.length],
      ...(customer && { user_id: customer.id }),
      ...(index === 0 && { coupon_code: 'OFFICE15' }),
      ...(index === 3 && { coupon_code: 'COFFEE50' }),
      ...(index === 18 && { coupon_code: 'WELCOME' }),
    })
    // An order is settled 26 hours after it was placed, so one from 10:00 is settled at 12:00 the
    // next day. The minimum keeps a recent order from being settled in the future.
    const later = new Date(Math.min(Date.now(), on.getTime() + 26 * 3_600_000))
    // New orders begin as pending, so only the other statuses need a request.
    if (status !== 'pending') await as('sara', { on: later }).post(`${ordersPath}/${order.id}/status`, { status })
  }
}

/*
 * Checks items, categories, ingredients, price lists and spreadsheets through real requests to a
 * fresh company. The shared setup creates a customer category for wholesale prices and returns
 * short helpers for adding and reading; each test builds its own items on top. Most tests try
 * refused requests beside accepted ones and then read the data again, to show that a refusal has
 * left it unchanged. A few steps write to the database directly, where the test needs a state that
 * it does not set by a request.
 */
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { customer } from '../../testing/crm'
import { download, upload } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { memberFilters } from '../team/tables'
import { items } from './tables'

const at = (path: string) => `modules/common/resources/${path}`

const shop = async () => {
  const made = await company()
  const add = async (path: string, body: object) => (await made.owner.post(path, body)).body.data
  // Sorted, so that tests can compare which items are found without depending on the order of the
  // list.
  const names = async (query = '') =>
    (await made.owner.get(at(`items?${query}`))).body.data.map(({ name }: { name: string }) => name).sort()
  const wholesale = await add('modules/common/customers/categories', {
    translations: { en: { name: 'Wholesale' }, ar: { name: 'جملة' } },
  })
  return {
    ...made,
    names,
    wholesale: wholesale.id as number,
    item: (body: object) => add(at('items'), body),
    // Uses one name for both languages. Without a parent the category is a main one.
    category: (en: string, parent_id?: number) => add(at('item-categories'), { name: { en, ar: en }, parent_id }),
    read: async ({ id }: { id: number }) => (await made.owner.get(at(`items/${id}`))).body.data,
  }
}

test('items are found by name, code, barcode, price and the category above their own', async () => {
  const { item, category, names } = await shop()
  const equipment = await category('Equipment')
  const printers = await category('Printers', equipment.id)
  await item({ name: 'Printer', code: 'PRN-1', barcode: '6221', price: 250_000, category_id: printers.id })
  const paper = await item({ name: 'Paper', code: 'PAP-1', barcode: '62210', price: 40 })
  // The barcode 6221 must not find 62210, whereas part of a code is enough. The range up to 40
  // includes 40 itself. The one up to 100000 still finds the printer at 250,000, so that upper end
  // sets no limit.
  for (const [query, found] of [
    ['search=prn', ['Printer']],
    ['code=pap', ['Paper']],
    ['barcode=6221', ['Printer']],
    ['price_range[]=0&price_range[]=40', ['Paper']],
    ['price_range[]=50&price_range[]=100000', ['Printer']],
    [`category_ids[]=${equipment.id}`, ['Printer']],
    [`only_ids[]=${paper.id}`, ['Paper']],
  ] as const)
    expect(await names(query), query).toEqual(found)
})

test('whoever types a whole code or name gets that record first, and the next page goes on from there', async () => {
  const here = await shop()
  const { owner, item } = here
  for (const code of ['x-1', 'X-10', 'X-100']) await item({ name: `Chair ${code}`, code })
  for (const name of ['Nile', 'Nile Trading', 'مكتبة الأمل', 'مكتبة الأمل الجديدة']) await customer(here, name)
  const read = async (path: string) => (await owner.get(at(path))).body.data
  const pages = [...(await read('items?search=X-1&per_page=2')), ...(await read('items?search=X-1&per_page=2&page=2'))]
  // Typed as X-1, the code x-1 comes first despite its small letter. Two on the first page and one
  // on the second give each item once, so the preference for the exact match holds across pages.
  expect(pages.map(({ code }) => code)).toEqual(['x-1', 'X-100', 'X-10'])
  const firstFor = async (typed: string) =>
    (await read(`customers?search=${typed}&searchBy=company_name`))[0].company_name
  // The Arabic name is typed with ه for ة and with a bare ا for أ, and still counts as the whole
  // name. It therefore comes before the longer name that begins the same way.
  expect([await firstFor('nile'), await firstFor('مكتبه الامل')]).toEqual(['Nile', 'مكتبة الأمل'])
})

test('an item keeps its codes and amounts sound, and its average cost belongs to the stock', async () => {
  const { owner, item, read, database, tenant } = await shop()
  // The average cost of 1 that is sent is ignored and starts at the cost of 60. Of the alternative
  // codes one remains: " T2" is trimmed, its double is dropped, and T1 is the item's own code.
  const toner = await item({ name: 'Toner', code: 'T1', cost: 60, avg_cost: 1, alternative_codes: [' T2', 'T2', 'T1'] })
  expect(toner).toMatchObject({ avg_cost: 60, alternatives: [{ alternative_code: 'T2' }], replacements: [] })
  for (const wrong of [{ code: 'T1' }, { code: 't1' }, { price: -1 }, { commission_rate: 101 }]) {
    const refused = await owner.post(at('items'), { name: 'Other', ...wrong })
    // The errors must name exactly the field that was wrong. The code t1 is refused like T1, so
    // capitals do not make a code different.
    expect(Object.keys(refused.body.errors)).toEqual(Object.keys(wrong))
  }
  // Sets the average cost in the database, because requests cannot. The price change that follows
  // must leave 64.5 as it is.
  await database.tenant(tenant.id, db => db.update(items).set({ avg_cost: 64.5 }).where(eq(items.id, toner.id)))
  await owner.put(at(`items/${toner.id}/price`), { value: 95 })
  expect(await read(toner)).toMatchObject({ price: 95, avg_cost: 64.5, alternative_codes: ['T2'] })
  expect((await owner.put(at(`items/${toner.id}`), { is_service: true })).status).toBe(422)
})

test('categories have two levels', async () => {
  const { owner, category } = await shop()
  const [main, other] = [await category('Main'), await category('Other')]
  const below = await category('Below', main.id)
  // Three ways to break the two levels: a category below itself, one below a category that already
  // has a parent, and one that has a child of its own moved below another.
  for (const [moved, parent] of [
    [other, other],
    [other, below],
    [main, other],
  ])
    expect((await owner.put(at(`item-categories/${moved.id}`), { parent_id: parent.id })).status).toBe(422)
  expect((await owner.get(at('item-categories?main=false'))).body.data).toMatchObject([
    { locale_name: 'Below', parent: { locale_name: 'Main' } },
  ])
})

test('no item goes into itself, and an ingredient is removed only through its own item', async () => {
  const { owner, item } = await shop()
  const [cake, dough, flour] = [
    await item({ name: 'Cake' }),
    await item({ name: 'Dough' }),
    await item({ name: 'Flour' }),
  ]
  const add = (whole: typeof cake, part: typeof cake, quantity = 0.25) =>
    owner.post(at(`items/${whole.id}/ingredients`), { ingredient_id: part.id, quantity })
  const { body } = await add(cake, dough)
  expect(body.data).toMatchObject({ quantity: 0.25, ingredient: { name: 'Dough' } })
  await add(dough, flour)
  // In turn: flour already lies in cake by way of dough, so the circle would close; an item cannot
  // hold itself; dough is in cake already; and a quantity of 0 is too small.
  for (const refused of [
    await add(flour, cake),
    await add(cake, cake),
    await add(cake, dough),
    await add(cake, flour, 0),
  ])
    expect(refused.status).toBe(422)
  // The ingredient row belongs to cake, so it cannot be reached through the path of dough. The
  // count after it shows that the row is still there.
  expect((await owner.delete(at(`items/${dough.id}/ingredients/${body.data.id}`))).status).toBe(404)
  expect((await owner.get(at(`items/${cake.id}/ingredients`))).body.total).toBe(1)
})

test('an item has one price in a category, which is hidden with the item', async () => {
  const { owner, member, item, read, wholesale, database, tenant } = await shop()
  const desk = await item({ name: 'Desk', price: 100 })
  const prices = at(`items/${desk.id}/prices`)
  const first = (await owner.post(prices, { category_id: wholesale, price: 90 })).body.data
  await owner.post(prices, { category_id: wholesale, price: 85.5 })
  expect((await owner.post(prices, { category_id: wholesale, price: 0 })).status).toBe(422)
  // The second price for the same category replaces the first within the same row, so the id stays
  // and 90 becomes 85.5. The price of 0 was refused.
  expect((await read(desk)).category_prices).toMatchObject([{ id: first.id, price: 85.5 }])

  const filter = async (name: string) => (await owner.post(at('filters'), { name })).body.data.id
  const [outsider, north, south] = [await member({ apps: ['crm'] }), await filter('North'), await filter('South')]
  await owner.post(at('filters/filterable'), {
    filterable_type: modelClass.item,
    filterable_id: desk.id,
    filter_ids: [north],
  })
  // The outsider is bound to South while the desk is marked North. The item is hidden from him, so
  // its prices answer 404, as if it did not exist, and not 403.
  await database.tenant(tenant.id, db => db.insert(memberFilters).values({ member_id: outsider.id, filter_id: south }))
  expect((await outsider.post(prices, { category_id: wholesale, price: 1 })).status).toBe(404)
  expect((await outsider.delete(`${prices}/${first.id}`)).status).toBe(404)

  await owner.delete(`${prices}/${first.id}`)
  expect((await read(desk)).category_prices).toEqual([])
})

test('whoever has to sell at the prices of items changes none of them, unless he is an admin', async () => {
  const { owner, member, item, read, wholesale } = await shop()
  const desk = await item({ name: 'Desk', code: 'D1', price: 100 })
  const prices = at(`items/${desk.id}/prices`)
  const { id } = (await owner.post(prices, { category_id: wholesale, price: 90 })).body.data
  const sheet = [
    ['name', 'code', 'price'],
    ['Desk', 'D1', 1],
  ]
  // Tries five ways to change a price: the item itself, its price alone, an import, a price list
  // entry, and the removal of that entry. The removal comes last, since it takes away the row that
  // the others leave in place.
  const tried = async ({ post, put, delete: remove }: typeof owner) => [
    (await put(at(`items/${desk.id}`), { price: 1 })).status,
    (await put(at(`items/${desk.id}/price`), { value: 1 })).status,
    (await post(at('items/import'), await upload(sheet))).status,
    (await post(prices, { category_id: wholesale, price: 1 })).status,
    (await remove(`${prices}/${id}`)).status,
  ]
  const bound = await member({ apps: ['crm'], keys: ['common_strict_item_pricing'] })
  expect(await tried(await member({ apps: ['pos'], keys: ['pos_access_operator'] }))).toEqual(Array(5).fill(403))
  // The bound member may edit items, so the first three are refused for the value that they carry,
  // with 422. Price lists are closed to him altogether, with 403.
  expect(await tried(bound)).toEqual([422, 422, 422, 403, 403])
  // Sending the price unchanged is no price change, so the new name is accepted.
  expect((await bound.put(at(`items/${desk.id}`), { price: 100, name: 'Oak Desk' })).status).toBe(200)
  expect(await read(desk)).toMatchObject({ price: 100, category_prices: [{ price: 90 }] })
  // The admin key outweighs the strict one. This runs last because it really changes the prices.
  expect(await tried(await member({ keys: ['common_strict_item_pricing', 'admin'] }))).toEqual(Array(5).fill(200))
})

test('the bulk rule changes one price list, for all items or for none', async () => {
  const { owner, member, item, read, wholesale } = await shop()
  const all = [
    await item({ name: 'Desk', price: 100, cost: 60 }),
    await item({ name: 'Pen', price: 10.05, cost: 4 }),
    await item({ name: 'Sample', cost: 5 }),
  ]
  await owner.post(at(`items/${all[0].id}/prices`), { category_id: wholesale, price: 90 })
  // The category picks the list to change, and -1 stands for the items' own prices. Unless a rule
  // says otherwise, it multiplies the price that is already in that list.
  const apply = (category: number, rule: object, caller = owner) =>
    caller.post(`modules/common/customers/categories/${category}/bulk-item-prices`, {
      fund: 'self',
      target: 'price',
      type: 'multiply',
      ...rule,
    })
  // One row for each item: its own price, then its wholesale price, or undefined where it has
  // none.
  const grid = async () =>
    (await Promise.all(all.map(read))).map(({ price, category_prices }) => [price, category_prices[0]?.price])

  // Takes 5 off the wholesale prices that exist, so 90 becomes 85. Items without one get none.
  await apply(wholesale, { type: 'flat_amount', amount: -5 })
  expect(await grid()).toEqual([
    [100, 85],
    [10.05, undefined],
    [0, undefined],
  ])
  // Works from the items' own prices instead, so it also creates entries: 100 * 0.9 = 90, and
  // 10.05 * 0.9 = 9.045, which is rounded to 9.05. The sample has no price to start from and stays
  // without one.
  await apply(wholesale, { fund: 'base', amount: 0.9 })
  // Sets own prices to twice the cost: 60 becomes 120 and 4 becomes 8. The sample keeps 0 although
  // it has a cost. The wholesale prices worked out before do not follow.
  await apply(-1, { target: 'cost', amount: 2 })
  const settled = [
    [120, 90],
    [8, 9.05],
    [0, undefined],
  ]
  expect(await grid()).toEqual(settled)

  // The desk could bear the cut, 120 - 8 = 112, but the pen would fall to 0. The whole rule is
  // refused and the message ends with the name of the pen.
  const refused = await apply(-1, { type: 'flat_amount', amount: -8 })
  expect(refused.body.message).toMatch(/: Pen$/)
  expect((await apply(-1, { amount: 0 })).status).toBe(422)
  expect((await apply(wholesale + 999, { amount: 2 })).status).toBe(404)
  expect((await apply(-1, { amount: 2 }, await member())).status).toBe(403)
  expect(await grid()).toEqual(settled)
})

test('an import names its wrong cells and stores nothing; mended, it adds items and changes those it knows', async () => {
  const { owner, item, category, read, names } = await shop()
  const paper = await category('Paper')
  const known = await item({ name: 'A4', code: 'A4', price: 40, cost: 30 })
  const head = ['Name', 'Code', 'Category', 'Price', 'Cost', 'Unit']
  // The code a4 finds the stored A4 in spite of the small letter, and the empty cost leaves the
  // stored 30 alone. A3 matches nothing and becomes a new item.
  const good = [head, ['A4 80 g', 'a4', 'paper', 45, null, 'Ream'], ['A3', 'A3', null, 80.5, 61, null]]

  // The added row is the fourth of the sheet, counting the heading. It repeats the code A3, names
  // an unknown category and has a word for a price, and one message lists all three.
  const refused = await owner.post(at('items/import'), await upload([...good, ['A5', 'A3', 'Ink', 'cheap']]))
  expect(refused.body.errors).toEqual({ row_4: [expect.stringMatching(/^Row 4: Code.*Category.*Price/)] })
  // The two good rows were not stored either, so the same sheet can be sent again once it is
  // mended.
  expect(await names()).toEqual(['A4'])

  await owner.post(at('items/import'), await upload(good))
  expect(await names()).toEqual(['A3', 'A4 80 g'])
  expect(await read(known)).toMatchObject({ price: 45, cost: 30, unit: 'Ream', category_id: paper.id })
})

test('an export holds the chosen columns, and comes back edited without doubling anything', async () => {
  const { owner, item, category, read, names } = await shop()
  const paper = await category('Paper')
  const plain = await item({ name: 'Without a code', price: 5 })
  await item({ name: 'A4', code: '0012', price: 40.5, category_id: paper.id })
  // The code 0012 must come out with its leading zeros, as text and not as the number 12.
  const chosen = 'filters[code]=0012&from=0&to=1&columns[]=code&columns[]=category'
  expect(await download(owner, at(`items/export?${chosen}`))).toEqual([
    ['Code', 'Category'],
    ['0012', 'Paper'],
  ])

  const rows = await download(owner, at('items/export?from=0&to=2'))
  // The third row is the item without a code, and this cell is its price. The item is found again
  // by id and name together, and the comma in 1,006.50 is read as a thousands separator.
  rows[2][4] = '1,006.50'
  expect((await owner.post(at('items/import'), await upload(rows))).status).toBe(200)
  expect([await names(), (await read(plain)).price]).toEqual([['A4', 'Without a code'], 1006.5])

  // Another program's list has ids of its own.
  rows[2][1] = 'Lamp'
  expect((await owner.post(at('items/import'), await upload(rows))).body.errors).toEqual({
    row_3: ['Row 3: ID belongs to an item with another name. Leave it empty to add a new item'],
  })
  // Neither row has a code or barcode, but the units differ, so these are two items of the same
  // name.
  const packed = [
    ['Name', 'Unit'],
    ['Water', 'Bottle'],
    ['Water', 'Carton'],
  ]
  expect((await owner.post(at('items/import'), await upload(packed))).status).toBe(200)
  // A column that was added or taken out since makes no other items.
  const again = [
    ['Name', 'Unit'],
    ['Without a code', 'Box'],
    ['water', ''],
    ['Water', 'Barrel'],
  ]
  // An empty unit, whether stored or sent, does not tell two items apart, so the first two rows
  // count as known. Barrel differs from both Bottle and Carton, so the last row raises no error.
  const isThere = [expect.stringContaining('This item is already there')]
  expect((await owner.post(at('items/import'), await upload(again))).body.errors).toEqual({
    row_2: isThere,
    row_3: isThere,
  })
})

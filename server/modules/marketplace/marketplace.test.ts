/*
 * Plays through the life of a shop over its HTTP endpoints and compares prices, stock, books and
 * rights with figures worked out by hand. Nearly all tests start from the shop helper, which sets
 * up three stocked products and a program that orders for visitors, and which has the books
 * checked when the test ends. The standard basket of one chair, three teas and one keyboard comes
 * to 5339.25, the number behind many expectations. Steps within a test build on each other, so
 * their order matters.
 */
import { modelClass } from '@contract/models'
import { expect, onTestFinished, test } from 'vitest'
import { workingBranch } from '../../core/branch-numbers'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import { company } from '../../testing/suite'
import { moveStock } from '../stock'
import { warehouses } from '../stock/tables'
import { base } from './catalog'
import { ordersPath } from './orders'

/**
 * The opening stock is dated before the orders, so the goods are there when the first one arrives.
 */
const aDayAgo = new Date(Date.now() - 86_400_000)
/**
 * The same name in both languages, for tests that do not care about translations.
 */
const inBoth = (name: string) => ({ en: { name }, ar: { name } })

/** A shop that sells a chair, tea and a keyboard, and the program that sends its customers' orders. */
const shop = async () => {
  const here = await company()
  // Registered before anything is sold, so the books are also checked when a test fails halfway.
  onTestFinished(() => expectSoundBooks(here))
  const { owner, visitor, tenant } = here
  // Stops at the first failed setup step and shows the answer's body, instead of letting a later
  // line fail on missing data.
  const make = async (path: string, body: object) => {
    const answer = await owner.post(path, body)
    expect(answer.status, JSON.stringify(answer.body)).toBe(200)
    return answer.body.data
  }
  const clients = 'modules/settings/api/clients'
  // The program may place orders and view products, but it has no key for viewing orders. The test
  // of the keys relies on that.
  const { id, private_key } = await make(clients, {})
  await owner.put(`${clients}/${id}/permissions`, {
    permissions: ['access_ecom', 'ecom_view_products', 'ecom_modify_orders'],
  })
  const program = {
    authorization: `Basic ${btoa(`${id}@${tenant.subdomain}.quorvantis.com:${private_key}`)}`,
  }

  // Price, cost and opening quantity of each item.
  const goods = { Chair: [4350, 3100, 4], Tea: [99.75, 72, 10], Keyboard: [820, 520, 3] } as const
  const categories = {
    furniture: await make(`${base}/categories`, { published: true, translations: inBoth('Furniture') }),
    tea: await make(`${base}/categories`, { published: true, translations: inBoth('Hot Drinks') }),
  }
  const items: any[] = []
  // Created one after the other, so that items[index] matches the order of goods, which the stock
  // lines and the tied products below count on.
  for (const [name, [price, cost]] of Object.entries(goods))
    items.push(await make('modules/common/resources/items', { name, code: name.toUpperCase(), price, cost }))
  // The warehouse and its opening stock are written directly in the owner's context, not through
  // an endpoint.
  await asOwner(here, async context => {
    const place = { name: 'Shop', branch_id: (await workingBranch(context))!, display_id: 99 }
    const [{ id: warehouse_id }] = await context.db.insert(warehouses).values(place).returning()
    const lines = Object.values(goods).map(([, cost, quantity], index) => ({
      item_id: items[index].id,
      quantity,
      cost,
    }))
    await moveStock(context, { type: 'opening_stock', warehouse_id, date: aDayAgo, lines })
  })
  // The price of 1 must have no effect: a product tied to an item sells at the item's price, which
  // the subtotals below would show at once.
  const tied = (index: number, more = {}) =>
    make(`${base}/products`, {
      translations: inBoth(items[index].name),
      published: true,
      resource_type: modelClass.item,
      resource_id: items[index].id,
      price: 1,
      ...more,
    })
  // The keyboard alone has a sale price, 690 instead of 820, and no category. The coupon tests use
  // it as the product on sale and outside all categories.
  const [chair, tea, keyboard] = [
    await tied(0, { category_id: categories.furniture.id }),
    await tied(1, { category_id: categories.tea.id }),
    await tied(2, { sale_price: 690 }),
  ]
  // 4350 + 3 * 99.75 + 690 = 5339.25.
  const basket = [
    { product_id: chair.id, qty: 1 },
    { product_id: tea.id, qty: 3 },
    { product_id: keyboard.id, qty: 1 },
  ]
  // What a test passes in more replaces the basket or the phone number. The order is sent by the
  // visitor with the program's key, not by a member.
  const order = (more: object = {}, headers = {}) =>
    visitor.post(ordersPath, { items: basket, phone_number: '01001234567', ...more }, { ...program, ...headers })
  return {
    ...here,
    here,
    make,
    program,
    items,
    categories,
    chair,
    tea,
    keyboard,
    order,
    // Takes 15 percent without a minimum unless a test says otherwise.
    coupon: (code: string, values = {}) =>
      make(`${base}/coupons`, { code, discount_type: 'percentage', discount_value: 15, minimum_sales: 0, ...values }),
    // Returns the whole answer, because some tests expect a refusal.
    set: (id: number, status: string) => owner.post(`${ordersPath}/${id}/status`, { status }),
    // Goods held by a pending order are already missing from this number.
    stockOf: async (id: number) => (await owner.get(`${base}/products/${id}`)).body.data.stock,
  }
}

test('coupons take off what they promise, and a completed order is booked, paid and delivered to the cent', async () => {
  const { here, order, coupon, categories, set, tea, stockOf, owner } = await shop()
  const notOnSale = { exclude_onsale: true }
  // Without the keyboard 4649.25 remain, and 15 percent of that is 697.39. SPRING stops at 500,
  // ENDLESS has no upper limit.
  await coupon('SPRING', { ...notOnSale, discount_max: 500 })
  await coupon('ENDLESS', { ...notOnSale, discount_max: '' })
  // A flat 400 cannot take off more than the tea costs, so 3 * 99.75 = 299.25 is the discount. The
  // test orders with 'teaTime' to show that case does not matter.
  await coupon('TEATIME', { discount_type: 'flat', discount_value: 400, included_categories: [categories.tea.id] })
  const before = await trialBalance(here)

  for (const [code, discount_amount, total] of [
    ['ENDLESS', 697.39, 4641.86],
    ['teaTime', 299.25, 5040],
    ['SPRING', 500, 4839.25],
  ] as const) {
    const { data } = (await order({ coupon_code: code })).body
    expect(data).toMatchObject({ status: 'pending', subtotal: 5339.25, discount_amount, total })
    // Ten teas less the three held. It is 7 in each round because the order before was canceled
    // and gave its goods back.
    expect(await stockOf(tea.id)).toBe(7)
    // The last order stays pending, for the steps below.
    if (code !== 'SPRING') await set(data.id, 'canceled')
  }
  // Neither pending nor canceled orders leave a trace in the books.
  expect(await trialBalance(here)).toEqual(before)

  const { data: sold } = (await owner.get(ordersPath)).body
  // The list starts with the newest order, so this is the one with SPRING.
  const { id } = sold[0]
  expect((await set(id, 'completed')).body.data).toMatchObject({ status: 'completed', previous_order_id: id - 1 })
  // The goods cost 3100 + 3 * 72 + 520 = 3836. The walk-in account is gone from the balance
  // because the order was charged to it and paid in cash in the same step.
  const { sales, discountGiven, costOfGoods, inventory, walkIn, ...others } = await trialBalance(here)
  expect({ sales, discountGiven, costOfGoods, walkIn }).toEqual({
    sales: -5339.25,
    discountGiven: 500,
    costOfGoods: 3836,
    walkIn: undefined,
  })
  expect(inventory).toBe(before.inventory - 3836)
  // The cash account is found by its amount, 5339.25 - 500, not by its name.
  expect(Object.values(others)).toContain(4839.25)
  expect((await owner.get('modules/ga/reports/overview')).body).toMatchObject({ sales: 4839.25, salesDue: 0 })

  // Going back to pending undoes the sale in the books but still holds the goods, so the stock
  // stays at 7. Canceling after that also releases them, and it returns to 10.
  await set(id, 'pending')
  expect([await trialBalance(here), await stockOf(tea.id)]).toEqual([before, 7])
  await set(id, 'completed')
  await set(id, 'canceled')
  expect([await trialBalance(here), await stockOf(tea.id)]).toEqual([before, 10])
})

// Each case breaks one condition, so the message shows which check refused the order.
test('a coupon that does not hold is refused with its reason', async () => {
  const { order, coupon, categories, chair, keyboard, set } = await shop()
  const day = 86_400_000
  const at = (days: number) => new Date(Date.now() + days * day).toISOString()
  // The keyboard is on sale and has no category, so neither NOSALE nor FURNITURE finds anything in
  // this order to discount.
  const onlyKeyboard = { items: [{ product_id: keyboard.id, qty: 1 }] }
  // LARGE asks for one cent more than the basket is worth. In BOTH the chair's category is
  // included but the chair itself excluded, and the exclusion must win. NEVER has a limit of 0,
  // which counts as a limit and not as none.
  const cases: [code: string, values: object, reason: RegExp, sent?: object][] = [
    ['TOMORROW', { starts_at: at(1) }, /not valid yet/],
    ['YESTERDAY', { starts_at: at(-3), ends_at: at(-1) }, /expired/],
    ['LARGE', { minimum_sales: 5339.26 }, /orders from 5,339.26/],
    ['NOSALE', { exclude_onsale: true }, /any of these/, onlyKeyboard],
    ['FURNITURE', { included_categories: [categories.furniture.id] }, /any of these/, onlyKeyboard],
    [
      'BOTH',
      { included_categories: [categories.furniture.id], excluded_products: [chair.id] },
      /any of these/,
      { items: [{ product_id: chair.id, qty: 1 }] },
    ],
    ['NEVER', { use_per_all: 0 }, /used up/],
  ]
  for (const [code, values, reason, sent] of cases) {
    await coupon(code, values)
    const { status, body } = await order({ coupon_code: code, ...sent })
    // The code is part of the comparison, so that a failure names its case.
    expect([code, status, body.message]).toEqual([code, 422, expect.stringMatching(reason)])
  }
  expect((await order({ coupon_code: 'UNKNOWN' })).body.errors).toHaveProperty('coupon_code')

  await coupon('ONCE', { use_per_customer: 1 })
  // Written in lower case on purpose, although the coupon is called ONCE.
  const one = { coupon_code: 'once', ...onlyKeyboard }
  const { id } = (await order(one)).body.data
  // The same number in its international form with spaces still means the same buyer, while one
  // differing in its last digit is a new one.
  expect((await order({ ...one, phone_number: '+20 100 123 4567' })).body.message).toMatch(/already used/)
  expect((await order({ ...one, phone_number: '01001234568' })).status).toBe(200)
  // Canceling gives the use back, so the first buyer may order with the coupon again.
  await set(id, 'canceled')
  expect((await order(one)).status).toBe(200)
})

// Each case changes a valid form in one place and must give exactly one fault, in the field named
// next to it.
test('a coupon has a code of its own and limits that make sense', async () => {
  const { owner, coupon } = await shop()
  await coupon('Welcome')
  const right = { code: 'Other', discount_type: 'percentage', discount_value: 100, minimum_sales: 0 }
  // WELCOME clashes with Welcome, since case is ignored. ' ab ' is too short at two letters, as
  // the blanks do not count. A percentage may be 100 but not 100.01.
  for (const [values, field] of [
    [{ code: 'WELCOME' }, 'code'],
    [{ code: ' ab ' }, 'code'],
    [{ discount_value: 100.01 }, 'discount_value'],
    [{ discount_value: -1 }, 'discount_value'],
    [{ discount_type: 'flat', discount_value: 1_000_000_000 }, 'discount_value'],
    [{ discount_max: -1 }, 'discount_max'],
    [{ use_per_all: -1 }, 'use_per_all'],
    [{ starts_at: '2026-03-02', ends_at: '2026-03-01' }, 'ends_at'],
  ] as const)
    expect(Object.keys((await owner.post(`${base}/coupons`, { ...right, ...values })).body.errors)).toEqual([field])
  // The unchanged form passes, so the faults above came from the changed values. It also shows
  // that no refused form has taken the code.
  expect((await owner.post(`${base}/coupons`, right)).status).toBe(200)
})

// Sends competing requests at the same moment and expects exactly one to win, whichever comes
// first.
test('the last piece and the last use are sold once, and so is an order that is sent twice', async () => {
  const { order, coupon, keyboard, tea, chair, stockOf, owner, set } = await shop()
  const all = (product_id: number, qty: number) => ({ items: [{ product_id, qty }] })
  // Sorted, because it is not known which of the requests succeeds.
  const statuses = async (...sent: Promise<{ status: number }>[]) =>
    (await Promise.all(sent)).map(({ status }) => status).sort()

  // There are three keyboards. If the order for 3 wins, none is left; if the order for 1 wins,
  // only 2 are.
  expect(await statuses(order(all(keyboard.id, 3)), order(all(keyboard.id, 1)))).toEqual([200, 422])
  await coupon('LAST', { use_per_all: 1 })
  const used = { coupon_code: 'LAST', ...all(tea.id, 1) }
  expect(await statuses(order(used), order(used))).toEqual([200, 422])
  // The newest order is the one that won the coupon's single use.
  const [{ id: former }] = (await owner.get(ordersPath)).body.data
  // Canceling it frees the use and the next order takes it. The former order can then be completed
  // only after the latter is canceled too.
  await set(former, 'canceled')
  const latter = (await order(used)).body.data
  expect((await set(former, 'completed')).body.message).toMatch(/used up/)
  await set(latter.id, 'canceled')
  expect((await set(former, 'completed')).status).toBe(200)

  // Both requests carry the same key, so the second must answer with the first order and take
  // nothing more: 4 - 2 = 2 chairs are left.
  const twice = { key: 'a1', ...all(chair.id, 2) }
  const [first, second] = await Promise.all([order(twice), order(twice)])
  expect(second.body.data.id).toBe(first.body.data.id)
  expect(await stockOf(chair.id)).toBe(2)

  // A canceled order releases its goods. To reactivate it, they must still be free.
  const { id } = first.body.data
  await set(id, 'canceled')
  // After the cancellation all 4 chairs are free again and this order takes 3. One is left, too
  // few for the 2 that the canceled order needs.
  const other = (await order(all(chair.id, 3))).body.data
  expect((await set(id, 'completed')).body.message).toMatch(/Only 1 of .*Chair/)
  // The refusal must undo the whole change, so the status is still the old one.
  expect((await owner.get(`${ordersPath}/${id}`)).body.data.status).toBe('canceled')
  await set(other.id, 'canceled')
  expect((await set(id, 'completed')).status).toBe(200)
})

test('an order holds only what can be sold, at the price of its day', async () => {
  const { order, owner, make, items, chair, tea, keyboard, stockOf } = await shop()
  // A digital product without an item has no stock, so its stock is null and not 0. The second
  // product of the same name gets the next free address.
  const tale = { translations: inBoth('Tale'), type: 'digital', price: 30, published: true }
  const [book, draft] = [
    await make(`${base}/products`, tale),
    await make(`${base}/products`, { ...tale, published: false }),
  ]
  expect([book.slug, draft.slug, book.stock]).toEqual(['tale', 'tale-2', null])
  // The last case names the keyboard twice. The lines must be added up: after the first 2 of 3
  // pieces only 1 is left for the second line.
  for (const [lines, reason] of [
    [[], /./],
    [[{ product_id: chair.id, qty: 0.0004 }], /quantity of .*Chair/],
    [[{ product_id: 999_999, qty: 1 }], /./],
    [[{ product_id: draft.id, qty: 1 }], /Tale.* not for sale/],
    [
      [
        { product_id: keyboard.id, qty: 2 },
        { product_id: keyboard.id, qty: 2 },
      ],
      /Only 1 of .*Keyboard/,
    ],
  ] as const) {
    const { status, body } = await order({ items: lines })
    expect([status, body.message]).toEqual([422, expect.stringMatching(reason)])
  }

  // The total of 1 that is sent must be ignored. The order comes to 500 * 30 + 99.75 = 15,099.75,
  // and 500 digital copies are no problem without stock.
  const sold = (
    await order({
      total: 1,
      items: [
        { product_id: book.id, qty: 500 },
        { product_id: tea.id, qty: 1 },
      ],
    })
  ).body.data
  expect(sold).toMatchObject({ total: 15_099.75, items: [{ name: 'Tale', price: 30 }, { product: { sku: 'TEA' } }] })

  // The product follows its item to the new price, but the order keeps the price at which it was
  // placed.
  await owner.put(`modules/common/resources/items/${items[1].id}`, { price: 110 })
  expect((await owner.get(`${base}/products/${tea.id}`)).body.data).toMatchObject({ price: 110, sku: 'TEA', stock: 9 })
  expect((await owner.get(`${ordersPath}/${sold.id}`)).body.data.items[1]).toMatchObject({ price: 99.75 })

  // The basket still contains the tea, so the whole order is refused once that product is deleted.
  await owner.delete(`${base}/products/${tea.id}`)
  expect((await order()).body.message).toMatch(/Tea.* not for sale/)
  const names = async (query: string) =>
    (await owner.get(`${base}/products?${query}`)).body.data.map((row: any) => row.name)
  expect(await names('search=keyboa')).toEqual(['Keyboard'])
  // The paged list still shows the deleted tea, while the search leaves it out, even with an empty
  // term.
  expect([await names('page=1'), await names('search=')].map(found => found.includes('Tea'))).toEqual([true, false])
  expect((await owner.post(`${base}/products/${tea.id}/restore`)).body.data.deleted_at).toBeNull()
  // Deleting and restoring the product has not touched the stock: 10 less the one sold.
  expect(await stockOf(tea.id)).toBe(9)
})

// Follows an order placed for a customer's login through search, payment and report, and ends with
// the uses of a coupon.
test('an order of a customer stands on his account, and a confirmed payment keeps it completed', async () => {
  const { order, owner, set, here, member, chair, coupon } = await shop()
  const login = await member()
  // This user is a member and not a customer, so no order can be placed for him.
  expect((await order({ user_id: login.user_id })).body.errors).toHaveProperty('user_id')
  const { data: customer } = (
    await owner.post('modules/common/resources/customers', {
      company_name: 'Lotus',
      member_id: owner.id,
      country_code: 'EG',
      referral: 'Google',
      contacts: [{ name: 'Hala Samir', is_primary: true, email: 'hala@lotus.example', contact_phone: '01001234500' }],
    })
  ).body
  // Gives the customer a login. Its user_id, read back below, is what an order names.
  await owner.post(`modules/common/resources/customers/${customer.id}/create-user`, {
    password_phrase: 'Portal-pass-1',
  })
  const { user_id } = (await owner.get(`modules/common/resources/customers/${customer.id}`)).body.data
  // Members can order only for customers whom they may open. The shop's program can order for all.
  const clerk = await member({ apps: ['ecom'], keys: ['ecom_view_orders', 'ecom_modify_orders'] })
  const items = [{ product_id: chair.id, qty: 1 }]
  // The clerk may place orders but may not open this customer, so he is refused where the program
  // succeeds.
  const asked = await clerk.post(ordersPath, { items, phone_number: '01001234567', user_id })
  expect([asked.status, Object.keys(asked.body.errors)]).toEqual([422, ['user_id']])
  const { id } = (await order({ user_id })).body.data
  // Finds the order by the customer's contact, by its own id and by its phone number typed with
  // spaces. The contact's number ends differently, so the match comes from the order.
  for (const search of ['hala', id, '0100 123 4567', 'nobody'])
    expect((await owner.get(`${ordersPath}?search=${search}`)).body.total).toBe(search === 'nobody' ? 0 : 1)

  await set(id, 'completed')
  // The order is charged to the customer and paid in cash at once, which leaves his account at
  // zero and out of the balance.
  expect(await trialBalance(here)).not.toHaveProperty('Lotus')
  const installments = 'modules/common/sales/scheduled-payments'
  const [payment] = (
    await owner.get(`${installments}?payable_type=${encodeURIComponent(modelClass.ecomOrder)}&payable_id=${id}`)
  ).body.data
  await owner.put(`${installments}/${payment.id}`, { confirmed_at: new Date() })
  // Once the payment is confirmed the order can no longer be canceled, and the refused attempt
  // must leave its status as it was.
  expect((await set(id, 'canceled')).status).toBe(409)
  expect((await owner.get(`${ordersPath}/${id}`)).body.data.status).toBe('completed')

  const report = async (query = '') => (await owner.get(`${base}/reports/overview?${query}`)).body
  // Five items are pieces, 1 + 3 + 1, not lines.
  const ordered = {
    orderStatistics: { total_orders: 1, total_sales: 5339.25 },
    orderItemStatistics: { total_items: 5 },
  }
  expect(await report()).toEqual(ordered)
  // The customer belongs to the owner, so filtering by the other member finds nothing.
  expect(await report(`member_ids[]=${login.id}`)).toMatchObject({ orderStatistics: { total_orders: 0 } })
  expect(await report(`member_ids[]=${owner.id}`)).toEqual(ordered)

  // A guest is known by his phone number.
  await coupon('ONCE', { use_per_customer: 1 })
  // The customer uses the coupon first. The guest gives the same phone number, and for a guest all
  // orders with that number count, including the customer's.
  expect((await order({ user_id, coupon_code: 'ONCE' })).status).toBe(200)
  expect((await order({ coupon_code: 'ONCE' })).body.message).toMatch(/already used/)
})

test('the company keeps its currency while orders wait, and books none in a former one', async () => {
  const { owner } = await company()
  const tea = { translations: inBoth('Tea'), published: true, price: 100 }
  const product_id = (await owner.post(`${base}/products`, tea)).body.data.id
  const order = { items: [{ product_id, qty: 1 }], phone_number: '01001234567' }
  const { id } = (await owner.post(ordersPath, order)).body.data
  const become = async (status: string) => (await owner.post(`${ordersPath}/${id}/status`, { status })).status
  const pickDollars = async () =>
    (await owner.post('modules/settings', { group: 'general', key: 'app_currency', value: 'USD' })).status
  // The elements are awaited from left to right, so the currency is refused while the order is
  // pending and accepted after it is canceled.
  expect([await pickDollars(), await become('canceled'), await pickDollars()]).toEqual([422, 200, 200])
  // The order is still in the former currency, so it can no longer become a sale.
  expect(await become('completed')).toBe(409)
})

test('each key opens what it names, and nothing is open without a login', async () => {
  const { member, visitor, program, order, chair, categories, make } = await shop()
  const brand = await make(`${base}/brands`, { name: 'Lotus' })
  const { id } = (await order()).body.data
  // Lists the requests that a member with just these keys gets through, in the order in which they
  // are written below. The requests all start at once, so none may depend on another.
  const may = async (keys: string[]) => {
    const who = await member({ apps: ['ecom'], keys: keys as any })
    const asked = {
      products: who.get(`${base}/products`),
      categories: who.get(`${base}/categories`),
      brands: who.get(`${base}/brands`),
      slides: who.get(`${base}/slides`),
      coupons: who.get(`${base}/coupons`),
      orders: who.get(ordersPath),
      report: who.get(`${base}/reports/overview`),
      'edit product': who.put(`${base}/products/${chair.id}`, { published: true }),
      'edit category': who.put(`${base}/categories/${categories.tea.id}`, { published: true }),
      'edit brand': who.put(`${base}/brands/${brand.id}`, { published: true }),
      'edit order': who.post(`${ordersPath}/${id}/status`, { status: 'pending' }),
    }
    // Refusals are left out whatever their status, since only 200 counts as allowed.
    const allowed = []
    for (const [name, answer] of Object.entries(asked)) if ((await answer).status === 200) allowed.push(name)
    return allowed.join(', ')
  }
  expect(await may([])).toBe('')
  // Whoever views products also needs the names of categories and brands. The key for coupons
  // opens products and categories for the same reason.
  expect(await may(['ecom_view_products'])).toBe('products, categories, brands')
  expect(await may(['ecom_view_coupons'])).toBe('products, categories, coupons')
  expect(await may(['ecom_view_orders'])).toBe('orders')
  expect(await may(['ecom_modify_orders'])).toBe('edit order')
  // A key for changing does not include viewing, so the lists stay closed here.
  expect(await may(['ecom_modify_products', 'ecom_modify_brands'])).toBe('edit product, edit brand')
  expect(await may(['ecom_view_reports'])).toBe('report')

  // 401 means that nobody is logged in. The program below is known but lacks the key for viewing
  // orders, so it gets 403.
  expect((await visitor.post(ordersPath, {})).status).toBe(401)
  expect((await visitor.get(`${base}/products`, program)).status).toBe(200)
  expect((await visitor.get(ordersPath, program)).status).toBe(403)
})

test('a category or brand in use stays, and every address is taken once', async () => {
  const { owner, coupon, categories, make } = await shop()
  // Two brands may share a name but not an address. The slug is the name in Latin letters, and the
  // second gets a number.
  const [brand, same] = [
    await make(`${base}/brands`, { name: 'شاي الصباح' }),
    await make(`${base}/brands`, { name: 'شاي الصباح' }),
  ]
  expect([brand.slug, same.slug]).toEqual(['shay-alsbah', 'shay-alsbah-2'])
  // One slug is taken and the other has two segments.
  for (const slug of [brand.slug, 'tea/morning'])
    expect((await owner.post(`${base}/brands`, { name: 'Other', slug })).body.errors).toHaveProperty('slug')
  // A brand may send its own address again, which must not count as taken, and it keeps it under a
  // new name.
  expect((await owner.put(`${base}/brands/${brand.id}`, { name: 'Tea', slug: brand.slug })).status).toBe(200)

  const { id } = await make(`${base}/categories`, { translations: inBoth('Gifts') })
  const { id: coupon_id } = await coupon('GIFTS', { included_categories: [id] })
  // The coupon refers to this category and a product to the other, so neither can be deleted.
  expect((await owner.delete(`${base}/categories/${id}`)).status).toBe(409)
  expect((await owner.delete(`${base}/categories/${categories.tea.id}`)).status).toBe(409)
  const { includables } = (await owner.get(`${base}/coupons?page=1`)).body.data[0]
  expect(includables).toMatchObject([{ recordable_type: modelClass.ecomCategory, recordable: { id, name: 'Gifts' } }])
  await owner.delete(`${base}/coupons/${coupon_id}`)
  // With the coupon gone, nothing refers to the category any more.
  expect((await owner.delete(`${base}/categories/${id}`)).status).toBe(200)
})

test('a slide shows one picture, and nothing but pictures', async () => {
  const { owner, make } = await shop()
  // The latin1 encoding turns each character into one byte, so the file holds exactly the bytes
  // written in the string.
  const upload = async (name: string, bytes: string) => {
    const form = new FormData()
    form.set('file', new File([Buffer.from(bytes, 'latin1')], name))
    return (await owner.post('modules/common/fm/entries', form)).body.data.id as number
  }
  // Just the signature at the start of a PNG, enough for the file to be taken for a picture.
  const png = '\x89PNG\r\n\x1a\n'
  const [one, other, letter] = [await upload('1.png', png), await upload('2.png', png), await upload('a.txt', 'Hello')]
  const slide = await make(`${base}/slides`, { name: 'Spring', files_ids: [one] })
  expect(slide.files).toMatchObject([{ id: one }])
  // Two pictures are one too many, and a single text file has the right number but the wrong type.
  for (const files_ids of [[one, other], [letter]])
    expect((await owner.put(`${base}/slides/${slide.id}`, { files_ids })).body.errors).toHaveProperty('files')
  // An empty list takes the picture away, as a slide may have none.
  expect((await owner.put(`${base}/slides/${slide.id}`, { files_ids: [] })).body.data.files).toEqual([])
})

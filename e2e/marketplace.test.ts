/*
 * Follows a product through the web shop's back office, then checks how a refused status change is
 * undone. The first test is one chain: the category is needed by the product, the product by the
 * coupon, and all of them by the orders, which are placed over HTTP as a shop would do it. Stock
 * is read from the server before and after, so the checks rest on differences and not on a fixed
 * level. The second test answers the status request itself and thereby decides when the refusal
 * arrives.
 */
import type { Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { choose, fromMenu, load, openPage, owner, prepare } from './browser'

/** The icon before the text is part of the button's name. */
const press = (within: Pick<Page, 'getByRole'>, name: string) =>
  within
    .getByRole('button', { name: new RegExp(`^\\W*${name}$`) })
    .first()
    .click()

/** The web shop, which logs in as an API client. */
const openShop = async (page: Page) => {
  // Creates the client first, since the permissions are put under its id; the private key from the
  // same answer later serves as its password.
  const clients = 'modules/settings/api/clients'
  const { id, private_key } = (await prepare(clients, {})).data
  await prepare(
    `${clients}/${id}/permissions`,
    { permissions: ['access_ecom', 'ecom_modify_orders'] },
    undefined,
    'PUT',
  )
  // The tenant key comes from the browser's storage, so the page must already have loaded the
  // program when this runs.
  const key = await page.evaluate(() => localStorage.getItem('qv_tenant_key'))
  // Sends from Node, not from the page. The caller's fields are spread last and may replace the
  // default phone number, while the random key differs from call to call. A message in the answer
  // counts as a failure.
  return async (body: object) => {
    const answer = await fetch(`${inject('suiteAddress')}/tenancy/modules/ecom/members/orders`, {
      method: 'POST',
      headers: {
        'tenant-key': key!,
        authorization: `Basic ${btoa(`${id}@demo.example:${private_key}`)}`,
        'content-type': 'application/json',
      },
      body: JSON.stringify({ phone_number: '01001234599', key: crypto.randomUUID(), ...body }),
    })
    const { data, message } = await answer.json()
    expect(message).toBeNull()
    return data as { id: number; total: number }
  }
}

test('a product goes from the catalog into an order with a coupon, which is completed, sold and taken out of stock', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/ecommerce/catalog/categories')
  await press(page, 'Add New')
  const category = page.getByRole('dialog', { name: 'Create Category' })
  await category.getByLabel('Arabic').fill('شاشات')
  await category.getByLabel('English').fill('Large Screens')
  // The example address follows from the English name, "Large Screens" giving "large-screens";
  // waiting for it makes sure that it is there before the form is sent.
  await category.getByPlaceholder('Example: large-screens').waitFor()
  await press(category, 'Create')
  await category.waitFor({ state: 'hidden' })

  await load(page, '/ecommerce/products/create')
  await page.getByLabel('Product Title (English)').fill('Office Screen')
  await page.getByLabel('Product Title (Arabic)').fill('شاشة المكتب')
  await choose(page, page.getByLabel('Category'), 'Large Screens')
  await choose(page, page.getByLabel('Linked to'), 'Item', { typed: false })
  await choose(page, page.getByLabel(/^Item/), 'Monitor 24')
  await page.getByRole('switch', { name: 'Published' }).click()
  // Nobody typed the SKU: it is taken over from the linked item.
  expect(await page.getByLabel('SKU').inputValue()).toBe('MON-24')
  await press(page, 'Create')
  await page.waitForURL(/products\/edit\/\d+/)
  // A match without groups is an array of one string, which Number converts: ["57"] becomes 57.
  // The wait above guarantees that there are digits.
  const product_id = Number(/\d+$/.exec(page.url()))
  const stock = async () => Number((await prepare(`modules/ecom/members/products/${product_id}`)).data.stock)
  const before = await stock()
  expect(await page.getByLabel('Stock').inputValue()).toBe(String(before))

  await load(page, '/ecommerce/marketing/coupons')
  await press(page, 'Add New')
  const coupon = page.getByRole('dialog', { name: 'Create Coupon' })
  await coupon.getByLabel('Code').fill('SCREEN10')
  await choose(page, coupon.getByLabel('Discount Type'), 'Percentage', { typed: false })
  await coupon.getByLabel('Discount Percentage').fill('10')
  await coupon.getByText('Coupon Includes').click()
  await choose(page, coupon.getByLabel('Included Products'), 'Office Screen')
  await press(coupon, 'Create')
  await coupon.waitFor({ state: 'hidden' })

  const order = await openShop(page)
  const items = [{ product_id, qty: 2 }]
  // The coupon was saved as SCREEN10 and is sent in small letters, so the code has to be matched
  // regardless of case.
  const { id, total } = await order({ items, coupon_code: 'screen10' })
  // A second order from another number gives the first one a neighbour for the "Next Order" link
  // below.
  const next = await order({ items: [{ product_id, qty: 1 }], phone_number: '01001234598' })
  expect(total).toBe(9810)
  // Ordering alone lowers the stock, by 2 and 1 pieces: from 20 it would go to 17.
  expect(await stock()).toBe(before - 3)

  await load(page, '/ecommerce/orders')
  // The number is sought in its local form with blanks, though the row shows it with the country
  // code.
  await page.getByPlaceholder('Name').fill('0100 123 4599')
  await page.getByRole('row', { name: '+201001234599' }).getByRole('link').click()
  // The pattern is anchored at both ends, so order 12 is not mistaken for 112 or 120.
  const shown = (number: number) => page.getByRole('definition').filter({ hasText: new RegExp(`^\\s*${number}\\s*$`) })
  await shown(id).waitFor()
  await page.getByRole('link', { name: 'Next Order' }).click()
  await shown(next.id).waitFor()
  await page.getByRole('link', { name: 'Previous Order' }).click()
  await shown(id).waitFor()
  await page.getByText('Pending', { exact: true }).click()
  await page.locator('.n-base-select-option:visible', { hasText: 'Completed' }).click()
  await page.getByRole('button', { name: 'Completed' }).waitFor()
  // Completing the order must not take the pieces out a second time.
  expect(await stock()).toBe(before - 3)
  // Other tests sell at the same time.
  const revenues: { amount: number }[] = (await prepare('modules/general-finances/revenues')).data
  expect(revenues.map(({ amount }) => amount)).toContain(9810)

  await load(page, '/ecommerce/products')
  await fromMenu(page, /Office Screen/, 'Delete')
  await page.getByRole('dialog').getByRole('button').last().click()
  const row = page.getByRole('row', { name: /Office Screen/ })
  // A deleted product keeps its row, which is what makes restoring possible.
  await row.getByText('Deleted').waitFor()
  await row.getByRole('button', { name: 'Restore' }).click()
  await row.getByText('Published').waitFor()

  // The wait is set up along with the load, as an answer that came before it would be missed. The
  // number is then compared with this very answer, because orders of other tests change it.
  const [answer] = await Promise.all([page.waitForResponse(/ecom.*overview/), load(page, '/ecommerce/dashboard')])
  const { total_orders } = (await answer.json()).orderStatistics
  await page.getByText('Ordered Items').waitFor()
  await page.getByText(String(total_orders), { exact: true }).waitFor()
})

test('a status that is refused leaves the former one, and until then no other can be chosen', async () => {
  const page = await openPage({ as: owner(), expected: /409|500|status of/ })
  await load(page, '/ecommerce/orders/view/1')
  const status = page.getByRole('button', { name: 'Completed' })
  let refuse = () => {}
  // The promise runs its function at once, so refuse already holds the resolver when the route is
  // set up. Until it is called, the request stays open.
  const answered = new Promise<void>(done => (refuse = done))
  await page.route('**/orders/1/status', async route => {
    await answered
    await route.fulfill({ status: 409, contentType: 'application/json', body: '{"message":"It has been paid"}' })
  })
  await status.click()
  await page.locator('.n-base-select-option:visible', { hasText: 'Canceled' }).click()
  // A normal click would wait for the button to become enabled. The event is sent directly, to
  // prove that the disabled button opens no list.
  await page.getByRole('button', { name: 'Canceled', disabled: true }).dispatchEvent('click')
  expect(await page.getByRole('combobox', { name: 'Status' }).count()).toBe(0)
  refuse()
  await page.getByText('It has been paid').first().waitFor()
  // The locator goes by the name "Completed", so it finds the button again only when the former
  // status is back.
  await status.waitFor()
})

/*
 * Checks the shared and the central store against a fake server, by the order and number of the
 * requests they send and by what ends up in their lists. New stores and an empty storage are made
 * before each test, so a store has to be obtained inside the test that uses it. Replies are found
 * by method and path without the query, so page 2 of the customers and a search for them get the
 * same answer.
 */
import { beforeEach, expect, test } from 'vitest'
import { locale } from '../i18n'
import { fakeServer } from '../testing/fake-server'
import { useCacheStore } from './cache'
import { useCentralStore } from './central'
import { useSharedResourcesStore } from './shared-resources'

const base = 'modules/common/resources'
let server: ReturnType<typeof fakeServer>
beforeEach(() => {
  server = fakeServer({
    [`GET ${base}/customers/fields`]: { data: [{ id: 1 }] },
    [`GET ${base}/customers`]: { data: [{ id: 5 }] },
    [`PUT ${base}/sales-orders/3/approve`]: { data: { id: 3, approved: true } },
    'GET resources/geo/countries': {
      data: [
        { country: 'EG', name: 'Egypt' },
        { country: 'JO', name: 'Jordan' },
      ],
    },
    'GET resources/currencies': { data: { EGP: { code: 'EGP' }, JOD: { code: 'JOD' } } },
    'GET resources/geo/children/EG': { data: [{ id: 1, name: 'Giza' }] },
    'GET resources/geo/children/JO': { data: [{ id: 9, name: 'Irbid' }] },
  })
})

test('customers come after their custom fields, which are read once', async () => {
  const shared = useSharedResourcesStore()
  await shared.fetchCustomers({ page: 1 }, { loadFields: false })
  // Neither call waits for the other, so this also covers two readers that need the fields at the
  // same moment.
  await Promise.all([shared.fetchCustomers({ page: 2 }), shared.fetchCustomers({ search: 'x' }, { dontStore: true })])
  await shared.getCustomer(5)
  expect(server.requests.filter(request => request.endsWith('fields'))).toHaveLength(1)
  expect(server.requests.slice(0, 3)).toEqual([
    `GET ${base}/customers?page=1`,
    `GET ${base}/customers/fields`,
    `GET ${base}/customers?page=2`,
  ])
})

test('sends the calls beside the usual ones to their places', async () => {
  const shared = useSharedResourcesStore()
  shared.sales_orders.data = [{ id: 3, approved: false } as never]
  // The answer to the PUT has to replace row 3 of the loaded list, without another fetch.
  await shared.approveSalesOrder(3)
  expect(shared.sales_orders.data).toEqual([{ id: 3, approved: true }])
  // The id of the cost comes first and that of its order second, so 2 and 3 end up as
  // sales-orders/3/extra-costs/2. Paths without a prepared reply still answer with status 200, but
  // without data.
  await shared.getSalesOrderCost(2, 3)
  await shared.fetchItemIngredients(4, { page: 1 })
  await shared.deleteItemPrice(4, 7)
  await shared.approvalApprove(6)
  await shared.readNotification(8)
  await shared.fetchCrStatements({ page: 1 })
  expect(server.requests.slice(1)).toEqual([
    `GET ${base}/sales-orders/3/extra-costs/2`,
    `GET ${base}/items/4/ingredients?page=1`,
    `DELETE ${base}/items/4/prices/7`,
    `PUT ${base}/approvals/6/approve`,
    `PUT ${base}/notifications/8/read`,
    `GET ${base}/statements/customer-account?page=1`,
  ])
})

test('reference data is read once and searched in memory', async () => {
  const central = useCentralStore()
  // JORD finds Jordan, so the search for countries ignores case. Currency codes below are matched
  // with case, and jo finds nothing.
  const [all, found] = await Promise.all([central.fetchCountries(), central.fetchCountries({ search: 'JORD' })])
  expect([all?.data.length, found?.data]).toEqual([2, [{ country: 'JO', name: 'Jordan' }]])
  expect(await central.findCountryByCode('EG')).toMatchObject({ name: 'Egypt' })
  expect(
    await Promise.all([central.searchCurrencies(), central.searchCurrencies('JO'), central.searchCurrencies('jo')]),
  ).toEqual([['EGP', 'JOD'], ['JOD'], []])
  expect(server.requests).toHaveLength(2)
  // Both countries are asked for at once, and the states of the later one, JO, have to remain.
  await Promise.all([central.fetchStates('EG'), central.fetchStates('JO')])
  expect(central.states.data).toEqual([{ id: 9, name: 'Irbid' }])
})

test('names that are kept follow the language', async () => {
  const central = useCentralStore()
  // Repeats the language header as the name, so a value shows which language it was read in.
  server.replies['GET resources/industries'] = ({ headers }: any) => ({
    data: [{ id: 1, name: headers['client-locale'] }],
  })
  const picker = async () => {
    let shown: unknown
    const load = async () => (shown = (await central.fetchIndustries())?.data[0].name)
    await useCacheStore().handelAutoCache('selectable.industries', cached => (shown = cached), load)
    return shown
  }
  locale.value = 'en'
  expect([await picker(), await picker()]).toEqual(['en', 'en'])
  locale.value = 'ar'
  // Nothing is fetched by hand here. The change of language alone has to renew the list.
  await expect.poll(() => central.industries.data[0].name).toBe('ar')
  expect(await picker()).toBe('ar')
  // The language lives outside the stores, and beforeEach does not set it back.
  locale.value = 'en'
})

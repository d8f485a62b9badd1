/*
 * Builds a small store with appStore and runs its generated actions against a fake server that
 * records each request. The tests compare the recorded addresses with what the lists hold
 * afterwards, so they cover both the way an address is made and the way a list follows a change.
 * The later tests deal with timing and failure: shared requests, reloads that fail, and answers
 * that arrive after clearing.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { actionNames, appStore, clearStores, collection } from './store'
import { useDialogsStore } from './stores/dialogs'
import { failure, fakeServer } from './testing/fake-server'

interface Job {
  id: number
  name: string
}

/**
 * Each collection takes another path through the store: shifts are kept in memory, reloaded after
 * a change and deleted without a question, while payslip_lines has a nested address and names not
 * made from its key.
 */
const useHrStore = appStore(
  'hr',
  'modules/human-resources',
  {
    job_titles: collection<Job>(),
    shifts: collection<Job>({ cached: true, refetch: true, confirm: false }),
    payslip_lines: collection({ path: '/payslips/{payslip_id}/lines' }).named('Line', 'Lines'),
  },
  ({ job_titles }) => {
    // As a writable ref among the store's own members, its initial value is copied at setup and
    // put back on clearing.
    const chosen = ref<number[]>([])
    return {
      chosen,
      choose: (id: number) => chosen.value.push(id),
      approveJobTitle: (id: number) => job_titles.at(`/${id}/approve`).update(),
      importJobTitles: (file: File) => job_titles.importFile(file),
    }
  },
)

test.each([
  ['areas', 'Area', 'Areas'],
  ['job_titles', 'JobTitle', 'JobTitles'],
  ['item_categories', 'ItemCategory', 'ItemCategories'],
  ['branches', 'Branch', 'Branches'],
  ['customer_statuses', 'CustomerStatus', 'CustomerStatuses'],
  ['expenses', 'Expense', 'Expenses'],
  ['warehouses', 'Warehouse', 'Warehouses'],
  ['addresses', 'Address', 'Addresses'],
  ['taxes', 'Tax', 'Taxes'],
])('names the actions of %s', (key, one, many) => expect(actionNames(key)).toEqual([one, many]))

test('gives a collection its actions', async () => {
  const { requests, sent } = fakeServer({
    'GET modules/human-resources/job-titles': { data: [{ id: 1, name: 'Cook' }] },
    'POST modules/human-resources/job-titles': { data: { id: 2, name: 'Driver' } },
    'PUT modules/human-resources/job-titles/1/approve': { data: { id: 1, name: 'Approved' } },
  })
  const hr = useHrStore()
  expect(hr.apiBaseUri).toBe('modules/human-resources')
  await hr.fetchJobTitles({ page: 1 })
  await hr.fetchJobTitles({ search: 'x' }, { dontStore: true })
  await hr.storeJobTitle({ name: 'Driver' })
  await hr.approveJobTitle(1)
  await hr.updateJobTitleParam({ job_title: hr.job_titles.data[0], param: 'name', value: 'Pilot' })
  const names: string[] = hr.job_titles.data.map(job => job.name)
  // The stored Driver went to the front, so approving id 1 changed the second row and data[0] was
  // Driver, now Pilot.
  expect(names).toEqual(['Pilot', 'Approved'])
  // Not awaited yet, since the deletion waits for the dialog to be accepted on the next line.
  const deleted = hr.deleteJobTitle(2)
  useDialogsStore().items[0].accept!()
  await deleted
  expect(hr.job_titles.data).toHaveLength(1)
  await hr.resetJobTitles()
  expect(hr.job_titles.data).toEqual([])

  await hr.fetchLines({ payslip_id: 7, page: 1 })
  await hr.storeLine({ payslip_id: 7, amount: 5 })
  // A bare parent id fills the placeholder, so 7 becomes the payslip in the address.
  await hr.getLine(3, 7)
  await expect(hr.storeLine({ amount: 5 })).rejects.toThrow('payslip_id')
  const base = 'modules/human-resources'
  expect(requests.slice(-4)).toEqual([
    `DELETE ${base}/job-titles/2`,
    `GET ${base}/payslips/7/lines?payslip_id=7&page=1`,
    `POST ${base}/payslips/7/lines`,
    `GET ${base}/payslips/7/lines/3`,
  ])
  // The storeLine without payslip_id fails while its address is filled in, and the reset sends
  // nothing, so neither counts.
  expect(sent).toHaveLength(9)
})

test('refetches where the list is not patched; a failed refetch does not undo the saving', async () => {
  let reads = 0
  const { requests } = fakeServer({
    'GET modules/human-resources/shifts': () => {
      // Read 1 is the shared fetch and read 2 follows the first storeShift; read 3 fails, so the
      // list keeps id 2.
      if (++reads > 2) throw failure(500)
      return { data: [{ id: reads }] }
    },
    'POST modules/human-resources/shifts': { data: { id: 9 } },
  })
  const hr = useHrStore()
  const [first, second] = await Promise.all([hr.fetchShifts(), hr.fetchShifts()])
  expect(first?.data).toEqual(second?.data)
  expect(requests).toHaveLength(1)
  expect(await hr.storeShift({})).toEqual({ id: 9 })
  expect(hr.shifts.data).toEqual([{ id: 2 }])
  expect(await hr.storeShift({})).toEqual({ id: 9 })
  expect(hr.shifts.data).toEqual([{ id: 2 }])
})

test('an import fetches the current page again under its filters, also after a failure', async () => {
  const { requests } = fakeServer({
    'POST modules/human-resources/job-titles/import': () => Promise.reject(failure(422)),
  })
  const hr = useHrStore()
  await hr.fetchJobTitles({ page: 1, name: 'Guard' })
  // Set by hand to show that the reload takes its page from the list's pagination, not from the
  // page 1 first asked for.
  hr.job_titles.pagination = { current_page: 4 }
  await expect(hr.importJobTitles(new File([''], 'jobs.xlsx'))).rejects.toMatchObject({ status: 422 })
  expect(requests.at(-1)).toBe('GET modules/human-resources/job-titles?page=4&name=Guard')
})

test('clearing leaves nothing behind, not even an answer still on its way', async () => {
  let answer!: (body: unknown) => void
  fakeServer({ 'GET modules/human-resources/job-titles': () => new Promise(resolve => (answer = resolve)) })
  const hr = useHrStore()
  hr.choose(5)
  hr.shifts.data = [{ id: 1, name: 'Night' }]
  const late = hr.fetchJobTitles()
  // Lets the request reach the fake server, which sets answer; it is called below without another
  // wait.
  await Promise.resolve()
  clearStores()
  answer({ data: [{ id: 1, name: 'Of another tenant' }] })
  await late
  expect(hr.$state).toMatchObject({
    chosen: [],
    shifts: { data: [] },
    job_titles: { data: [], loading: false },
  })
})

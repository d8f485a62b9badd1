import { beforeEach, expect, test } from 'vitest'
import { reactive } from 'vue'
import { tellChange } from './renewal'
import { crudActions, emptyList, renewList } from './crud'
import { encodePath } from './http'
import { useDialogsStore } from './stores/dialogs'
import { failure, fakeServer } from './testing/fake-server'

interface Job {
  id: number
  display_id?: number
  name?: string
  deleted_at?: string | null
}

let server: ReturnType<typeof fakeServer>
let state: { jobs: ReturnType<typeof emptyList> }
let jobs: ReturnType<typeof crudActions<Job>>

beforeEach(() => {
  server = fakeServer()
  state = reactive({ jobs: emptyList() })
  jobs = crudActions<Job>(state, 'jobs', 'jobs')
})

test.each([
  [{ data: [{ id: 1 }], total: 9, extra: { sum: 5 } }, [{ id: 1 }], { total: 9, extra: { sum: 5 } }, { sum: 5 }],
  [{ data: [], pagination: { total: 0 } }, [], { total: 0 }, undefined],
  [[{ id: 1 }], [{ id: 1 }], {}, undefined],
  [{ EGP: { code: 'EGP' } }, { EGP: { code: 'EGP' } }, {}, undefined],
])('keeps an answer of the form %j', async (body, data, pagination, extra) => {
  server.replies['GET jobs'] = body
  expect(await jobs.fetch({ page: 2 })).toEqual({ data, pagination, extra })
  expect(state.jobs).toEqual({ data, pagination, extra, loading: false })
  expect(server.requests).toEqual(['GET jobs?page=2'])
})

test('fetches once at a time; a refetch waits its turn', async () => {
  server.replies['GET jobs'] = ({ params }: any) => ({ data: [{ id: params.page ?? 1 }] })
  const first = jobs.fetch()
  expect(state.jobs.loading).toBe(true)
  expect(await jobs.fetch({ page: 2 }, true)).toBeUndefined()
  const again = jobs.refetch({ page: 3 })
  const cached = jobs.refetch({}, true)
  await first
  await Promise.all([again, cached])
  expect((await cached)?.data).toHaveLength(1)
  expect(state.jobs.data).toEqual([{ id: 3 }])
  expect(server.requests).toEqual(['GET jobs', 'GET jobs?page=3'])
})

test('answers from memory only what is loaded, and is free again after a failure', async () => {
  server.replies['GET jobs'] = () => Promise.reject(failure(500))
  await expect(jobs.fetch({}, false, true)).rejects.toMatchObject({ status: 500 })
  expect(state.jobs.loading).toBe(false)
  server.replies['GET jobs'] = { data: [{ id: 1 }] }
  await jobs.fetch({}, false, true)
  await jobs.fetch({ page: 4 }, false, true)
  expect(await jobs.fetch({ page: 5 }, true)).toMatchObject({ data: [{ id: 1 }] })
  expect(server.requests).toEqual(['GET jobs', 'GET jobs', 'GET jobs?page=5'])
})

test('gets a loaded record by its key without asking', async () => {
  state.jobs.data = [{ id: 5, display_id: 8 }]
  server.replies['GET jobs/5'] = { data: { id: 5, name: 'Cook' } }
  expect(await jobs.get('5')).toMatchObject({ display_id: 8 })
  expect(server.requests).toEqual([])
  expect(await jobs.get(5, { with: 'team' }, { idKey: 'display_id' })).toEqual({ id: 5, name: 'Cook' })
  expect(server.requests).toEqual(['GET jobs/5?with=team'])
  await jobs.get(5, {}, { forceFetch: true, crudUpdate: true })
  expect(state.jobs.data).toEqual([{ id: 5, display_id: 8, name: 'Cook' }])
})

test('an id cannot lead to another endpoint', async () => {
  await jobs.destroy('../members/1?all').catch(() => {})
  expect(encodePath(server.sent.at(-1)!.url)).toMatch(/jobs\/\.\.%2Fmembers%2F1%3Fall$/)
})

test('keeps the list in step with saved records', async () => {
  state.jobs.data = [{ id: 1, name: 'Cook' }]
  Object.assign(server.replies, {
    'POST jobs': { status: 'success', data: { id: 2, name: 'Driver' } },
    'PUT jobs/1': { data: { id: 1, name: 'Chef' } },
    'POST jobs/2': { status: 'success', title: 'A message alone' },
    'PUT jobs/1/name': {},
  })
  await jobs.store({ name: 'Driver' })
  await jobs.update({ id: 1 })
  await jobs.update({ id: 2 }, { forcePost: true })
  expect(state.jobs.data).toEqual([
    { id: 2, name: 'Driver' },
    { id: 1, name: 'Chef' },
  ])
  await jobs.updateParam({ id: 1, name: 'Baker' }, 'name')
  expect(server.sent.at(-1)!.data).toEqual({ value: 'Baker' })
  expect(state.jobs.data[1]).toEqual({ id: 1, name: 'Baker' })
})

test('deletes after a confirmation', async () => {
  state.jobs.data = [{ id: 1, name: { en: 'Cook', ar: 'طباخ' } }, { id: 2, deleted_at: null }, { id: 3 }]
  const dialogs = useDialogsStore()

  const declined = jobs.destroy(1, true)
  expect(dialogs.items[0]).toMatchObject({ type: 'error', record: 'Cook', closable: false })
  dialogs.items[0].decline!()
  await expect(declined).rejects.toBeUndefined()
  expect(server.requests).toEqual([])

  const accepted = jobs.destroy(2, true, { softDelete: true, alertMessage: 'Sure?', alertAction: 'Close Job' })
  expect(dialogs.items[0]).toMatchObject({ type: 'warning', content: 'Sure?', positiveText: 'Close Job' })
  dialogs.items[0].accept!()
  await accepted
  expect(state.jobs.data[1].deleted_at).toMatch(/^\d{4}-/)

  await jobs.destroy(['1', 9])
  await jobs.destroy([])
  await jobs.destroy(3, false, { crudUpdate: false, forcePost: true }, { reason: 'x' })
  expect(state.jobs.data.map(({ id }: Job) => id)).toEqual([2, 3])
  expect(server.requests).toEqual(['DELETE jobs/2', 'DELETE jobs?ids[]=1&ids[]=9', 'POST jobs/3'])
  expect(server.sent[2].data).toEqual({ params: { reason: 'x' } })
})

test('what was read before a later change or another page does not replace them', async () => {
  let answer!: (body: unknown) => void
  server.replies['GET jobs'] = { data: [{ id: 1 }] }
  await jobs.fetch({ page: 1 })
  const late = [() => jobs.update({ id: 1, name: 'Clerk' }), () => jobs.fetch({ page: 2 })]
  for (const meanwhile of late) {
    tellChange()
    server.replies['GET jobs'] = () => new Promise(resolve => (answer = resolve))
    const renewal = renewList(state.jobs)
    await Promise.resolve()
    server.replies['GET jobs'] = { data: [{ id: 2 }] }
    server.replies['PUT jobs/1'] = { data: { id: 1, name: 'Clerk' } }
    await meanwhile()
    const { data } = state.jobs
    answer({ data: [{ id: 1, name: 'old' }] })
    await renewal
    expect(state.jobs.data).toEqual(data)
    expect(JSON.stringify(data)).not.toContain('old')
  }
})

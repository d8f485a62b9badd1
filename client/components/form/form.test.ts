/*
 * Drives record forms with faked actions and checks what is sent, what stays in the values and
 * which events come out. `openForm` runs `useRecordForm` in an almost empty component and returns
 * the form with its actions, so a test can call `open` and `save` and read the calls through
 * `arrived`. `afterColleague` adds a server that refuses outdated saves, and `whileSaving` with
 * `later` holds an answer back while values change. Questions to the user land in the dialogs
 * store, where they need an answer before the save is awaited. The tests with `CrudForm` and
 * `RecordForm` submit through the DOM instead.
 */
import { required } from '@vuelidate/validators'
import { expect, it, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { keyOf } from '@/core/once'
import { appStore, collection, crudOf } from '@/core/store'
import { useDialogsStore } from '@/core/stores/dialogs'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import CrudForm from './CrudForm.vue'
import { useChosen } from './chosen'
import { cellClass, type CrudFormField } from './fields'
import RecordForm from './RecordForm.vue'
import { useRecordForm, type RecordFormState } from './use-record-form'

/**
 * The rule stops a save while the name is null, as it is in a new record.
 */
const name: CrudFormField = { key: 'name', rules: { required } }

/**
 * The default tells where a note comes from: 'blank' from the form, 'kept' or another text from a
 * record.
 */
const usual = [name, { key: 'note', defaultValue: 'blank' }]

/** The part of each call that arrives at the server. */
const arrived = ({ mock }: { mock: { calls: unknown[][] } }) =>
  mock.calls.map(([sent]) => JSON.parse(JSON.stringify(sent)))

/**
 * The form is created inside a mounted component, as in real use, and `mount` has set `form` by
 * the time it is returned. `more` is spread last there, so it can replace the actions, the fields
 * or `emit`.
 */
const openForm = (actions: Record<string, any> = {}, fields: any = usual, more = {}) => {
  const emitted: string[] = []
  const given = {
    get: vi.fn(async (id: any) => ({ id, name: `record ${id}`, note: 'kept', other: true })),
    create: vi.fn(async (sent: any) => ({ id: 9, ...sent })),
    update: vi.fn(async (sent: any) => sent),
    ...actions,
  }
  let form!: RecordFormState
  const Form = defineComponent(() => {
    form = useRecordForm({
      actions: given,
      fields,
      emit: event => void emitted.push(event),
      ...more,
    })
    return () => h('i')
  })
  mount(Form)
  return { form, emitted, ...given }
}

it('starts every record from blank values, and sends only its own fields', async () => {
  const { form, update } = openForm({
    get: async (id: number) => (id === 1 ? { id, name: 'a', note: 'x' } : { id, name: 'b' }),
  })
  await form.open(1)
  await form.open(2)
  // Record 2 has no note, so it gets the default and not the 'x' of record 1. The save below then
  // leaves the note out, since nobody changed it.
  expect(form.values).toEqual({ name: 'b', note: 'blank' })
  form.values.name = '  c '
  await form.save('stay')
  expect(arrived(update)).toEqual([{ id: 2, name: 'c' }])
})

it('keeps the id by which it was opened, though its save answers with another record', async () => {
  // The answer carries id 22, yet `retry` has to ask for 5 again.
  const { form, get } = openForm({ update: async (sent: any) => ({ ...sent, id: 22 }) })
  await form.open(5)
  await form.save('stay')
  await form.retry()
  expect(get.mock.calls.map(([id]) => id)).toEqual([5, 5])
})

it('takes over what a button beside it has changed, and keeps what was typed; a late answer reaches no other record', async () => {
  const { form, update } = openForm()
  await form.open(1)
  // Stands for the user's first touch, so it comes before the values that are meant as typed.
  document.dispatchEvent(new Event('pointerdown'))
  form.values.name = 'typed'
  form.follow({ id: 1, name: 'record 1', note: 'collected' })
  expect(form.values).toEqual({ name: 'typed', note: 'collected' })
  // This is the note that was loaded at first. It is sent all the same, because since `follow` the
  // value to compare with is 'collected'.
  form.values.note = 'kept'
  await form.save('stay')
  expect(arrived(update)).toEqual([{ id: 1, name: 'typed', note: 'kept' }])
  await form.open(2)
  // The form now shows record 2, so an answer for id 1 must change nothing.
  form.follow({ id: 1, name: 'late' })
  expect(form.values.name).toBe('record 2')
})

it('stays with a stored record where a new one would make room for another, so it can be saved again', async () => {
  // The loaded record has no `updated_at`, so the first save sends no `unchanged_since`. The
  // answer then brings 'b', which the second save must send back.
  const { form, update } = openForm({ update: vi.fn(async (sent: any) => ({ ...sent, updated_at: sent.name })) })
  await form.open(1)
  for (const name of ['b', 'c']) {
    form.values.name = name
    await form.save('another')
  }
  expect(arrived(update)).toEqual([
    { id: 1, name: 'b' },
    { id: 1, name: 'c', unchanged_since: 'b' },
  ])
})

/** Two people have opened record 1. The first one saves before the second. */
const afterColleague = async (his: object, mine: (values: any) => void, answer?: 'accept' | 'decline') => {
  let stored: any = {
    id: 1,
    name: 'a',
    note: 'x',
    price: 5,
    currency: 'EGP',
    lines: [{ id: 7, item: { id: 1, stock: 3 } }],
  }
  // The whole record as text serves as its version. When a colleague changes the price from 5 to
  // 6, the text differs, and a save with the old one is refused.
  const get = async () => ({ ...stored, updated_at: JSON.stringify(stored) })
  const update = vi.fn(async ({ unchanged_since, ...sent }: any) => {
    if (unchanged_since !== JSON.stringify(stored)) throw { status: 409, data: { stale: true } }
    // Merges the sent fields into the record, as a JSON copy so that the server shares no objects
    // with the form's values.
    return (stored = { ...stored, ...JSON.parse(JSON.stringify(sent)) })
  })
  const keys = ['name', 'note', 'price', 'currency', 'lines'].map(key => ({ key }))
  const { form } = openForm({ get, update }, keys)
  await form.open(1)
  // A form can set values by itself.
  if (!form.values.note) form.values.note = 'by itself'
  // Happens after the form was opened, so the form still holds the version from before and its
  // first save gets the 409.
  stored = { ...stored, ...his }
  document.dispatchEvent(new Event('pointerdown'))
  mine(form.values)
  const saving = form.save()
  if (answer) {
    // `waitUntil` returns the store itself once it counts a dialog. The save waits for the answer,
    // so it can be awaited only after this block.
    const { items, remove } = await vi.waitUntil(() => useDialogsStore().count && useDialogsStore())
    items[0][answer]!()
    // Taken out by hand once answered, so that a later wait does not find the same dialog again.
    remove(items[0])
  }
  await saving
  return { form, stored: () => stored }
}

it.each([
  ['another field', { price: 6 }, { note: 'y' }],
  ['a line, of which only the stock has changed', { lines: [{ id: 7, item: { id: 1, stock: 2 } }] }, { lines: [] }],
  ['the same field in the same way', { price: 6 }, { price: 6, note: null }],
])('saves beside a colleague who has changed %s', async (_, his, mine) => {
  // No answer is passed, so these conflicts must be settled without a dialog. In the first case
  // the server ends with the colleague's price of 6 and the user's note 'y'.
  const { stored } = await afterColleague(his, values => Object.assign(values, mine))
  expect(stored()).toMatchObject({ ...his, ...mine })
})

// The last column is the result of accepting: his price of 6 replaces the typed 7, but the note
// 'y' stays. Currency and price are two fields, yet a 7 typed for EGP means another amount in USD,
// so that is asked about too.
it.each([
  ['the same field', { price: 6 }, { price: 7, note: 'y' }, { price: 6, note: 'y' }],
  ['the lines', { lines: [{ id: 7, quantity: 2 }] }, { lines: [] }, { lines: [{ id: 7, quantity: 2 }] }],
  ['the currency of an amount', { currency: 'USD' }, { price: 7 }, { price: 7, currency: 'USD' }],
])(
  'tells of a colleague who has changed %s, and keeps what was typed or goes on from his',
  async (_, his, mine, both) => {
    const kept = await afterColleague(his, values => Object.assign(values, mine), 'decline')
    expect(kept.form.values).toMatchObject(mine)
    expect(kept.stored()).toMatchObject(his)
    // Declining has sent nothing, but the user now knows of the change. So the next save goes
    // through without a question and puts the typed values over his.
    await kept.form.save()
    expect(kept.stored()).toMatchObject({ ...his, ...mine })

    const newer = await afterColleague(his, values => Object.assign(values, mine), 'accept')
    expect(newer.form.values).toMatchObject(both)
    await newer.form.save()
    expect(newer.stored()).toMatchObject(both)
  },
)

it('takes back nothing that a colleague has decided meanwhile, though it goes along with every save', async () => {
  let stored: any = { id: 1, name: 'a', is_draft: true }
  const update = vi.fn(async ({ unchanged_since, ...sent }: any) => {
    if (unchanged_since !== JSON.stringify(stored)) throw { status: 409, data: { stale: true } }
    return (stored = { ...stored, ...sent })
  })
  const get = async () => ({ ...stored, updated_at: JSON.stringify(stored) })
  // Sets the flag in the payload whatever the record says, so it is sent though nobody has typed
  // it.
  const payload = (values: any) => ({ ...values, is_draft: true })
  const { form } = openForm({ get, update }, [name], { payload, sendsAlways: ['is_draft'] })
  await form.open(1)
  // From here the flag that goes along contradicts the stored one. So the save has to ask,
  // although the user changes only the name.
  stored = { ...stored, is_draft: false }
  document.dispatchEvent(new Event('pointerdown'))
  form.values.name = 'b'
  const saving = form.save()
  const { items } = await vi.waitUntil(() => useDialogsStore().count && useDialogsStore())
  // Declining must leave the server as it is, with the name 'a' and the flag false.
  items[0].decline!()
  await saving
  expect(stored).toMatchObject({ name: 'a', is_draft: false })
})

it('shows what others have changed since the list was loaded', async () => {
  fakeServer({ 'GET modules/hr/jobs/1': { data: { id: 1, name: 'Clerk', note: 'by a colleague' } } })
  const useHrStore = appStore('hr', 'modules/hr', { jobs: collection() })
  const { form } = openForm({}, usual, {
    // A getter, so that the store is first used when `openForm` spreads `more`, which happens in
    // the setup of the mounted component.
    get actions() {
      const store = useHrStore()
      // The list holds an outdated note. If `open` took the record from here, the form would show
      // 'old'.
      store.jobs.data = [{ id: 1, name: 'Clerk', note: 'old' }]
      return crudOf(store, 'jobs')
    },
  })
  await form.open(1)
  expect(form.values).toEqual({ name: 'Clerk', note: 'by a colleague' })
})

it('keeps its key until the record is stored', async () => {
  const keys: unknown[] = []
  // The first call fails without any answer, so the form cannot know whether the record was
  // stored. The other two succeed.
  const lost = [true, false, false]
  const create = async (sent: object) => {
    // The key is read from a copy with one more property, so it has to survive the spreading that
    // actions do.
    keys.push(keyOf({ ...sent, more: 1 }))
    if (lost.shift()) throw undefined
  }
  const { form } = openForm({ create }, [{ key: 'name' }])
  for (let time = 0; time < 3; time++) await form.save('another')
  expect(keys[0]).toBeTruthy()
  // The second try repeats the first record and keeps its key. The third call is for a new record
  // and needs another.
  expect([keys[1] === keys[0], keys[2] === keys[0]]).toEqual([true, false])
})

it('lets its fields follow its values, and comes to rest', async () => {
  // The fields depend on the values, and a new field adds a value in turn. Here 'Clerk' brings in
  // the note with its default, after which nothing may change any more.
  const { form } = openForm({}, (values: any) => (values.name === 'Clerk' ? usual : [name]))
  form.values.name = 'Clerk'
  await nextTick()
  expect(form.values).toEqual({ name: 'Clerk', note: 'blank' })
})

it('saves nothing over a record that has not loaded', async () => {
  let end!: (record?: object) => void
  const { form, update, create } = openForm({
    // `end` settles the latest request: with a record it resolves, without one it rejects.
    get: () => new Promise((resolve, reject) => (end = record => (record ? resolve(record) : reject()))),
  })
  const opening = form.open(1)
  form.values.name = 'typed'
  // Saved while the record is still loading. Nothing may be sent, neither now nor after the
  // loading has failed.
  await form.save()
  end()
  await opening
  expect(form).toMatchObject({ failed: true, ready: false })
  await form.save()
  expect([update, create].flatMap(({ mock }) => mock.calls)).toEqual([])

  const late = form.open(1)
  // Kept apart because another call of `get` would replace `end`. The answer arrives after the
  // form was opened for a new record and must not fill it.
  const endLate = end
  await form.open()
  endLate({ id: 1, name: 'late' })
  await late
  expect(form).toMatchObject({ ready: true, editing: false, values: { name: null, note: 'blank' } })
})

it('sends one save at a time and keeps what was typed when it fails', async () => {
  const { form, create, emitted } = openForm()
  await form.open()
  await form.save()
  expect(create).not.toHaveBeenCalled()
  form.values.name = 'Clerk'
  create.mockRejectedValueOnce({ status: 422 })
  await form.save()
  expect(form.values.name).toBe('Clerk')
  // Two saves at once make one call, and the save after closing makes none. With the refused one
  // before, that is two calls.
  await Promise.all([form.save(), form.save()])
  await form.save()
  expect(create).toHaveBeenCalledTimes(2)
  expect(emitted).toEqual(['success', 'close'])
})

/** Saves, and does something else before the answer arrives. */
const whileSaving = async (form: RecordFormState, then: 'stay' | 'close', type: () => void) => {
  const saving = form.save(then)
  // Waits until the request is out, so that what `type` changes comes after the values were sent.
  await vi.waitUntil(() => form.saving && answers.length)
  document.dispatchEvent(new Event('input'))
  type()
  answers.pop()!()
  return saving
}
/**
 * The answers that `later` holds back. `whileSaving` takes the last one and lets it go.
 */
const answers: (() => void)[] = []
const later = (answer: (sent: any) => object) => (sent: any) =>
  new Promise<object>(resolve => answers.push(() => resolve(answer(JSON.parse(JSON.stringify(sent))))))

it('keeps what is typed while it saves, as unsaved work on the saved record', async () => {
  // Rows without a numeric id get the next number, so the three rows below become 11, 12 and 13.
  let lastId = 10
  const stored = (sent: any) => ({
    ...sent,
    id: 9,
    name: sent.name.toUpperCase(),
    lines: sent.lines.map((line: any) => ({ ...line, id: typeof line.id === 'number' ? line.id : ++lastId })),
  })
  // An update brings only what has changed, but `stored` needs a name and answers with a whole
  // record. So the sent fields are laid over `saved`, the record that the first save returned.
  const { form, update } = openForm(
    { create: later(stored), update: vi.fn(later(sent => stored({ ...saved, ...sent }))) },
    [name, { key: 'note' }, { key: 'customer' }],
    { blank: () => ({ name: null, note: null, customer: null, lines: [] }) },
  )
  await form.open(undefined, {
    name: 'order',
    note: 'a',
    customer: { id: 1, name: 'Mona', city: 'Cairo' },
    lines: [{ id: 'x1', text: 'gone' }, { text: 'edited' }, { id: 'x3', text: 'left' }],
  })
  const saved = await whileSaving(form, 'stay', () => {
    const { values } = form
    values.note = 'a, and more'
    values.customer = { id: 2, name: 'Karim' }
    values.lines[1].text = 'edited since'
    // Drops the first row and appends one while the answer is on its way. The answer still
    // contains row 11, which must not come back.
    values.lines = [...values.lines.slice(1), { text: 'new' }]
  })
  // The untouched name follows the server. The customer is the new one as a whole, without the
  // city of the one before, and the two remaining rows take their ids from the answer.
  const expected = {
    name: 'ORDER',
    note: 'a, and more',
    customer: { id: 2, name: 'Karim' },
    lines: [{ id: 12, text: 'edited since' }, { id: 13, text: 'left' }, { text: 'new' }],
  }
  expect(form.values).toEqual(expected)
  expect([form.editing, form.isChanged(), form.isChanged('note'), form.isChanged('name')]).toEqual([
    true,
    true,
    true,
    false,
  ])
  const { name: _, ...changed } = expected
  const rows = [...form.values.lines]
  // The name now equals the stored one, so it is not sent again.
  await whileSaving(form, 'stay', () => expect(arrived(update)).toEqual([{ id: 9, ...changed }]))
  expect(form.isChanged()).toBe(false)
  // The user may be in one of them, so they are the same objects.
  expect(form.values.lines.map((line: object, place: number) => line === rows[place])).toEqual([true, true, true])
  // Rows 12 and 13 keep their numbers, so the row that was new gets 14.
  expect(form.values.lines[2].id).toBe(14)
})

it('leaves whoever is in a row that is still empty there when it saves', async () => {
  const { form } = openForm({ create: async (sent: any) => ({ id: 9, lines: [{ ...sent.lines[0], id: 1 }] }) }, [], {
    blank: () => ({ lines: [] }),
    payload: ({ lines }: any) => ({ lines: lines.filter(({ text }: any) => text) }),
    // The payload leaves out the empty row, so the answer has one row where the form has two.
    // `waits` marks the empty one as not yet sent, and it stays in place.
    waits: ({ text }: any) => !text,
  })
  await form.open(undefined, {
    lines: [
      { id: 'a', text: 'one' },
      { id: 'b', text: '' },
    ],
  })
  const rows = [...form.values.lines]
  await form.save('stay')
  expect(form.values.lines.map((line: object, place: number) => line === rows[place])).toEqual([true, true])
  expect([form.values.lines[0].id, form.isChanged()]).toEqual([1, false])
})

it('asks before it closes over what was typed while it saved', async () => {
  const { form, emitted } = openForm({ update: later(sent => sent) })
  await form.open(1)
  // Not awaited yet, because the save ends only after the dialog has its answer.
  const saving = whileSaving(form, 'close', () => (form.values.note = 'more'))
  const { items, remove } = await vi.waitUntil(() => useDialogsStore().count && useDialogsStore())
  items[0].decline!()
  remove(items[0])
  await saving
  expect([emitted, form.ready, form.values.note, form.isChanged()]).toEqual([['success'], true, 'more', true])
})

it('goes on with the saved record while another form inside it holds unsaved work', async () => {
  let outer!: RecordFormState
  let inner!: RecordFormState
  const emitted: string[] = []
  const actions = {
    get: async (id: unknown): Promise<any> => ({ id }),
    create: vi.fn(),
    update: async (sent: any) => sent,
  }
  const started = (emit: (event: string) => void) => useRecordForm({ actions, fields: [{ key: 'name' }], emit })
  const Inner = defineComponent(() => {
    inner = started(() => {})
    return () => h('i')
  })
  mount(
    defineComponent(() => {
      outer = started(event => void emitted.push(event))
      // Renders the inner form below the outer one, which is how the outer one learns of its
      // unsaved work.
      return () => h(Inner)
    }),
  )
  await Promise.all([outer.open(1), inner.open(2)])
  document.dispatchEvent(new Event('input'))
  inner.values.name = 'typed'
  const answered = async (answer: 'accept' | 'decline') => {
    const saving = outer.save()
    const { items, remove } = await vi.waitUntil(() => useDialogsStore().count && useDialogsStore())
    items[0][answer]!()
    remove(items[0])
    await saving
  }
  await answered('decline')
  // The outer record is saved before the question comes, so declining gives 'success' without
  // 'close'.
  expect([emitted, outer.ready, inner.values.name]).toEqual([['success'], true, 'typed'])
  await answered('accept')
  expect(emitted).toEqual(['success', 'success', 'close'])
})

it('builds a form from descriptions, in which one choice can depend on another', async () => {
  const create = vi.fn(async (sent: any) => sent)
  const fetch = vi.fn(async () => ({ data: [{ id: 7, name: 'Giza' }] }))
  // Covers the ways in which a described field becomes a sent value. A localized default of 'x' is
  // set for both languages, the owner is sent as `owner_id` 9 and the tags as [4]. `_opened` is
  // not sent, and `state` starts as null under its key and its `valueName`.
  const structure: CrudFormField[] = [
    { key: 'name', type: 'text-locale', rules: { required }, defaultValue: 'x' },
    { key: 'size', type: 'select', defaultValue: 2, select: { options: [{ label: 'Large', value: 2 }] } },
    { key: 'code', hidden: true, defaultValue: 'h' },
    { key: 'owner', idAs: 'owner_id', hidden: true, defaultValue: { id: 9, name: 'Mona' } },
    { key: 'tags', idAs: 'tags', hidden: true, defaultValue: [{ id: 4 }] },
    { key: '_opened', hidden: true, defaultValue: true },
    {
      key: 'state',
      type: 'select',
      select: {
        remote: true,
        fetch,
        // No field is called `country`, so this must come from the loaded record: { id: 20 } gives
        // the parameter 20.
        fetchParams: ({ country }) => ({ country: country?.id }),
        valueName: 'state_id',
      },
    },
  ]
  const get = async () => ({ id: 3, name: { ar: '', en: 'Cairo' }, country: { id: 20 }, state_id: 7 })
  let form: any
  const { root } = mount(CrudForm, {
    ref: (exposed: any) => (form = exposed),
    form: { structure },
    actions: { get, create, update: create },
  })
  await form.setForm()
  await nextTick()
  expect(root.textContent).toContain('Large')
  const submit = async () => {
    root.querySelector('form')!.dispatchEvent(new Event('submit'))
    await vi.waitFor(() => expect(root.querySelector('.n-button--loading, [aria-busy=true]')).toBeNull())
  }
  await submit()
  const blank = { name: { ar: 'x', en: 'x' }, size: 2, code: 'h', owner_id: 9, tags: [4], state: null, state_id: null }
  await vi.waitFor(() => expect(arrived(create)).toEqual([blank]))

  await form.setForm({ id: 3 })
  const state = root.querySelector<HTMLInputElement>('[name=state]')!
  state.value = 'Giza'
  state.dispatchEvent(new InputEvent('input', { bubbles: true }))
  await vi.waitFor(() => expect(fetch).toHaveBeenCalledWith({ country: 20 }, { dontStore: true }))
  await submit()
  // The loaded name is empty in Arabic but filled in English, so one message appears.
  await vi.waitFor(() => expect(root.querySelectorAll('.invalid-feedback')).toHaveLength(1))
  // The same mock serves as `update`, so a single call shows that the edit was not sent either.
  expect(create).toHaveBeenCalledTimes(1)
})

it('shows at a field what the server has against it, until the value changes', async () => {
  // The server names `owner_id`, while the field's key is `owner`. Its message must be shown
  // nevertheless.
  const refusal = { data: { errors: { size: ['Size is not valid'], owner_id: ['Owner has left'] } } }
  const { root } = mount(CrudForm, {
    form: { structure: [{ key: 'size' }, { key: 'owner' }] },
    actions: { get: vi.fn(), create: () => Promise.reject(refusal), update: vi.fn() },
  })
  const shown = () => [...root.querySelectorAll('[role=alert]')].map(({ textContent }) => textContent)
  root.querySelector('form')!.dispatchEvent(new Event('submit'))
  await vi.waitFor(() => expect(shown()).toEqual(['Size is not valid', 'Owner has left']))
  const size = root.querySelector('input')!
  size.value = '3'
  size.dispatchEvent(new Event('input'))
  // A new size removes the message about the size and leaves the one about the owner.
  await vi.waitFor(() => expect(shown()).toEqual(['Owner has left']))
})

test.each([
  [undefined, 'col-md-4'],
  [12, 'col-12'],
  ['6', 'col-6'],
  [{ md: 6, lg: 4 }, 'col-md-6 col-lg-4'],
])('a cell of grid %o', (grid, name) => expect(cellClass(grid)).toBe(name))

it('saves what is chosen beside a button of its own, which counts as unsaved before, and waits if that is refused', async () => {
  const create = vi.fn(async (sent: any) => ({ id: 9, ...sent }))
  let picked = 'Layla'
  let refuses = true
  let form!: RecordFormState
  const Picker = defineComponent(() => {
    const add = async () => {
      // A refusal leaves `picked` as it was. So `isChosen` stays true after `add`, which tells the
      // form that it must not save yet.
      if (refuses) return
      form.values.members.push(picked)
      picked = ''
    }
    useChosen({ isChosen: () => Boolean(picked), add })
    return () => h('i')
  })
  const Form = defineComponent(() => {
    form = useRecordForm({ actions: { create }, fields: [], blank: () => ({ members: [] }), emit: () => {} } as any)
    // The picker goes into the slot, so that it is inside the form that collects such choices.
    return () => h(RecordForm as any, { form }, () => h(Picker))
  })
  const { root } = mount(Form)
  const submit = async () => {
    root.querySelector('form')!.dispatchEvent(new Event('submit'))
    // A timeout runs after the promises that are already due, so the submit has come to its end.
    await new Promise(resolve => setTimeout(resolve))
  }
  // Declines at once, so `close` does not wait for a dialog and the form stays open.
  const ask = vi.spyOn(useDialogsStore(), 'add').mockImplementation(({ decline }: any) => decline())
  await form.close()
  await submit()
  expect([ask.mock.calls.length, create.mock.calls]).toEqual([1, []])
  refuses = false
  await submit()
  await form.close()
  // Still one question: after the save nothing is chosen any more, so closing does not ask again.
  expect([ask.mock.calls.length, arrived(create)]).toEqual([1, [{ members: ['Layla'] }]])
})

/*
 * Checks smart forms from end to end through their HTTP endpoints: a member saves a form under the
 * members' path, a visitor opens it and sends answers under the public path, and the result is
 * read back through the submissions endpoints or straight from the database with asOwner. The
 * helpers before the first test build form definitions, send answers and pack uploads. Each test
 * calls company() for itself, and its exact counts, slugs and first rows rely on nothing else
 * having been created there. Within a test the order matters, because later expectations build on
 * earlier submissions and edits.
 */
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { sfsFormTexts, type SfsFormProperty } from '@contract/smart-forms'
import { eq, sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { company } from '../../testing/suite'
import { customers } from '../customers/tables'
import { leadContacts, leads } from '../leads/tables'
import { members, teamMembers, teams } from '../team/tables'
import { submissions } from './tables'

type Company = Awaited<ReturnType<typeof company>>

const path = 'modules/sfs/forms'
const open = 'modules/sfs/public/forms'

/**
 * Gives each text its own name as content, except the title, from which the slug is made. Both
 * languages share one object, so translations(' ') blanks the title in both.
 */
const translations = (title: string) => {
  const texts = Object.fromEntries(sfsFormTexts.map(name => [name, name === 'title' ? title : name]))
  return { en: texts, ar: texts }
}
const field = (id: string, type: string, more: Partial<SfsFormProperty> = {}) => ({
  id,
  type,
  label: { en: id, ar: id },
  ...more,
})
/**
 * Callers spread the result and put their own keys after it, which then replace the defaults, such
 * as the empty actions.
 */
const formOf = (...properties: object[]) => ({ translations: translations('Contact us!'), properties, actions: [] })

/** Each call is a new browser with a solved captcha. */
const sender = ({ visitor }: Company) => {
  // The count lives in one sender: its calls come from b0, b1 and so on, while a second sender
  // starts at b0 again. Use one sender per test, or pass the browser yourself, to avoid a 409 for
  // a repeated submission.
  let browsers = 0
  return async (slug: string, data: object, more: object = {}, browser = `b${browsers++}`) => {
    const recaptcha = (await visitor.post('auth/captcha')).body.token
    return visitor.post(`${open}/${slug}`, { data, recaptcha, ...more }, { 'client-browser': browser })
  }
}

const upload = (input_id: string, content: BlobPart, name = 'plan.png') => {
  const form = new FormData()
  // The file claims to be a PNG whatever its content, so that a test can send something else under
  // the same name and type.
  form.append('file_list[]', new File([content], name, { type: 'image/png' }))
  form.append('input_id', input_id)
  return form
}
const picture = new Uint8Array(
  Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
)

test('a visitor fills in a form, which makes a lead, and a field that is dropped keeps its answers', async () => {
  const here = await company()
  const send = sender(here)
  // The clerk has neither the CRM app nor a CRM key. The lead is still made, with him as its
  // representative, because he created the form.
  const clerk = await here.member({
    apps: ['sfs'],
    keys: ['sfs_create_forms', 'sfs_update_forms', 'sfs_view_submissions'],
  })
  const name = field('name', 'text', { is_required: true })
  // The submission stores the option's value, a1b2c3d4, while the lead gets its key, Prices.
  const topic = field('topic', 'select', { selectable: [{ key: 'Prices', value: 'a1b2c3d4' }] })
  const phone = field('phone', 'phone_number')
  const source = field('source', 'text', { hidden: true, prefill_value: 'Fair' })
  const ofField = (value: string) => ({ type: 'field', value })
  const parameters = {
    name: ofField('name'),
    notes: ofField('topic'),
    contact_phone_number: ofField('phone'),
    referral: ofField('source'),
  }
  const form = {
    ...formOf(name, topic, phone, source),
    actions: [{ type: 'tenant_lead', active: true, data: { parameters } }],
  }
  const { id, slug, link } = (await clerk.post(path, form)).body.data
  // The title "Contact us!" loses its punctuation and gets a hyphen for the space. Slugs are
  // unique, so the same title gets -2 the second time.
  expect([slug, (await clerk.post(path, form)).body.data.slug]).toEqual(['contact-us', 'contact-us-2'])
  expect(link).toMatch(new RegExp(`/sfs/forms/submission/contact-us\\?__tenant=${here.tenant.subdomain}$`))

  const shown = (await here.visitor.get(`${open}/${slug}`)).body.data
  // Visitors are shown neither the actions nor the hidden source field.
  expect(shown).toMatchObject({ slug, actions: [], ip_submitted: false, properties: [name, topic, phone] })
  // A member opens the public page too, but views_count is still expected to be 1 further down:
  // only the visitor's view counts.
  await clerk.get(`${open}/${slug}`)
  // Three answers need special care: the phone is no number, source is hidden and must keep its
  // prefilled "Fair" instead of "mine", and "never" is no field of the form, so it is not stored.
  const answers = { name: 'Mona Adel', topic: 'a1b2c3d4', phone: 'call me', source: 'mine', never: 'had' }
  expect(await send(slug, answers)).toEqual({ status: 200, body: null })

  const [[lead], [contact]] = await asOwner(here, async ({ db }) => [
    await db.select().from(leads),
    await db.select().from(leadContacts),
  ])
  // "call me" cannot serve as a phone number, so it becomes a second line of the notes and the
  // contact's number stays empty. What the visitor typed is not lost.
  expect(lead).toMatchObject({
    company: 'Mona Adel',
    notes: 'Prices\ncall me',
    referral: 'Fair',
    representative_id: clerk.id,
  })
  expect(contact).toMatchObject({ name: 'Mona Adel', number: '' })

  // Leaving topic out of the properties removes the field. Its answer must stay readable, so the
  // submissions list still describes it, after the fields that remain.
  await clerk.put(`${path}/${id}`, { ...form, properties: [name, phone, source] })
  const { extra, data } = (await clerk.get(`${path}/${id}/submissions`)).body
  expect(extra.properties.map((property: SfsFormProperty) => property.id)).toEqual(['name', 'phone', 'source', 'topic'])
  expect(data[0].data).toEqual({ name: 'Mona Adel', topic: 'a1b2c3d4', phone: 'call me', source: 'Fair' })
  const editable = (await clerk.get(`${path}/${id}`)).body.data
  // The removed fields are kept in former, which is not sent to the editor.
  expect([editable.properties.length, editable.submissions_count, editable.views_count, editable.former]).toEqual([
    3,
    1,
    1,
    undefined,
  ])
  expect((await here.visitor.get(`${open}/${slug}`)).body.data.properties).toEqual([name, phone])
  // A visitor may have opened the form before topic was removed, so an answer to it is accepted
  // instead of refused.
  expect((await send(slug, { name: 'Hany', topic: 'a1b2c3d4' })).status).toBe(200)
  // The first lead has notes, so the null belongs to Hany: the late answer to the removed field
  // does not reach the lead, although the action still names topic.
  expect((await asOwner(here, ({ db }) => db.select().from(leads))).map(({ notes }) => notes)).toContain(null)
})

test('two leads without a phone number both become customers, and can be kept as they are', async () => {
  const here = await company()
  const form = {
    ...formOf(field('name', 'text')),
    actions: [{ type: 'tenant_lead', active: true, data: { parameters: { name: { type: 'field', value: 'name' } } } }],
  }
  const { slug } = (await here.owner.post(path, form)).body.data
  // A new sender is made in each round and would start at b0 every time, so the name also serves
  // as the browser. The blank name is sent as well but makes no lead, which leaves two, the newest
  // first.
  for (const name of ['Lotus', 'Palm', ' ']) await sender(here)(slug, { name }, {}, name)
  const made = (await here.owner.get('modules/crm/leads')).body.data
  expect(made.map(({ company }: { company: string }) => company)).toEqual(['Palm', 'Lotus'])
  const { contacts } = made[0]
  // The contacts go back just as they were read, with an empty number, and that must not block an
  // edit of the notes.
  expect((await here.owner.put(`modules/crm/leads/${made[0].id}`, { contacts, notes: 'Called' })).status).toBe(200)
  const ids = made.map(({ id }: { id: number }) => id)
  // Both contacts have the same empty number. It must not be taken for a shared one: two leads
  // have to give two customers.
  expect((await here.owner.post('modules/crm/leads/link', { ids })).body.data).toEqual([])
  expect(await asOwner(here, ({ db }) => db.$count(customers))).toBe(2)
})

test('what a form does not take', async () => {
  const here = await company()
  const send = sender(here)
  const mails = { files_limit: 1, files_mimes: 'image/png,image/jpg' }
  const form = formOf(
    field('name', 'text', { is_required: true, max_length: 5 }),
    field('age', 'number', { max_length: 99 }),
    field('stars', 'rating'),
    field('topic', 'select', { selectable: [{ key: 'Prices', value: 'p' }] }),
    field('day', 'date'),
    field('plan', 'files', mails),
    field('photo', 'files', mails),
  )
  const { id, slug } = (await here.owner.post(path, form)).body.data
  const sendFile = async (...given: Parameters<typeof upload>) =>
    here.visitor.post(`${open}/${slug}/upload`, upload(...given), { 'client-browser': 'mine' })
  const [plan, photo] = [await sendFile('plan', picture), await sendFile('photo', picture)]
  // The visitor learns only the id of his upload, which he then sends as the answer.
  expect(Object.keys(plan.body.data[0])).toEqual(['id'])
  const [own, foreign] = [plan, photo].map(({ body }) => body.data[0].id as number)
  // This file is uploaded by the owner outside the form, so it belongs to none of the form's
  // fields.
  const loose = (
    await here.owner.post(
      'modules/common/fm/entries/public',
      (() => {
        const file = new FormData()
        file.append('file', new File([picture], 'loose.png'))
        return file
      })(),
    )
  ).body.data.id

  // The limits show best in numbers. "Monica" has 6 characters where 5 are allowed, but for a
  // number max_length limits the value, so 100 fails against 99. Stars go in halves up to 5: 2.5
  // passes below, 2.3 and 5.5 do not. A file must have been uploaded for the field that names it,
  // and two exceed the files_limit of 1.
  const wrong = [
    {},
    { name: ' ' },
    { name: 'Monica' },
    { name: 1 },
    { name: 'Mona', age: 100 },
    { name: 'Mona', age: '7' },
    { name: 'Mona', stars: 2.3 },
    { name: 'Mona', stars: 5.5 },
    { name: 'Mona', topic: 'x' },
    { name: 'Mona', day: 'soon' },
    { name: 'Mona', plan: [foreign] },
    { name: 'Mona', plan: [loose] },
    { name: 'Mona', plan: [own, own] },
  ]
  // The data is compared together with the status, so that a failure shows which entry got
  // through.
  for (const data of wrong) expect([data, (await send(slug, data)).status]).toEqual([data, 422])
  expect((await here.visitor.post(`${open}/${slug}`, { data: { name: 'Mona' } })).status).toBe(422)

  const right = { name: 'Mona', age: -3, stars: 2.5, topic: 'p', day: '2026-03-01T10:00:00.000Z', plan: [own] }
  // A reference from a visitor is ignored, not refused: the submission succeeds and its
  // reference_type is null.
  const reference = { reference_type: modelClass.customer, reference_id: '1' }
  expect((await send(slug, right, reference, 'mine')).status).toBe(200)
  // The file already belongs to the first submission and cannot be used in another.
  expect((await send(slug, { name: 'Hany', plan: [own] })).status).toBe(422)
  const [sent] = (await here.owner.get(`${path}/${id}/submissions`)).body.data
  expect(sent).toMatchObject({ data: right, reference_type: null, files: [{ id: own, collection: 'plan' }] })
  expect(sent).not.toHaveProperty('sender')

  // The first upload has the right name and type but the wrong content, so the content itself must
  // be checked. The others name a text field and a field that does not exist.
  for (const [input, content, name] of [
    ['plan', '<script>alert(1)</script>', 'plan.png'],
    ['name', picture, 'plan.png'],
    ['other', picture, 'plan.png'],
  ] as const)
    expect((await sendFile(input, content, name)).status).toBe(422)

  // Both requests run at the same time, so either may win. Sorting the statuses makes the
  // expectation independent of that.
  const twice = await Promise.all([1, 2].map(() => send(slug, { name: 'Sara' }, {}, 'same')))
  expect(twice.map(({ status }) => status).sort()).toEqual([200, 409])
  expect((await here.visitor.get(`${open}/${slug}`, { 'client-browser': 'same' })).body.data.ip_submitted).toBe(true)
  // Moves the submissions 25 hours into the past instead of waiting. After that time the same
  // browser may send again.
  await asOwner(here, ({ db }) => db.update(submissions).set({ created_at: sql`now() - interval '25 hours'` }))
  expect((await send(slug, { name: 'Sara' }, {}, 'same')).status).toBe(200)

  await here.owner.put(`${path}/${id}`, { is_enabled: false })
  // A disabled form is closed on the public path even to the owner, and answers 403, unlike an
  // unknown slug with its 404.
  expect([
    (await here.visitor.get(`${open}/${slug}`)).status,
    (await here.owner.get(`${open}/${slug}`)).status,
  ]).toEqual([403, 403])
  expect([(await send(slug, { name: 'Mona' })).status, (await sendFile('plan', picture)).status]).toEqual([403, 403])
  expect((await here.visitor.get(`${open}/nothing`)).status).toBe(404)

  expect((await here.owner.delete(`${path}/${id}`)).status).toBe(200)
  // Deleting the form must also remove the files that were sent with its submissions.
  expect((await here.owner.get(`modules/common/fm/entries/${own}`)).status).toBe(404)
})

test('what cannot be saved as a form', async () => {
  const { owner } = await company()
  const text = field('a', 'text')
  // The id "constructor" is refused although it looks harmless: answers are kept in an object by
  // field id, and plain objects inherit a property of that name.
  const wrong = [
    formOf(),
    formOf(text, text),
    formOf(field('a', 'color')),
    formOf(field('constructor', 'text')),
    { ...formOf(text), translations: { en: translations('Contact').en } },
    { ...formOf(text), translations: translations(' ') },
    { ...formOf(text), video_url: 'x'.repeat(191) },
    { ...formOf(text), actions: [{ type: 'mail', active: true }] },
  ]
  for (const form of wrong) expect((await owner.post(path, form)).status).toBe(422)
  const { id, version } = (await owner.post(path, formOf(text))).body.data
  // A field cannot change its type under the same id.
  expect((await owner.put(`${path}/${id}`, { properties: [field('a', 'number')] })).status).toBe(422)
  // Sends the version from the creation each time. The first edit makes it outdated, so the second
  // gets 409 and cannot overwrite the first.
  const edited = (...fields: object[]) => owner.put(`${path}/${id}`, { ...formOf(...fields), version })
  expect((await edited(text, field('b', 'text'))).status).toBe(200)
  expect((await edited(text)).status).toBe(409)
})

test('whose forms and submissions members see and delete', async () => {
  const here = await company()
  const member = (...keys: PermissionKey[]) => here.member({ apps: ['sfs'], keys })
  const maker = await member('sfs_create_forms')
  const own = ['sfs_view_submissions', 'sfs_update_forms', 'sfs_delete_submissions'] as const
  // These two have the same keys, so any difference between them comes from the teams alone.
  const [leader, stranger] = [await member(...own), await member(...own)]
  const all = await member('sfs_view_submissions_all')
  const reader = await member('sfs_view_submissions', 'sfs_view_others_reports', 'sfs_delete_submissions')
  // The leader is in the parent team and the maker in the one below it, which puts the maker's
  // forms within the leader's reach.
  await asOwner(here, async ({ db }) => {
    const [above] = await db.insert(teams).values({ name: 'Marketing' }).returning()
    const [below] = await db.insert(teams).values({ name: 'Web', parent_id: above.id }).returning()
    await db.insert(teamMembers).values([
      { team_id: above.id, member_id: leader.id },
      { team_id: below.id, member_id: maker.id },
    ])
  })
  const { id, slug } = (await maker.post(path, formOf(field('a', 'text')))).body.data
  await sender(here)(slug, { a: 'b' })
  const submission = (await here.owner.get(`${path}/${id}/submissions`)).body.data[0].id
  const [form, sent] = [`${path}/${id}`, `${path}/${id}/submissions`]
  // The deletion comes last, and so does the leader, the only caller who succeeds with it: it
  // removes the submission that the others try to delete.
  const statuses = async (caller: typeof maker) => [
    (await caller.get(path)).body.total,
    (await caller.get(sent)).status,
    (await caller.put(form, { color: '#000000' })).status,
    (await caller.delete(`${sent}/${submission}`)).status,
  ]
  // 403 means that a right is missing, 404 that the form is outside the caller's view. The maker
  // has no right to view even his own form's submissions.
  expect(await statuses(maker)).toEqual([undefined, 403, 403, 403])
  expect(await statuses(stranger)).toEqual([0, 404, 404, 404])
  expect(await statuses(all)).toEqual([1, 200, 403, 403])
  // The reader does hold the right to delete, but only for forms of members he leads. Seeing
  // others' reports does not widen it.
  expect(await statuses(reader)).toEqual([1, 200, 403, 403])
  expect(await statuses(leader)).toEqual([1, 200, 200, 200])
})

test('a member fills a form in for a record that he can open, also a draft, and once', async () => {
  const here = await company()
  const keys: PermissionKey[] = ['sfs_view_forms_all', 'sfs_view_submissions', 'crm_view_customers' as PermissionKey]
  const [seller, other] = [
    await here.member({ apps: ['sfs', 'crm'], keys }),
    await here.member({ apps: ['sfs', 'crm'], keys }),
  ]
  // The customer is the seller's, so the other member, with the same keys, cannot open it.
  const [customer] = await asOwner(here, async ({ db }) =>
    db
      .insert(customers)
      .values({ company_name: 'Lotus', country_code: 'EG', referral: 'Google', member_id: seller.id } as never)
      .returning(),
  )
  const { id, slug } = (await here.owner.post(path, { ...formOf(field('a', 'text')), is_enabled: false })).body.data
  const reference = { reference_type: modelClass.customer, reference_id: String(customer.id) }
  // Form 0 stands for no chosen form and asks for the newest submission of any form.
  const at = (form: number) => `${path}/${form}/submissions/reference?${new URLSearchParams(reference)}`
  expect((await seller.get(at(0))).body.data).toEqual({})
  expect((await seller.get(at(id))).body.data).toMatchObject({ form: { id, slug } })
  // The form is a draft and the captcha is empty, yet a member who can open the record may send
  // it.
  const fill = (caller = seller) => caller.post(`${open}/${slug}`, { data: { a: 'b' }, recaptcha: '', ...reference })
  expect((await fill(other)).status).toBe(404)
  // The unique index on form and reference decides between two simultaneous submissions.
  expect((await Promise.all([fill(), fill()])).map(({ status }) => status).sort()).toEqual([200, 409])
  for (const form of [0, id])
    expect((await seller.get(at(form))).body.data).toMatchObject({ data: { a: 'b' }, form: { id } })
  expect((await other.get(at(0))).status).toBe(404)
  // No expect is needed: the test fails if the database refuses to delete this member.
  await asOwner(here, ({ db }) => db.delete(members).where(eq(members.id, other.id)))
})

/*
 * Checks stored files from upload to deletion, mostly through the HTTP endpoints: folders, answers
 * by address, attaching to records, and who may see or change what. Each test makes a company of
 * its own, so lists and counts start empty. Where no endpoint leads, a test writes to the database
 * or calls attachFiles, deleteForgotten and deleteUploads within a request of that company.
 */
import { eq } from 'drizzle-orm'
import { expect, onTestFinished, test, vi } from 'vitest'
import { inRequest } from '../../testing/request'
import { company, suite } from '../../testing/suite'
import { users } from '../auth/tables'
import { attachFiles } from './record'
import { disk } from './storage'
import { fileEntries } from './tables'
import { deleteForgotten, deleteUploads } from './uploads'

const fm = 'modules/common/fm'
/**
 * A real picture is needed, because the type of an upload is taken from its content and not from
 * its name.
 */
const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

const form = (content: BlobPart, name: string, fields: Record<string, string> = {}) => {
  const body = new FormData()
  body.set('file', new File([content], name))
  for (const [field, value] of Object.entries(fields)) body.set(field, value)
  return body
}

/**
 * Sends no login, so the answer depends on the address alone.
 */
const open = async (address: string, headers: Record<string, string> = {}) =>
  (await suite()).app.request(address, { headers })

test('a picture is uploaded into a folder, shown by its address alone, and gone with the folder', async () => {
  const { owner, visitor } = await company()
  const folder = (await owner.post(`${fm}/entries/folders`, { name: 'Brand' })).body.data
  const inner = (await owner.post(`${fm}/entries/folders`, { name: 'Logos', folder_id: folder.id })).body.data
  const uploaded = await owner.post(`${fm}/entries`, form(png, 'شعار ٢.png', { folder_id: String(inner.id) }))
  expect(uploaded.body.data).toMatchObject({
    name: 'شعار ٢.png',
    is_folder: false,
    detail: { file_name: 'شعار ٢.png', mime_type: 'image/png', size: png.length },
    member: { id: owner.id, name: 'Mona Adel' },
  })
  // The top level lists only the outer folder. The inner folder and the picture in it are not
  // counted.
  expect((await owner.get(`${fm}/entries`)).body).toMatchObject({ total: 1, per_page: 25, data: [{ id: folder.id }] })
  expect((await owner.get(`${fm}/entries?folder_id=${inner.id}`)).body.data).toEqual([uploaded.body.data])

  const { slug, detail } = uploaded.body.data
  const shown = await open(detail.original_url)
  expect(Object.fromEntries(shown.headers)).toMatchObject({
    'content-type': 'image/png',
    'x-content-type-options': 'nosniff',
    'content-disposition': expect.stringMatching(/^inline;/),
    'cache-control': expect.stringMatching(/^private,/),
  })
  // Lists may not be kept by the browser, while the content behind a slug stays the same and may
  // be.
  expect((await owner.get(`${fm}/entries`)).headers.get('cache-control')).toBe('no-store')
  expect(Buffer.from(await shown.arrayBuffer())).toEqual(png)
  // Both ends of a range count, so 1-3 means three bytes. In a PNG these are the letters after the
  // first byte.
  const part = await open(detail.original_url, { range: 'bytes=1-3' })
  expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
    206,
    `bytes 1-3/${png.length}`,
    'PNG',
  ])
  expect((await visitor.get(`${fm}/view/${slug}`)).status).toBe(200)
  // The slug belongs to one company, so a visitor of another gets 404.
  expect((await (await company()).visitor.get(`${fm}/view/${slug}`)).status).toBe(404)

  // Deleting the outer folder also takes the inner one and the picture in it.
  expect((await owner.delete(`${fm}/entries/${folder.id}`)).status).toBe(200)
  expect((await open(detail.original_url)).status).toBe(404)
})

test('nothing uploaded runs in a browser, whatever it calls itself', async () => {
  const { owner } = await company()
  // The content is the same script each time, and only the names differ. An extension such as
  // constructor is also a property that plain objects inherit, so a careless lookup of types would
  // find something. The last name is cut to 100 characters, 96 emoji and .svg. Cutting by code
  // units could leave half an emoji, on which encodeURIComponent throws.
  for (const name of ['page.html', 'picture.png', 'page.constructor', `${'😀'.repeat(150)}.svg`]) {
    const { detail } = (await owner.post(`${fm}/entries`, form('<svg><script>alert(1)</script></svg>', name))).body.data
    const { headers } = await open(detail.original_url)
    expect(headers.get('content-type')).toBe('application/octet-stream')
    expect(headers.get('content-disposition')).toMatch(/^attachment;/)
  }
})

test('records show their files and pictures until these are deleted', async () => {
  const { owner, tenant, database } = await company()
  const { id } = (await owner.post(`${fm}/entries`, form(png, 'logo.png'))).body.data
  const logo = (files_ids: number[]) => owner.post('modules/settings', { group: 'general', key: 'app_logo', files_ids })
  expect((await logo([id])).body.data.files).toMatchObject([{ id, detail: { mime_type: 'image/png' } }])
  // One id that does not exist is enough to have the whole list refused.
  expect((await logo([id, id + 1])).status).toBe(422)
  await database.tenant(tenant.id, db => db.update(users).set({ avatar_id: id }).where(eq(users.id, owner.user_id)))
  const { avatar } = (await owner.get('auth/user')).body.user
  expect(avatar).toEqual({ id, type: 'image/png', preview: expect.stringContaining('/logo.png') })

  // Neither the setting nor the user may point to the deleted file afterwards.
  await owner.delete(`${fm}/entries/${id}`)
  expect((await owner.get('modules/settings/general.app_logo')).body.data.files).toEqual([])
  expect((await owner.get('auth/user')).body.user.avatar).toBeNull()
})

test('visitors upload only what is known to be harmless, and only so much', async () => {
  const { owner, visitor, tenant, database } = await company()
  const path = `${fm}/entries/public`
  expect((await visitor.post(`${fm}/entries`, form(png, 'a.png'))).status).toBe(401)
  // Each row has the content, the name and the expected status. The second shows that a harmless
  // name does not help a program. The last file has 11 MiB, which is too much for a visitor.
  const sent: [BlobPart, string, number][] = [
    ['MZ\0 program', 'a.exe', 422],
    ['MZ\0 program', 'a.txt', 422],
    ['<script>', 'a.html', 422],
    ['سيرة ذاتية', 'a.txt', 200],
    [new Uint8Array(11 * 2 ** 20), 'a.png', 413],
  ]
  for (const [content, name, status] of sent)
    expect([name, (await visitor.post(path, form(content, name))).status]).toEqual([name, status])

  // One upload was accepted above, so 98 more rows with the same sender make 99. Of the two
  // uploads sent together below, one reaches 100 and the other gets 429. Were they counted without
  // regard to each other, both would pass.
  await database.tenant(tenant.id, async db => {
    const [{ sender, disk }] = await db.select().from(fileEntries)
    await db
      .insert(fileEntries)
      .values(Array.from({ length: 98 }, (_, slug) => ({ name: 'a', disk, sender, slug: `${slug}` })))
  })
  const answers = await Promise.all(Array.from({ length: 2 }, () => visitor.post(path, form(png, 'a.png'))))
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 429])
  // Not even the owner finds files of visitors in the list.
  expect((await owner.get(`${fm}/entries`)).body.data).toEqual([])
})

// Each row has the content, the name sent and the name stored. The extension of the real type is
// added if the name lacks it, so cv.hta with the content of a PDF becomes cv.hta.pdf. Upper and
// lower case make no difference, and a fitting name stays as it is.
test.each([
  ['%PDF-1.7', 'cv.hta', 'cv.hta.pdf'],
  ['%PDF-1.7', 'CV 12.05.PDF', 'CV 12.05.PDF'],
  [png, 'scan', 'scan.png'],
  ['Dear Mona', 'letter.txt', 'letter.txt'],
])('a file of a visitor opens as what it is: %s as %s', async (content, name, stored) => {
  const { visitor } = await company()
  const { data } = (await visitor.post(`${fm}/entries/public`, form(content, name))).body
  expect([data.name, data.detail.file_name]).toEqual([stored, stored])
})

test('on a disk that fills, visitors stop first, and members before the database does', async () => {
  const { owner, visitor } = await company()
  const space = vi.spyOn(disk, 'space')
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Restored even if the test fails, or later tests would run with the invented disk.
  onTestFinished(() => [space, logged].forEach(spy => spy.mockRestore()))
  // Takes free space and disk size in GiB and returns two statuses, the visitor's first and the
  // member's second.
  const upload = async (free: number, size: number) => {
    space.mockResolvedValue({ free: free * 2 ** 30, size: size * 2 ** 30 })
    const answers = [await visitor.post(`${fm}/entries/public`, form(png, 'a.png'))]
    answers.push(await owner.post(`${fm}/entries`, form(png, 'a.png')))
    return answers.map(({ status }) => status)
  }
  // On a disk of 20 the limit for visitors lies between 1.8 and 2.2, on one of 1000 between 4.9
  // and 5.1. So 87 of 1000 is enough, though it is less than a tenth.
  expect([await upload(2.2, 20), await upload(87, 1000), await upload(5.1, 1000)]).toEqual(Array(3).fill([200, 200]))
  expect(logged).not.toHaveBeenCalled()
  expect([await upload(1.8, 20), await upload(4.9, 1000)]).toEqual(Array(2).fill([413, 200]))
  expect(logged).toHaveBeenLastCalledWith(expect.stringMatching(/visitors can store nothing .*5\.0 GB .*now 4\.9 GB/))
  // Now members are refused as well: with 0.3 left of 20, and with 0.9 left of 1000.
  expect([await upload(0.3, 20), await upload(0.9, 1000)]).toEqual(Array(2).fill([413, 413]))
  const { token: recaptcha } = (await visitor.post('auth/captcha')).body
  // The disk still counts as full here, and forms of visitors are refused with the same status as
  // uploads.
  expect((await visitor.post('modules/sfs/public/forms/any', { recaptcha })).status).toBe(413)
})

test('what a visitor uploads is for one record alone, hidden until that takes it, and goes with it', async () => {
  const here = await company()
  const { member, visitor } = here
  const karim = await member()
  const upload = async () => (await visitor.post(`${fm}/entries/public`, form(png, 'cv.png'))).body.data
  const letter = (id: number) => ({ type: 'letters', id })
  // Turns the outcome into a word, either taken or the error on files, so that refusals can be
  // compared like results. The third argument replaces parts of the context, such as the member or
  // the user.
  const take = (id: number, file: number, as: object = {}, uploads = {}) =>
    inRequest(here, context => attachFiles({ ...context, ...as }, letter(id), [file], 'files', uploads)).then(
      () => 'taken',
      ({ errors }) => errors.files as string,
    )

  const cv = await upload()
  expect((await karim.get(`${fm}/entries/${cv.id}`)).status).toBe(404)
  // A member, another user, a wrong field and a wrong kind are each refused. None of these tries
  // uses the file up, since it can still be taken below.
  expect(await take(1, cv.id, { member: { id: karim.id }, user: { id: karim.user_id } })).toBe('missing_record')
  expect(await take(1, cv.id, { user: { id: 99 } })).toBe('missing_record')
  expect(await take(1, cv.id, {}, { field: 'form 3' })).toBe('missing_record')
  expect(await take(1, cv.id, {}, { kinds: ['application/pdf'] })).toBe('file_type')
  // Two records ask for the file at the same time. There are two answers and both words must
  // occur, so exactly one record gets it.
  expect(await Promise.all([take(1, cv.id), take(2, cv.id)])).toEqual(
    expect.arrayContaining(['taken', 'missing_record']),
  )

  const forgotten = await upload()
  await inRequest(here, async context => {
    // This makes all files 25 hours old, including the one just taken. Only the other is deleted,
    // because no record holds it.
    await context.db.update(fileEntries).set({ created_at: new Date(Date.now() - 25 * 3600_000) })
    await deleteForgotten(context)
  })
  const shown = async () => [await open(cv.detail.original_url), await open(forgotten.detail.original_url)]
  expect((await shown()).map(({ status }) => status)).toEqual([200, 404])
  // Either letter may have won the file above, so the uploads of both are deleted.
  await inRequest(here, context => deleteUploads(context, 'letters', [1, 2]))
  expect((await shown()).map(({ status }) => status)).toEqual([404, 404])
})

test('a file is changed by its uploader or an admin, an attached one is there for those who see its record', async () => {
  const { owner, member } = await company()
  const [karim, sara, admin] = [
    await member({ apps: ['invoices'] }),
    await member({ apps: ['invoices'] }),
    await member({ keys: ['admin'] }),
  ]
  const upload = async (by: typeof owner, fields = {}) =>
    (await by.post(`${fm}/entries`, form(png, 'a.png', fields))).body.data.id as number
  // Creates a paper for the member and returns the address of its comments, which contains the
  // paper's id and class in base64.
  const thread = async (by: typeof owner) => {
    const paper = { member_id: by.id, client: 'A', total: 1, issued_on: '2026-03-05' }
    return `modules/team/comments/${btoa(`${(await by.post('modules/invoices/papers', paper)).body.data.id}~~Test\\Paper`)}`
  }
  const [loose, contract, logo] = [await upload(karim), await upload(karim), await upload(owner)]
  const signed = await thread(karim)
  await karim.post(signed, { body: 'Signed', files_ids: [contract] })
  await owner.post('modules/settings', { group: 'general', key: 'app_logo', files_ids: [logo] })

  const listed = async (by: typeof owner) => (await by.get(`${fm}/entries`)).body.data.map(({ id }: any) => id)
  // The newest file comes first. The second member lacks the contract, since it hangs on a paper
  // that he cannot see, while the logo belongs to a setting that both see.
  expect([await listed(karim), await listed(sara)]).toEqual([
    [logo, contract, loose],
    [logo, loose],
  ])
  const rename = async (by: typeof owner, id: number) =>
    (await by.put(`${fm}/entries/files/${id}`, { name: 'b' })).status
  expect([await rename(sara, loose), await rename(admin, loose), await rename(karim, loose)]).toEqual([403, 200, 200])
  // A file that the caller cannot see answers 404, as if it did not exist. One that he sees but
  // may not change answers 403.
  expect([await rename(sara, contract), await rename(karim, contract), await rename(sara, logo)]).toEqual([
    404, 200, 403,
  ])
  expect((await sara.delete(`${fm}/entries/${contract}`)).status).toBe(404)
  // If an unseen file could be attached to a record of one's own, one could read it there.
  expect((await sara.post(await thread(sara), { body: 'Mine', files_ids: [contract] })).status).toBe(422)
  expect((await sara.post(await thread(sara), { body: 'Mine', files_ids: [loose] })).status).toBe(200)
  // Attaching somebody else's file to one's own record gives no right to delete it.
  expect((await sara.delete(`${fm}/entries/${loose}`)).status).toBe(403)

  // With of_record, a file is hidden from other members before it is attached, and again after its
  // comment is deleted.
  const letter = await upload(karim, { of_record: '1' })
  const letters = await thread(karim)
  expect([await listed(sara), await listed(karim)]).toEqual([
    expect.not.arrayContaining([letter]),
    expect.arrayContaining([letter]),
  ])
  const { id: comment } = (await karim.post(letters, { body: 'Dismissed', files_ids: [letter] })).body.data
  await karim.delete(`${letters}/${comment}`)
  expect(await listed(sara)).not.toContain(letter)

  // The comment stays when its paper is deleted, but its file hangs on nothing any more.
  const [paper] = atob(signed.split('/').at(-1)!).split('~~')
  expect((await owner.delete(`modules/invoices/papers/${paper}`)).status).toBe(200)
  // The contract was uploaded without of_record, so as a loose file it is visible to all members
  // again.
  expect([await listed(sara), await rename(karim, contract)]).toEqual([expect.arrayContaining([contract]), 200])

  const folder = (await sara.post(`${fm}/entries/folders`, { name: 'Shared' })).body.data.id
  const inside = await upload(karim, { folder_id: String(folder) })
  // Even the member who made the folder cannot delete it while it contains a file that somebody
  // else has uploaded.
  expect((await sara.delete(`${fm}/entries/${folder}`)).status).toBe(403)
  await karim.delete(`${fm}/entries/${inside}`)
  expect((await sara.delete(`${fm}/entries/${folder}`)).status).toBe(200)
})

test('a folder goes without the files that records hold', async () => {
  const { owner } = await company()
  const folder = (await owner.post(`${fm}/entries/folders`, { name: 'Old logos' })).body.data.id
  const upload = async (name: string) =>
    (await owner.post(`${fm}/entries`, form(png, name, { folder_id: String(folder) }))).body.data
  const [logo, draft] = [await upload('logo.png'), await upload('draft.png')]
  await owner.post('modules/settings', { group: 'general', key: 'app_logo', files_ids: [logo.id] })
  await owner.delete(`${fm}/entries/${folder}`)
  // The logo is still held by the setting, so it stays and moves to the top level. The draft is
  // deleted with the folder.
  expect((await owner.get(`${fm}/entries`)).body.data).toMatchObject([{ id: logo.id, folder_id: null }])
  const addresses = [logo, draft].map(({ detail }) => open(detail.original_url))
  expect((await Promise.all(addresses)).map(({ status }) => status)).toEqual([200, 404])
})

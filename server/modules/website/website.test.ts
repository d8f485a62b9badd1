/*
 * Tests the endpoints of website pages and menus by real requests and their answers. Every test
 * starts with a company of its own, so slugs, menu trees and the main page of one test cannot
 * disturb another. Most steps depend on the ones before them, because they read back what an
 * earlier request stored or refused. The last test repeats the same reads and changes for three
 * members with different rights.
 */
import { expect, test } from 'vitest'
import { company } from '../../testing/suite'

const pages = 'modules/web/pages'
const menus = 'modules/web/menus'

/**
 * Titles are required in both languages, so the English one stands in when a test does not care
 * about the Arabic one.
 */
const titled = (en: string, ar = en) => ({ translations: { en: { title: en }, ar: { title: ar } } })
/**
 * Marked as external so that no page is needed; an item that is not external and names no page is
 * refused with 422.
 */
const labelled = (label: string) => ({ translations: { en: { label }, ar: { label } }, is_external: true })

test('settings and content are saved in turns, and neither touches the other', async () => {
  const { owner } = await company()
  const about = {
    title: 'About',
    seo: { keywords: { name: 'keywords', content: 'desks' }, author: { name: 'author', content: 'Mona' } },
  }
  const page = { slug: 'about', is_main: true, translations: { en: about, ar: { title: 'من نحن' } } }
  const { id } = (await owner.post(pages, page)).body.data
  const read = async () => (await owner.get(`${pages}/${id}`)).body.data
  // The id in the body is a text such as "5/content", and the answer must still carry the page's
  // own numeric id.
  const publish = (body: object) => owner.put(`${pages}/${id}/content`, { id: `${id}/content`, ...body })

  // A page that was never published reads as empty content at version 0. The style sheet is sent
  // as style but read as custom_style.
  expect(await read()).toMatchObject({ view: '', custom_style: '', content_version: 0 })
  const texts = { en: { 'm-1': 'Hello' }, ar: { 'm-1': 'مرحبا' } }
  const first = await publish({
    view: '<p dpb-i18n-id="m-1">Hello</p>',
    style: 'p{}',
    translations: JSON.stringify(texts),
  })
  expect(first.body.data).toEqual({ id, content_version: 1 })
  // Spreading titled() replaces the translations as a whole, so no seo is sent here. The English
  // seo must survive all the same, as must the view, style and texts.
  await owner.put(`${pages}/${id}`, { ...page, ...titled('About us', 'عن الشركة'), published: false })

  const { translations, ...rest } = await read()
  expect(rest).toMatchObject({ view: '<p dpb-i18n-id="m-1">Hello</p>', custom_style: 'p{}', published: false })
  expect(translations).toEqual([
    { locale: 'en', title: 'About us', seo: about.seo, content: JSON.stringify(texts.en) },
    { locale: 'ar', title: 'عن الشركة', seo: {}, content: JSON.stringify(texts.ar) },
  ])
  // toEqual ignores the order of keys, so the order of the seo entries needs a check of its own.
  expect(Object.keys(translations[0].seo)).toEqual(['keywords', 'author'])
  // The search text occurs only in the Arabic title, yet the row's title is the English one: the
  // search covers both languages and the answer uses the caller's.
  const [row] = (await owner.get(`${pages}?search=${encodeURIComponent('عن')}`)).body.data
  expect(row).toMatchObject({ id, title: 'About us' })
  // The row and its first translation are merged so that one check covers the keys of both. Lists
  // must not carry the large content.
  expect(Object.keys({ ...row, ...row.translations[0] })).not.toContain('view')
  expect(row.translations[0]).not.toHaveProperty('content')
})

test('what another has published is not replaced unless somebody says so', async () => {
  const { owner } = await company()
  const { id } = (await owner.post(pages, titled('Home'))).body.data
  const publish = async (view: string, content_version?: number) =>
    (await owner.put(`${pages}/${id}/content`, { view, content_version })).status
  // The requests run one after another. The first names version 0 and makes it 1, the second still
  // names 0 and gets 409, the third names 1 and makes it 2, and the fourth names none and replaces
  // whatever is there, which gives 3.
  expect([await publish('a', 0), await publish('b', 0), await publish('c', 1), await publish('d')]).toEqual([
    200, 409, 200, 200,
  ])
  expect((await owner.get(`${pages}/${id}`)).body.data).toMatchObject({ view: 'd', content_version: 3 })
})

test('nothing that could run is stored, and what cannot be read replaces nothing', async () => {
  const { owner } = await company()
  const { id } = (await owner.post(pages, titled('Home'))).body.data
  const publish = (body: object) => owner.put(`${pages}/${id}/content`, body)
  // Each key is the markup that is sent and each value what must be stored for it. The tab within
  // the scheme matters because browsers drop tabs from addresses and would still run the link.
  const hostile = {
    '<p onclick="f()">a</p><script>f()</script>': '<p>a</p>',
    '<a href="java\tscript:f()">b</a>': '<a>b</a>',
    '<svg><a xlink:href="javascript:f()">c</a></svg>': '<svg><a>c</a></svg>',
    '<iframe srcdoc="<script>f()</script>"></iframe>': '<iframe></iframe>',
  }
  const given = Object.keys(hostile)
  // Spreading the list gives an object with the keys 0 to 3, so the same fragments also serve as
  // Arabic texts by element id.
  await publish({ view: given.join(''), translations: JSON.stringify({ ar: { ...given } }) })
  const { view, translations } = (await owner.get(`${pages}/${id}`)).body.data
  expect(view).toBe(Object.values(hostile).join(''))
  expect(JSON.parse(translations[1].content)).toEqual({ ...Object.values(hostile) })

  // An HTML parser reopens unclosed formatting elements in each new paragraph. 400 open b elements
  // and 400 paragraphs make about 160,000 elements from a few kilobytes. The ids differ because
  // the parser keeps no more than three identical ones open.
  const swelling = `<p>${Array.from({ length: 400 }, (_, at) => `<b id=${at}>`).join('')}${'<p>x'.repeat(400)}`
  const refused: [object, number, string?][] = [
    [{ style: 'p{} </style><script>f()</script>' }, 422, 'style'],
    [{ translations: '{"en": {' }, 422, 'translations'],
    [{ translations: { en: { a: 1 } } }, 422, 'translations'],
    [{ view: null }, 422, 'view'],
    [{ view: swelling }, 413],
  ]
  // The status and the names of all refused fields are compared together, so an additional error
  // fails as well. An entry without a field expects no field errors.
  for (const [body, status, field] of refused) {
    const answer = await publish(body)
    expect([answer.status, ...Object.keys(answer.body.errors)]).toEqual([status, ...(field ? [field] : [])])
  }
  // Still version 1 with the first view: none of the five refused requests counted or left
  // anything behind.
  expect((await owner.get(`${pages}/${id}`)).body.data).toMatchObject({ view, content_version: 1 })
})

test('one page is the main one, and no two have the same slug', async () => {
  const { owner } = await company()
  const add = async (title: string, more: object) => (await owner.post(pages, { ...titled(title), ...more })).body
  await add('Old', { is_main: true, slug: 'home' })
  // Takes the role of main page from Old. Its empty slug is stored as null, which is why Other can
  // have an empty one too.
  await add('New', { is_main: true, slug: '' })
  await add('Other', { slug: '' })
  const rows = (await owner.get(pages)).body.data
  expect(rows.map(({ title, is_main, slug }: any) => [title, is_main, slug])).toEqual([
    ['Other', false, null],
    ['New', true, null],
    ['Old', false, 'home'],
  ])
  // A slug that is taken, then slugs that would not stay one plain part of an address. The slug is
  // part of the comparison so that a failure shows which one it was.
  for (const slug of ['home', 'a/b', 'a b', '..', 'a?b', 'a#b'])
    expect([slug, ...Object.keys((await add('Third', { slug })).errors)]).toEqual([slug, 'slug'])
  expect(Object.keys((await owner.post(pages, { translations: { en: { title: 'x' } } })).body.errors)).toEqual([
    'translations.ar.title',
  ])
})

test('the menu is a tree: nothing hangs below itself, and what hung below a deleted item moves up', async () => {
  const { owner } = await company()
  const add = async (label: string, more = {}) =>
    (await owner.post(menus, { ...labelled(label), ...more })).body.data.id
  // About is made later but keeps the default order 0, so it comes before Shop with its order 1.
  const [shop, about] = [await add('Shop', { order: 1 }), await add('About')]
  const desks = await add('Desks', { parent_id: shop })
  const oak = await add('Oak', { parent_id: desks })
  // An item without children becomes its label, one with children a pair: Shop above Desks gives
  // ['Shop', ['Desks']].
  const shape = (items: any[]): unknown =>
    items.map(({ label, children }) => (children ? [label, shape(children)] : label))
  const shown = async () => shape((await owner.get(menus)).body.data)

  expect(await shown()).toEqual(['About', ['Shop', [['Desks', ['Oak']]]]])
  // The item itself and an item two levels below it: either parent would close a circle that no
  // longer hangs on the tree.
  for (const parent_id of [shop, oak])
    expect(Object.keys((await owner.put(`${menus}/${shop}`, { parent_id })).body.errors)).toEqual(['parent_id'])
  await owner.delete(`${menus}/${desks}`)
  expect(await shown()).toEqual(['About', ['Shop', ['Oak']]])

  const tried = [
    'javascript:f()',
    ' java\tscript:f()',
    'data:text/html,x',
    'https://x.example',
    'mailto:a@x.example',
    '/a',
  ]
  // The first three are refused for their scheme, even behind a space or with a tab inside; web,
  // mail and local addresses pass.
  const answers = await Promise.all(tried.map(external_link => owner.put(`${menus}/${about}`, { external_link })))
  expect(answers.map(({ status }) => status)).toEqual([422, 422, 422, 200, 200, 200])
})

test('a page to which the menu leads stays', async () => {
  const { owner } = await company()
  const { id: page_id } = (await owner.post(pages, titled('Products', 'المنتجات'))).body.data
  expect((await owner.post(menus, { ...labelled('Shop'), is_external: false })).status).toBe(422)
  const item = (await owner.post(menus, { ...labelled('Shop'), is_external: false, page_id })).body.data
  expect(item.page).toEqual({ id: page_id, title: 'Products' })
  expect((await owner.delete(`${pages}/${page_id}`)).status).toBe(409)
  // Once the item is external it no longer holds the page, so the same deletion that got 409 now
  // succeeds.
  await owner.put(`${menus}/${item.id}`, { is_external: true, external_link: 'https://x.example' })
  expect((await owner.delete(`${pages}/${page_id}`)).status).toBe(200)
})

test('members of the app read the site, and only who may customize it changes it', async () => {
  const { owner, member } = await company()
  const { id } = (await owner.post(pages, titled('Home'))).body.data
  const reader = await member({ apps: ['web'] })
  // Has the right to customize but not the app, so even reading is refused.
  const stranger = await member({ apps: ['crm'], keys: ['web_customize_website'] })
  const editor = await member({ apps: ['web'], keys: ['web_customize_website'] })
  const reads = [pages, `${pages}/${id}`, menus]
  // Functions, so that each request starts only when its turn comes. The deletion stands last
  // because two of the changes before it need the page.
  const changes = (who: typeof reader) => [
    () => who.post(pages, titled('Other')),
    () => who.put(`${pages}/${id}`, { published: false }),
    () => who.put(`${pages}/${id}/content`, { view: '' }),
    () => who.post(menus, labelled('Blog')),
    () => who.delete(`${pages}/${id}`),
  ]
  const answers = async (who: typeof reader) => {
    // Sets merge equal statuses. [200, 403] therefore means that every read gave 200 and every
    // change 403; a single deviating answer would make the list longer.
    const statuses = { read: new Set<number>(), changed: new Set<number>() }
    for (const path of reads) statuses.read.add((await who.get(path)).status)
    for (const change of changes(who)) statuses.changed.add((await change()).status)
    return [...statuses.read, ...statuses.changed]
  }
  // The editor must come last, because his changes succeed and delete the page that the other two
  // ask for.
  expect([await answers(reader), await answers(stranger), await answers(editor)]).toEqual([
    [200, 403],
    [403, 403],
    [200, 200],
  ])
})

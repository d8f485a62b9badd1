/*
 * Follows template tags from the catalogues through writing, reading and merging to the printed
 * HTML. Most merging tests go through `merged`, which parses the result again as a browser would,
 * so they see the final structure and not the one built in memory. Messages and server answers are
 * set up before each test, and tests that need a failing picture or another language change that
 * for themselves.
 */
import dayjs from 'dayjs'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { addMessages, inEachLanguage, locale } from '@/core/i18n'
import { platform } from '@/core/platform'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { contractTemplateVariables } from './contract-variables'
import { contractFamily, printableFamily } from './family'
import { mergeTemplate } from './merge'
import { getPrintableTemplateVariables } from './quotation-variables'
import { decodeOptions, encodeOptions, readTag, readVariable, separateParagraphs, tagHtml } from './tags'

// The real sanitizer needs a browser. The browser test for printing covers it.
vi.mock('@/core/helpers/html', () => ({ sanitizeHtml: async (html: string) => html }))

// Only these few English messages are added by hand. A key without a message comes out as the key
// itself, which the table test relies on for `shared.image`.
beforeEach(() => {
  fakeServer()
  addMessages('en', { shared: { name: 'Name', index: 'No.' }, real_estates: { villa: 'Villa' }, crm: { code: 'Code' } })
})

/**
 * `tagHtml` puts a blank after each tag. It is trimmed so that the text comparisons see only the
 * value.
 */
const tag = (path: string, datatype?: string, options?: object) =>
  tagHtml({ path, datatype, options }, printableFamily).trim()
const contractTag = (variable: string) => tagHtml(readVariable(variable), contractFamily).trim()
const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body
const merged = async (content: string, record: object | null, family = printableFamily) =>
  parse(await mergeTemplate({ content }, record, family))

test('the catalogues offer every value once, and the columns and fields of the tenant last', () => {
  const variables = getPrintableTemplateVariables([{ id: 7, name: 'Colour' }])
  // 55 paths and the table of items. A path listed twice would make the set smaller than the list.
  expect(variables).toHaveLength(56)
  expect(new Set(variables.map(({ path }) => path)).size).toBe(56)
  const { params, active_params } = variables.at(-1)!.options!
  // The 14 usual columns and the tenant's one make 15. The new column is offered but not ticked,
  // so 6 stay active.
  expect([params!.length, params!.at(-1), active_params!.length]).toEqual([15, 'Colour~~~extra_data~~~7', 6])

  const contract = contractTemplateVariables([{ id: 3, name: { ar: 'اللون' } }])
  // 2 plain paths, 21 of the customer, the array of items, 8 of the unit, 2 tables and 1 tenant
  // field.
  expect(contract).toHaveLength(35)
  expect(contract.at(-1)).toBe('custom.field_3~~string~~{"label":"UNKNOWN"}')
})

test('a tag keeps its options through writing and reading, in any language', () => {
  // The label contains the separator `~~` itself, so the parts after the second one must be joined
  // again before the JSON is read. Its Arabic letters would make `btoa` throw without the URI
  // encoding. Only `type` has options of its own, so `code` gets no entry in `columnOptions`.
  const options = { label: 'اللون ~~ & "x"', params: ['type|{"translate": "real_estates."}', 'code'] }
  const element = parse(contractTag(`items~~table~~${JSON.stringify(options)}`)).firstElementChild!
  expect(element.className).toBe('cctv tmce-ac-tag mceNonEditable')
  expect(element.textContent).toBe(options.label)
  expect(readTag(element, contractFamily)).toEqual({
    path: 'items',
    type: 'table',
    options,
    columnOptions: new Map([['type', { translate: 'real_estates.' }]]),
  })
  expect(encodeOptions({})).toBe('JTdCJTdE')
  // A lone `%` is a broken escape, on which `decodeURIComponent` throws. Unreadable options give
  // undefined instead of stopping the merge.
  expect([decodeOptions('nonsense'), decodeOptions(btoa('%')), decodeOptions(null)]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

// In the second case the break inside `<b>` splits the bold part too, and each half keeps its own
// `<b>`. In the third, a break at the end opens no new line. The table cell holds no paragraph, so
// the given text is returned untouched, even with its `<br />`.
test.each([
  ['<p>one<br>two</p>', '<p>one</p><p>two</p>'],
  [
    '<p style="color: red">one<br><br><b>two<br>three</b></p>',
    '<p style="color: red">one</p><p style="color: red"><br></p><p style="color: red"><b>two</b></p><p style="color: red"><b>three</b></p>',
  ],
  ['<p>one</p><p><br></p><p>two<br></p>', '<p>one</p><p><br></p><p>two<br></p>'],
  [
    '<table><tbody><tr><td>one<br />two</td></tr></tbody></table>',
    '<table><tbody><tr><td>one<br />two</td></tr></tbody></table>',
  ],
])('lines of %s become paragraphs, once', (given, expected) => {
  expect(separateParagraphs(given)).toBe(expected)
  expect(separateParagraphs(expected)).toBe(expected)
})

test('values come in as text, formatted by their type', async () => {
  const due = '2025-03-05T10:30:00.000Z'
  const body = await merged(
    [
      `<p id="note">${tag('notes.en')}</p><p id="date">${tag('due', 'datetime')}</p><p id="none">${tag('a.b', 'date')}</p>`,
      `<p id="first">${tag('units.[0].type', 'text', { translate: 'real_estates.' })}</p>`,
      `<p id="names">${tag('units')}</p><p id="file">x${tag('signature', 'file')}</p><p id="open">${tag('')}</p>`,
      `<p id="odd">${tag('due', 'text', { params: 5 })}</p>`,
    ].join(''),
    { notes: { en: '<img src=x onerror=alert(1)>' }, due, units: [{ type: 'villa', name: 'A' }, { name: 'B' }] },
  )
  const text = (id: string) => body.querySelector(`#${id}`)!.textContent
  // The sanitizer is replaced in these tests, so the markup stays harmless text only because the
  // merge sets it as text content.
  expect(text('note')).toBe('<img src=x onerror=alert(1)>')
  expect(text('date')).toBe(dayjs(due).format('YYYY/MM/DD hh:mm A'))
  // A missing value gives an empty text, an array outside a table gives its names, and a file
  // without a picture is removed while the `x` beside it stays.
  expect([text('none'), text('first'), text('names'), text('file')]).toEqual(['', 'Villa', 'A, B', 'x'])
  // `params` is not an array here. It is read as no columns, and the value is still filled in.
  expect(text('odd')).toBe(due)
  // A tag without a path is left in place.
  expect(body.querySelector('#open [data-path]')).not.toBeNull()

  const lines = await merged(`<p style="color: red">${tag('notes')}</p>`, { notes: 'one\r\n\r\ntwo' })
  expect(lines.querySelectorAll('p > br')).toHaveLength(1)
  // The new paragraphs are put inside the old one, which HTML does not allow. Parsing closes the
  // outer paragraph early and leaves empty ones, so empty texts are filtered out.
  expect([...lines.querySelectorAll('p')].map(line => line.textContent).filter(Boolean)).toEqual(['one', 'two'])
  // Contracts are not `rich`, so their text keeps its line break within one element.
  expect((await merged(`<p>${contractTag('notes')}</p>`, { notes: 'one\ntwo' }, contractFamily)).textContent).toBe(
    'one\ntwo',
  )
})

test('a table shows the chosen columns; a picture that cannot be read leaves its cell empty', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(platform, 'downloadBlob').mockRejectedValue(new Error('gone'))
  fakeServer({
    'GET modules/common/fm/view/a': () => {
      throw failure(404)
    },
  })
  // The picture and the number come first and the tenant's columns last, whatever the order here.
  // `note` exists only in the second item but still gets a cell in both rows.
  const options = {
    active_params: ['name', 'index', 'Colour~~~extra~~~7', 'image', 'note'],
    style: { header_bg_color: '#ff0000' },
  }
  const items = [
    { name: 'Pipe', item: { files: [{ slug: 'a' }] } },
    { name: '<b>Rod</b>', extra: { 7: 'red' }, note: 'n' },
  ]
  const body = await merged(`${tag('signature', 'file')}<div>${tag('items', 'table', options)}</div>`, {
    items,
    files: [{ collection: 'signature', detail: { original_url: '/gone.png' } }],
  })
  const cells = [...body.querySelectorAll('tr')].map(row => [...row.children].map(cell => cell.textContent))
  expect(cells).toEqual([
    ['shared.image', 'No.', 'Name', 'shared.note', 'Colour'],
    ['', '1', 'Pipe', '', ''],
    ['', '2', '<b>Rod</b>', 'n', 'red'],
  ])
  expect(body.querySelector('th')!.getAttribute('style')).toContain('#ff0000')
})

test('a contract is in the language of its template, whoever prints it', async () => {
  // Without `active_params`, the keys in `params` decide which columns are shown.
  const table = contractTag(`items~~table~~${JSON.stringify({ params: ['code'] })}`)
  const record = { type: inEachLanguage('crm.code'), items: [{ code: 'L-1' }] }
  // The locale is shared by all tests in this file, so it is set back even if an expectation
  // fails.
  onTestFinished(() => void (locale.value = 'en'))
  locale.value = 'ar'
  const print = async (heading: string) =>
    (await merged(`<p>${heading} ${contractTag('type')}</p>${table}`, record, contractFamily)).textContent
  // The page is in Arabic, but the Latin letters of the heading decide. Both the value of `type`
  // and the table's column heading must follow, hence two matches.
  expect(await print('Contract')).toMatch(/Code.*Code/s)
  expect(await print('عقد')).toMatch(/الكود.*الكود/s)
})

/*
 * Prints documents to in-memory PDFs and checks what reaches the page, not the bytes of the file.
 * A spy on the `text` method of jsPDF records strings, positions and page numbers, then lets the
 * real drawing go on, so page breaks and fonts are real. The first tests use the writer alone:
 * text blocks, mirrored Arabic pages and the handover of the file. The later ones run the template
 * modules found by a glob with the sample documents, in a chain from `sampleOf` through `print` to
 * the recorded strings. The writer has to be watched before a template gets it, or its text goes
 * unrecorded.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isolated, loadMessages, switchLocale, t, type Locale } from '@/core/i18n'
import { platform } from '@/core/platform'
import { newPdfDocument, type PdfDocumentHelper } from './pdf-document'
import type { PrintDocumentData, TemplateSetup } from './print-document'
import { sampleDocument, sampleOrder, sampleQuotation, sampleReceipt, sampleTransaction } from './samples'

// Both languages are loaded up front because tests switch between them without waiting. English is
// set again each time, so a test that ends in Arabic does not change the labels that the next one
// looks for.
beforeEach(async () => {
  setActivePinia(createPinia())
  await Promise.all([loadMessages('en', 'apps'), loadMessages('ar', 'apps')])
  switchLocale('en')
})
// Gives `console.error` and `platform.openFile` back to later tests. The spies on `text` sit on
// one PDF each and go away with it.
afterEach(() => vi.restoreAllMocks())

interface Drawn {
  text: string
  x: number
  y: number
  align?: string
  page: number
}

/**
 * One decimal is enough to tell positions apart and hides floating point noise, so they can be
 * compared with plain equality.
 */
const rounded = (value: number) => Math.round(value * 10) / 10

/** Collects every line as it is read, with its position. Fails if the font lacks a letter. */
const watch = ({ pdfDoc }: PdfDocumentHelper) => {
  const drawn: Drawn[] = []
  // Taken before the spy replaces the method. Otherwise the mock would call itself without end.
  const draw = pdfDoc.text.bind(pdfDoc)
  vi.spyOn(pdfDoc, 'text').mockImplementation((given, x, y, options, transform) => {
    // Read anew at each call, because the selected font and style change while a document is
    // drawn.
    const { metadata } = pdfDoc.getFont()
    // jsPDF accepts one string or an array of them. Strings of an array are recorded one by one,
    // but all with the x and y of the call.
    for (const text of [given].flat()) {
      const missing = [...text].filter(letter => letter !== '\n' && !metadata.characterToGlyph(letter.charCodeAt(0)))
      expect(missing).toEqual([])
      const { pageNumber: page } = pdfDoc.getCurrentPageInfo()
      // NFKC turns shaped Arabic letters back into the basic ones and no-break spaces into normal
      // ones, so tests can compare with text as it is typed.
      drawn.push({ text: text.normalize('NFKC'), x: rounded(x), y: rounded(y), align: options?.align, page })
    }
    return draw(given, x, y, options, transform)
  })
  return drawn
}

const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`).join('\n')

// The page ends at 842 and a single line takes 13.8: from 828.2 it ends at exactly 842 and stays,
// from 829.2 it would end at 843 and goes to 33.5 on the next page. A block that is split steps by
// 13, so after 818 and 831 the next line would be at 844 and moves over too.
test.each([
  { text: 'a\tb', y: 100, at: [[20, 100]], end: 113.8, pages: 1 },
  { text: 'ends on the edge', y: 828.2, at: [[20, 828.2]], end: 842, pages: 1 },
  { text: 'ends below it', y: 829.2, at: [[20, 33.5]], end: 33.5, pages: 2 },
  {
    text: lines(3),
    y: 805,
    at: [
      [20, 818],
      [20, 831],
      [20, 33.5],
    ],
    end: 33.5,
    pages: 2,
  },
  {
    text: lines(4),
    y: 805,
    at: [
      [20, 818],
      [20, 831],
      [20, 33.5],
      [20, 46],
    ],
    end: 46,
    pages: 2,
  },
])('a text block from $y on ends at $end on page $pages', ({ text, y, at, end, pages }) => {
  const writer = newPdfDocument()
  const drawn = watch(writer)
  writer.addTextBlock(text, 20, y)
  expect(drawn.map(({ x, y }) => [x, y])).toEqual(at)
  expect(drawn[0].text).not.toContain('\t')
  expect(writer.pdfDocLastYPos.value).toBeCloseTo(end)
  expect(writer.pdfDoc.getNumberOfPages()).toBe(pages)
  writer.clear()
  expect(writer.pdfDocLastYPos.value).toBe(0)
})

test('an Arabic page is mirrored, and keeps phone numbers and amounts as they are', () => {
  switchLocale('ar')
  const writer = newPdfDocument()
  const drawn = watch(writer)
  const glyphs: string[] = []
  // The spy sees text in reading order. This event shows it in the order in which it stands on the
  // page from left to right, which is what the expected strings below spell.
  const keep = ({ text }: { text: string[] }) => void glyphs.push(text.flat().join('').normalize('NFKC'))
  writer.pdfDoc.internal.events.subscribe('preProcessText', keep)
  writer.addText('الهاتف: +20 2 3760 0142 (منزل)', 20, 50)
  writer.addText('+20 2 3760 0142', 20, 70, { align: 'left' })
  writer.addText('مجموع 1,250.75 EGP', 20, 90)
  writer.addText('فاتورة #1042', 20, 95)
  writer.addText('فاتورة #1/110', 20, 95)
  writer.addText('2026/05/14 09:30 ص', 20, 98)
  writer.addText(`فاتورة ${isolated('1-52')}`, 20, 98)
  writer.addText('رقم 318-442-907 رصيد -250 EGP', 20, 99)
  writer.addText('ورق A4 80 جم', 20, 99)
  writer.addTable({ startY: 100, head: [['#', 'Item', 'Qty']], styles: { font: 'Default' } })

  expect(drawn.slice(0, 2)).toMatchObject([
    { x: 575, y: 50, align: 'right' },
    { x: 575, y: 70, align: 'left' },
  ])
  // Arabic words are expected with their letters reversed, since they are listed from left to
  // right. Numbers, dates and Latin words must keep their own order inside the line.
  const reversed = (text: string) => [...text].reverse().join('')
  expect(glyphs).toEqual([
    `(${reversed('منزل')}) +20 2 3760 0142 :${reversed('الهاتف')}`,
    '+20 2 3760 0142',
    `1,250.75 EGP ${reversed('مجموع')}`,
    `#1042 ${reversed('فاتورة')}`,
    `#1/110 ${reversed('فاتورة')}`,
    'ص 09:30 2026/05/14',
    `1-52 ${reversed('فاتورة')}`,
    `-250 EGP ${reversed('رصيد')} 318-442-907 ${reversed('رقم')}`,
    `${reversed('جم')} A4 80 ${reversed('ورق')}`,
    'Qty',
    'Item',
    '#',
  ])
  // The nine `addText` calls come first, so the rest are table cells. Their x grows while the
  // headings come as Qty, Item, #, which puts the first column at the right.
  const cells = drawn.slice(9)
  expect(cells.map(({ x }) => x)).toEqual(cells.map(({ x }) => x).sort((a, b) => a - b))
})

test('a finished document is handed over under its name', async () => {
  const openFile = vi.spyOn(platform, 'openFile').mockResolvedValue(true)
  const writer = newPdfDocument()
  await writer.exportOutput()
  await writer.exportOutput('report 2026/05')
  // A call without a name gets the default one. The slash in the second name must become a hyphen,
  // as it would separate folders in a path.
  expect(openFile.mock.calls.map(([, name]) => name)).toEqual(['pdf-render.pdf', 'report 2026-05.pdf'])
  expect(await openFile.mock.calls[0][0]).toMatchObject({ type: 'application/pdf' })
})

/**
 * Loaded eagerly because `test.each` needs the list while tests are being collected. A new module
 * that matches the pattern joins the loops below by itself and must export `templateSetup`.
 */
const modules = import.meta.glob<{ templateSetup: TemplateSetup<any> }>('./templates/*-template*.ts', { eager: true })
const templates = Object.entries(modules).map(([path, { templateSetup }]) => ({
  name: path.replace(/.*\/|\.ts$/g, ''),
  templateSetup,
}))
const templateOf = (name: string) => templates.find(template => template.name === name)!.templateSetup

/**
 * The start of the file name decides which data a template gets. Names without a known start get
 * the plain document, so a template with another data shape needs its own case here. Cash receipts
 * have no lines and ignore `count`.
 */
const sampleOf = (name: string, language: Locale, count: number) => {
  if (name.startsWith('cash')) return sampleReceipt(language)
  if (name.startsWith('transaction')) return sampleTransaction(language, count)
  if (name.startsWith('quotation')) return sampleQuotation(language, count)
  return name.startsWith('sales') ? sampleOrder(language, count) : sampleDocument(language, count)
}

const print = async (template: TemplateSetup<any>, data: unknown) => {
  const writer = newPdfDocument()
  const drawn = watch(writer)
  const texts = { title: 'Title', subtitle: 'Subtitle' }
  await template(writer, t, data, texts, { primaryColor: '#2563eb' }).setupDocument()
  return { drawn: drawn.map(({ text }) => text), pages: writer.pdfDoc.getNumberOfPages() }
}

test.each((['en', 'ar'] as const).flatMap(language => templates.map(template => ({ ...template, language }))))(
  '$name prints in "$language"',
  async ({ name, templateSetup, language }) => {
    switchLocale(language)
    const short = sampleOf(name, language, 3)
    const { drawn, pages } = await print(templateSetup, short)
    expect(pages).toBe(1)
    // Long names are wrapped over several drawn lines. Joining them with single spaces lets a
    // wrapped name still be found.
    const text = drawn.join(' ').replace(/\s+/g, ' ')
    // Receipts and stock transactions do not have all of these fields. Those that are undefined
    // are skipped below.
    const { items = [], ...fields } = short as PrintDocumentData
    for (const expected of [fields.clientName, fields.total, fields.date, ...items.map(item => item.name)])
      if (expected) expect(text).toContain(expected)

    if (name.startsWith('cash')) return
    const long = await print(templateSetup, sampleOf(name, language, 60))
    const head = t(name.startsWith('transaction') ? 'shared.code' : 'shared.price')
    expect(long.pages).toBeGreaterThan(1)
    // The last page may contain only the totals.
    const heads = long.drawn.filter(line => line === head).length
    // The table heading must be repeated on each page with lines: 4 pages need 4 headings, or 3 if
    // the last has just totals. Names with "receipt" or "pos" are exempt.
    if (!/receipt|pos/.test(name)) expect([long.pages - 1, long.pages]).toContain(heads)
  },
)

test('totals stand on one page, however far down the lines reach', async () => {
  const apart = []
  // One item grows by a line at a time, which pushes the totals down in small steps past the page
  // edge. Line counts that split them are collected, so a failure lists them all.
  for (let lines = 20; lines < 60; lines++) {
    const writer = newPdfDocument()
    const drawn = watch(writer)
    const quotation = { ...sampleQuotation('en', 1), items: [{ name: 'line\n'.repeat(lines) }] }
    await templateOf('quotation-template-1')(writer, t, quotation).setupDocument()
    const pageOf = (label: string) => drawn.findLast(({ text }) => text === label)!.page
    if (pageOf('Items Total') !== pageOf('Total')) apart.push(lines)
  }
  expect(apart).toEqual([])
})

test.each(templates.filter(({ name }) => !/cash|transaction/.test(name)))(
  '$name draws nothing for what a document lacks',
  async ({ templateSetup }) => {
    const { drawn } = await print(templateSetup, { items: [{}] })
    expect(drawn.join()).not.toMatch(/undefined|NaN|Tax No/)
  },
)

test.each(templates.filter(({ name }) => name.startsWith('sales-order')))(
  '$name shows the tax that is withheld, without which its total does not add up',
  async ({ templateSetup }) => {
    const extra = { adjustments: [{ label: 'Withheld', value: '- 6 EGP' }] }
    expect((await print(templateSetup, sampleDocument('en', 1, { extra }))).drawn.join(' ')).toMatch(
      /Withheld:? - 6 EGP/,
    )
  },
)

test.each([
  'invoice-template',
  'invoice-template-18',
  'invoice-template-receipt',
  'pms-invoice-template-1',
  'quotation-template-2',
])('%s stands below the picture at the top', async name => {
  const writer = newPdfDocument({ defaults: { padding: { top: 80 } } })
  const drawn = watch(writer)
  await templateOf(name)(writer, t, sampleOf(name, 'en', 60)).setupDocument()
  // The smallest y of all pages is compared, so with 60 lines the space must be kept on later
  // pages too.
  expect(Math.min(...drawn.map(({ y }) => y))).toBeGreaterThan(80)
})

// `changes` replace whole fields of the sample, so an `extra` given here is the complete one. The
// cases cover, among others, an empty translation that must also hide its heading, a text with
// leading zeros, a quantity of 0, and quantities as number and text that add up: 3 + '4.5' = 7.5.
test.each<{ name: string; changes: PrintDocumentData; shown?: string[]; hidden?: string[] }>([
  { name: 'invoice-template-1', changes: {}, shown: ['Discount (5%)', 'Tax %', 'Discount %', 'Terms'] },
  {
    name: 'invoice-template-1',
    changes: { discountType: 'flat_rate', taxType: undefined, terms: '{"en": "", "ar": "شروط"}' },
    shown: ['Discount', 'Discount Amount', 'Tax'],
    hidden: ['Discount %', 'Tax %', 'Terms'],
  },
  {
    name: 'invoice-template',
    changes: { discountType: 'no', extra: { hideItemTax: true, signature_text: 'K. Adel' }, terms: '0042' },
    shown: ['K. Adel', '0042', 'Tax'],
    hidden: ['Discount', 'Discount Amount', 'Tax Amount'],
  },
  {
    name: 'invoice-template-1',
    changes: { extra: { itemsTotal: '1,111 EGP' } },
    shown: ['Items Total', '1,111 EGP', 'Subtotal'],
  },
  {
    name: 'pms-invoice-template-1',
    changes: { items: [{ qty: 3 }, { qty: '4.5' }] },
    shown: ['Number of Items', '7.5'],
  },
  {
    name: 'invoice-template',
    changes: { items: [{ name: 'x'.repeat(120), description: 'pasted\ttext', qty: 0, price: '1,234,567.89 EGP' }] },
    shown: ['pasted text', '0', '1,234,567.89 EGP', 'Price', 'Amount'],
  },
  {
    name: 'quotation-template-1',
    changes: { extra: { hideTotals: true } },
    shown: ['Terms'],
    hidden: ['Subtotal', 'Tax Amount', 'Discount Amount', 'Description'],
  },
  {
    name: 'sales-order-template-1',
    changes: { extra: { collection: '5 EGP' }, notes: { en: 'Note' } },
    hidden: ['Collection: 5 EGP', 'Notes', 'Note'],
  },
  { name: 'invoice-template-18', changes: { items: undefined, logo: 'data:image/png;base64,eA==' }, shown: ['Item'] },
])('$name with $changes', async ({ name, changes, shown = [], hidden = [] }) => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { drawn } = await print(templateOf(name), sampleDocument('en', 2, changes))
  // Compares whole drawn strings, not parts: 'Tax' is not satisfied by 'Tax Amount', and a hidden
  // 'Discount' does not forbid 'Discount (5%)'.
  expect(drawn).toEqual(expect.arrayContaining(shown))
  expect(drawn.filter(text => hidden.includes(text))).toEqual([])
  // The unreadable logo must be logged once while the rest is still drawn. In the other cases any
  // logged error fails the test.
  expect(logged.mock.calls.map(([message]) => message)).toEqual(changes.logo ? ['FAILED TO PRINT LOGO'] : [])
})

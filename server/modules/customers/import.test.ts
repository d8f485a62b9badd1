/*
 * Checks how customers and their branches get in and out through spreadsheets. `prepared` makes a
 * company with the category, area and own field that the `lotus` row names, and `finishedOrder`
 * places an export and waits for its file. The tests cover faults per row, an export read back by
 * another company, the splitting of phone cells, who may have a file and for how long, and the
 * company's own requirements. Rows are numbered as in the sheet, with the headings as row 1, and
 * one faulty row keeps the whole file from being stored.
 */
import { modelClass } from '@contract/models'
import { readSheet } from 'read-excel-file/node'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Caller } from '../../testing/company'
import { upload } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { contactsIn } from './contact-cells'

const at = 'modules/common/resources/customers'
const orders = 'modules/common/core/export-orders'

/**
 * Each call makes a company of its own, whose ids need not match those of another. That is why the
 * key of the own field is returned rather than written down in the tests.
 */
const prepared = async () => {
  const all = await company()
  const { owner } = all
  await owner.post('modules/common/customers/categories', {
    translations: { en: { name: 'Retail' }, ar: { name: 'تجزئة' } },
  })
  await owner.post('modules/common/resources/areas', { name: { en: 'Dokki', ar: 'الدقي' }, country_code: 'EG' })
  const grade = (await owner.post(`${at}/fields`, { name: { en: 'Grade', ar: 'الدرجة' } })).body.data
  return { ...all, grade: `field_${grade.id}` }
}

/**
 * Mixes keys such as `company_name`, labels such as "Contact Name" and the name of an own field,
 * since a heading may be any of these.
 */
const head = [
  'company_name',
  'contact_phone',
  'Contact Name',
  'Customer Category',
  'Area',
  'Status',
  'Tags',
  'Cost',
  'Grade',
]
/**
 * Names and numbers pair up by position: Nadia gets the first number, Hany the second. The
 * category is in lower case and the area in Arabic, so finding them depends on neither case nor
 * language.
 */
const lotus = [
  'Lotus',
  '0100 123 4567, +966501234567',
  'Nadia, Hany',
  'retail',
  'الدقي',
  'Customer',
  'VIP, New',
  12.5,
  'A',
]

test('an import names the row and the column of each fault, and then stores nothing', async () => {
  const { owner } = await prepared()
  const known = {
    company_name: 'Known',
    country_code: 'EG',
    referral: 'Olx',
    contacts: [{ name: 'K', contact_phone: '01009999999' }],
  }
  const { id } = (await owner.post(at, known)).body.data
  // `lotus` is row 2 and has no fault. "LOTUS" repeats it in other letters, and Cedar has the
  // number of Known written with its country code. The empty row 5 is skipped but still counts, so
  // Oasis is row 6.
  const rows = [
    head,
    lotus,
    ['LOTUS', '01002222222'],
    ['Cedar', '+20 100 999 9999'],
    ['', ''],
    ['Oasis', '', '', 'Export', '', '', '', 'much'],
  ]
  expect((await owner.post(`${at}/import`, await upload(rows))).body.errors).toEqual({
    row_3: ['Row 3: Customer Name already stands in an earlier row'],
    row_4: [`Row 4: Contact Phone already belongs to customer ${id}`],
    row_6: [
      'Row 6: Customer Category: the selected record does not exist, Cost is not valid, Contact Phone is required',
    ],
  })
  // Only Known is there. The tags of the faultless Lotus row were not stored either.
  expect((await owner.get(at)).body.total).toBe(1)
  expect((await owner.get('modules/common/resources/tags')).body.total).toBe(0)
})

const finishedOrder = async (caller: Caller, headers?: Record<string, string>) => {
  const placed = (await caller.post(orders, { model: modelClass.customer }, headers)).body.data
  // The answer comes before the file is made, so there is no link yet and the list has to be
  // polled until the order is completed.
  expect(placed).toMatchObject({ status: 'pending', link: null })
  const newest = async () => (await caller.get(orders)).body.data[0]
  await expect.poll(newest).toMatchObject({ status: 'completed' })
  // Asks once more, because the poll only checks the order and does not hand it over.
  return (await newest()).link.replace('/tenancy/', '')
}

test.each(['en', 'ar'])('what was exported in "%s" is imported again as the same customer', async locale => {
  // Two companies, so that the file has to carry the customer by names and labels: a category or
  // area cannot be found by an id of the first company.
  const [one, other] = [await prepared(), await prepared()]
  await one.owner.post(`${at}/import`, await upload([head, lotus]))
  const [first] = (await one.owner.get(at)).body.data
  // Sets values that the imported row lacked. The code "0012" would come back as 12 if it were
  // treated as a number on the way.
  await one.owner.put(`${at}/${first.id}`, {
    company_state: 'black_listed',
    birthday: '1990-03-05',
    client_code: '0012',
  })

  const file = new FormData()
  file.set(
    'file',
    new File([await one.visitor.file(await finishedOrder(one.owner, { 'client-locale': locale }))], 'all.xlsx'),
  )
  expect((await other.owner.post(`${at}/import`, file)).body).toMatchObject({ status: 'success' })
  // Found by the name of the second contact, so the search covers more than the primary one.
  expect((await other.owner.get(`${at}?search=hany`)).body.data).toMatchObject([
    {
      company_name: 'Lotus',
      company_state: 'black_listed',
      birthday: '1990-03-05',
      client_code: '0012',
      cost: 12.5,
      category: { name: 'Retail' },
      area: { locale_name: 'Dokki' },
      sub_status: { name: { en: 'Regular' } },
      tags: [{ name: 'VIP' }, { name: 'New' }],
      custom: { [other.grade]: 'A' },
      contacts: [
        { name: 'Nadia', is_primary: true, contact_phone: { value: '+201001234567', country: 'EG' } },
        { name: 'Hany', is_primary: false, contact_phone: { value: '+966501234567', country: 'SA' } },
      ],
    },
  ])
})

// Slashes, line breaks, semicolons and spaces can separate numbers, but also stand inside one:
// "02/33445566" stays whole, while "22334455 22334466" is two. Spaces and hyphens within a number
// are kept, and Arabic digits become 0 to 9.
test.each([
  ['01001234567 / 01111234567', ['01001234567', '01111234567']],
  ['01001234567/0111 123 4567', ['01001234567', '0111 123 4567']],
  ['٠١٠٠١٢٣٤٥٦٧\n٠١١١١٢٣٤٥٦٧', ['01001234567', '01111234567']],
  ['01001234567; 01111234567 ؛', ['01001234567', '01111234567']],
  ['01001234567 01111234567', ['01001234567', '01111234567']],
  ['0100 123 4567  0111 123 4567 +966501234567', ['0100 123 4567', '0111 123 4567', '+966501234567']],
  ['22334455 22334466', ['22334455', '22334466']],
  ['02 23456789 02 23456780', ['02 23456789', '02 23456780']],
  ['01001234567 (02) 23456789', ['01001234567', '(02) 23456789']],
  ['00966 50 123 0456', ['00966 50 123 0456']],
  ['0100-123-4567 - (0111) 123-4567', ['0100-123-4567', '(0111) 123-4567']],
  ['02/33445566', ['02/33445566']],
  ['+20 - 100 - 1234567', ['+20 - 100 - 1234567']],
  ['+20 100-123-4567', ['+20 100-123-4567']],
])('the cell %j holds the numbers %j', (contact_phone, numbers) => {
  expect(contactsIn({ contact_phone }).map(contact => contact.contact_phone)).toEqual(numbers)
})

test('the file of an order holds what its member sees, and its link neither lasts nor can be made up', async () => {
  const { owner, member, visitor } = await company()
  const [admin, plain] = [await member({ keys: ['admin'] }), await member({ keys: ['common_export_customers'] })]
  // Gives 502 different numbers, from +201010000000 to +201010000501. Only the first customer gets
  // a member, `plain`.
  const rows = Array.from({ length: 502 }, (_, index) => [
    `C${index}`,
    `+2010${10000000 + index}`,
    index ? '' : plain.email,
  ])
  await owner.post(`${at}/import`, await upload([['company_name', 'contact_phone', 'member'], ...rows]))
  expect([(await plain.get(orders)).status, (await plain.post(orders, { model: modelClass.customer })).status]).toEqual(
    [403, 403],
  )

  // The owner's order comes first, so the total of 1 below proves that the admin lists only his
  // own.
  await finishedOrder(owner)
  const link = await finishedOrder(admin)
  expect((await admin.get(orders)).body.total).toBe(1)
  const sheet = await readSheet(Buffer.from(await visitor.file(link)))
  // C0 belongs to `plain` and must be missing from the admin's file; the other 501 follow in the
  // order of the import.
  expect(sheet.slice(1).map(([, name]) => name)).toEqual(rows.slice(1).map(([name]) => name))

  // Without its last four characters the link is refused, though the whole one has just worked.
  expect((await visitor.get(link.slice(0, -4))).status).toBe(403)
  // Moves only the clock, past the life of the link. The real time is restored even if the last
  // check fails, or later tests would run in the future.
  vi.setSystemTime(Date.now() + 31 * 60_000)
  onTestFinished(() => void vi.useRealTimers())
  expect((await visitor.get(link)).status).toBe(403)
})

test('imported branches name their customer by his name or id', async () => {
  const { owner } = await prepared()
  await owner.post(`${at}/import`, await upload([head, lotus]))
  const [{ id }] = (await owner.get(at)).body.data
  const send = async (rows: (string | number)[][]) =>
    (
      await owner.post(
        'modules/common/customers/branches/import',
        await upload([['Customer', 'Name', 'Contact Phone'], ...rows]),
      )
    ).body
  // Row 3 names an unknown customer and row 4 has no branch name. Row 2 is right but is not
  // stored, so Depot can be sent again below.
  expect(
    Object.keys(
      (
        await send([
          ['Lotus', 'Depot'],
          ['Nobody', 'Shop'],
          [id, ''],
        ])
      ).errors,
    ),
  ).toEqual(['row_3', 'row_4'])
  await send([
    ['lotus', 'Depot', '0100 555 0000'],
    [id, 'Shop'],
  ])
  expect((await owner.get(`modules/common/customers/${id}/branches`)).body.data).toMatchObject([
    { name: 'Depot', contact_phone: { value: '+201005550000', country: 'EG' } },
    { name: 'Shop', contact_phone: null },
  ])
})

test('a spreadsheet keeps to what the company requires in the form, and what it names is offered from then on', async () => {
  const { owner } = await prepared()
  const due = (await owner.create(`${at}/fields`, { name: 'Due', type: 'date' })).id
  const flags = { 'customer-brick_name': { required: true } }
  await owner.post('modules/settings', { group: 'shared', key: 'interface_flags', value: flags })
  const columns = ['company_name', 'contact_phone', 'brick_name', 'marketing_provider', 'Due']
  const send = async (...rows: string[][]) => (await owner.post(`${at}/import`, await upload([columns, ...rows]))).body
  // Elm lacks the brick that the flags require, and Fir has a date that cannot be read. Oak is
  // right.
  const { errors } = await send(
    ['Oak', '01001112222', 'North', 'Bright', '2026-03-05'],
    ['Elm', '01001112223', '', 'Bright', ''],
    ['Fir', '01001112224', 'North', 'Bright', 'next week'],
  )
  expect(Object.keys(errors)).toEqual(['row_3', 'row_4'])
  // Oak is no duplicate here, because the first attempt stored nothing.
  await send(['Oak', '01001112222', 'North', 'Bright', '2026-03-05'])
  expect((await owner.get(at)).body.data[0].custom).toEqual({ [`field_${due}`]: '2026-03-05' })
  const offered = await owner.get('modules/common/resources/named-records?group=customer-marketing_provider')
  expect(offered.body.data).toMatchObject([{ name: 'Bright' }])
})

/*
 * Checks printable templates through requests: what remains of their content, who may change or
 * delete them, and how a list is exported as a sheet. The first two tests use the shared company
 * and the real endpoints. The last one builds its own app and company, so that its 501 rows are
 * the whole list.
 */
import { readSheet } from 'read-excel-file/node'
import { expect, test } from 'vitest'
import { createApp } from '../../core/app'
import { resource } from '../../core/resource'
import { newCompany } from '../../testing/company'
import { company } from '../../testing/suite'
import { printableTemplates } from './tables'

const path = 'modules/common/printable-templates'
/**
 * A valid body; the tests replace only what they examine.
 */
const template = { name: 'Offer', content: '<p>x</p>', target: 'crm-customer-quotation' }

test('a template keeps its tags and looks, and nothing that runs', async () => {
  const { owner } = await company()
  const tag =
    '<span class="ptv mceNonEditable" data-datatype="text" data-path="id" data-options="JTdCJTdE" readonly>ID</span>'
  // Each part pairs something to keep with something to drop: the style stays and the click
  // handler goes, the tag stays whole, the script vanishes, and the image loses both its
  // attributes.
  const content = `<p style="color:red" onclick="a()">${tag}</p><script>b()</script><img src="javascript:c()" onerror="d()" />`
  const { data } = (await owner.post(path, { ...template, content })).body
  expect(data.content).toBe(`<p style="color:red">${tag}</p><img />`)
  // Saving cleaned content again must not alter it, or templates would change with every edit.
  expect((await owner.put(`${path}/${data.id}`, { content: data.content })).body.data.content).toBe(data.content)
  // Content of which nothing remains counts as missing.
  expect((await owner.post(path, { ...template, content: '<script>a()</script>' })).status).toBe(422)
})

test('every member may use the templates and changes his own; deleting them takes its own right', async () => {
  const { owner, member } = await company()
  const { data } = (await owner.post(path, template)).body
  // The writer has no additional rights, and the keeper has only the one for deleting.
  const [writer, keeper] = [await member(), await member({ keys: ['crm_delete_templates'] })]
  expect((await writer.get(`${path}?search=off`)).body.data).toMatchObject([{ content: '<p>x</p>', files: [] }])
  // The writer sees all templates by default but has none of his own yet.
  expect((await writer.get(`${path}?records_access_type=my_records`)).body.total).toBe(0)
  expect((await writer.get(`${path}?date_range[]=2999-01-01`)).body.total).toBe(0)
  expect((await writer.get(`${path}/${data.id}`)).body.data).toMatchObject({ is_of_others: true })
  const rewritten = { content: '<p>Pay to my account</p>' }
  expect((await writer.put(`${path}/${data.id}`, rewritten)).status).toBe(403)
  expect((await (await member({ keys: ['admin'] })).put(`${path}/${data.id}`, rewritten)).status).toBe(200)
  const own = (await writer.post(path, template)).body.data
  expect((await writer.put(`${path}/${own.id}`, rewritten)).status).toBe(200)
  expect((await writer.delete(`${path}/${data.id}`)).status).toBe(403)
  expect((await keeper.delete(`${path}/${data.id}`)).status).toBe(200)
})

test('a list is exported whole or in parts of 500, with real dates in the time of the caller', async () => {
  const { database } = await company()
  // This resource exists only for the test, because an export needs `sheet` columns.
  const app = createApp(
    database,
    resource('templates', printableTemplates, {
      fields: [],
      sheet: [{ key: 'id' }, { key: 'name' }, { key: 'created_at' }],
      search: ['name'],
    }),
  )
  const { tenant, owner } = await newCompany(database, app)
  const created_at = new Date('2025-03-05T10:30:00Z')
  // One row more than a part holds, so the second part has exactly one. Names run from 000 to
  // 00500, whose leading zeros would be lost if they were written as numbers.
  await database.tenant(tenant.id, db =>
    db
      .insert(printableTemplates)
      .values(
        Array.from({ length: 501 }, (_, index) => ({ ...template, name: `00${index}`, created_at }) as const) as any,
      ),
  )
  const sheet = async (query: string) => {
    const response = await app.request(`/tenancy/templates?${query}`, {
      headers: {
        'tenant-key': tenant.public_key,
        authorization: `Bearer ${owner.token}`,
        'client-timezone-offest': '-120',
      },
    })
    return readSheet(Buffer.from(await response.arrayBuffer()))
  }
  const first = await sheet('should_export=1')
  // The header and 500 rows.
  expect([first.length, first[0]]).toEqual([501, ['ID', 'Name', 'Created At']])
  // The newest row comes first, which is index 500.
  expect(first[1][1]).toBe('00500')
  // An offset of -120 is two hours ahead of UTC, so 10:30 becomes 12:30 in the sheet. Rounding to
  // seconds absorbs the inexact day fractions in which sheets store times.
  expect(Math.round(Number(first[1][2]) / 1000)).toBe(Date.parse('2025-03-05T12:30:00Z') / 1000)
  expect(await sheet('should_export=2')).toHaveLength(2)
  // Without parts, all 501 rows follow the header.
  expect(await sheet('exportable=excel-ssr')).toHaveLength(502)
  expect(await sheet('exportable=excel-ssr&search=00500')).toHaveLength(2)
})

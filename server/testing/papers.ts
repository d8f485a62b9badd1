/*
 * Declares the tables, lines and records of a test app and joins their endpoints in one list.
 * Bills and plain papers are two resources over the same table: a bill has items and gifts and
 * gets its total from the items, while a plain paper takes its total as sent. Items and gifts in
 * turn share one line table, told apart by `kind`, and an item can hold parts. The import goes
 * into plain papers, but the report sums the whole table, so bills count there as well.
 */
import { sql } from 'drizzle-orm'
import { integer, text } from 'drizzle-orm/pg-core'
import { randomUUID } from 'node:crypto'
import { ofBranch } from '../core/branch-numbers'
import { anyValue, day, flag, list, localText, moment, money, numericRate, quantity, ref, table } from '../core/columns'
import { spreadsheetImport } from '../core/import'
import { linesOf } from '../core/lines'
import { one, record, type Field } from '../core/record'
import { report } from '../core/report'
import { during, resource } from '../core/resource'
import { searchText, storedSearch } from '../core/search'
import { postByVisitors } from '../modules/auth/visitors'
import { shortMember } from '../modules/team/members'
import { members } from '../modules/team/tables'

/** One column of each kind that can be stored. */
export const samples = table('test_samples', {
  name: text(),
  kind: text({ enum: ['small', 'large'] })
    .notNull()
    .default('small'),
  amount: money().notNull().default(0),
  rate: numericRate(),
  place: integer(),
  is_open: flag(true),
  issued_on: day(),
  seen_at: moment(),
  title: localText(),
  words: list(),
  value: anyValue(),
})

/** A small app that has everything documents have in common. The tests of the core use it. */
export const papers = table(
  'test_papers',
  {
    ...ofBranch(),
    member_id: ref(() => members).notNull(),
    client: text().notNull(),
    total: money().notNull(),
    issued_on: day().notNull(),
    code: text(),
    search_text: searchText(),
  },
  { model: 'Test\\Paper', unique: [['code']] },
)

const member = one('member_id', () => shortMember)

/**
 * Returns one value per row, in the order of `rows`. It needs no query, since `updated_at` is
 * already on them.
 */
const version: Field<Date> = (_context, rows) => rows.map(({ updated_at }) => updated_at)

const paperLines = table('test_paper_lines', {
  paper_id: ref(() => papers, 'cascade').notNull(),
  position: integer().notNull(),
  kind: text().notNull(),
  name: text().notNull(),
  quantity: quantity().notNull(),
  member_id: ref(() => members),
})

const lineParts = table('test_line_parts', {
  paper_id: ref(() => papers, 'cascade').notNull(),
  line_id: ref(() => paperLines, 'cascade').notNull(),
  name: text().notNull(),
  quantity: quantity().notNull(),
})

const parts = linesOf(lineParts, 'line_id', {
  fields: ['name', 'quantity'],
  check: (_, part) => (part.quantity > 0 ? undefined : { quantity: 'wrong' }),
})
/**
 * `only` keeps these lines apart from the gifts in the same table. At least this kind is
 * `required`; gifts are not.
 */
const items = linesOf(paperLines, 'paper_id', {
  fields: ['name', 'quantity', 'member_id'],
  lines: { parts },
  only: { kind: 'item' },
  required: true,
  // Zero and negative quantities give an error on `quantity`, while 0.5 passes. Gifts have no such
  // check.
  check: (_, line) => (line.quantity > 0 ? undefined : { quantity: 'wrong' }),
})
const gifts = linesOf(paperLines, 'paper_id', { fields: ['name', 'quantity'], only: { kind: 'gift' } })
const billRecord = record(papers, { member, items: items.field(), gifts: gifts.field() })

/**
 * `total` is not among the fields listed here, so `complete` has to set it. The search text covers
 * the client and the names of items, but not those of gifts.
 */
export const bills = resource('modules/invoices/bills', billRecord, {
  fields: ['member_id', 'client', 'issued_on'],
  lines: { items, gifts },
  member: 'member_id',
  rights: { delete: { own: 'crm_leads_delete', all: 'crm_leads_delete_all' }, export: 'common_export_customers' },
  where: { search: storedSearch(billRecord, ({ client, items }) => [client, ...items.map(({ name }) => name)]) },
  sheet: [
    { key: 'client' },
    { key: 'member.name' },
    { key: 'items' },
    { key: 'total' },
    { key: 'status', value: () => 'paid' },
  ],
  rangedExport: 'POST',
  complete: (_context, values, _before, lines) => {
    // Each unit counts 10, and gifts add nothing: items with quantities 2 and 1.5 give 20 + 15 =
    // 35.
    values.total = lines.items.reduce((sum, line) => sum + line.quantity * 10, 0)
  },
})

const paperResource = resource('modules/invoices/papers', record(papers, { member, version }), {
  fields: ['member_id', 'client', 'total', 'issued_on', 'code'],
  member: 'member_id',
  where: { date_range: (value, context) => during(papers.issued_on, value, context) },
})

/**
 * The report goes by `created_at`, not by `issued_on`: a paper dated in March but entered in April
 * counts in April.
 */
export const paperEndpoints = [
  postByVisitors('modules/invoices/paper-requests', ({ body }) => ({ data: [body.client, randomUUID()] })),
  ...bills,
  ...paperResource,
  spreadsheetImport('modules/invoices/papers/import', {
    required: ['client', 'total', 'date', 'code'],
    // The `date` cell becomes `issued_on`, and each paper belongs to the member who imports, so
    // the caller must be one. The other cells keep their names.
    reader:
      async ({ member }) =>
      cells => ({ ...cells, issued_on: cells.date, member_id: member!.id }),
    into: paperResource,
  }),
  report(
    'modules/invoices/reports/papers',
    scope => sql<{ month: string; member_id: number; total: number }>`
      select ${scope.period('month', papers.created_at)} as month, member_id, sum(total) as total
      from ${papers}
      where ${scope.member(papers.member_id)} and ${scope.branch(papers.branch_id)}
        and ${scope.during(papers.created_at)} and ${scope.chosen(papers.client)}
      group by 1, 2`,
    { sort: ['total', 'month', 'member_id'], rows: 'reports', fields: { member }, sheet: [{ key: 'total' }] },
  ),
]

import { sql } from 'drizzle-orm'
import { text } from 'drizzle-orm/pg-core'
import { ofBranch } from '../core/branch-numbers'
import { day, money, ref, table } from '../core/columns'
import { one, record } from '../core/record'
import { report } from '../core/report'
import { during, resource } from '../core/resource'
import { shortMember } from '../modules/team/members'
import { members } from '../modules/team/tables'

/** A small app with all that documents have in common, to try the kit with. */
export const papers = table(
  'test_papers',
  {
    ...ofBranch(),
    member_id: ref(() => members).notNull(),
    client: text().notNull(),
    total: money().notNull(),
    issued_on: day().notNull(),
  },
  { model: 'Test\\Paper' },
)

const member = one('member_id', () => shortMember)

export const paperEndpoints = [
  ...resource('modules/invoices/papers', record(papers, { member }), {
    fields: ['member_id', 'client', 'total', 'issued_on'],
    member: 'member_id',
    where: { date_range: (value, context) => during(papers.issued_on, value, context) },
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

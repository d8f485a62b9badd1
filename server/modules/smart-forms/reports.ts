import type { SfsAnswers } from '@contract/smart-forms'
import { and, eq, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { paged, withWritten } from '../../core/answers'
import { figures, type ReportScope } from '../../core/report'
import { overThisMonth } from '../../core/report-scope'
import { asId } from '../../core/query'
import { invalid, notFound } from '../../core/refusal'
import { readableForm } from './forms'
import { forms, formViews, submissions } from './tables'

const can = 'sfs_view_reports'

const seen = (scope: ReportScope) => sql`${scope.member(forms.member_id)} and ${scope.filtered(forms)}`

const ofForms = (scope: ReportScope, column: PgColumn) =>
  sql`${column} in (select ${forms.id} from ${forms} where ${seen(scope)} and ${scope.chosen(forms.id, 'form_id')})`

const sent = (scope: ReportScope) =>
  sql`${scope.company(submissions)} and ${ofForms(scope, submissions.form_id)} and ${scope.during(submissions.created_at)}`

const viewed = (scope: ReportScope) =>
  sql`${scope.company(formViews)} and ${ofForms(scope, formViews.form_id)} and ${scope.during(formViews.day)}`

type Day = { create_day: string; total: number }

export const overview = figures(
  'modules/sfs/reports/overview',
  async scope => {
    const month = overThisMonth(scope)
    const total = (query: ReturnType<typeof sql<{ total: number }>>) => scope.row(query)
    return {
      formsStatistics: await total(sql`
        select count(*) as total from ${forms}
        where ${seen(scope)} and ${scope.chosen(forms.id, 'form_id')} and ${scope.during(forms.created_at)}`),
      viewsStatistics: await total(sql`
        select coalesce(sum(total), 0) as total from ${formViews} where ${viewed(scope)}`),
      submissionStatistics: await total(sql`select count(*) as total from ${submissions} where ${sent(scope)}`),
      monthlyViews: await scope.rows(sql<Day>`
        select to_char(day, 'MM-DD') as create_day, sum(total) as total
        from ${formViews} where ${viewed(month)} group by 1 order by 1`),
      monthlySubmissions: await scope.rows(sql<Day>`
        select to_char(${scope.period('day', submissions.created_at)}, 'MM-DD') as create_day, count(*) as total
        from ${submissions} where ${sent(month)} group by 1 order by 1`),
    }
  },
  { can },
)

/** Answers the whole period at once, because the page adds up the answers. */
export const formSummary = figures(
  'modules/sfs/reports/form-summary',
  async scope => {
    const { context } = scope
    const id = asId(context.query.form_id)
    if (!id) throw invalid({ form: 'required' })
    const [form] = await context.db
      .select()
      .from(forms)
      .where(and(eq(forms.id, id), seen(scope)))
    if (!form) throw notFound()
    const { total, entries } = await scope.row(sql<{ total: number; entries: string }>`
      select count(*) as total, coalesce(string_agg('{"data":' || data::text || '}', ',' order by id), '') as entries
      from ${submissions}
      where ${scope.company(submissions)} and form_id = ${id} and ${scope.during(submissions.created_at)}`)
    const page = paged(Array(total), total, { page: 1, per_page: Math.max(1, total), offset: 0 })
    const shown = await readableForm(context, form)
    return withWritten((data: { data: SfsAnswers }[]) => ({ form: shown, submissions: { ...page, data } }), entries)
  },
  { can },
)

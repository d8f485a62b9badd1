import { progressSteps } from '@contract/crm'
import { sql, type SQL } from 'drizzle-orm'
import type { ReportScope } from '../../../core/report-scope'
import { count, measure, type Source } from '../measures'
import { overall } from '../totals'

/** How many actions or customers have reached each of the four steps or gone further. */
export const funnelOf = (scope: ReportScope, source: Source<SQL & { step: SQL }>) => {
  const reaching = (least: number) => measure(source, ({ step }) => count(sql`${step} >= ${least}`))
  return overall(scope, {
    phase1: reaching(progressSteps.contacting),
    phase2: reaching(progressSteps.negotiating),
    phase3: reaching(progressSteps.potential_client),
    phase4: reaching(progressSteps.interested_and_book),
  })
}

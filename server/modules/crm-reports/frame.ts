/*
 * Wraps the core's `report` and `figures` so that the CRM's reports share one base path and one
 * required right. Both wrappers spread the caller's options after `forReaders`, so a report that
 * passes its own `can` replaces the default.
 */
import type { SQL } from 'drizzle-orm'
import type { AnyRow, Fields } from '../../core/record'
import { figures, report, type FiguresOptions, type Paging, type ReportOptions } from '../../core/report'
import type { ReportScope } from '../../core/report-scope'

const base = 'modules/crm/reports/'
const forReaders = { can: 'crm_view_reports' } as const

/**
 * Keeps the address a literal type: the slug `dashboard` gives `modules/crm/reports/dashboard`,
 * where a plain `string` would lose it.
 */
type Within<Slug extends string> = `${typeof base}${Slug}`
const pathOf = <Slug extends string>(slug: Slug): Within<Slug> => `${base}${slug}`

/** A `report` at the CRM's address, for members who may read its reports. */
export const crmReport = <
  Slug extends string,
  Row = AnyRow,
  F extends Fields = Record<never, never>,
  Extra extends object = object,
  const Place extends string | undefined = undefined,
  const Paged extends Paging = true,
>(
  slug: Slug,
  select: (scope: ReportScope) => SQL<Row> | Promise<SQL<Row>>,
  options: ReportOptions<Row, F, Extra, Place, Paged>,
) => report<Within<Slug>, Row, F, Extra, Place, Paged>(pathOf(slug), select, { ...forReaders, ...options })

/** The same for `figures`. */
export const crmFigures = <Slug extends string, Figures, Line extends object = never>(
  slug: Slug,
  answer: (scope: ReportScope) => Promise<Figures>,
  options: FiguresOptions<Line> = {},
) => figures(pathOf(slug), answer, { ...forReaders, ...options })

import { decimalsOf } from '@contract/money'
import { sql, type SQL } from 'drizzle-orm'
import { figures, type ReportScope } from '../../../core/report'
import { baseCurrency } from '../../common/exchange-rates'
import { forAccountants } from './lines'

// Journals know neither rates of tax nor quantities nor due dates. The apps that keep the documents tell them here.

/** In the company's currency; returns count below zero. */
export interface Taxed {
  tax_value: number
  total_price: number
  total_tax: number
}

type TaxedLines = (scope: ReportScope) => SQL<Taxed>

const taxedLines = { sales: [] as TaxedLines[], purchases: [] as TaxedLines[] }

/** The lines of an app's published documents in the scope's branch and period, for the report of value added tax. */
export const defineTaxedLines = (side: keyof typeof taxedLines, lines: TaxedLines) => void taxedLines[side].push(lines)

/** Rounds each row's amount so that the rows of the `window` together give their rounded sum. */
export const roundedAsItRuns = (amount: SQL, window: SQL, decimals: number) => {
  const soFar = sql`sum(${amount}) over (${window})`
  return sql`(round(${soFar}, ${decimals}::int) - round(${soFar} - ${amount}, ${decimals}::int))`
}

const byRate = async (scope: ReportScope, side: keyof typeof taxedLines) => {
  const sources = taxedLines[side].map(
    lines => sql`select tax_value, total_price, total_tax from (${lines(scope)}) lines`,
  )
  if (!sources.length) return []
  const decimals = decimalsOf(await baseCurrency(scope.context))
  return scope.rows(sql<Taxed>`
    select tax_value, round(sum(total_price), ${decimals}::int) as total_price,
      ${roundedAsItRuns(sql`sum(total_tax)`, sql`order by tax_value`, decimals)} as total_tax
    from (${sql.join(sources, sql` union all `)}) taxed group by 1 order by 1`)
}

export const taxDetails = figures(
  'modules/ga/reports/tax-details',
  async scope => ({
    data: { salesRecords: await byRate(scope, 'sales'), purchasesRecords: await byRate(scope, 'purchases') },
  }),
  forAccountants,
)

export interface TradeFigures {
  sales: number
  bouncesTotal: number
  salesPaymentAmount: number
  salesDue: number
  salesOverDue: number
  salesOverDuePayments: number
  purchasesQty: number
  purchasesAvgCost: number
  purchasesCurrencies: { currency: string; total: number }[]
}

type TradeReader = (scope: ReportScope) => Promise<Partial<TradeFigures>>

const tradeReaders: TradeReader[] = []

/** An app's figures on the overview, of all members, branches and times. */
export const defineTradeFigures = (read: TradeReader) => void tradeReaders.push(read)

export const tradeFigures = async (scope: ReportScope) => {
  const found: Partial<TradeFigures> = {}
  for (const read of tradeReaders) Object.assign(found, await read(scope))
  return found
}

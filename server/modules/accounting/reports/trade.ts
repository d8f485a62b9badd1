import { groupsOf } from '@contract/groups'
import { decimalsOf } from '@contract/money'
import { exactSum, sumOf } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import { fact, factDates } from '../../../core/facts'
import { figures, type ReportScope } from '../../../core/report'
import { baseCurrency } from '../../common/exchange-rates'
import { forAccountants } from './lines'

// Journals do not contain tax rates, quantities or due dates. The apps with the documents provide them here, always for
// all members: an accountant reads what the owner reads, whoever has written the documents.

/** Amounts in the company's currency. Returns are below zero. */
export interface Taxed {
  tax_value: number
  total_price: number
  total_tax: number
}

type TaxedLines = (scope: ReportScope) => SQL<Taxed>

const taxedLines = { sales: [] as TaxedLines[], purchases: [] as TaxedLines[] }

/**
 * An app calls it to provide the lines of its published documents, within the scope's branch and period, for the report
 * on value added tax.
 */
export const defineTaxedLines = (side: keyof typeof taxedLines, lines: TaxedLines) => void taxedLines[side].push(lines)

/** Rounds each row's amount so that the rounded amounts of the `window` add up exactly to their rounded sum. */
export const roundedAsItRuns = (amount: SQL, window: SQL, decimals: number) => {
  const soFar = sql`sum(${amount}) over (${window})`
  return sql`(round(${soFar}, ${decimals}::int) - round(${soFar} - ${amount}, ${decimals}::int))`
}

const byRate = async (scope: ReportScope, side: keyof typeof taxedLines) => {
  const sources = taxedLines[side].map(
    lines => sql`select tax_value, total_price, total_tax from (${lines(scope.ofEverybody())}) lines`,
  )
  if (!sources.length) return []
  const decimals = decimalsOf(await baseCurrency(scope.context))
  const inCents = (amount: SQL) => roundedAsItRuns(amount, sql`order by tax_value`, decimals)
  return scope.rows(sql<Taxed>`
    select tax_value, ${inCents(sql`sum(total_price)`)} as total_price, ${inCents(sql`sum(total_tax)`)} as total_tax
    from (${sql.join(sources, sql` union all `)}) taxed group by 1 order by 1`)
}

export const taxDetails = figures(
  'modules/ga/reports/tax-details',
  async scope => ({
    data: { salesRecords: await byRate(scope, 'sales'), purchasesRecords: await byRate(scope, 'purchases') },
  }),
  forAccountants,
)

/** What an app has sold and bought, in the company's currency. */
interface TradeFigures {
  sales: number
  bouncesTotal: number
  salesPaymentAmount: number
  salesDue: number
  salesOverDue: number
  salesOverDuePayments: number
  purchasesQty: number
  purchasesWorth: number
  /** Purchases in each currency, in that currency. */
  purchasesCurrencies: { currency: string; total: number }[]
}

type TradeReader = (scope: ReportScope) => Promise<Partial<TradeFigures>>

const tradeReaders: TradeReader[] = []

/** Adds an app's figures to the accounting overview, for all members, branches and times. */
export const defineTradeFigures = (read: TradeReader) => void tradeReaders.push(read)

export const addedFigures = (told: Partial<TradeFigures>[]) => {
  const sum = (figure: Exclude<keyof TradeFigures, 'purchasesCurrencies'>) => exactSum(told.map(own => own[figure]))
  const currencies = groupsOf(
    told.flatMap(({ purchasesCurrencies = [] }) => purchasesCurrencies),
    ({ currency }) => currency,
  )
  const [purchasesQty, purchasesWorth] = [sum('purchasesQty'), sum('purchasesWorth')]
  return {
    sales: sum('sales'),
    bouncesTotal: sum('bouncesTotal'),
    salesPaymentAmount: sum('salesPaymentAmount'),
    salesDue: sum('salesDue'),
    salesOverDue: sum('salesOverDue'),
    salesOverDuePayments: sum('salesOverDuePayments'),
    purchasesQty,
    purchasesAvgCost: purchasesQty && purchasesWorth / purchasesQty,
    purchasesCurrencies: [...currencies].map(([currency, rows]) => ({ currency, total: sumOf(rows, 'total') })),
  }
}

export const tradeFigures = async (scope: ReportScope) => {
  const told = []
  for (const read of tradeReaders) told.push(await read(scope.ofEverybody()))
  return addedFigures(told)
}

/** Amounts in the company's currency, after discounts and without tax. Returns are below zero. */
export interface Sold {
  item_id: number
  sold_at: string
  quantity: number
  net: number
}

type SoldLines = (scope: ReportScope) => SQL<Sold>

const soldBy: SoldLines[] = []

/**
 * An app calls it to provide the catalog's items that it has sold in the scope's period, in all branches. Orders that
 * are not completed do not count.
 */
export const defineSoldLines = (lines: SoldLines) => void soldBy.push(lines)

/**
 * A fact: the catalog's items that all apps have sold in the scope's period, with `item_id`, `day`, `quantity` and
 * `net`.
 */
export const soldLines = (scope: ReportScope) => {
  const sources = soldBy.map(lines => sql`select item_id, sold_at, quantity, net from (${lines(scope)}) own`)
  const { day, month } = factDates(scope, sql`sold_at`)
  return fact(
    'sold',
    { item_id: sql`item_id`, day, month, quantity: sql`quantity`, net: sql`net` },
    sql`(${sql.join(sources, sql` union all `)}) lines`,
  )
}

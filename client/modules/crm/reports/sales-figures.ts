import dayjs from 'dayjs'
import { bars, datedSeries, sumsByLabel } from '@/components/charts/builders'
import type { Card } from '@/components/report/description'
import type { AnyRecord } from '@/core/crud'
import { t } from '@/core/i18n'

interface SalesTotals {
  totalSales: { total_sales: number; total_due: number }
  totalCollection: { total_collection: number }
}

export const salesCards = ({ totalSales, totalCollection }: SalesTotals): Card[] => [
  { label: 'crm.sales_total', value: totalSales.total_sales, icon: 'la-comments-dollar', tone: 'primary', money: true },
  {
    label: 'crm.sales_collection_total',
    value: totalCollection.total_collection,
    icon: 'la-hand-holding-usd',
    tone: 'warning',
    money: true,
  },
  { label: 'crm.total_due_amount', value: totalSales.total_due, icon: 'la-coins', tone: 'success', money: true },
]

/**
 * Several amounts for each row as bars next to each other. `series` has a message key for each bar and a function that
 * reads its amount.
 */
export const amountBars = <Row>(
  rows: readonly Row[],
  nameOf: (row: Row) => string,
  series: Record<string, (row: Row) => number | undefined>,
  { toolbar = false } = {},
) =>
  bars(
    rows.map(nameOf),
    Object.entries(series).map(([name, amountOf]) => ({ name: t(name), data: rows.map(row => amountOf(row) ?? 0) })),
    { figures: 'money', toolbar },
  )

export type SalesRow = Record<'total_sales_item_amount' | 'total_sales_collection' | 'total_sales_due_amount', number>

/** What each row has bought, paid and still owes. */
export const salesBars = <Row extends SalesRow>(rows: Row[], nameOf: (row: Row) => string) =>
  amountBars(
    rows,
    nameOf,
    {
      'crm.total_sales': row => row.total_sales_item_amount,
      'crm.sales_collection': row => row.total_sales_collection,
      'crm.remaining_sales': row => row.total_sales_due_amount,
    },
    { toolbar: true },
  )

/** The months that a period touches, at most twelve. */
export const monthsOf = ([from, to]: string[] = []) => {
  const [first, last] = [from, to].map(day => dayjs(day).startOf('month'))
  return Array.from({ length: Math.min(12, last.diff(first, 'month') + 1) }, (_, step) =>
    first.add(step, 'month').format('YYYY-MM'),
  )
}

/** One line for each name, from the rows' `create_month` and the field with the amount. */
export const monthlyCurves = (
  title: string,
  months: string[],
  runs: Iterable<[string, AnyRecord[]]>,
  amount: string,
) => ({
  title,
  ...datedSeries(
    months,
    [...runs].map(([name, rows]) => ({
      name: name || t('shared.unknown'),
      data: sumsByLabel(months, rows, 'create_month', amount),
    })),
    { figures: 'money' },
  ),
})

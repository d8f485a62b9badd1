import { groupsOf } from '@contract/groups'
import { exactSum } from '@contract/values'
import type { memberStatistics } from '@server/modules/crm-reports/members'
import { shareBars, sharesOf } from '@/components/charts/builders'
import type { Payout } from '@/components/filter/definition'
import type { Card } from '@/components/report/description'
import type { AnswerOf } from '@/components/report/use-report'
import { t } from '@/core/i18n'
import { memberColumn } from '../columns'
import { allOrOneOf, paymentTypeFilter, shownIf } from '../filters'

/**
 * One bar for each member, from an object of figures by name. The figures are counts, unless `of` returns other values.
 */
export const memberBars = (name: string, figures: Record<string, number>, of?: (figure: number) => number) =>
  shareBars(
    t(name),
    sharesOf(figures).map(({ name, value }) => ({ name: name || t('shared.unknown'), value: of?.(value) ?? value })),
    { toolbar: true, figures: of ? undefined : 'count' },
  )

/** The filter for the number of paid installments is shown only for sales in installments. */
export const paymentFilters = (payout: Payout) => [
  paymentTypeFilter('sales_payment_type', 'crm.sales_payment_type'),
  shownIf(
    payout.sales_payment_type === 'installment',
    allOrOneOf('sales_installment_type', 'crm.sales_installment_amount', {
      collected_one_payment: 'crm.collected_one_payment',
      collected_multi_payments: 'crm.collected_multi_payments',
    }),
  ),
]

type Overall = Pick<AnswerOf<typeof memberStatistics>, 'totals' | 'salesStatistics' | 'totalCalls'>

export const statisticsCards = ({ totals, salesStatistics, totalCalls }: Overall): Card[] => [
  { label: 'crm.calls_total', value: totalCalls.total_calls, icon: 'la-phone' },
  {
    label: 'crm.sales_total',
    value: salesStatistics.sales_amount,
    icon: 'la-comments-dollar',
    tone: 'warning',
    money: true,
  },
  {
    label: 'crm.sales_collection_total',
    value: exactSum([totals.total_collection, -salesStatistics.tax_total]),
    note: 'crm.less_sales_tax',
    icon: 'la-hand-holding-usd',
    tone: 'success',
    money: true,
  },
]

/** Members by their `user`. A row without a member has none. */
export const userColumn = <Row>() => memberColumn<Row>({ key: 'user' as never, zero: '--' })

/** The entries of each member on the page, in the order of the members and with their `user`. */
export const inBandsOf = <User, Entry extends { member_id: number | null }>(
  members: { id: number | null; user: User }[],
  entries: Entry[],
) => {
  const byMember = groupsOf(entries, ({ member_id }) => member_id)
  return members.flatMap(({ id, user }) => (byMember.get(id) ?? []).map(entry => ({ ...entry, user })))
}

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

/** An answer of figures by the members' names, with a bar for each. They are counts, unless `of` reckons others. */
export const memberBars = (name: string, figures: Record<string, number>, of?: (figure: number) => number) =>
  shareBars(
    t(name),
    sharesOf(figures).map(({ name, value }) => ({ name: name || t('shared.unknown'), value: of?.(value) ?? value })),
    { toolbar: true, figures: of ? undefined : 'count' },
  )

/** The number of collected installments is asked only of sales in installments. */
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

/** Members by their `user`; what belongs to nobody has none. */
export const userColumn = <Row>() => memberColumn<Row>({ key: 'user' as never, zero: '--' })

/** The entries of each member of the page, in his turn and with his `user`. */
export const inBandsOf = <User, Entry extends { member_id: number | null }>(
  members: { id: number | null; user: User }[],
  entries: Entry[],
) => {
  const byMember = groupsOf(entries, ({ member_id }) => member_id)
  return members.flatMap(({ id, user }) => (byMember.get(id) ?? []).map(entry => ({ ...entry, user })))
}

import { groupsOf } from '@contract/groups'
import { sumOf } from '@contract/values'
import type { RouteLocationRaw } from 'vue-router'
import type { Column } from '@/components/list/columns'
import { t } from '@/core/i18n'

/** What a customer or supplier owes, or is owed, in one range of days. */
interface Debt {
  due_days_group: number
  total_amount: number
}

type Party<D> = D & { debts: D[] }

/** One row for each customer or supplier, in the order of their first debts. */
export const ageingRows = <D extends Debt>(debts: D[], party: (debt: D) => string | number | null): Party<D>[] =>
  [...groupsOf(debts, party).values()].map(debts => ({ ...debts[0], debts }))

/** One column for each range of days. Each amount links to what explains it. */
export const ageingColumns = <D extends Debt>(linkOf: (debt: D) => RouteLocationRaw | undefined) =>
  [30, 45, 60, 90, 120].map((days): Column<Party<D>> => ({
    key: `_${days}` as Column<Party<D>>['key'],
    title: `${days} ${t('shared.days')}`,
    kind: 'money',
    zero: '--',
    value: ({ debts }) =>
      sumOf(
        debts.filter(debt => debt.due_days_group === days),
        'total_amount',
      ),
    link: ({ item, value }) => (value > 0 ? linkOf(item.debts.find(debt => debt.due_days_group === days)!) : undefined),
  }))

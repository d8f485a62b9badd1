/*
 * Describes the columns of a table of received checks. Columns whose key begins with an underscore
 * work out their text from several fields of the row.
 */
import type { checks } from '@server/modules/finances/reports'
import type { Columns } from '@/components/list/columns'
import { t } from '@/core/i18n'
import type { RowOf } from '@/components/report/use-report'
import { useSettingsStore } from '@/core/stores/settings'

type Wallet = { name: string } | null
/**
 * Narrows both wallets to a name or null, so rows need not carry the full records the server type
 * describes.
 */
export type Check = Omit<RowOf<typeof checks>, 'treasury' | 'bank_account'> & { treasury: Wallet; bank_account: Wallet }

/** For received checks on the overview and in their own report. */
export const checkColumns: Columns<Check> = [
  { key: 'id', title: 'shared.payment_id', sortable: true },
  {
    key: 'amount',
    title: 'shared.amount',
    kind: 'amount',
    sortable: true,
    // The currency is noted only where it differs from the company's own. The store is read when a
    // cell is drawn, not when this module loads.
    note: ({ item: { currency } }) => (currency === useSettingsStore().currency ? undefined : currency),
  },
  {
    key: '_check_number',
    title: 'shared.check_number',
    text: ({ item }) => item.details.check_number ?? t('shared.unknown'),
  },
  {
    key: '_account',
    title: 'shared.account',
    // The bank account goes first if both are set, and without either the cell stays empty. The
    // note below goes by is_bank_revenue instead.
    text: ({ item }) => (item.bank_account ?? item.treasury)?.name ?? '',
    note: ({ item }) => t(item.is_bank_revenue ? 'shared.bank' : 'shared.treasury'),
  },
  { key: 'due_date', title: 'shared.collection_date', kind: 'date', sortable: true },
]

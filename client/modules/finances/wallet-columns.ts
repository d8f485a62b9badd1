/*
 * Supplies the balance column and the balance action for lists of wallets. Both take the
 * permission as an argument, so that different lists can each use their own.
 */
import type { PermissionKey } from '@contract/apps'
import { sharedColumn, type Cell } from '@/components/list/columns'
import type { RowAction } from '@/components/list/row-menu'
import { formatMoney } from '@/core/format'
import { useAuthStore } from '@/core/stores/auth'
import type { BankAccount, Treasury } from '@/core/stores/shared-resources'
import type { Wallet } from './wallet'

/** Without the right, the balance is not sent. That must not look like an empty wallet. */
export const balanceColumn = <Row extends Treasury | BankAccount>(right: PermissionKey) =>
  sharedColumn({
    key: '_balance',
    title: 'shared.balance',
    kind: 'money',
    // An account that was sent is shown whatever the rights. With the right but no account the
    // balance reads 0, and with neither it is a dash.
    text: ({ item: { account, currency } }: Cell<Treasury | BankAccount>) =>
      account || useAuthStore().$can(right) ? formatMoney(account?.total_amount ?? 0, currency) : '—',
  })<Row>()

export const balanceAction = (right: PermissionKey, open: (wallet: Wallet) => unknown): RowAction<Wallet> => ({
  label: 'shared.balance',
  icon: 'la-eye',
  // Checked when the menu asks, not when the action is created.
  shown: () => useAuthStore().$can(right),
  run: open,
})

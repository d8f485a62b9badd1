/*
 * Turns the status of a production order, the `value` of a receipt or request, or a boolean into
 * badges, each a pair of a message key and an optional tone.
 */
import type { ProdOrderStatus } from '@contract/production'
import type { Badge } from '@/components/list/columns'

/**
 * The `Record` type makes a status without an entry here a compile error.
 */
const tones: Record<ProdOrderStatus, Badge[1]> = {
  scheduled: undefined,
  pending: 'light',
  no_mat_stock: 'dark',
  running: 'primary',
  completed: 'warning',
  in_quality: 'danger',
  approved: 'success',
}

export const statusLabel = (status: ProdOrderStatus) => `prod.order_${status}`

export const statusBadge = (status: ProdOrderStatus): Badge => [statusLabel(status), tones[status]]

/** The badge of receipts and requests. */
export const doneBadge = ({ value }: { value: string }): Badge[] => [
  [`shared.${value}`, value === 'completed' ? 'success' : 'light'],
]

export const activeBadge = ({ value }: { value: boolean }): Badge[] => [
  value ? ['shared.yes', 'success'] : ['shared.no', 'danger'],
]

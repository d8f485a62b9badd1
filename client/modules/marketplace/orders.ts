/*
 * Turns the status of an order into a badge: `pending` gives `ecom.order_status_pending` in the
 * `warning` tone.
 */
import type { EComOrderStatus } from '@contract/marketplace'
import type { Badge } from '@/components/list/columns'

const tones = { pending: 'warning', completed: 'success', canceled: 'secondary' } as const

export const statusBadge = (status: EComOrderStatus): Badge => [`ecom.order_status_${status}`, tones[status]]

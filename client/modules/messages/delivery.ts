/*
 * Turns the delivery status of a message into what a list shows: a badge of message key and
 * colour, and a note on failure.
 */
import type { DeliveryStatus } from '@server/core/outbox'
import type { Badge } from '@/components/list/columns'
import { t } from '@/core/i18n'

/**
 * `as const` keeps the colours as literal types.
 */
const tones = { pending: 'primary', completed: 'success', queued: 'warning', fail: 'danger' } as const

export const deliveryBadge = (status: DeliveryStatus): Badge => [`shared.${status}`, tones[status]]

/** Why a message was not sent. */
export const deliveryNote = ({ status, error }: { status: DeliveryStatus; error: string | null }) =>
  error ?? (status === 'fail' ? t('shared.not_sent_without_provider') : undefined)

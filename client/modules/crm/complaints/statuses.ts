/*
 * Turns the complaint statuses into select options with translated labels.
 */
import { complaintStatuses } from '@contract/complaints'
import { t } from '@/core/i18n'

export const pendingClosedOptions = () => complaintStatuses.map(value => ({ value, label: t(`shared.${value}`) }))

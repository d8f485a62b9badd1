/*
 * Gives each quotation status its message key and badge colour, and takes the labels of the status
 * options from the same table, so a badge and its option cannot differ.
 */
import { quotationStatuses, type QuotationStage, type QuotationStatus } from '@contract/quotations'
import type { Badge } from '@/components/list/columns'

/**
 * The `Record` type makes a status without a badge a type error.
 */
export const statusBadges: Record<QuotationStatus, Badge> = {
  pending: ['shared.pending', 'primary'],
  accepted: ['shared.accepted', 'success'],
  refused: ['shared.refused', 'danger'],
  processing: ['crm.cq_status_processing', 'warning'],
  probable: ['crm.cq_status_probable', 'info'],
  partly_executed: ['crm.cq_status_partly_executed', 'warning'],
  waiting: ['shared.waiting', 'secondary'],
  completed: ['shared.completed', 'dark'],
}

/** Each status with its message key. */
export const customerQuotationStatusOptions = quotationStatuses.map(value => ({ value, label: statusBadges[value][0] }))

export const stageLabel = (stage: QuotationStage) => `shared.quotation_stage_${stage}`

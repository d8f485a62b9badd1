/*
 * Helpers for showing dated CRM actions: whether one is due, its time span as text, and the icons
 * of the call results that have a tab.
 */
import type { CallResult } from '@contract/crm'
import { formatTime } from '@/core/format'
import type { CrmDatedAction } from '../calls/store'

/**
 * The present moment already counts as due. A date that can't be parsed gives NaN and is never
 * due.
 */
export const isDue = (date: string) => new Date(date).getTime() <= Date.now()

export const timeSpan = ({ date, ends_at }: Pick<CrmDatedAction, 'date' | 'ends_at'>) =>
  `${formatTime(date)} - ${formatTime(ends_at)}`

/** The results that have their own tab, in the order of the tabs. */
export const callResultIcons: Partial<Record<CallResult, string>> = {
  call_back: 'la-phone-volume',
  scheduled_follow_up: 'la-calendar-check',
  interested: 'la-hourglass-half',
  request_quotation: 'la-file-alt',
  quotation_follow: 'la-file-signature',
  request_more_info: 'la-info-circle',
  visit: 'la-walking',
  request_meeting: 'la-users',
  request_invoice: 'la-file-invoice',
  interested_and_book: 'la-handshake',
  postponed: 'la-pause-circle',
  no_answer: 'la-phone-slash',
}

/*
 * Turns the priorities and statuses of tickets into options, badges and filters. The labels are
 * translation keys and not finished texts.
 */
import { ticketPriorities, ticketStatuses, type TicketPriority, type TicketStatus } from '@contract/help-desk'
import { choiceFilter, dateRangeFilter, textFilter } from '@/components/filter/catalogue'
import type { Badge } from '@/components/list/columns'

/**
 * Needs a tone for each priority, because `priorityBadge` looks it up by value.
 */
const priorityTones = { low: 'light', normal: 'primary', high: 'warning', critical: 'danger' } as const
const statusTones = { open: 'success', closed: 'danger', archived: 'warning' } as const

/**
 * The value `high` becomes the label `hd.priority_high`, the same key that its badge uses.
 */
export const hdTicketPriorities = ticketPriorities.map(value => ({ value, label: `hd.priority_${value}` }))
export const hdTicketStatuses = ticketStatuses.map(value => ({ value, label: `hd.status_${value}` }))

export const priorityBadge = (value: TicketPriority): Badge => [`hd.priority_${value}`, priorityTones[value]]
export const statusBadge = (value: TicketStatus): Badge => [`hd.status_${value}`, statusTones[value]]

export const ticketFilters = () => [textFilter('search', 'hd.ticket_title'), dateRangeFilter()]

/**
 * Here "all" is the text `all` and not null, and it is also the default, so the filter starts with
 * that choice selected.
 */
export const allOr = (name: string, label: string, options: { value: string; label: string }[]) => ({
  ...choiceFilter(name, label, [{ value: 'all', label: 'shared.all' }, ...options]),
  default: 'all',
})

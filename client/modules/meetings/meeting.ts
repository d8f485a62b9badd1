/*
 * Holds what the pages about customer meetings share: badges, filters, columns and the two time
 * fields of a form. Labels are given as translation keys, and a status gets its tone from one
 * table, so a new status needs an entry there.
 */
import { meetingStatuses } from '@contract/meetings'
import type { CustomerMeeting } from '@server/modules/meetings/customer-meetings'
import { required } from '@vuelidate/validators'
import dayjs from 'dayjs'
import { choiceFilter, dateRangeFilter, nameFilter, numberFilter } from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import { formFields } from '@/components/form/fields'
import type { Badge, Columns } from '@/components/list/columns'
import type { AnyRecord } from '@/core/crud'
import { useAuthStore } from '@/core/stores/auth'

/**
 * Without the first check, a meeting without a host would match a user without a customer, since
 * both ids would be undefined.
 */
export const isHost = ({ host_id }: { host_id?: number }) => Boolean(host_id) && host_id === useAuthStore().customer?.id

const statusTones = { pending: 'light', accepted: 'success', refused: 'danger' } as const

export const statusBadge = (status: CustomerMeeting['status']): Badge => [`shared.cms_${status}`, statusTones[status]]

export const meetingFilters: SmartFilterDefinition[] = [
  dateRangeFilter(),
  numberFilter('meeting_id', 'shared.meeting_id'),
  nameFilter(),
  {
    name: 'host_name',
    type: 'input',
    options: { label: 'shared.meeting_host', placeholder: 'shared.search_clients_by_company_name' },
  },
  choiceFilter(
    'status',
    'shared.company_status',
    meetingStatuses.map(value => ({ value, label: `shared.${value}` })),
  ),
]

export const meetingColumns: Columns<CustomerMeeting> = [
  { key: 'id', title: 'shared.id' },
  { key: 'name', title: 'shared.name' },
  { key: 'host.company_name', title: 'shared.meeting_host' },
  {
    key: 'participants',
    title: 'shared.participants',
    // A participant's badge has a text but no tone.
    badges: ({ item }) => item.participants.map(({ company_name }) => [company_name]),
  },
  { key: 'status', title: 'shared.status', badges: ({ value }) => [statusBadge(value)] },
  { key: 'starts_at', title: 'shared.starts_at' },
]

export const timeFields = (values: AnyRecord) => {
  const moment = { type: 'date', rules: { required }, grid: { md: 6 } } as const
  // The limit is the start of the day, so a meeting that starts at 14:30 may end on that same day.
  // Call `timeFields` again when the values change, as the limit is worked out once per call.
  const minDate = values.starts_at ? dayjs(values.starts_at).startOf('day').toDate() : undefined
  return formFields([
    {
      ...moment,
      key: 'starts_at',
      label: 'shared.starts_at',
      date: { timePicker: true },
      // An end chosen for the old start may not fit the new one, so it is cleared and, being
      // required, must be chosen again.
      changed: () => (values.ends_at = null),
    },
    { ...moment, key: 'ends_at', label: 'shared.ends_at', date: { timePicker: true, minDate } },
  ])
}

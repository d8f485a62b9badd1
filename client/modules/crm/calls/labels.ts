import { callResultLabel, type ActionType, type CallResult } from '@contract/crm'
import { valueCasts } from '@contract/values'
import type { Badge } from '@/components/list/columns'
import { formatCount } from '@/core/format'
import { t } from '@/core/i18n'
import { useAuthStore } from '@/core/stores/auth'
import type { CrmCall } from './store'

export const actionLooks: Record<ActionType, { label: string; icon: string; tone: string }> = {
  call: { label: 'crm.call', icon: 'la-phone', tone: 'primary' },
  visit: { label: 'crm.visit', icon: 'la-eye', tone: 'warning' },
  meeting: { label: 'crm.meeting', icon: 'la-users', tone: 'info' },
}

export const resultText = (result: CallResult) => t(callResultLabel(result))

export const minutesText = ({ duration }: CrmCall) =>
  duration ? formatCount(valueCasts.number(duration / 60, 2)) : t('shared.n_a')

const isOwnCall = (call: CrmCall) => call.representative_id === useAuthStore().member?.id

export const seesSalesOf = (call: CrmCall) =>
  isOwnCall(call) || useAuthStore().$can('crm_calls_view_all', 'crm_view_call_sales_all')

export const mayDelete = (call: CrmCall) =>
  useAuthStore().$can('crm_calls_delete_all') || (isOwnCall(call) && useAuthStore().$can('crm_crm_calls_delete'))

/** The button for opening a call says whether the user can change it. */
export const openingOf = ({ is_of_others }: Pick<CrmCall, 'is_of_others'>) =>
  is_of_others ? { label: 'shared.view', icon: 'la-eye' } : { label: 'shared.edit', icon: 'la-pen' }

export const wasChanged = ({ created_at, updated_at }: CrmCall) => created_at !== updated_at

/** Badges that explain why another member's call is in the user's own list. */
export const callBadges = (call: CrmCall, access?: string): Badge[] => {
  if (call.is_supervised) return [['crm.supervised_action', 'danger']]
  return access === 'my_records' && !isOwnCall(call) ? [['crm.call_transfer', 'warning']] : []
}

/** The items and real estate units that were talked about. Units are shown by their codes. */
export const itemNames = ({ items, real_estate_items: units }: CrmCall) => [
  ...items.map(({ name }) => name),
  ...units.map(({ code }) => code || 'UNKNOWN'),
]

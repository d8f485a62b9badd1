/*
 * Gives customer states and roots their message keys and colours, and finds the roots a company
 * uses.
 */
import { customerRoots, type companyStates } from '@contract/customers'
import type { Badge } from '@/components/list/columns'
import { settingOf } from '@/core/stores/settings'

const stateTones = { active: 'success', semi_active: 'warning', deactivated: 'danger', black_listed: 'dark' } as const

export const companyStateBadge = (state: (typeof companyStates)[number]): Badge => [
  `shared.company_state_${state}`,
  stateTones[state],
]

export const rootLabel = (root: string) => (root === 'customer' ? 'shared.customer' : `shared.customer_roots_${root}`)

/**
 * "customer" is kept even if the setting is missing or leaves it out, and the order is that of
 * `customerRoots`.
 */
export const enabledRoots = () => {
  const enabled: unknown[] = settingOf('shared.customer_roots') ?? []
  return customerRoots.filter(root => root === 'customer' || enabled.includes(root))
}

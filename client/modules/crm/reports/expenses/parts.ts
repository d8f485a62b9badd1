/*
 * Holds filters and columns that expense reports can share.
 */
import { dateRangeFilter } from '@/components/filter/catalogue'
import type { Column } from '@/components/list/columns'
import { t } from '@/core/i18n'

export const periodFilters = () => [dateRangeFilter('create_range', 'shared.created_at'), dateRangeFilter()]

export const nameColumn = <Key extends string>(key: Key, title: string) => ({ key, title, zero: t('shared.unknown') })

/**
 * `as const satisfies Column` checks the shape but keeps the key as the literal 'total'.
 */
export const totalColumn = { key: 'total', title: 'shared.total', kind: 'money', sum: true } as const satisfies Column

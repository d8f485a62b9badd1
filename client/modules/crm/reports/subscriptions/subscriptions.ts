/*
 * Provides the filters for subscriptions and works out a subscription's status from its end. The
 * status filter offers the two values of `statuses`, while `statusAt` has a third for those that
 * end within 30 days.
 */
import dayjs, { type ConfigType } from 'dayjs'
import { choiceFilter } from '@/components/filter/catalogue'
import { billingFrequencyOptions } from '@/core/helpers/values'
import { customerFilter, dateRangeFilter, itemCategoryFilter, itemFilter, refined } from '../filters'

export const statuses = ['active', 'expired'] as const

export const subscriptionFilters = () => [
  dateRangeFilter('date_range', 'shared.ends_at'),
  customerFilter(),
  itemFilter(),
  refined(itemCategoryFilter(), { label: 'shared.item_category' }),
  choiceFilter(
    'status',
    'shared.status',
    statuses.map(value => ({ value, label: `shared.${value}` })),
  ),
  choiceFilter(
    'invoice_period',
    'shared.invoice_period',
    billingFrequencyOptions().filter(({ value }) => value !== 'none'),
  ),
]

/** By the user's clock. It also shows which subscriptions end soon. */
export const statusAt = (ends_at: string, now?: ConfigType) => {
  const end = dayjs(ends_at)
  // An end equal to `now` has expired. Without `now`, dayjs takes the present moment.
  if (!end.isAfter(now)) return 'expired'
  // `diff` drops the fraction, so 29 days and 23 hours count as 29.
  return end.diff(now, 'day') < 30 ? 'expires_month' : 'active'
}

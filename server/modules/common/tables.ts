import { integer, text } from 'drizzle-orm/pg-core'
import { localText, moment, numericRate, ref, table } from '../../core/columns'
import { states } from '../central/tables'
import { users } from '../auth/tables'

export { branches } from '../../core/branch-numbers'

export const areas = table('areas', {
  name: localText().notNull(),
  country_code: text().notNull(),
  state_id: ref(() => states),
})

export const shippingCompanies = table('shipping_companies', { name: text().notNull() })

/**
 * Saved data filters. A member with filters sees records that belong to one of them, and records without any filter.
 */
export const filters = table('filters', { name: text().notNull() }, { unique: [['name']] })

export const filterables = table(
  'filterables',
  {
    filter_id: ref(() => filters, 'cascade').notNull(),
    filterable_type: text().notNull(),
    filterable_id: integer().notNull(),
  },
  { unique: [['filterable_type', 'filterable_id', 'filter_id']] },
)

export const tags = table('tags', { name: text().notNull() }, { unique: [['name']] })

/** Short named entries by group. Pickers offer them and can add new ones. */
export const namedRecords = table(
  'named_records',
  { group: text().notNull(), name: text().notNull() },
  { unique: [['group', 'name']] },
)

export const currencyExchangeRates = table('currency_exchange_rates', {
  from_currency: text().notNull(),
  to_currency: text().notNull(),
  /** The value of one unit of the first currency, in the second. */
  rate: numericRate().notNull(),
  starts_at: moment().notNull().defaultNow(),
})

export const notifications = table('notifications', {
  user_id: ref(() => users, 'cascade').notNull(),
  body: localText().notNull(),
  action: text(),
  seen_at: moment(),
})

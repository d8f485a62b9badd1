import { text, type PgTable } from 'drizzle-orm/pg-core'
import { flag, moment, money, ref, table } from '../../core/columns'
import { customers } from '../customers/tables'
import { suppliers } from '../suppliers/tables'
import { members } from '../team/tables'

export const expenseCategories = table('expense_categories', {
  name: text().notNull(),
  active: flag(true),
  parent_id: ref((): PgTable => expenseCategories),
})

/** What members spend on their work. It appears in reports, but not in the books. */
export const cashExpenses = table(
  'cash_expenses',
  {
    /** The member who has entered it. */
    member_id: ref(() => members).notNull(),
    /** The member who has spent it, if that is somebody else. */
    expense_member_id: ref(() => members),
    /** In the company's currency. */
    amount: money().notNull(),
    date: moment().notNull(),
    is_draft: flag(),
    category_id: ref(() => expenseCategories),
    subcategory_id: ref(() => expenseCategories),
    customer_id: ref(() => customers, 'set null'),
    supplier_id: ref(() => suppliers, 'set null'),
    /** Latitude and longitude, separated by a comma. */
    location: text(),
    notes: text(),
  },
  { indexes: [['date']] },
)

export type CashExpenseRow = typeof cashExpenses.$inferSelect

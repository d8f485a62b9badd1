/*
 * Builds the endpoints through which expenses are viewed, entered, changed and deleted, together
 * with their approval. A request's values pass through complete, which fills in the entering
 * member and rounds the amount, and through check, which gathers the errors by field. Once the
 * expense has an id, saved attaches its files and stores its approval. The same type name links
 * the record, the visible rows, the notification and the saved approval, so these have to agree on
 * it.
 */
import { roundMoney } from '@contract/money'
import { desc, inArray, sql } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import type { Caller, Context } from '../../core/context'
import { one, only, record, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { during, enteredBy, resource } from '../../core/resource'
import { filled } from '../../core/texts'
import { defineApproval } from '../approvals/agreement'
import { saveApproval } from '../approvals/approvers'
import { approvalOf, readByApprovers, recordsToApprove } from '../approvals/record'
import { askForApproval } from '../approvals/turns'
import { baseCurrency } from '../common/exchange-rates'
import { notifyMembers } from '../common/notify'
import { faultOfCustomer, shortCustomer } from '../customers'
import { attachedFiles, attachFiles } from '../files/record'
import { shortSupplier } from '../suppliers'
import { shortMember } from '../team/members'
import { categoryRecord } from './categories'
import { cashExpenses as expenses, type CashExpenseRow } from './tables'
import { texts } from './texts'

export const expensesPath = 'modules/common/cash/expenses'
const type = 'cash_expenses'

const expenseRecord = record(expenses, {
  member: one('member_id', () => shortMember),
  expense_member: one('expense_member_id', () => shortMember),
  category: one('category_id', () => categoryRecord),
  subcategory: one('subcategory_id', () => categoryRecord),
  customer: one('customer_id', () => only(shortCustomer, ['id', 'company_name'])),
  supplier: one('supplier_id', () => shortSupplier),
  files: attachedFiles(expenses),
  approval: approvalOf(type),
})

export type CashExpense = RecordFrom<typeof expenseRecord>

/** An expense keeps its category when that is deactivated. */
const faultOfFiling = async (
  context: Context,
  values: Partial<CashExpenseRow>,
  before?: CashExpenseRow,
): Promise<FieldErrors | undefined> => {
  // Values that are not sent come from the stored row. If an update sends only subcategory_id 8
  // and the row has category 3, the pair 3 and 8 is checked.
  const { category_id, subcategory_id } = { ...before, ...values }
  const category = await categoryRecord.find(context, category_id)
  const subcategory = await categoryRecord.find(context, subcategory_id)
  // The category has to be one of the top level; one with a parent can only be a subcategory.
  if (category?.parent_id) return { category_id: 'wrong' }
  // This also refuses a subcategory without a category, because its parent_id is then compared
  // with undefined.
  if (subcategory && subcategory.parent_id !== category?.id) return { subcategory_id: texts.other_category }
  // A new expense has no earlier row, so an inactive category is refused there. On an update it is
  // refused only if it differs from the stored one.
  if (category?.active === false && category_id !== before?.category_id) return { category_id: texts.inactive }
  if (subcategory?.active === false && subcategory_id !== before?.subcategory_id)
    return { subcategory_id: texts.inactive }
}

/** Administrators can change all expenses. Somebody who has to approve one can read it. */
const visible = (caller: Caller, purpose: Purpose) => {
  // Undefined adds no condition. For others, any purpose but viewing gets a condition that no row
  // meets.
  if (caller.can('admin')) return undefined
  return purpose === 'view' ? inArray(expenses.id, recordsToApprove(caller, type)) : sql`false`
}

askForApproval(type, (context, id, whom) =>
  notifyMembers(context, whom, {
    body: filled(texts.waits_for_approval, { id }),
    action: { modal: 'ExpenseNotification', context: id },
  }),
)

defineApproval(expenses, {
  agreed: ['amount', 'date', 'category_id', 'subcategory_id', 'customer_id', 'supplier_id', 'expense_member_id'],
  own: ({ member_id, expense_member_id }) => [member_id, expense_member_id],
})

export default resource(expensesPath, expenseRecord, {
  app: 'expenses',
  fields: [
    'amount',
    'date',
    'is_draft',
    'category_id',
    'subcategory_id',
    'customer_id',
    'supplier_id',
    'expense_member_id',
    'location',
    'notes',
  ],
  scope: visible,
  narrowed: 'member_id',
  hasReaders: true,
  rights: { view: 'admin', create: 'common_expenses_create', update: 'admin', delete: 'admin' },
  order: [desc(expenses.date), desc(expenses.id)],
  filters: ['category_id', 'subcategory_id'],
  where: {
    // An expense of 30 March that is entered on 2 April is found by date_range in March and by
    // create_range in April.
    date_range: (range, context) => during(expenses.date, range, context),
    create_range: (range, context) => during(expenses.created_at, range, context),
  },
  // An update without an amount leaves the stored one as it is.
  async complete(context, values, before) {
    enteredBy('member_id')(context, values, before)
    if (values.amount !== undefined) values.amount = roundMoney(values.amount, await baseCurrency(context))
  },
  // Spreading false or undefined adds no key, so the result stays empty when nothing is wrong.
  check: async (context, values, before) => ({
    ...(values.amount !== undefined && values.amount <= 0 && { amount: 'above_zero' }),
    ...(await faultOfFiling(context, values, before)),
    ...(await faultOfCustomer(context, values, before)),
  }),
  // Files and approval refer to the expense by its id, so they can be saved only after the row
  // itself.
  async saved(context, { id }, body) {
    await attachFiles(context, { type: expenses, id }, body.files_ids)
    await saveApproval(context, type, id, body)
  },
}).served({ get: readByApprovers(type) })

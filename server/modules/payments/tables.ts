import { modelClass } from '@contract/models'
import type { CostShare } from '@contract/money'
import { checkStatuses, expenseMethods, expenseTypes, paymentMethods } from '@contract/payments'
import { sql } from 'drizzle-orm'
import { integer, text } from 'drizzle-orm/pg-core'
import {
  day,
  flag,
  json,
  list,
  moment,
  money,
  noon,
  numericRate,
  olderRows,
  ref,
  refAbove,
  secret,
  table,
} from '../../core/columns'
import { accounts, bankAccounts, treasuries } from '../books/tables'
import { branches } from '../common/tables'
import { members } from '../team/tables'

export interface MethodDetails {
  check_number?: string | null
}

/** Exactly one of the two is set, or none if the payment method moves no money. */
const wallet = () => ({ treasury_id: ref(() => treasuries), bank_account_id: ref(() => bankAccounts) })

const movement = () => ({
  ...wallet(),
  branch_id: ref(() => branches).notNull(),
  member_id: ref(() => members, 'set null'),
  amount: money().notNull(),
  currency: text().notNull(),
  /** The rate of its own day, not that of the document which it pays. */
  currency_rate: numericRate().notNull(),
  paid_at: moment().notNull(),
  /** The account on the other side of the booking: the customer or supplier, or the kind of income or expense. */
  ga_account_id: ref(() => accounts).notNull(),
  details: json<MethodDetails>().notNull().default({}),
  amount_text: text(),
  notes: text(),
})

const payable = () => ({ payable_type: text(), payable_id: integer() })

const flow = () => ({
  ...movement(),
  /** Only for checks. One that was under collection has reached the wallet at `collected_at`. */
  check_status: text({ enum: checkStatuses }),
  due_date: day(),
  collected_at: moment(),
  is_collected: flag(true),
  canceled_at: moment(),
  shares: list<CostShare>(),
})

export const revenues = table(
  'revenues',
  {
    ...flow(),
    ...payable(),
    type: text().notNull().default('none'),
    method: text({ enum: paymentMethods }).notNull().default('cash'),
    /** The person from whom it was received. */
    name: text(),
    /**
     * Created by completing an installment. Its amount is the money of its installments, and it is deleted with them.
     */
    is_automatic: flag(),
  },
  { model: modelClass.gfRevenue, indexes: [['paid_at'], ['payable_type', 'payable_id']] },
)

export const expenses = table(
  'expenses',
  {
    ...flow(),
    type: text({ enum: expenseTypes }).notNull().default('none'),
    method: text({ enum: expenseMethods }).notNull().default('cash'),
  },
  { model: modelClass.gfExpense, indexes: [['paid_at']] },
)

/** Money that was paid for a document, such as a purchase invoice, or as a general expense. */
export const payments = table(
  'payments',
  {
    ...movement(),
    ...payable(),
    /** The key of the kind of document that it pays. */
    type: text().notNull().default('none'),
    method: text({ enum: paymentMethods }).notNull().default('cash'),
  },
  { model: modelClass.gfPayment, indexes: [['paid_at'], ['payable_type', 'payable_id']] },
)

/** Only for data from before 2026-12-30: documents whose installments people plan. All others make theirs by themselves. */
export const documentsWithPlans = [modelClass.invoice, modelClass.salesOrder]

/** Installments: what a customer has to pay for a document, or has already paid. */
export const scheduledPayments = table(
  'scheduled_payments',
  {
    ...wallet(),
    payable_type: text().notNull(),
    payable_id: integer().notNull(),
    /**
     * The kind of document for which it was entered. Installments of an order return to it when the invoice is
     * canceled.
     */
    entered_on: text().notNull(),
    order_id: integer(),
    invoice_id: integer(),
    /** The record through which it was completed, and who did that. */
    call_id: refAbove('set null'),
    completable_type: text(),
    completable_id: integer(),
    member_id: ref(() => members, 'set null'),
    branch_id: ref(() => branches).notNull(),

    status: text({ enum: ['pending', 'completed'] })
      .notNull()
      .default('pending'),
    pay_at: noon().notNull(),
    completed_at: moment(),
    confirmed_at: moment(),
    /** In the document's currency. The paid money is the amount minus the discount. */
    amount: money().notNull(),
    discount: money().notNull().default(0),
    /** What of it was settled without money, and fell away when the goods came back. */
    unearned: money().notNull().default(0),
    currency: text().notNull(),
    /** With it, all payments of a document add up to its stored total in the company's currency. */
    currency_rate: numericRate().notNull(),
    method: text({ enum: paymentMethods }).notNull().default('cash'),
    notes: text(),
    revenue_id: ref(() => revenues),
    cash_receipt_id: refAbove('set null'),
    /** The installment of a cash sale. It changes with the document's total until it is confirmed. */
    is_automatic: flag(),
    /** Made by a payment for which nothing was planned. It goes when finance takes that payment back. */
    is_unplanned: secret(
      olderRows(
        flag(),
        sql`status = 'completed' and not is_automatic and entered_on in ${documentsWithPlans} and exists (
          select from revenues where revenues.id = revenue_id and revenues.created_at = scheduled_payments.created_at)`,
      ),
    ),
  },
  {
    model: modelClass.scheduledPayment,
    indexes: [['payable_type', 'payable_id'], ['order_id'], ['invoice_id'], ['completed_at'], ['pay_at']],
  },
)

export type RevenueRow = typeof revenues.$inferSelect
export type ExpenseRow = typeof expenses.$inferSelect
export type PaymentRow = typeof payments.$inferSelect
export type InstallmentRow = typeof scheduledPayments.$inferSelect

import { text } from 'drizzle-orm/pg-core'
import { code, completeRef, flag, money, noon, ref, table } from '../../core/columns'
import { customers } from '../customers/tables'
import { scheduledPayments } from '../payments/tables'
import { members } from '../team/tables'

/** Written receipts for cash. They are not booked; the money itself is entered as a revenue. */
export const cashReceipts = table(
  'cash_receipts',
  {
    date: noon().notNull(),
    company_name: text().notNull(),
    customer_id: ref(() => customers, 'set null'),
    amount: money().notNull(),
    receiver_name: text(),
    receiver_number: code(),
    contents: text(),
    member_id: ref(() => members, 'set null'),
    is_canceled: flag(),
  },
  { indexes: [['date']] },
)

completeRef(scheduledPayments.cash_receipt_id, cashReceipts)

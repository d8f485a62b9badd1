/*
 * Defines the cash receipt resource: its readable record, who may change or delete a receipt, how
 * the list is filtered and how values are completed. The day comes from the request body and the
 * receiver from the acting member, so neither is among the writable fields.
 */
import { roundMoney } from '@contract/money'
import { asDay, noonOf } from '../../core/dates'
import { one, record, type RecordFrom } from '../../core/record'
import { during, resource } from '../../core/resource'
import { baseCurrency } from '../common/exchange-rates'
import { shortMember } from '../team/members'
import { cashReceipts } from './tables'

const cashReceiptRecord = record(cashReceipts, { member: one('member_id', () => shortMember) })

export type CashReceipt = RecordFrom<typeof cashReceiptRecord>

export default resource('modules/common/cash/receipts', cashReceiptRecord, {
  app: 'general-finances',
  rights: { update: { all: 'admin' }, delete: { all: 'admin' } },
  fields: ['amount', 'company_name', 'customer_id', 'contents', 'receiver_number'],
  filters: ['customer_id'],
  where: { date_range: (range, context) => during(cashReceipts.date, range, context) },
  check: (_context, { amount = 0 }) => (amount < 0 ? { amount: 'wrong' } : undefined),
  // A given amount is rounded on every save, but an update stops after that, so a receipt keeps
  // the date and receiver it was created with.
  complete: async (context, values, before) => {
    if (values.amount !== undefined) values.amount = roundMoney(values.amount, await baseCurrency(context))
    if (before) return
    const { member, body } = context
    Object.assign(values, {
      date: await noonOf(context, asDay(body.date, context)),
      member_id: member!.id,
      receiver_name: member!.name,
    })
  },
})

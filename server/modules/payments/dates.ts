import type { Context } from '../../core/context'
import { noonOf } from '../../core/dates'
import type { Reference } from '../books'
import { saveInstallment } from './installments'
import { pay, paymentsOf } from './pay'
import { loadPayable, paidOutAs } from './payables'
import { rowOf } from './rows'
import { installmentsOf, isCompleted } from './installment-bookings'
import { revenues } from './tables'

/**
 * Call it after the date of a document was corrected. Money that was paid together with the document, at its former
 * date, moves with it. Money that somebody has entered by itself stays on its own day.
 */
export const followDate = async (context: Context, document: Reference, former: Date, date: Date) => {
  if (former.getTime() === date.getTime()) return
  const moves = (paid: Date | null) => paid?.getTime() === former.getTime()

  if (paidOutAs(document.type)) {
    const { rate } = await loadPayable(context, document)
    for (const { id, paid_at } of await paymentsOf(context, document))
      if (moves(paid_at)) await pay(context, null, { id, paid_at: date, currency_rate: rate })
    return
  }
  const planned = await noonOf(context, former)
  for (const { revenue_id, ...row } of await installmentsOf(context, document)) {
    if (!isCompleted(row) || row.entered_on !== document.type || !moves(row.completed_at)) continue
    if (revenue_id && !(await rowOf(context, revenues, revenue_id)).is_automatic) continue
    const pay_at = row.pay_at.getTime() === planned.getTime() ? date : undefined
    await saveInstallment(context, document, { id: row.id, completed_at: date, pay_at })
  }
}

import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { asId } from '../../core/query'
import { cashBoxOf } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { collectsOnInvoices } from '../payments'

/** What a form says beneath "Cash": whether saving an order books its money as received, and in which treasury. */
const cashBox = async (context: Context) => {
  const currency = String(context.query.currency || (await baseCurrency(context)))
  const branch = asId(context.query.of_branch) ?? (await workingBranch(context))!
  return {
    data: {
      received: !(await collectsOnInvoices(context)),
      treasury: await cashBoxOf(context, branch, currency),
    },
  }
}

export type CashBox = Awaited<ReturnType<typeof cashBox>>['data']

export default [
  get('modules/common/sales/cash-box', cashBox, { can: ['common_sales_orders_create', 'common_sales_orders_update'] }),
]

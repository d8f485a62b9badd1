import { paged, paging } from '../../core/answers'
import type { Context } from '../../core/context'
import { get, type Access } from '../../core/endpoint'
import { visibleRecord } from '../../core/visible-record'
import { existingAccount, statementOf } from '../books'

/** The balance and journal lines of a wallet, customer or supplier that the caller can open. */
export const balanceOf = (path: string, type: string, access: Access) =>
  get(
    `${path}/{id}/balance`,
    async (context: Context) => {
      const { id } = await visibleRecord(context, type, context.params.id)
      const account = await existingAccount(context, { type, id })
      const untouched = { balance: null, startBalance: 0, transactions: paged([], 0, paging(context)) }
      return { data: account ? await statementOf(context, account) : untouched }
    },
    access,
  )

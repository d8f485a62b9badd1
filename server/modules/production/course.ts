/*
 * Gives the production code one way to refer to an order and one way to change it, which returns
 * the updated row.
 */
import { modelClass } from '@contract/models'
import type { Context } from '../../core/context'
import { updateAll } from '../../core/rows'
import { orderRecord } from './record'
import type { ProdOrderRow } from './tables'

export const orderReference = (id: number) => ({ type: modelClass.prodOrder, id })

/** Changes an order's state and raises the event. */
export const changeOrder = async (context: Context, order: ProdOrderRow, values: Partial<ProdOrderRow>) =>
  (await updateAll(context, orderRecord, [order], values))[0]

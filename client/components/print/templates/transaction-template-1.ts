/*
 * Prints one stock transaction: a title, eight labelled details in two rows, the address of the
 * target and a table of the items. The details may wrap, so each height after the first row is
 * worked out from what has been drawn already, and the rows must be drawn in this order.
 */
import { branchNumber } from '@contract/branch-number'
import { safeJsonParse } from '@contract/values'
import {
  hasBouncedQuantities,
  transactionTargetName,
  transactionTypeLabelKey,
  type StockTransaction,
} from '@contract/stock-transactions'
import { formatDateTime } from '@/core/format'
import { drawnTemplate, topBorder } from '../drawing'

/**
 * Accepts a list or its JSON text: '["A1","A2"]' becomes "A1, A2". Anything that does not turn out
 * to be an array gives an empty cell.
 */
const serialNumbers = (given?: string[] | string | null) => {
  const list = typeof given === 'string' ? safeJsonParse(given) : given
  return Array.isArray(list) ? list.join(', ') : ''
}

export const templateSetup = drawnTemplate<StockTransaction>(async ({ draw, writer, t, data }) => {
  const { pageStartY: top } = writer
  const { type, target_type, warehouse, out, operator, state, created_at, target, items = [] } = data
  draw.put(t('wsm.transaction_details'), 300, top + 40, { size: 20, align: 'center' })
  draw.put(`${t(`wsm.transactions_${type}`)} #${branchNumber(data)}`, 300, top + 65, { size: 16, align: 'center' })

  const effect = out ? 'shared.transaction_items_decreased' : 'shared.transaction_items_increased'
  // The order matters, because the first four entries form the upper row and the others the lower
  // one.
  const details: [label: string, text: unknown][] = [
    ['shared.id', branchNumber(data)],
    ['shared.type', t(transactionTypeLabelKey(type, target_type))],
    ['wsm.root_warehouse', warehouse?.name ?? 'UNKNOWN'],
    ['wsm.stock_effect', t(effect)],
    ['wsm.target', transactionTargetName(data)],
    ['shared.operator', operator?.name ?? operator?.user?.name ?? 'UNKNOWN'],
    ['shared.state', t(`wsm.transaction_state_${state}`)],
    ['shared.created_at', formatDateTime(created_at)],
  ]
  // Columns start at 20, 170, 320 and 470. A width of 140 leaves 10 between neighbours, and a
  // fifth cell would start at 620, beyond an A4 page of 595 points.
  const putRow = (cells: typeof details, y: number) =>
    cells.forEach(([label, text], column) => draw.putLabelled(label, text, 20 + column * 150, y, { maxWidth: 140 }))
  /** If a text above needed several lines, everything below moves down. */
  const clearOfAbove = (y: number) => draw.below(y - 10) + 10
  putRow(details.slice(0, 4), top + 90)
  // If nothing above is in the way, `draw.below(top + 120)` gives back its own value and the row
  // stays at `top + 130`.
  putRow(details.slice(4), clearOfAbove(top + 130))
  draw.put(target?.address || '--', 20, clearOfAbove(top + 165), { size: 10 })

  await draw.table(
    [
      { title: 'shared.item', text: ({ name }) => name, wraps: true },
      { title: 'shared.code', text: ({ code }) => code },
      { title: 'shared.qty', text: ({ transaction }) => transaction.quantity },
      {
        title: 'wsm.bounced_quantity',
        // Shown only if `hasBouncedQuantities` finds some in this transaction.
        text: ({ transaction }) => transaction.bounced_quantity,
        when: hasBouncedQuantities(data),
      },
      {
        title: 'wsm.serial_numbers',
        text: ({ transaction }) => serialNumbers(transaction.serial_numbers),
        wraps: true,
      },
    ],
    items,
    {
      theme: 'plain',
      startY: draw.below(top + 180),
      styles: topBorder,
      headStyles: { fillColor: '#eff3f6', textColor: '#000', fontStyle: 'bold' },
    },
  )
})

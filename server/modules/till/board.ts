import { posOrderStatuses, unfinished, type PosOrderStatus } from '@contract/till'
import { and, eq, gt, gte, inArray, or, sql, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { asDate, type Query } from '../../core/query'
import { posOrders } from './tables'

// The orders on the boards for the kitchen and for deliveries.

const minute = 60_000
const day = 24 * 60 * minute

interface Board {
  /** The statuses that belong to each tab. */
  tabs: Record<string, PosOrderStatus[]>
  /** Orders with these statuses are shown however old they are, because something still has to be done. */
  waiting: PosOrderStatus[]
  /** The only tab that has them. On the others, what nobody has tapped through would hide what was ordered today. */
  waitingOn?: string
  /** Leaves out orders that never come to this board. */
  only?: SQL
}

const boards: Record<string, Board | undefined> = {
  kds: {
    tabs: {
      all: posOrderStatuses,
      unfinished,
      delayed: unfinished,
      finished: ['finished', 'handed', 'delivered', 'declined'],
      canceled: ['canceled'],
    },
    waiting: unfinished,
    waitingOn: 'delayed',
  },
  dms: {
    tabs: {
      all: posOrderStatuses,
      picked_up: ['handed'],
      delivered: ['delivered'],
      declined: ['declined'],
      canceled: ['canceled'],
    },
    waiting: ['handed'],
    only: eq(posOrders.delivery_type, 'delivery'),
  },
}

const { id, status, created_at, updated_at, prepare_seconds } = posOrders

const underTab = (context: Context, { tabs }: Board, tab: string) =>
  and(
    inArray(status, Object.hasOwn(tabs, tab) ? tabs[tab] : tabs.all),
    tab === 'delayed'
      ? sql`${created_at} < ${now(context).toISOString()}::timestamptz - ${prepare_seconds} * interval '1 second'`
      : undefined,
  )

const boardOf = ({ loading_mode }: Query) =>
  Object.hasOwn(boards, String(loading_mode)) ? boards[loading_mode] : undefined
const tabOf = ({ loading_mode, kds_status, dms_status }: Query) =>
  String((loading_mode === 'kds' ? kds_status : dms_status) || 'all')

/** The orders on a board: those of one day, and what still waits there. */
export const onBoard = (context: Context) => {
  const board = boardOf(context.query)
  if (!board) return undefined
  const tab = tabOf(context.query)
  const since = new Date(now(context).getTime() - day)
  const waits = [undefined, tab].includes(board.waitingOn) ? inArray(status, board.waiting) : undefined
  const shown = and(board.only, or(gt(created_at, since), waits), underTab(context, board, tab))
  // As an array, so that the database uses its indexes. Otherwise it would search from the oldest order on.
  return sql`${id} = any(array(select ${id} from ${posOrders} where ${shown}))`
}

/**
 * Orders that have changed since the last request, and always those of the last minute. The screen's clock may be
 * ahead, and an order may be stored while the last answer is being sent.
 */
export const changedSince = (context: Context) => {
  const board = boardOf(context.query)
  const present = now(context).getTime()
  const asked = asDate(context.query.last_check)?.getTime() ?? present
  const since = new Date(Math.max(present - day, Math.min(asked, present - minute)))
  return and(gte(updated_at, since), board?.only, board && underTab(context, board, tabOf(context.query)))
}

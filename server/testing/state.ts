import { getTableName, sql } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { asOwner } from '../core/callers'
import { tables } from '../core/columns'
import type { Company } from '../core/context'
import { rowsOf } from './proof'

/**
 * Money, goods and debts are booked anew whenever their document changes, so only their sums count. A box that the trade
 * has called a safe since is still the same.
 */
const sums = sql`
  select concat_ws(' ', coalesce(role, targetable_type), replace(name->>'en', 'Safe', 'Box'), line.branch_id, currency_code)
      as place, date::date::text as day, jsonb_build_array(sum(line.currency_debit - line.currency_credit), sum(debit - credit),
      sum(coalesce(account_amount, 0))) as sums
    from journal_lines line join accounts on accounts.id = account_id group by 1, 2
  union all select concat_ws(' ', 'stock', warehouse_id, item_id, expires_at), day::text, jsonb_build_array(sum(quantity), sum(value))
    from stock_movements group by 1, 2
  union all select concat_ws(' ', status, coalesce('order ' || order_id, payable_type || ' ' || payable_id), currency),
      (case status when 'completed' then completed_at else pay_at end)::date::text, jsonb_build_array(sum(amount), sum(discount))
    from scheduled_payments group by 1, 2`

/** By a name, what is stored there. */
export type State = Map<string, string>

/** What accounts, shelves and installments have moved on each day. */
export const sumsOf = async (company: Company): Promise<State> => {
  const rows = await asOwner(company, context => rowsOf(context, sums))
  return new Map(
    rows.filter(({ sums }) => sums.some(Boolean)).map(({ day, place, sums }) => [`${day} ${place}`, sums.join(' ')]),
  )
}

/** Tables of which the sums above tell enough, and what is only noted down. */
const leftOut =
  /^(accounts|treasuries|journals|journal_lines|cost_shares|stock_movements|scheduled_payments|traffic)$|audit|session|branch_numbers|notif|outbox/

/** What may differ, although nothing is wrong: columns of all tables, or of one. */
const mayDiffer = {
  'documents are numbered as they are entered': ['id', 'display_id', 'number', 'code', 'source_line_id'],
  'the time of entry': ['created_at', 'updated_at'],
  'a line without a delivery has the cost of the moment in which it was entered': [
    'cost',
    'currency_cost',
    'total_cost',
    'currency_total_cost',
    'prod_used_materials.unit_cost',
  ],
  'a wallet or account is made when it is first needed': ['treasury_id', 'ga_account_id'],
  'of several orders of one day, the first is the one that was entered first': ['first_order_id'],
  'an order of the till keeps when it was last in each status': [
    'pos_orders.preparing_at',
    'pos_orders.finished_at',
    'pos_orders.handed_at',
    'pos_orders.delivered_at',
    'pos_orders.canceled_at',
  ],
  'lines belong to a note or device that was made anew': [
    'stock_transaction_items.transaction_id',
    'afs_readings.device_id',
  ],
  'goods that name no line of their document belong to the first with that item that is open; their value is compared above':
    ['stock_transaction_items.price', 'stock_transaction_items.worth'],
  'a counter is read from where it stood': ['previous_amount'],
  'a stay keeps the price of each night that it once had': ['hms_room_reservations.night_prices'],
}

/** What was canceled is kept, and counts for nothing. What is paid or delivered again has a new receipt or note. */
const thatCount: Record<string, string> = {
  revenues: 'canceled_at is null',
  expenses: 'canceled_at is null',
  stock_transactions: "state <> 'canceled'",
  stock_transaction_items: "transaction_id in (select id from stock_transactions where state <> 'canceled')",
}

const records = () => {
  const without = (name: string) =>
    Object.values(mayDiffer)
      .flat()
      .map(column => `'${column.replace(`${name}.`, '')}'`)
  const names = [...tables].filter(([, { central }]) => !central).map(([table]) => getTableName(table))
  const kept = names
    .filter(name => !leftOut.test(name))
    .map(
      name =>
        `select '${name}' as name, id, to_jsonb(kept) - array[${without(name)}] as record from ${name} kept where ${thatCount[name] ?? true}`,
    )
  return sql.raw(kept.join(' union all '))
}

/** Everything that is stored. */
export const stateOf = async (company: Company) => {
  const state = await sumsOf(company)
  // Of a moment, only the day counts.
  for (const { name, id, record } of await asOwner(company, context => rowsOf(context, records())))
    state.set(`${name} ${id}`, JSON.stringify(record).replace(/(\d\d-\d\d)T[\d:.+]+/g, '$1'))
  return state
}

const tableOf = (name: string) => name.replace(/ \d+$/, '')

/** What is in one state and not in the other. A line that was made anew has another id, and is still the same. */
export const differences = (one: State, other: State) => {
  const contents = [one, other].map(state => new Set([...state].map(([name, value]) => tableOf(name) + value)))
  const names = [...new Set([...one.keys(), ...other.keys()])].filter(name => {
    const [before, after] = [one.get(name), other.get(name)]
    const isElsewhere = (value: string | undefined, place: number) =>
      value === undefined || contents[place].has(tableOf(name) + value)
    return before !== after && !(isElsewhere(before, 1) && isElsewhere(after, 0))
  })
  return names.sort().map(name => `${name}: ${parting(one.get(name), other.get(name)).join(' → ')}`)
}

/** Leaves out what two records have in common. */
const parting = (...values: (string | undefined)[]) => {
  if (!values.every(value => value?.startsWith('{'))) return values
  const records: Record<string, unknown>[] = values.map(value => JSON.parse(value!))
  const columns = Object.keys(records[0]).filter(column => !isDeepStrictEqual(records[0][column], records[1][column]))
  return records.map(record => JSON.stringify(Object.fromEntries(columns.map(column => [column, record[column]]))))
}

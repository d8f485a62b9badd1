import type { DropdownOption } from 'naive-ui'
import { h, shallowReactive, toRaw, type Component } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { t } from '@/core/i18n'
import type { Cell } from './columns'

export interface RowAction<Row = AnyRecord> {
  /** Message key. */
  label: string
  /** Name in the line icon set, as "la-pen", or what gives a component. */
  icon?: string | (() => Component)
  danger?: boolean
  /** Where nothing else is offered, it stands in the row as a button. */
  alone?: boolean
  /** Which rows offer it; all by default. */
  shown?: (row: Row) => unknown
  /** For which rows it is offered, but cannot be chosen yet. */
  disabled?: (row: Row) => unknown
  run: (row: Row, cell: Cell<Row>) => unknown
}

/** "Edit", or "View" where the record is another member's. */
export const openingActions = <Row extends { is_of_others?: boolean }>(
  run: RowAction<Row>['run'],
  mayChange: (row: Row) => unknown = () => true,
): RowAction<Row>[] => [
  { label: 'shared.edit', icon: 'la-pen', shown: row => !row.is_of_others && mayChange(row), run },
  { label: 'shared.view', icon: 'la-eye', shown: row => row.is_of_others, run },
]

/** Of a list that serves several kinds of records. */
export type AnyRowAction = RowAction<any>

export const offeredTo = <Row>(row: Row, actions: RowAction<Row>[]) =>
  actions.filter(({ shown }) => !shown || shown(row))

/** What a row offers as a button, in place of a menu with one entry. */
export const lonelyAction = <Row>(row: Row, actions: RowAction<Row>[]) => {
  const offered = offeredTo(row, actions)
  return offered.length === 1 && offered[0].alone ? offered[0] : undefined
}

/** What has been chosen for a row and is not done yet. */
const underWay = new WeakMap<object, Set<RowAction<any>['label']>>()
const underWayFor = (row: object) => {
  const key = toRaw(row)
  return underWay.get(key) ?? underWay.set(key, shallowReactive(new Set())).get(key)!
}

/** Runs what has been chosen; as long as that takes it cannot be chosen again. */
export const runAction = async <Row>({ label, run }: RowAction<Row>, cell: Cell<Row>) => {
  const running = underWayFor(cell.item as object)
  if (running.has(label)) return
  running.add(label)
  try {
    await run(cell.item, cell)
  } finally {
    running.delete(label)
  }
}

const iconOf = (icon: RowAction['icon']) =>
  icon ? () => (typeof icon === 'string' ? h('i', { class: ['las', icon] }) : h(icon())) : undefined

/** The entries for one row. What cannot be undone stands last and apart; what a page adds itself comes before it. */
export const menuOf = <Row>(actions: RowAction<Row>[], cell: Cell<Row>, own?: DropdownOption): DropdownOption[] => {
  const entries = offeredTo(cell.item, actions).map((action, key) => ({
    key,
    label: t(action.label),
    icon: iconOf(action.icon),
    disabled: underWayFor(cell.item as object).has(action.label) || Boolean(action.disabled?.(cell.item)),
    danger: Boolean(action.danger),
    props: { class: action.danger ? 'menu-danger' : '', role: 'menuitem' },
    run: () => runAction(action, cell),
  }))
  const [safe, dangerous] = [false, true].map(wanted => entries.filter(({ danger }) => danger === wanted))
  const before = own ? [...safe, own] : safe
  return [...before, ...(before.length && dangerous.length ? [{ type: 'divider', key: 'divider' }] : []), ...dangerous]
}

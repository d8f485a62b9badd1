import type { PermissionKey } from '@contract/apps'
import type { DropdownOption } from 'naive-ui'
import { h, shallowReactive, toRaw, type Component } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { t } from '@/core/i18n'
import { useAuthStore } from '@/core/stores/auth'
import type { Cell } from './columns'

export interface RowAction<Row = AnyRecord> {
  /** Message key. */
  label: string
  /** A name in the line icon font, such as "la-pen", or a function that returns a component. */
  icon?: string | (() => Component)
  danger?: boolean
  /** If a row has no other entries, it is shown as a button in the row. */
  alone?: boolean
  /** The rows that have this entry. The default is all. */
  shown?: (row: Row) => unknown
  /** The rows in which the entry is visible but cannot be used yet. */
  disabled?: (row: Row) => unknown
  run: (row: Row, cell: Cell<Row>) => unknown
}

/** "Edit", or "View" if the record belongs to another member. */
export const openingActions = <Row extends { is_of_others?: boolean }>(
  run: RowAction<Row>['run'],
  mayChange: (row: Row) => unknown = () => true,
): RowAction<Row>[] => [
  { label: 'shared.edit', icon: 'la-pen', shown: row => !row.is_of_others && mayChange(row), run },
  { label: 'shared.view', icon: 'la-eye', shown: row => row.is_of_others, run },
]

/** Where the server has `rights: { delete: { own, all } }`: whether the menu offers to delete a row. */
export const ownOrAll =
  (own: PermissionKey, all: PermissionKey) =>
  ({ is_of_others }: { is_of_others?: boolean }) =>
    useAuthStore().$can(...(is_of_others ? [all] : [own, all]))

/** For lists with several kinds of records. */
export type AnyRowAction = RowAction<any>

export const offeredTo = <Row>(row: Row, actions: RowAction<Row>[]) =>
  actions.filter(({ shown }) => !shown || shown(row))

/** The entry that a row shows as a button, because a menu would have only this one. */
export const onlyAction = <Row>(row: Row, actions: RowAction<Row>[]) => {
  const offered = offeredTo(row, actions)
  return offered.length === 1 && offered[0].alone ? offered[0] : undefined
}

/** The actions that are still running for each row. */
const underWay = new WeakMap<object, Set<RowAction<any>['label']>>()
const underWayFor = (row: object) => {
  const key = toRaw(row)
  return underWay.get(key) ?? underWay.set(key, shallowReactive(new Set())).get(key)!
}

/** Runs an action. It cannot be started again until it has ended. */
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

/**
 * The menu entries of a row. Entries that cannot be undone are last and separate. The page's own entries come before
 * them.
 */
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

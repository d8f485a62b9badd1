const entrances = 'input:not(:disabled, [tabindex="-1"]), textarea:not(:disabled), .n-base-selection [tabindex="0"]'

/** Puts the cursor into the first of these cells that takes it. */
export const enterFirst = (cells: Iterable<Element>) => {
  for (const cell of cells) {
    const entrance = cell.querySelector<HTMLElement>(entrances)
    if (!entrance) continue
    entrance.focus()
    return true
  }
  return false
}

/**
 * Enter leads to the next cell and, after the last one, to a new row; it never saves the form, so a scanner may send it.
 * The arrows lead up and down a column. A picker is opened by typing or by the arrow down, and keeps its keys while it is open.
 */
export const moveByKey = (event: KeyboardEvent, table: HTMLTableElement, addRow: () => void) => {
  const target = event.target as HTMLElement
  const cell = target.closest<HTMLTableCellElement>('td.cell')
  if (!cell || cell.closest('table') !== table || event.isComposing) return
  if (target.matches('textarea, button') || target.closest('[role=combobox][aria-expanded=true], .app-datepicker'))
    return
  if (event.key !== 'Enter' && target.closest('.n-base-selection')) return

  const cells = [...table.querySelectorAll<HTMLTableCellElement>(':scope > tbody > tr > td.cell')]
  const at = cells.indexOf(cell)
  const ahead = { Enter: true, ArrowDown: true, ArrowUp: false }[event.key]
  if (ahead === undefined) return
  event.preventDefault()
  event.stopPropagation()
  const following = ahead ? cells.slice(at + 1) : cells.slice(0, at).reverse()
  if (event.key !== 'Enter') enterFirst(following.filter(({ cellIndex }) => cellIndex === cell.cellIndex))
  else if (!enterFirst(following)) addRow()
}

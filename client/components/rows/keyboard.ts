const entrances = 'input:not(:disabled, [tabindex="-1"]), textarea:not(:disabled), .n-base-selection [tabindex="0"]'

/** Moves the focus to the first of these cells that accepts it. */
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
 * Enter moves to the next cell, and after the last one to a new row. It never saves the form, so a scanner can send it.
 * The arrow keys move up and down within a column. A picker opens by typing or by the arrow down. While it is open, it
 * handles its own keys.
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

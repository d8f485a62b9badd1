/**
 * Elements at which the Tab key would stop one by one: the days of a calendar, and the months and years in its menus.
 */
const cell = '[role=gridcell][tabindex], [role=option]'
const group = '[role=grid], [role=listbox]'

const cellsOf = (around: Element) => [...around.querySelectorAll<HTMLElement>(cell)]

/** The chosen day or year, or else the present one. */
const entryOf = (around: Element) => {
  const year = `[data-test-id="${new Date().getFullYear()}"]`
  const [chosen, today] = ['[aria-selected=true]', `.dp--today, ${year}`].map(
    look => (other: Element) => other.matches(look) || other.querySelector(look),
  )
  const cells = cellsOf(around)
  return cells.find(chosen) ?? cells.find(today) ?? cells[0]
}

/** The Tab key stops only once in a calendar. */
export const passCells = ({ target }: KeyboardEvent) => {
  const menu = (target as Element).closest?.('.dp--menu')
  const inside = (target as Element).closest?.(group)
  for (const around of menu?.querySelectorAll(group) ?? []) {
    const passed = cellsOf(around).filter(other => around === inside || other !== entryOf(around))
    for (const other of passed) other.tabIndex = -1
    // By then the browser has moved the focus.
    setTimeout(() => passed.forEach(other => (other.tabIndex = 0)))
  }
}

/** The arrow keys move between days, and beyond the edge into the next month. Returns false if the key was handled. */
export const moveAmongCells = (event: KeyboardEvent) => {
  const from = (event.target as Element).closest<HTMLElement>(cell)
  const around = from?.closest(group)
  if (!from || !around) return true
  const cells = cellsOf(around)
  const { top } = from.getBoundingClientRect()
  const row = cells.filter(other => other.getBoundingClientRect().top === top).length
  const onward = getComputedStyle(from).direction === 'rtl' ? -1 : 1
  const step = { ArrowRight: onward, ArrowLeft: -onward, ArrowDown: row, ArrowUp: -row }[event.key]
  if (!step) return true
  event.preventDefault()
  const next = cells[cells.indexOf(from) + step]
  if (next) next.focus()
  else {
    const turn = around
      .closest('.dp--menu')!
      .querySelector<HTMLElement>(`[data-dp-element=action-${step > 0 ? 'next' : 'prev'}]`)
    turn?.click()
    setTimeout(() =>
      cellsOf(around)
        .at(step > 0 ? 0 : -1)
        ?.focus(),
    )
  }
  return false
}

/** A list of years would open at its first one, which is 1900, and the arrow keys would begin there. */
export const beginAtEntry = (menu: Element) => {
  const entry = entryOf(menu)
  const list = entry?.closest<HTMLElement>('[role=listbox]')
  if (!list) return
  requestAnimationFrame(() => (list.scrollTop = entry!.offsetTop - list.offsetTop - list.clientHeight / 2))
  const leaveFirst = ({ target }: Event) => target === cellsOf(menu)[0] && entry!.focus({ preventScroll: true })
  menu.addEventListener('focusin', leaveFirst, { once: true })
}

export const enterCalendar = (menu: Element) => entryOf(menu)?.focus({ preventScroll: true })

// Lets the user select lines of a ledger and hide them.
import { hasClosedKeyList } from '../../frame/page/key-list.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import type { Line } from '../rules/entries.ts'
import type { ledgerSheet } from './ledger-sheet.ts'

/** Returns the text that says how many lines are selected and hidden, and which keys change that. */
const chipMarkup = (picked: number, hidden: number) =>
  html`${picked > 0 && html`${picked} selected · <b>Alt+R</b> hide`}${picked > 0 && hidden > 0 && html` &nbsp;|&nbsp; `}${
    hidden > 0 && html`${hidden} hidden · <b>Alt+U</b> unhide last · <b>Alt+S</b> unhide all`
  }`

/**
 * Lets the user select and hide lines on a ledger's page. `hiddenChanged` gets all hidden lines after each change. Returns the function that forgets all
 * selected and hidden lines. Call it when the page shows another ledger.
 */
export function addLineHiding(sheet: ReturnType<typeof ledgerSheet<Line>>, hiddenChanged: (hidden: readonly Line[]) => void) {
  const picked = new Set<Line>()
  /** Returns the lines on show: neither hidden nor left out by a filter. */
  const shownLines = () => recordsOf(sheet.list.found())
  /** Returns the selected lines on show. Those that a filter leaves out stay selected, but aren't counted or hidden. */
  const pickedLines = () => shownLines().filter(line => picked.has(line))
  /** The hidden lines, by the press that hid them: Alt+U shows the last group again. */
  const groups: Line[][] = []
  const chip = document.createElement('div')
  chip.className = 'hide-chip'
  sheet.element.append(chip)

  /** Marks the selected lines, and says how many are selected and hidden. */
  function mark() {
    // A filter can show details below a line. They are hidden with it, and counted.
    const hidden = groups.flat().reduce((count, line) => count + (sheet.list.notes()?.(line).length ? 2 : 1), 0)
    for (const row of sheet.list.body.querySelectorAll<HTMLElement>('tr[data-rk]')) row.classList.toggle('picked', picked.has(sheet.list.rowOf(row)!))
    const { length } = pickedLines()
    chip.hidden = length + hidden === 0
    chip.innerHTML = chipMarkup(length, hidden).text
  }
  mark()
  sheet.list.whenDrawn(() => queueMicrotask(mark)) // a filter has changed which lines are on show

  const currentRow = (): HTMLElement | null => sheet.list.body.querySelector('tr.current')
  const current = () => sheet.list.rowOf(currentRow())
  const toggle = (line: Line) => void (picked.delete(line) || picked.add(line))

  /** The line that a key has selected last, or taken out. */
  let toggled: Line | undefined

  function select({ repeat }: KeyboardEvent) {
    if (!currentRow()) sheet.cursor.markRow()
    const row = currentRow()
    const line = current()
    if (!row || !line || (repeat && line === toggled)) return // at the end of the list a held key stops
    toggle((toggled = line))
    mark()
    const next = sheet.list.beside(row, 1)
    if (next) sheet.cursor.markRow(next.dataset.rk)
  }

  function toLast() {
    sheet.cursor.markRow()
    return sheet.cursor.press('End')
  }

  function hide() {
    const line = current()
    const selected = pickedLines()
    const taken = selected.length > 0 ? selected : line ? [line] : []
    if (taken.length === 0) return false
    groups.push(taken)
    for (const line of taken) picked.delete(line)
    hiddenChanged(groups.flat())
    mark()
    if (line && taken.includes(line)) sheet.cursor.markRow()
  }

  function unhide(count: number) {
    if (groups.length === 0) return false
    groups.splice(-count)
    hiddenChanged(groups.flat())
    mark()
  }

  function unpick() {
    picked.clear()
    mark()
  }

  const inBox = () => document.activeElement?.matches('input, textarea, select, [contenteditable]') ?? false
  const inList = () => !inBox() && shownLines().length > 0
  /** The list of keys covers the lines: a key that closes it doesn't hide or show any. */
  const unlessCovered = (act: () => unknown) => (event: Event) => !hasClosedKeyList(event) && act()
  sheet.keys([
    { key: 'Ctrl+Enter', label: 'Select line', group: 'Row', act: event => inList() && select(event) },
    { key: 'Space', when: inList, act: select },
    { key: 'ArrowUp', when: () => inList() && !currentRow(), act: toLast },
    { key: 'Escape', when: () => !inBox() && pickedLines().length > 0, act: unpick },
    { key: 'Alt+R', label: 'Hide selected', group: 'Row', act: unlessCovered(hide) },
    { key: 'Alt+U', label: 'Unhide last', group: 'Row', act: unlessCovered(() => unhide(1)) },
    { key: 'Alt+S', label: 'Unhide all', group: 'Row', act: unlessCovered(() => unhide(groups.length)) },
  ])
  // A press with Ctrl selects a line, and doesn't open it.
  the('.ledger-list', sheet.element).addEventListener(
    'click',
    event => {
      const line = sheet.list.rowOf(event.target as Element)
      if (!line || !(event.ctrlKey || event.metaKey)) return
      event.stopPropagation()
      sheet.cursor.markRow((event.target as Element).closest<HTMLElement>('tr')!.dataset.rk)
      toggle(line)
      mark()
    },
    true,
  )

  return () => {
    picked.clear()
    groups.length = 0
    mark()
  }
}

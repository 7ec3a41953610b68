// Walks a list by keys: first row by row, then along the buttons of a row.
import { consume } from './keys.ts'
import type { ListTable } from './list-table.ts'

const inTextBox = () => document.activeElement?.matches('input:not([type=checkbox]):not([type=radio]), textarea, select, [contenteditable]') ?? false

export interface ListCursorOptions {
  /** Whether the list has the keys now: shown, and nothing in front of it. */
  active: () => boolean
  /** Where Up leads from the first row. */
  leave: () => void
}

export function listCursor<Row>(list: ListTable<Row>, { active, leave }: ListCursorOptions) {
  let onButtons = false
  const rows = () => [...list.body.querySelectorAll<HTMLElement>('tr[data-rk]')]
  const current = () => list.body.querySelector<HTMLElement>('tr.current')
  const buttons = () => [...(current()?.querySelectorAll<HTMLElement>('button:not([disabled])') ?? [])]

  function mark(row: HTMLElement | undefined) {
    onButtons = false
    for (const marked of list.body.querySelectorAll('.current')) marked.classList.remove('current')
    if (list.body.contains(document.activeElement)) (document.activeElement as HTMLElement).blur()
    row?.classList.add('current')
    row?.scrollIntoView({ block: 'nearest' })
  }

  function markButton(button: HTMLElement | undefined) {
    if (!button) return
    onButtons = true
    for (const marked of buttons()) marked.classList.toggle('current', marked === button)
    button.focus({ preventScroll: true })
  }

  function step(by: 1 | -1) {
    const now = current()
    if (!now) return mark(rows()[0])
    const next = list.beside(now, by)
    if (next) return mark(next)
    if (by > 0) return
    mark(undefined)
    leave()
  }

  const keys: Record<string, () => unknown> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    ArrowRight() {
      const all = buttons()
      markButton(onButtons ? all[(all.findIndex(button => button.classList.contains('current')) + 1) % all.length] : all[0])
    },
    ArrowLeft() {
      if (!onButtons) return
      const all = buttons()
      const now = all.findIndex(button => button.classList.contains('current'))
      now > 0 ? markButton(all[now - 1]) : mark(current() ?? undefined)
    },
    Enter() {
      if (!onButtons) return markButton(buttons()[0])
      buttons()
        .find(button => button.classList.contains('current'))
        ?.click()
    },
    Escape() {
      if (!onButtons) return false
      mark(current() ?? undefined)
    },
  }

  // The list's own keys come after everything that stands before it: dialogs, suggestion lists, the screen.
  document.addEventListener('keydown', event => {
    const key = event.ctrlKey || event.altKey || event.metaKey ? undefined : keys[event.key]
    if (!key || event.defaultPrevented || !active() || inTextBox() || rows().length === 0) return
    if (!current() && event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
    if (key() !== false) consume(event)
  })

  return {
    /** Marks the first row, or the row of a record. */
    start: (rk?: string) => mark((rk && list.reveal(rk)) || rows()[0]),
    stop: () => mark(undefined),
  }
}

// Columns of a list that users type into. What is typed belongs to the record, not to the page: a search loses nothing, and no row must be on
// the page to be saved.
//
//   const boxes = listBoxes<Product>({ record, columns: { qty: { says: 'Quantity' } }, last: '#saveBtn' })
//   const list = listTable({ record, columns: [name, { name: 'qty', head: 'Quantity', ...boxes.column('qty') }], … })
//   boxes.on(list)
//   boxes.typed()   // [[product, { qty: '12' }], …]

import type { Column } from '../rules/columns.ts'
import { html } from '../rules/html.ts'
import { parseCurrency } from '../rules/read-amount.ts'
import { the } from './dom.ts'
import { addKeys } from './keys.ts'
import type { ListTable } from './list-table.ts'
import { saveFirst } from './unsaved.ts'

export interface ListBox<Row> {
  says: string
  /** What stands in it until somebody types. */
  start?: (row: Row) => string
  /** In the empty box. */
  hint?: (row: Row) => string
}

export interface ListBoxesOptions<Row, Name extends string> {
  record: (row: Row) => string
  columns: Record<Name, ListBox<Row>>
  /** Where Enter leads from the last row. */
  last: string
  /** A text of a record has changed. */
  changed?: (row: Row) => unknown
}

export function listBoxes<Row, Name extends string>({ record, columns, last, changed }: ListBoxesOptions<Row, Name>) {
  type Texts = Record<Name, string>
  const names = Object.keys(columns) as Name[]
  const typed = new Map<string, { row: Row; texts: Texts }>()
  let off = false
  let list: ListTable<Row>

  const begun = (row: Row) => Object.fromEntries(names.map(name => [name, columns[name].start?.(row) ?? ''])) as Texts
  const textsOf = (row: Row) => typed.get(record(row))?.texts ?? begun(row)

  /** The row above or below, and there the same box. */
  function move(by: 1 | -1) {
    const box = document.activeElement as HTMLInputElement
    const next = list.beside(box.closest('tr')!, by)
    if (next) the<HTMLInputElement>(`[data-box=${box.dataset.box}]`, next).focus()
    return next !== undefined
  }

  saveFirst(() => typed.size > 0 && 'ask')
  return {
    column: (name: Name): Pick<Column<Row>, 'kind' | 'value' | 'show'> => ({
      kind: 'count',
      value: row => parseCurrency(textsOf(row)[name], true),
      show: row =>
        html`<input class="cell" inputmode="decimal" autocomplete="off" data-no-unsaved data-box="${name}" value="${textsOf(row)[name]}"
          placeholder="${columns[name].hint?.(row)}" aria-label="${columns[name].says}"${off && html` disabled`}>`,
    }),
    on(shown: ListTable<Row>) {
      list = shown
      const isHere = () => list.body.contains(document.activeElement) && (document.activeElement as HTMLElement).dataset.box !== undefined
      list.body.addEventListener('focusin', ({ target }) => target instanceof HTMLInputElement && target.select())
      list.body.addEventListener('input', ({ target }) => {
        const box = target as HTMLInputElement
        const row = list.rowOf(box)
        if (!row || !box.dataset.box) return
        const texts = { ...textsOf(row), [box.dataset.box]: box.value }
        const fresh = begun(row)
        if (names.every(name => texts[name] === fresh[name])) typed.delete(record(row))
        else typed.set(record(row), { row, texts })
        changed?.(row)
        list.refresh(box) // which now says what was typed, and what follows from it
      })
      addKeys([
        { key: 'ArrowDown', when: isHere, act: () => void move(1) },
        { key: 'ArrowUp', when: isHere, act: () => void move(-1) },
        { key: 'Enter', when: isHere, act: () => void (move(1) || the(last).focus()) },
      ])
    },
    /** The records that somebody typed into, and what their boxes hold. */
    typed: () => [...typed.values()].map(({ row, texts }): [Row, Texts] => [row, texts]),
    textsOf,
    /** Empties the boxes of a record that was saved, or all. */
    clear: (row?: Row) => (row ? void typed.delete(record(row)) : typed.clear()),
    /** Nobody can type. */
    turnOff: (isOff: boolean) => void (off = isOff),
  }
}

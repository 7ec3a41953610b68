// Columns of a list that users type into. What is typed belongs to the record, not to the page: a search loses nothing, and no row must be on
// the page to be saved.
//
//   const boxes = listBoxes<Product>({ record, columns: { qty: { says: 'Quantity' } }, last: '#saveBtn' })
//   const list = listTable({ record, columns: [name, { name: 'qty', head: 'Quantity', ...boxes.column('qty') }], … })
//   boxes.on(list)
//   boxes.typed()   // [[product, { qty: '12' }], …]

import type { Column } from '../rules/columns.ts'
import { html } from '../rules/html.ts'
import { bareAmount, isPlainAmount, parseCurrency } from '../rules/read-amount.ts'
import { the } from './dom.ts'
import { type GridCursor, gridCursor } from './grid-cursor.ts'
import { addKeys } from './keys.ts'
import type { ListTable } from './list-table.ts'
import { saveFirst } from './unsaved.ts'

export interface ListBox<Row> {
  says: string
  /** What stands in it until somebody types. */
  start?: (row: Row) => string
  /** In the empty box. */
  hint?: (row: Row) => string
  /** Why nothing can be typed into it. */
  locked?: (row: Row) => string | false
  /** It is chosen, not typed, and says something about another box of the row. */
  choices?: readonly string[]
  /** What is chosen is an entry of its own: Tab leads there, and it is to be saved. */
  entered?: true
  /** Any text, and no figure. */
  text?: true
  /** What of a typed text may stand in it; of a figure, what all boxes of amounts keep. */
  clean?: (text: string) => string
  /** It is ticked, which is nothing to be saved: "1" or nothing. What it is called may name the record. */
  ticked?: (row: Row) => string
}

export interface ListBoxesOptions<Row, Name extends string> {
  record: (row: Row) => string
  columns: Record<Name, ListBox<Row>>
  /** Where Enter leads from the last row; or what it does in each. */
  last: string | (() => unknown)
  /** The ways from box to box, by key; else ↑, ↓ and Enter. */
  ways?: (cursor: GridCursor) => Record<string, () => unknown>
  /** What a typed text changes in the other boxes of its record. */
  follow?: (texts: Record<Name, string>, name: Name) => Partial<Record<Name, string>> | undefined
  /** A text of a record has changed. */
  changed?: (row: Row) => unknown
}

export function listBoxes<Row, Name extends string>({ record, columns, last, ways, follow, changed }: ListBoxesOptions<Row, Name>) {
  type Texts = Record<Name, string>
  const names = Object.keys(columns) as Name[]
  const typed = new Map<string, { row: Row; texts: Texts }>()
  let off = false
  let list: ListTable<Row>

  const isWord = (name: Name) => Boolean(columns[name].text || columns[name].entered)
  const figure = (text: string) => (isPlainAmount(text) ? text : bareAmount(text))
  const begun = (row: Row) => Object.fromEntries(names.map(name => [name, columns[name].start?.(row) ?? ''])) as Texts
  const textsOf = (row: Row) => typed.get(record(row))?.texts ?? begun(row)

  function put(row: Row, name: Name, text: string) {
    const before = { ...textsOf(row), [name]: text }
    const texts = { ...before, ...follow?.(before, name) }
    const fresh = begun(row)
    if (names.every(name => texts[name] === fresh[name])) typed.delete(record(row))
    else typed.set(record(row), { row, texts })
    changed?.(row)
  }

  const isEntered = ({ row, texts }: { row: Row; texts: Texts }) =>
    names.some(name => (!columns[name].choices || columns[name].entered) && !columns[name].ticked && texts[name] !== begun(row)[name])
  saveFirst(() => [...typed.values()].some(isEntered) && 'ask')
  return {
    column: (name: Name): Pick<Column<Row>, 'kind' | 'value' | 'show'> => ({
      kind: isWord(name) ? 'text' : 'count',
      value: row => (isWord(name) ? textsOf(row)[name] : parseCurrency(textsOf(row)[name], true)),
      show: row => {
        const { says, hint, locked, choices, ticked, entered, text: isText } = columns[name]
        const text = textsOf(row)[name]
        const why = locked?.(row)
        const marks = html`data-no-unsaved data-box="${name}" aria-label="${says}"${(off || why) && html` disabled`}${why && html` title="${why}"`}`
        if (ticked)
          return html`<input type="checkbox" tabindex="-1" data-no-unsaved data-box="${name}" aria-label="${ticked(row)}"${text && html` checked`}${(off || why) && html` hidden disabled`}>`
        return choices
          ? html`<select class="cell"${!entered && html` tabindex="-1"`} data-no-search="true" ${marks}>${choices.map(choice => html`<option${choice === text && html` selected`}>${choice}</option>`)}</select>`
          : html`<input class="cell"${!isText && html` inputmode="decimal"`} autocomplete="off" value="${text}" placeholder="${hint?.(row)}" ${marks}>`
      },
    }),
    on(shown: ListTable<Row>) {
      list = shown
      /** The head of the cursor's column stands out. */
      const at = (name: string | undefined) => {
        for (const head of list.into.querySelectorAll<HTMLElement>('th[data-column]')) head.classList.toggle('here', head.dataset.column === name)
      }
      list.body.addEventListener('focusin', ({ target }) => {
        if (!(target instanceof HTMLInputElement) || target.type === 'checkbox') return
        target.select()
        at(target.dataset.box)
      })
      list.body.addEventListener('focusout', () => at(undefined))
      list.body.addEventListener('input', ({ target }) => {
        const box = target as HTMLInputElement
        const row = list.rowOf(box)
        if (!row || !box.dataset.box) return
        const name = box.dataset.box as Name
        const { ticked, choices, clean = choices || isWord(name) ? String : figure } = columns[name]
        const text = ticked ? (box.checked ? '1' : '') : clean(box.value)
        if (!ticked && text !== box.value) box.value = text
        put(row, name, text)
        list.refresh(box) // which now says what was typed, and what follows from it
      })
      const cursor = gridCursor(list, 'input[data-box]:enabled') as GridCursor
      const usual = {
        ArrowDown: () => cursor.rows(1),
        ArrowUp: () => cursor.rows(-1),
        Enter: () => (typeof last === 'string' ? cursor.along(1, true) || the(last).focus() : last()),
      }
      addKeys(Object.entries(ways?.(cursor) ?? usual).map(([key, act]) => ({ key, when: cursor.isHere, act: () => void act() })))
      return cursor
    },
    /** The records that somebody typed into, and what their boxes hold. */
    typed: () => [...typed.values()].map(({ row, texts }): [Row, Texts] => [row, texts]),
    textsOf,
    isTyped: (row: Row) => typed.has(record(row)),
    /** As if it had been typed there. */
    put(row: Row, name: Name, text: string) {
      put(row, name, text)
      list.draw()
    },
    /** The same for many records at once. */
    putAll(rows: readonly Row[], name: Name, textOf: (row: Row) => string) {
      for (const row of rows) put(row, name, textOf(row))
      list.draw()
    },
    /** Puts texts that belong together, and nothing follows from them. */
    keep(rows: readonly Row[], textsFor: (row: Row) => Partial<Texts>) {
      for (const row of rows) typed.set(record(row), { row, texts: { ...textsOf(row), ...textsFor(row) } })
      list.draw()
      list.resum()
    },
    /** Empties the boxes of a record that was saved, or all. */
    clear: (row?: Row) => (row ? void typed.delete(record(row)) : typed.clear()),
    /** Nobody can type. */
    turnOff: (isOff: boolean) => void (off = isOff),
  }
}

// Columns of a list that users type into. What is typed is kept by record and not by row: a search loses nothing, and rows on other pages are saved, too.
//
//   const boxes = listBoxes<Product>({ record, columns: { qty: { says: 'Quantity' } }, last: '#saveBtn' })
//   const list = listTable({ record, columns: [name, { name: 'qty', head: 'Quantity', ...boxes.column('qty') }], … })
//   boxes.attachTo(list)
//   boxes.typed()   // [[product, { qty: '12' }], …]

import type { Column } from '../rules/columns.ts'
import { html } from '../rules/html.ts'
import { bareAmount, isPlainAmount, parseCurrency } from '../rules/read-amount.ts'
import { the } from './dom.ts'
import { type GridCursor, gridCursor } from './grid-cursor.ts'
import { addKeys } from './keys.ts'
import type { ListTable } from './list-table.ts'
import { saveFirst } from './unsaved.ts'

/** A column of boxes. */
export interface ListBox<Row> {
  /** The name of the box for screen readers. */
  says: string
  /** The text that the box begins with. */
  start?: (row: Row) => string
  /** The pale text in an empty box. */
  hint?: (row: Row) => string
  /** Why nothing can be typed into the box; false when it can. */
  locked?: (row: Row) => string | false
  /** What the mouse over the box tells. */
  tip?: (row: Row) => string | undefined
  /** Makes the box a select with these choices, which says something about another box of the row. */
  choices?: readonly string[]
  /** The choice counts as an entry of its own: Tab leads there, and it is to be saved. */
  entered?: true
  /** The box takes any text instead of numbers. */
  text?: true
  /** Removes what doesn't belong into the box, which is no amount then. Without it numbers are cleaned as in all amount boxes. */
  clean?: (text: string) => string
  /** True when two texts mean the same, such as "12.5" and "12.50". Then nothing is lost when the user leaves the page. */
  isSame?: (one: string, other: string) => boolean
  /** Makes the box a tick, "1" or empty, which needn't be saved. Returns its name for screen readers. */
  ticked?: (row: Row) => string
}

export interface ListBoxesOptions<Row, Name extends string> {
  /** Names a row's record, such as "party:12". */
  record: (row: Row) => string
  columns: Record<Name, ListBox<Row>>
  /** The selector of where Enter leads from the last row; or what Enter does in each row. */
  last: string | (() => unknown)
  /** The list's search box. Enter and ↓ lead from there to the first box of what it finds. */
  search?: HTMLInputElement
  /** What each key does in a box; without it ↑, ↓ and Enter move the cursor. */
  ways?: (cursor: GridCursor) => Record<string, () => unknown>
  /** The other boxes of a record that change with the one that was typed into. */
  follow?: (texts: Record<Name, string>, name: Name) => Partial<Record<Name, string>> | undefined
  /** Called after each change of a record's boxes. */
  changed?: (row: Row) => unknown
}

/**
 * Makes columns of boxes for a list. What users type there stays with its record, also while a search hides the row. Spread `column(name)` into a column of the
 * list: `{ name: 'qty', head: 'Quantity', ...boxes.column('qty') }`. Then call `attachTo(list)`. `typed()` returns the records with typed texts.
 */
export function listBoxes<Row, Name extends string>({ record, columns, last, search, ways, follow, changed }: ListBoxesOptions<Row, Name>) {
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
    names.some(name => {
      const { choices, entered, ticked, isSame = Object.is } = columns[name]
      return (!choices || entered) && !ticked && !isSame(texts[name], begun(row)[name])
    })
  saveFirst(() => [...typed.values()].some(isEntered) && 'ask')
  return {
    /** The parts of the list's column that show the box. */
    column: (name: Name): Pick<Column<Row>, 'kind' | 'value' | 'show'> => ({
      kind: isWord(name) ? 'text' : 'count',
      value: row => (isWord(name) ? textsOf(row)[name] : parseCurrency(textsOf(row)[name], true)),
      show: row => {
        const { says, hint, locked, tip, choices, ticked, entered, text: isText, clean } = columns[name]
        const text = textsOf(row)[name]
        const why = locked?.(row)
        const told = why || tip?.(row)
        const isLocked = why && text === begun(row)[name] // what was typed before another PC locked the box can still be taken out
        const marks = html`data-no-unsaved data-box="${name}" aria-label="${says}"${(off || isLocked) && html` disabled`}${told && html` title="${told}"`}`
        if (ticked)
          return html`<input type="checkbox" tabindex="-1" data-no-unsaved data-box="${name}" aria-label="${ticked(row)}"${text && html` checked`}${(off || why) && html` hidden disabled`}>`
        return choices
          ? html`<select class="cell"${!entered && html` tabindex="-1"`} data-no-search="true" ${marks}>${choices.map(choice => html`<option${choice === text && html` selected`}>${choice}</option>`)}</select>`
          : html`<input class="cell"${!isText && html` inputmode="decimal"`}${clean ? html` data-keep-zero data-inr-skip` : !isText && html` data-inr-amt`} autocomplete="off" value="${text}" placeholder="${hint?.(row)}" ${marks}>`
      },
    }),
    /** Joins the boxes to their list, and returns the cursor that moves over them. */
    attachTo(shown: ListTable<Row>) {
      list = shown
      /** Marks the head of the column with the cursor. */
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
        ArrowDown: () => cursor.moveRows(1),
        ArrowUp: () => cursor.moveRows(-1),
        Enter: () => (typeof last === 'string' ? cursor.moveInRow(1, true) || the(last).focus() : last()),
      }
      async function toFound() {
        shown.search()
        await shown.ready()
        if (document.activeElement === search) list.body.querySelector<HTMLElement>('[data-box]:enabled')?.focus()
      }
      if (search) addKeys(['Enter', 'ArrowDown'].map(key => ({ key, when: () => document.activeElement === search, act: toFound })))
      addKeys(Object.entries(ways?.(cursor) ?? usual).map(([key, act]) => ({ key, when: cursor.isHere, act: () => void act() })))
      return cursor
    },
    /** The records that somebody has typed into, each with the texts of its boxes. */
    typed: () => [...typed.values()].map(({ row, texts }): [Row, Texts] => [row, texts]),
    textsOf,
    isTyped: (row: Row) => typed.has(record(row)),
    /** Fills a box as if the user had typed there. */
    put(row: Row, name: Name, text: string) {
      put(row, name, text)
      list.draw()
    },
    /** Fills this box for many records, as if the user had typed there. */
    putAll(rows: readonly Row[], name: Name, textOf: (row: Row) => string) {
      for (const row of rows) put(row, name, textOf(row))
      list.draw()
    },
    /** Fills several boxes of these records; the boxes that otherwise change with them (`follow`) stay. */
    keep(rows: readonly Row[], textsFor: (row: Row) => Partial<Texts>) {
      for (const row of rows) typed.set(record(row), { row, texts: { ...textsOf(row), ...textsFor(row) } })
      list.draw()
      list.redrawFoot()
    },
    /** Forgets what was typed for a record that was saved, or for all. */
    clear: (row?: Row) => (row ? void typed.delete(record(row)) : typed.clear()),
    /** Disables all boxes, from the next drawing on. */
    turnOff: (isOff: boolean) => void (off = isOff),
  }
}

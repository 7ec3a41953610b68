// The tabs of a master's screen: one with the form, and those with lists of the saved records, each with its search box and buttons.
import type { Markup } from '../rules/html.ts'
import { grouped } from '../rules/inr.ts'
import { the } from './dom.ts'
import { addKeys } from './keys.ts'
import { type ListCursorOptions, listCursor } from './list-cursor.ts'
import { type ListTableOptions, listTable } from './list-table.ts'
import type { RecordPageOptions } from './record-page.ts'
import { periodIn } from './report-filters.ts'
import type { RowAction } from './row-menu.ts'

/** What a tab with a list shows, and the ids by which others find its pane, its search box (`search`) and its rows (`body`). */
export interface ListPane<R> {
  tab: string
  tabId?: string
  pane: string
  search: string
  /** The pale text in the search box: "Search this list". */
  hint?: string
  body: string
  /** True for the records that this list shows; without it all. */
  shows?: (record: R) => boolean
  /** The content of its Excel file, where that differs from the list. */
  file?: ListTableOptions<R>['file']
  /** For records that can come from a workbook: saves its template, and reads a filled one. */
  sheet?: { template: () => unknown; bringIn: (given?: File) => unknown }
  /** Boxes that narrow the list, at the end of the first line. */
  boxes?: Markup
  /** How its keys differ from those of other lists. Where it is no ring, ↑ leads from the first row to the tab; with `leave: undefined` it stays there. */
  keys?: Pick<ListCursorOptions<R>, 'leave' | 'back' | 'isRing' | 'buttonsRing' | 'inLevels'>
  /** Enter on a row edits its record. Otherwise it leads to the row's buttons. */
  enterEdits?: true
}

/** A button of a list, with its key. */
export interface ListTool {
  key: string
  label: string
  title?: string
  act: () => unknown
}

/**
 * Makes the list of one tab. The tab's markup must be on the page. `link`: the tab itself, which shows the number of records. `pressed`: what Enter on a row
 * does. Call `refresh` whenever this or another tab is opened.
 */
function listPane<R>(
  { pane, search: searchId, body, shows: holds, file, sheet, boxes, keys }: ListPane<R>,
  link: HTMLElement,
  options: Omit<ListTableOptions<R>, 'into' | 'tools' | 'file' | 'bodyId' | 'search'>,
  pressed?: { label: string; act: (record: R) => unknown },
) {
  const section = the(`#${pane}`)
  const search = the<HTMLInputElement>(`#${searchId}`)
  const tools = search.nextElementSibling as HTMLElement
  const about = boxes ? () => periodIn(the(`[data-boxes="${pane}"]`)) : options.about
  const list = listTable<R>({ ...options, tools, about, file, into: section, bodyId: body, search })
  const cursor = listCursor(list, { active: () => !section.hidden, leave: () => link.focus(), open: pressed, ...keys })
  function addTool({ key, label, title = '', act }: ListTool) {
    const button = Object.assign(document.createElement('button'), { type: 'button', className: 'btn btn-quiet brings-in', textContent: label, title })
    button.addEventListener('click', act)
    tools.append(button)
    addKeys([{ key, label, act, when: () => !section.hidden }])
  }
  if (sheet) {
    addTool({ key: 'Alt+I', label: 'Import', act: sheet.bringIn })
    addTool({ key: 'Alt+T', label: 'Template', act: sheet.template })
  }
  /** True when something was typed or scanned since a row was marked. */
  let isTyped = false
  search.addEventListener('input', () => void (isTyped = true))
  /** True when the user has just gone to the search box. Then ↓ leads to the first row, and not on from the marked one, unless Enter on a row edits it. */
  let isAtTop = false
  search.addEventListener('focus', () => void (isAtTop = true))
  /** Marks the first row that the search finds. After Enter the next text, or scanned code, replaces this one. A second key is for the marked row. */
  function enter(key: 'ArrowDown' | 'ArrowUp' | 'ArrowRight' | 'Enter') {
    const isForMarked = !isTyped && !(isAtTop && key === 'ArrowDown' && !pressed)
    if (isForMarked && cursor.press(key)) return search.blur()
    list.search()
    isTyped = isAtTop = false
    if (list.count() > 0) cursor.markRow()
    key === 'Enter' || list.count() === 0 ? search.select() : search.blur()
  }
  const isSearching = () => document.activeElement === search
  /** Marks the row above the marked one. From the first row, or without a marked one, the cursor goes to the tab; with `leave: undefined` to the first row. */
  const goUp = () => (keys && 'leave' in keys ? enter('ArrowUp') : void (cursor.press('ArrowUp') || link.focus()))
  addKeys([
    { key: 'ArrowUp', when: () => isSearching() && !isTyped && !isAtTop, act: goUp },
    ...(['ArrowDown', 'Enter'] as const).map(key => ({ key, when: isSearching, act: () => enter(key) })),
    { key: 'ArrowRight', when: () => isSearching() && search.value === '' && !isAtTop, act: () => enter('ArrowRight') },
    { key: 'ArrowLeft', when: () => isSearching() && search.value === '' && !isAtTop && keys?.back !== undefined, act: () => keys!.back!() },
  ])
  list.whenDrawn(() => {
    const count = list.count()
    the('.count', link).textContent = `${list.isKnown() ? grouped(count) : '…'} ${count === 1 ? 'record' : 'records'}`
  })
  return {
    list,
    holds,
    search,
    addTool,
    id: pane,
    isOpen: () => !section.hidden,
    isSearching,
    goUp,
    /** Leads from the search box to the first row that it finds. */
    intoRows() {
      isTyped = true
      enter('ArrowDown')
    },
    /** Draws the list when its tab is open, and otherwise hides what belongs to it in the page's first line. */
    refresh() {
      search.hidden = tools.hidden = section.hidden
      list.draw()
    },
    /** Sets the cursor on the row of the record `rk`, or on the first one. */
    markRow: (rk?: string) => cursor.markRow(rk),
    /** Puts the cursor into the search box. `withRow`: the arrow keys go on from the marked row. */
    seek(withRow: boolean) {
      search.focus()
      search.select()
      isAtTop = !withRow
    },
  }
}

/** Shows the section `pane` with its tab and its boxes in the first line, and hides the others. */
function showPane(tabs: readonly HTMLElement[], pane: string) {
  for (const tab of tabs) {
    const on = tab.dataset.pane === pane
    tab.classList.toggle('active', on)
    tab.setAttribute('aria-selected', String(on))
    tab.tabIndex = on ? 0 : -1 // ← and → lead to the others
    the(`#${tab.dataset.pane}`).hidden = !on
  }
  for (const boxes of document.querySelectorAll<HTMLElement>('[data-boxes]')) boxes.hidden = boxes.dataset.boxes !== pane
}

/** Lets a click, Enter and ↓ open a tab, and ← and → the one beside it. ↓ leads on to a list's first row. */
function openByTabs(tabs: readonly HTMLElement[], open: (pane: string, rk?: string, inRows?: boolean) => unknown) {
  for (const [index, tab] of tabs.entries()) {
    const pane = tab.dataset.pane!
    tab.addEventListener('click', event => {
      event.preventDefault()
      open(pane)
    })
    tab.addEventListener('keydown', event => {
      const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
      if (by) {
        const next = tabs.at((index + by) % tabs.length)!
        next.click()
        next.focus()
      } else if (event.key === 'ArrowDown') open(pane, undefined, true)
      else if (event.key === 'Enter') open(pane)
      else return
      event.preventDefault()
      event.stopPropagation()
    })
  }
}

/**
 * Makes the tabs of a master's screen work, with the lists in them. The page's markup must be there. Call `reload` or `showRecords` to fill the lists. `usual`:
 * the buttons Edit and Delete of each row.
 */
export function recordTabs<R extends { id?: number | string }, Saved>(
  options: RecordPageOptions<R, Saved>,
  usual: readonly [edit: RowAction<R>, remove: RowAction<R>],
) {
  const { title, ids, texts, form, others = [], listed = records => records, searchedFirst } = options
  const tabs = [...document.querySelectorAll<HTMLAnchorElement>('.tab[data-pane]')]
  const own = options.list.actions ?? []
  const actions = !options.remove ? own : options.deleteLast ? [usual[0], ...own, usual[1]] : [...usual, ...own]
  const panes = options.lists.map(pane =>
    listPane(
      pane,
      tabs.find(({ dataset }) => dataset.pane === pane.pane)!,
      { ...options.list, title: options.lists.length > 1 ? pane.tab : title, empty: texts.empty, actions },
      searchedFirst || pane.enterEdits ? { label: 'Edit', act: usual[0].act } : undefined,
    ),
  )
  const entriesOf = ({ holds }: (typeof panes)[number], records: readonly R[]) => listed(holds ? records.filter(holds) : records)

  /** Opens a tab; a list at the row of the record `rk`, or at its first row. `inRows`: false when the cursor goes to the search box instead. */
  function open(pane: string, rk?: string, inRows = !searchedFirst || Boolean(rk)) {
    showPane(tabs, pane)
    for (const list of panes) list.refresh()
    if (pane === ids.create) return form.focus()
    const other = others.find(other => other.pane === pane)
    if (other) return other.opened()
    ;(document.activeElement as HTMLElement | null)?.blur()
    const opened = panes.find(({ isOpen }) => isOpen())!
    inRows ? opened.markRow(rk) : opened.search.focus()
  }
  openByTabs(tabs, open)
  if (searchedFirst)
    for (const { isSearching: when, goUp, intoRows } of panes)
      addKeys([
        { key: 'ArrowUp', when, act: goUp },
        { key: 'Enter', when, act: intoRows }, // only Enter on the row itself opens it
      ])

  return {
    lists: panes.map(({ list }) => list),
    openForm: () => open(ids.create),
    /** Opens the list with the record `rk`, and marks the record's row. Without `rk` the first list opens. */
    openList: (rk?: string) => open((panes.find(({ list }) => rk && list.holds(rk)) ?? panes[0]!).id, rk),
    /** Opens the first list with the cursor in its search box. `withRow`: the arrow keys go on from the first row, which is marked. */
    search(withRow = false) {
      open(panes[0]!.id)
      panes[0]!.seek(withRow)
    },
    /** Shows the records. Each list takes its own. */
    showRecords(records: readonly R[]) {
      for (const pane of panes) pane.list.show(entriesOf(pane, records))
    },
    /** Reads the records and shows them. Undefined when they can't be read; the user was told. */
    async reload() {
      const reading = options.load()
      await Promise.all(panes.map(pane => pane.list.read(reading.then(records => entriesOf(pane, records)))))
      return reading.catch(() => undefined)
    },
    /** Adds a button to every list, beside Import and Template. */
    addTool(tool: ListTool) {
      for (const pane of panes) pane.addTool(tool)
    },
    /** Changes the title of the page. A page with one list gives the list the same title. */
    title(text: string) {
      the('#pageTitle').textContent = text
      if (panes.length === 1) panes[0]!.list.title = text
    },
  }
}

// A tab of a master's screen with a list of its records: the search box, the buttons beside it, and the cursor in the list.
import type { Markup } from '../rules/html.ts'
import { grouped } from '../rules/inr.ts'
import { the } from './dom.ts'
import { addKeys } from './keys.ts'
import { listCursor } from './list-cursor.ts'
import { type ListTableOptions, listTable } from './list-table.ts'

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
  sheet?: { template: () => unknown; bringIn: () => unknown }
  /** Boxes that narrow the list, at the end of the first line. */
  boxes?: Markup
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
export function listPane<R>(
  { pane, search: searchId, body, shows: holds, file, sheet }: ListPane<R>,
  link: HTMLElement,
  options: Omit<ListTableOptions<R>, 'into' | 'tools' | 'file' | 'bodyId' | 'search'>,
  pressed?: { label: string; act: (record: R) => unknown },
) {
  const section = the(`#${pane}`)
  const search = the<HTMLInputElement>(`#${searchId}`)
  const tools = search.nextElementSibling as HTMLElement
  const list = listTable<R>({ ...options, tools, file, into: section, bodyId: body, search })
  const cursor = listCursor(list, { active: () => !section.hidden, leave: () => link.focus(), open: pressed })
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
  addKeys([
    {
      key: 'ArrowDown',
      when: () => document.activeElement === search,
      act() {
        list.search()
        search.blur()
        cursor.markRow()
      },
    },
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
    /** Draws the list when its tab is open, and otherwise hides what belongs to it in the page's first line. */
    refresh() {
      search.hidden = tools.hidden = section.hidden
      list.draw()
    },
    /** Sets the cursor on the row of the record `rk`, or on the first one. */
    markRow: (rk?: string) => cursor.markRow(rk),
  }
}

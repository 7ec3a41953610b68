// The page of a report: filters in one line, a list that fills the window, and its sums at the foot. A table says what it lists:
//
//   reportPage<InvoiceRow, InvoiceReportFor>({
//     filters: { fromDate: dayFilter({ id: 'fromDate', … }), locId: choiceFilter({ … }) },
//     read: filter => must('getInvoiceReport', filter),
//     search: 'invoiceSearch',
//     list: { columns, record: ({ id }) => `sales:${id}`, empty: 'No invoices found' },
//   })

import { initials, tintOf } from '../rules/columns.ts'
import { hasGst } from '../rules/fields.ts'
import { html, type Markup } from '../rules/html.ts'
import { rupees } from '../rules/inr.ts'
import { type Entry, recordsOf } from '../rules/list-lines.ts'
import { type ScreenName, screens } from '../rules/screens.ts'
import { ask } from './ask.ts'
import { leaveBox } from './controls.ts'
import { show, the } from './dom.ts'
import { addKeys } from './keys.ts'
import { leaveBoxes } from './leave-boxes.ts'
import { type ListCursorOptions, listCursor } from './list-cursor.ts'
import { type ListTableOptions, listTable } from './list-table.ts'
import { publish } from './publish.ts'
import { periodIn, type ReportFilter } from './report-filters.ts'
import { closeRowMenu } from './row-menu.ts'
import './report-page.css'

export interface ReportPageOptions<Row, Asked> {
  /** The tab for the report, on a page with several. Without it the report is the whole page. */
  into?: HTMLElement
  /** A box for each field of the request. */
  filters: { [Field in keyof Omit<Asked, 'search'>]-?: ReportFilter<Asked[Field]> }
  /** Throws `Unanswered` when the report can't be read. */
  read: (asked: Asked) => Promise<readonly Entry<Row>[]>
  /** The id of the box that searches the list; without it the list can't be searched. */
  search?: string
  /** The selector of the control to which ↑ leads from the first row, where it isn't the search box. Null: ↑ stays on the first row. */
  upTo?: string | null
  /** The id of a button "Search", which reads the list anew; without it there is no such button. */
  searchButton?: string
  /** The search box is one of the filters. */
  searchesByFilter?: true
  /** The server searches: the text is sent with the filters, as `search`. */
  readsSearch?: true
  list: Omit<ListTableOptions<Row>, 'into' | 'title' | 'tools' | 'about' | 'search' | 'summed'> & { title?: string }
  /** How the sum beside the title is written, when not with two decimals. */
  headSum?: (sum: number) => string
  /** What Enter does with a row. */
  open?: ListCursorOptions<Row>['open']
  /** The button that enters a new record. */
  create?: { label: string; act: () => unknown }
  /** The screen has its own buttons for files. */
  ownFiles?: true
  foldsInPlace?: ListCursorOptions<Row>['foldsInPlace']
  /** Home and End lead into the list from the filters, too, but not from a search with a text. */
  endsFromFilters?: true
  /** Shown between the filters and the list. A function is called after each reading, for figures and charts about the rows. */
  above?: Markup | (() => Markup)
  /** The element for the buttons that make files, for a report in a tab. */
  tools?: HTMLElement
  /** A line for its files; without it the period of the filters. */
  about?: () => string
  /** Called after each reading, when the list is drawn. */
  shown?: () => void
}

/**
 * Shows a report's filters and its list, which is empty at first. `load` reads the rows and keeps the list's place, `loadAnew` reads them and begins at the
 * top.
 */
export function reportPage<Row, Asked>(options: ReportPageOptions<Row, Asked>) {
  const {
    filters,
    read,
    search: searchId,
    readsSearch,
    list: listed,
    headSum = rupees,
    open,
    create,
    ownFiles,
    foldsInPlace,
    endsFromFilters,
    shown,
    searchesByFilter,
    searchButton,
    upTo,
  } = options
  const { title } = { ...screens[document.body.dataset.screen as ScreenName], ...(listed.title && { title: listed.title }) }
  const { into, above, tools } = options
  const boxes = Object.entries(filters) as [keyof Asked, ReportFilter<Asked[keyof Asked]>][]
  const body = html`<div class="filters">${boxes.map(([, { markup }]) => markup)}
      ${searchId && !searchesByFilter && html`<input type="search" class="form-control list-search" id="${searchId}" placeholder="Search this list" autocomplete="off">`}${searchButton && html`<button type="button" class="btn btn-quiet" id="${searchButton}"><i class="bi bi-search"></i> Search</button>`}</div>
    ${typeof above === 'function' ? html`<div class="report-above"></div>` : above}<section class="report-list"></section>`
  if (into) into.innerHTML = body.text
  else
    show(html`<div class="page-head"><h1>${title}</h1><span class="figure rupees"></span>
      <div class="head-tools">${create && html`<button type="button" class="btn btn-primary" id="newBtn">+ ${create.label} <span class="key">ALT+N</span></button>`}</div></div>${body}`)
  const whole = into ?? the('#page')

  const search = searchId ? the<HTMLInputElement>(`#${searchId}`) : undefined
  const main = listed.columns.find(({ sum }) => sum === 'main')
  const taxes = listed.columns.filter(({ tax }) => tax === 'amount')
  let isRegistered = true
  let sums: Record<string, number> = {}
  const hidesTax = () => !isRegistered && taxes.every(({ name }) => !sums[name])
  const showTaxes = () => the('.report-list', whole).classList.toggle('untaxed', hidesTax())
  if (taxes.length > 0) {
    void ask('getOrganisation').then(({ org_gst }) => {
      isRegistered = hasGst(org_gst)
      showTaxes()
    })
  }
  const list = listTable<Row>({
    menu: true,
    alwaysPager: true,
    ...listed,
    title,
    tools: ownFiles || into ? tools : the('.head-tools'),
    about: options.about ?? (() => periodIn(the('.filters', whole))),
    into: the('.report-list', whole),
    search: readsSearch ? undefined : search,
    hidesTax,
    summed(fresh) {
      sums = fresh
      if (main && !into) the('.page-head .figure').textContent = main.name in sums ? headSum(sums[main.name]!) : ''
      showTaxes()
    },
  })
  const active = into && (() => into.checkVisibility())
  const up = upTo === undefined ? search : upTo && the(upTo)
  const cursor = listCursor(list, {
    active,
    leave: up ? () => up.focus() : undefined,
    search: searchesByFilter ? undefined : search,
    byEnter: up === search && listed.actions !== undefined, // in lists of documents ↓ stays in the search
    open,
    foldsInPlace,
    staysOnPage: true,
  })

  async function begin(anew = false) {
    const asked = Object.fromEntries([...boxes.map(([field, box]) => [field, box.value()]), ...(readsSearch ? [['search', search!.value]] : [])]) as Asked
    if (!(await list.read(read(asked), { anew, orNone: true }))) return
    if (typeof above === 'function') the('.report-above', whole).innerHTML = above().text
    shown?.()
  }
  let loading: Promise<void> | undefined
  const load = (anew?: boolean) => (loading = begin(anew))
  const loadAnew = () => load(true)
  for (const [, box] of boxes) box.placed?.(loadAnew)
  if (searchButton) the(`#${searchButton}`).addEventListener('click', loadAnew)
  if (readsSearch) search!.addEventListener('input', loadAnew)

  leaveBoxes(`${into ? `#${into.id} ` : ''}.filters :is(input, select)`, async () => {
    await loading
    if (document.activeElement === document.body) cursor.markRow()
  })
  if (endsFromFilters)
    addKeys(
      ['Home', 'End'].map(key => ({
        key,
        when: () => document.activeElement?.matches('.filters :is(input, select)') ?? false,
        act() {
          const box = document.activeElement as HTMLInputElement
          if (box.type !== 'search' || !box.value) leaveBox(box)
          return false // the list answers the key itself
        },
      })),
    )
  if (create) {
    the('#newBtn').addEventListener('click', () => create.act())
    addKeys([{ key: 'Alt+N', label: create.label, group: 'Go to', act: '#newBtn' }])
  }
  /** Turns to a page of 20 records; at most to the last one. The first page is 1. */
  function goToPage(wanted: number) {
    const records = recordsOf(list.found())
    const last = Math.ceil(records.length / 20)
    const first = records[(Math.max(1, Math.min(wanted, last)) - 1) * 20]
    if (first) list.reveal(listed.record(first))
  }
  if (!into)
    publish({
      goToReportPage: goToPage,
      openActionsMenu: (button: HTMLElement) => button.click(),
      closeActionsMenu: closeRowMenu,
      getRows: () => [...list.body.querySelectorAll('tr[data-place]')],
      selectRow: cursor.markAt,
      openSelectedRow: () => cursor.press('Enter'),
      getAvatarColor: (name?: string) => tintOf(name || '?'),
      getInitials: (name?: string) => initials(name || '?'),
    })

  return {
    list,
    cursor,
    /** Reads the rows for the filters as they are now. The list keeps its place. */
    load: () => load(),
    /** The same for other filters: the list begins at the top. */
    loadAnew,
    /** Resolves when the last reading is done. */
    loaded: () => loading,
    goToPage,
  }
}

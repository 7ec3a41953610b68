// Every list of Nivra: with search, filter, sort and pages of 20 records. `list-view.ts` works out which rows are visible, `built-rows.ts` puts those into
// the page that the user is about to see, and `list-markup.ts` draws them.
//
//   const list = listTable({ into: the('#list'), columns, record: ({ id }) => `sales:${id}`, empty: 'No bills yet' })
//   list.show(bills)                                                          // records alone
//   list.show([new Line('head', 'Kaveri'), ...products, new Line('sum', 'Total', () => ({ qty: 931 }))])
//
// A list that `grows` has no pages: it fills the window, and builds more rows as the user comes near its end. So does every list under a filter or a sort.
import type { Column, ListFile } from '../rules/columns.ts'
import { html, type Markup } from '../rules/html.ts'
import { type Entry, isLine, type Line } from '../rules/list-lines.ts'
import { listView, type Wanted } from '../rules/list-view.ts'
import { screenAt } from '../rules/screens.ts'
import { type BuiltPart, builtRows } from './built-rows.ts'
import { the } from './dom.ts'
import { ignoreSecondClick } from './double-tap.ts'
import { type FilterMarks, listMarkup } from './list-markup.ts'
import { listReading } from './list-reading.ts'
import { type RowAction, rowMenu } from './row-menu.ts'
import { typedSearch } from './typed-search.ts'
import './list-table.css'

export interface ListTableOptions<Row> {
  into: HTMLElement
  /** The name of the list. Only lists with a name can be filtered and saved as files; those inside a form have none. */
  title?: string
  /** The element for the buttons that make files. */
  tools?: HTMLElement
  /** A line for its files, such as the period. */
  about?: () => string
  /** The content of its Excel file, where that differs from the list on the page. */
  file?: () => ListFile<Row>
  /** The content of its PDF, where that differs from the list on the page. */
  paper?: () => Markup
  /** Saves the list as a PDF, where that has a look of its own. */
  savePdf?: () => unknown
  /** Shares the list, where it has a document of its own for that. */
  share?: () => unknown
  /** The list has its own column for when records were made. */
  ownCreated?: true
  /** The id of the table's body, where others look for it. */
  bodyId?: string
  /** The id of the pager in the list's foot. */
  pagerId?: string
  columns: Column<Row>[]
  /** Writes the amounts, where they don't look like "₹1,750.00". */
  writesAmount?: (amount: number) => string
  /** Names a row's record, such as "party:12". */
  record: (row: Row) => string
  /** A row may stand for several records: "sales-return:3,4". */
  ofSeveral?: true
  /** More attributes of a row, by which add-ons of other makers know it. */
  attributes?: (row: Row) => Markup
  actions?: RowAction<Row>[]
  /** What stands below a row's buttons. */
  belowActions?: (row: Row) => Markup | false | '' | null
  /** The buttons of a group that folds; they get its key. */
  groupActions?: RowAction<string>[]
  /** True when a group stays open while another one opens. */
  staysOpen?: () => boolean
  /** True when a search leaves closed groups closed. Otherwise it opens all groups. */
  searchFolds?: true
  /** True for records that are found, but hidden: those of a category that the page itself folds. Call `show` after a change. */
  hides?: (row: Row) => boolean
  /** The heading above the actions, where it isn't "Action". */
  actionsHead?: string
  /** The actions are in a menu behind "⋮" instead of being buttons. */
  menu?: boolean
  /** The number under "#", where it isn't the row's place in the list; false: there is no such column. */
  number?: ((row: Row) => number | undefined) | false
  /** Why a record doesn't count, such as "Cancelled": it is listed, but not summed, and has no actions. False for all others. */
  whyOff?: (row: Row) => string | false
  /** True for rows that only add something to another record: they aren't summed. */
  uncounted?: (row: Row) => boolean | undefined
  /** True for a balance brought down, which is no entry: a filter leaves it out and doesn't count it. */
  isBalance?: (row: Row) => boolean | undefined
  search?: HTMLInputElement
  /** False while the text in the search box isn't for these records. */
  searches?: () => boolean
  /** The text that a search looks through, when that isn't what the columns show. */
  words?: (row: Row) => string
  /** The name that is also found by its initials; such rows come after those that contain the typed text. */
  name?: (row: Row) => string
  /** Orders and groups what a search has found; it gets the best matches first. Without it, or when it returns undefined, groups stay as they are. */
  regrouped?: (found: readonly Row[]) => readonly Entry<Row>[] | undefined
  /** The text of an empty list. A function, where that text changes. */
  empty: string | Markup | (() => string)
  /** Shown when there are records, but the search finds none. Without it, that is `empty` if it ends in "found", else "Nothing found". */
  unfound?: string
  /** Shown while the list is read for the first time. A function, where that text changes. */
  loading?: string | (() => string)
  /** Shown before the reason when the list can't be read. Empty: the reason stands alone. */
  notRead?: string
  /** The list has no pages and grows. A number says how many rows are built first; more than 50 are also added at a time. */
  grows?: boolean | number
  /** How many records a page has, where it isn't 20. The top of such a page repeats the heads of the groups that go on there. */
  perPage?: number
  /** What the foot counts, where it isn't entries: ['product', 'products']. Then there is no pager for a single page. */
  counts?: [one: string, many: string]
  /** The text under the mouse about what a click on a row does. */
  says?: string
  /** Classes for a row. */
  look?: (row: Row) => string | false | undefined
  /** Called with the rows that are new or have changed, for what markup alone can't show. */
  built?: (rows: HTMLElement[]) => void
  /** The pager is also there when the list has a single page. */
  alwaysPager?: true
  /** The name of the sums, such as "Total", shown before them. */
  sumsName?: string
  /** Rows below the list, in place of pager and sums. They are about the whole list: while a filter is on, the usual sums are shown there. */
  foot?: (found: readonly Entry<Row>[]) => Markup
  /** Set when `foot` is only about the rows that are found: it then also stands while a filter is on. */
  footStays?: true
  /** A line below the sums; undefined when there is nothing to say. */
  belowSums?: (found: readonly Entry<Row>[]) => Markup | undefined
  /** Called with the sums by column whenever they are drawn. */
  summed?: (sums: Record<string, number>) => void
  /** True while the page hides the columns of taxes. The list's files leave them out, too. */
  hidesTax?: () => boolean
}

/** What a filter does to a list: which rows stay, and what is marked in them. */
export interface Narrowing<Row> {
  stays: (row: Row) => boolean
  /** The names of the columns in which a row matched. */
  hits?: (row: Row) => readonly string[]
}

/** A list on the page. Its records are "found" when search and filter leave them. */
export interface ListTable<Row>
  extends Pick<
    ListTableOptions<Row>,
    'into' | 'tools' | 'about' | 'file' | 'paper' | 'savePdf' | 'share' | 'record' | 'number' | 'sumsName' | 'belowSums' | 'actions' | 'hidesTax'
  > {
  title: string
  /** The table's body, with a row for each record on the page. */
  body: HTMLElement
  /** Why a record doesn't count, such as "Cancelled"; false for all others. */
  whyOff: (row: Row) => string | false

  // Filling it
  /** Shows these records. Search, filter and sort stay, and so do the place and the marked row, unless the list is another one (`anew`). */
  show(changed: readonly Entry<Row>[], how?: { anew?: boolean; empty?: string | Markup }): void
  /**
   * Shows the records once `asked` resolves, and returns true. If they can't be read, the user is told. The list is then emptied when `about` has changed, or
   * with `orNone`, because it shows something else. False then, and when a newer reading has begun. `quiet`: only the empty list says that it can't be read.
   */
  read(asked: Promise<readonly Entry<Row>[]>, how?: { anew?: boolean; orNone?: boolean; quiet?: boolean }): Promise<boolean>
  /** Says that the records could not be read. Those on the page stay, and an empty list says so instead of "none". `isUnknown`: the server doesn't offer them. */
  showUnread(why: string, isUnknown?: boolean): void
  /** Resolves when the list shows what was last asked for and typed into its search, so that keys pressed early act on that. False when it could not be read. */
  ready(): Promise<boolean>
  /** True once the list has shown its records, even if there are none. */
  isKnown: () => boolean

  // What it holds
  /** All records, whatever the search. */
  rows: () => readonly Row[]
  /** The records that the search leaves, whatever the filter, without a balance brought down. */
  searchedRows: () => readonly Row[]
  /** The found records in their order on the page, with the headings and sums between them. */
  found: () => readonly Entry<Row>[]
  /** True when the record with this key is found. */
  holds: (rk: string) => boolean
  /** The number of found records. */
  count: () => number
  /** The sums of the found records, by column. */
  sums: () => Record<string, number>

  // Search, filter and columns
  /** The text that the list is searched for. */
  searched: () => string
  /** Searches now, without waiting until the user stops typing. */
  search(): void
  /** Ignores the text in the search box until the user types there again. */
  unsearch: () => void
  /** Applies a filter, or removes it. `again`: the same filter, now that more is known; the list keeps its place. */
  narrow(by: Narrowing<Row> | undefined, how?: { again?: boolean }): void
  /** Sets the details that are shown below each row, from the next drawing on. */
  annotate: (by: FilterMarks<Row>['notes']) => void
  notes: () => FilterMarks<Row>['notes']
  columns: () => readonly Column<Row>[]
  setColumns(changed: readonly Column<Row>[]): void
  /** The column below which files say when a record was made. */
  createdAt: () => Column<Row> | undefined

  // Its rows on the page
  /** The record whose row holds this element. */
  rowOf: (element: Element | null) => Row | undefined
  /** Turns to the page with this record, and returns its row. */
  reveal(rk: string): HTMLElement | undefined
  /** The row that is `by` records or groups further down, or up when `by` is below 0; at most the last one there is. */
  beside(row: HTMLElement, by: number): HTMLElement | undefined
  /** Opens a closed group, or closes an open one. Returns the row of its head. */
  fold(key: string): HTMLElement | undefined
  /** Draws the rows again, for a list that was hidden, or whose records were changed in place. */
  draw: () => void
  /** The same for one row: the one around an element. */
  refresh(element: Element): void
  /** The same for the rows below the list, where it has its own (`foot`). */
  redrawFoot: () => void
  /** Calls `tell` whenever the list is drawn, but not when its page is turned. */
  whenDrawn: (tell: () => unknown) => void
}

// biome-ignore lint/suspicious/noExplicitAny: what joins lists takes their records as they come
export type AnyList = ListTable<any>
const joining: ((list: AnyList) => void)[] = []
/** Calls `join` with each list that is made from now on and has a title. So the filter and the buttons for files are added to all lists. */
export const whenListed = (join: (list: AnyList) => void) => void joining.push(join)

/**
 * Makes an empty list in the element `into`, with search, sort and pages. To fill it, give the records to `show` of the returned list, or a promise of them to
 * `read`.
 */
export function listTable<Row>(options: ListTableOptions<Row>): ListTable<Row> {
  const { into, title = '', record, actions = [], groupActions = [], whyOff = () => false, loading = 'Loading…', grows = false } = options
  const { notRead = 'The list could not be read', staysOpen = () => false } = options
  const sorts = title !== '' && screenAt(document.body.dataset.screen!)?.sorts === true
  const viewOf = listView({ ...options, isUnsummed: row => whyOff(row) || options.uncounted?.(row) })
  /** What the list holds, and what the user wants to see of it. */
  let wanted: Wanted<Row> = { entries: [], columns: options.columns }
  let view = viewOf(wanted)
  let markup = listMarkup(options.columns, options)
  let marks: FilterMarks<Row> = {}
  let isKnown = false
  const usual = () => (typeof options.empty === 'function' ? options.empty() : options.empty)
  const unfound = () => options.unfound ?? (/ found\.?$/.test(String(usual())) ? usual() : 'Nothing found')
  /** The text for an empty list. */
  let nothing: string | Markup = usual()
  const told: (() => unknown)[] = []

  into.innerHTML =
    html`<div class="sheet list-sheet" data-own-save><div class="list-scroll"><table class="list"${options.ownCreated && html` data-no-created`}><thead></thead><tbody id="${options.bodyId}"></tbody><tfoot></tfoot></table></div></div>`.text
  const table = the('.list', into)
  const head = the('thead', into)
  const body = the('tbody', into)
  const foot = the('tfoot', into)
  const rows = builtRows({
    into,
    rowsAt: (from, to) => (view.found.length > 0 ? markup.rows(view, from, to, marks) : [markup.nothing(wanted.entries.length === 0 ? nothing : unfound())]),
    repeated: from => (options.perPage ? markup.headsAbove(view, from) : []),
    atFirst: typeof grows === 'number' ? grows : undefined,
    built: options.built,
    turned: drawFoot,
  })
  /** True when the list has no pages, but builds more rows as the user comes near its end. */
  const isLong = () => grows !== false || wanted.stays !== undefined || wanted.sort !== undefined || view.folds

  function drawHead() {
    table.classList.toggle('tall', markup.isTall)
    head.innerHTML = markup.head(sorts, wanted.sort).text
  }

  /** Draws the page with the entry at this place. When the list `stays`, it keeps its place and the marked row; otherwise it begins at the top. */
  function draw(place = rows.first(), stays = false) {
    for (const tell of told) tell()
    rows.show({ count: view.visible.length, pageStarts: view.pageStarts, isLong: isLong() }, place, stays)
  }

  /** True while the list is empty because it could not be read: a sum of 0 would read as if there were no records. */
  let isUnread = false
  let footed = ''
  /** Writes the foot only if it differs: the browser would lay it out again, and a list is drawn at every change. */
  function putFoot({ text }: Markup) {
    if (text !== footed) foot.innerHTML = text
    footed = text
  }
  /** Returns what draws the list's own foot; undefined while the usual sums take its place. */
  const ownFoot = () => (options.footStays || !wanted.stays ? options.foot : undefined)
  function drawFoot(part: BuiltPart) {
    const own = ownFoot()
    if (own) return putFoot(isUnread ? html`` : own(view.found))
    putFoot(isUnread ? html`` : markup.foot(view, part, options.belowSums?.(view.found)))
    table.classList.toggle('footed', footed !== '')
    options.summed?.(isUnread ? {} : view.sums)
  }

  /** Works out again which rows are visible, after a change of what is wanted. */
  function arrange(changed: Partial<Wanted<Row>> = {}) {
    wanted = { ...wanted, ...changed, query: search.text() }
    view = viewOf(wanted)
    table.role = view.folds ? 'treegrid' : null
  }
  /** Shows what is wanted then: from the top or, when the list `stays`, at the same place. */
  function find(changed: Partial<Wanted<Row>> = {}, stays = false) {
    arrange(changed)
    draw(stays ? rows.first() : 0, stays)
  }
  const search = typedSearch(
    options.search,
    () => {
      const { visible } = view
      arrange()
      if (view.visible !== visible) draw(0) // otherwise the same rows stand there already
    },
    options.searches,
  )

  function show(changed: readonly Entry<Row>[], { anew = false, empty: says = usual() }: { anew?: boolean; empty?: string | Markup } = {}) {
    isKnown = true
    isUnread = false
    delete into.dataset.reading
    nothing = says
    find({ entries: [...changed], ...(anew && { opened: new Set<string>() }) }, !anew)
    checkFields(view.records, wanted.columns, title !== '')
  }
  function showUnread(why: string, isUnknown = false) {
    delete into.dataset.reading
    const again = document.body.matches('.hr') && !isUnknown && html`<p><button type="button" class="btn btn-primary" data-again>Try again</button></p>`
    nothing = html`<span class="bad">${why && notRead ? `${notRead.replace(/\.$/, '')}. ${why}` : why || notRead}</span>${again}`
    isUnread = wanted.entries.length === 0
    draw()
  }
  const reading = listReading<Row>({
    begin(quiet) {
      const says = typeof loading === 'function' ? loading() : loading
      if (wanted.entries.length > 0) {
        if (!quiet) into.dataset.reading = says
        return
      }
      nothing = says
      draw()
    },
    show,
    showUnread,
    notRead,
    about: options.about,
  })

  const rowOf = (element: Element | null): Row | undefined => {
    const row = element?.closest<HTMLElement>('tr[data-rk]')
    return row ? (view.visible[Number(row.dataset.place)] as Row) : undefined
  }
  function fold(key: string) {
    const { opened = new Set<string>() } = wanted
    const others = staysOpen() ? [...opened].filter(other => other !== key) : []
    find({ opened: new Set(opened.has(key) ? others : [...others, key]) }, true)
    return rows.rowAt(view.visible.findIndex(entry => isLine(entry) && entry.key === key))
  }

  if (sorts)
    head.addEventListener('click', event => {
      const name = (event.target as Element).closest<HTMLElement>('.ts-th')?.dataset.column
      if (!name) return
      const { sort } = wanted
      arrange({ sort: sort?.column !== name ? { column: name, down: false } : sort.down ? undefined : { column: name, down: true } })
      drawHead()
      draw(0)
    })
  body.addEventListener('click', event => {
    const button = (event.target as Element).closest<HTMLButtonElement>('[data-action], .row-more')
    const key = (event.target as Element).closest<HTMLElement>('[data-fold]')?.dataset.fold
    if (key !== undefined) {
      if (button) return void groupActions.find(({ name }) => name === button.dataset.action)?.act(key)
      fold(key)
      return ignoreSecondClick() // which would fold it again
    }
    const row = rowOf(button)
    if (!button || !row) return
    if (button.matches('.row-more')) rowMenu(button, actions, row)
    else void actions.find(({ name }) => name === button.dataset.action)?.act(row)
  })

  drawHead()
  const list: ListTable<Row> = {
    title,
    into,
    tools: options.tools,
    about: options.about,
    hidesTax: options.hidesTax,
    file: options.file,
    paper: options.paper,
    savePdf: options.savePdf,
    share: options.share,
    sumsName: options.sumsName,
    belowSums: options.belowSums,
    actions,
    body,
    record,
    number: options.number,
    whyOff,

    show,
    read: reading.read,
    showUnread,
    async ready() {
      const isRead = await reading.answered()
      search.hurry()
      return isRead
    },
    isKnown: () => isKnown,

    rows: () => view.records,
    searchedRows: () => (options.isBalance ? view.searched().filter(row => !options.isBalance!(row)) : view.searched()),
    found: () => view.found,
    holds: rk => view.found.some(entry => !isLine(entry) && record(entry) === rk),
    count: () => view.count,
    sums: () => view.sums,

    searched: search.text,
    search() {
      search.stopWaiting()
      find()
    },
    unsearch: search.ignore,
    narrow(by, { again = false } = {}) {
      marks = { ...marks, hits: by?.hits }
      find({ stays: by && (row => !options.isBalance?.(row) && by.stays(row)) }, again)
    },
    annotate: by => void (marks = { ...marks, notes: by }),
    notes: () => marks.notes,
    columns: () => wanted.columns,
    setColumns(changed) {
      markup = listMarkup(changed, options)
      drawHead()
      find({ columns: changed }, true)
      checkFields(view.records, changed, title !== '')
    },
    // An add-on may mark the table: then neither its rows nor its files say it.
    createdAt: () => (table.matches('[data-no-created], [data-no-list-tools]') ? undefined : markup.created),

    rowOf,
    reveal(rk) {
      const isIt = (entry: Entry<Row>) => !isLine(entry) && record(entry) === rk
      const head = view.found.slice(0, view.found.findIndex(isIt) + 1).findLast((entry): entry is Line<Row> => isLine(entry) && entry.key !== undefined)
      if (head && !view.isOpen(head.key!)) fold(head.key!)
      return rows.rowAt(view.visible.findIndex(isIt))
    },
    beside: (row, by) => rows.rowAt(placeBeside(view.visible, Number(row.dataset.place), by)),
    fold,
    draw: () => draw(rows.first(), true),
    refresh(element) {
      const row = element.closest<HTMLElement>('tr[data-rk]')
      if (row) rows.redraw(row)
    },
    redrawFoot() {
      const own = ownFoot()
      if (own) putFoot(own(view.found))
    },
    whenDrawn: tell => void told.push(tell),
  }
  if (title) for (const join of joining) join(list)
  return list
}

/**
 * Warns about columns that no record has a field for, for `npm run screens`: such a column stays empty, and nobody would notice. What a column shows may come
 * from elsewhere (`show`), but where the list is filtered, sorted or saved as a file (`isNamed`), the field itself is needed.
 */
function checkFields<Row>(records: readonly Row[], columns: readonly Column<Row>[], isNamed: boolean) {
  if (records.length === 0) return
  for (const { name, value, show } of columns)
    if (!value && (!show || isNamed) && !records.some(row => name in (row as object))) console.warn(`No row has "${name}"`)
}

/** The place of the entry that is `by` records or groups below the one at `place`, or above it when `by` is below 0; at most the last one there is, or -1. */
function placeBeside<Row>(entries: readonly Entry<Row>[], place: number, by: number) {
  const step = Math.sign(by)
  let reached = -1
  for (let left = Math.abs(by); left > 0; ) {
    place += step
    const entry = entries[place]
    if (!entry) break
    if (isLine(entry) && entry.key === undefined) continue
    reached = place
    left--
  }
  return reached
}

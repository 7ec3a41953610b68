// Lists in which a company types what it had before it began with Nivra: stock, balances of ledgers and parties. All have the same figures above, the same
// question before the save, and can take the amounts from a workbook. `OpeningList` says what the rows of one are, and what their boxes hold.
import { counted } from '../rules/counted.ts'
import { html, type Markup } from '../rules/html.ts'
import type { Accepted } from '../rules/operations.ts'
import type { SheetCell, SheetLine } from '../rules/sheet-import.ts'
import { Unanswered } from './ask.ts'
import { disabledUntil } from './controls.ts'
import { show, the } from './dom.ts'
import { type Fault, tellFault } from './fault.ts'
import { addKeys, type KeyRow } from './keys.ts'
import { type ListBox, listBoxes } from './list-boxes.ts'
import { type ListTableOptions, listTable } from './list-table.ts'
import { once } from './once.ts'
import { cellsIn, chooseSheet, previewSheet } from './sheet-import.ts'
import { ui } from './ui.ts'
import './opening-list.css'
import './report-page.css'

type Preview<Line extends SheetLine> = Omit<Parameters<typeof previewSheet<Line>>[0], 'yes' | 'take' | 'lines'>

/** What such a list says about itself. */
export interface OpeningList<Row, Name extends string, Item, Line extends SheetLine> {
  title: string
  /** Shown beside the title, such as the date. */
  beside?: Markup
  /** A text above the list about what the amounts mean. */
  about?: Markup
  /** The id of the search box, if it isn't "openingSearch". */
  searchId?: string
  /** More boxes beside the search. */
  filters?: Markup
  record: (row: Row) => string
  boxes: Record<Name, ListBox<Row>>
  follow?: Parameters<typeof listBoxes<Row, Name>>[0]['follow']
  list: Pick<ListTableOptions<Row>, 'words' | 'empty' | 'unfound' | 'loading' | 'notRead' | 'actions' | 'name'>
  /** The columns of the list. `box` gives a column its box, `texts` the typed texts of a row. */
  columns: (box: ReturnType<typeof listBoxes<Row, Name>>['column'], texts: (row: Row) => Record<Name, string>) => ListTableOptions<Row>['columns']
  /** Adds headings between the rows. */
  grouped?: (rows: readonly Row[]) => Parameters<ReturnType<typeof listTable<Row>>['show']>[0]
  /** True for rows with a saved opening. Without this nobody can filter for them. */
  hasOpening?: (row: Row) => boolean
  read: () => Promise<readonly Row[]>
  /** What to save for a row; undefined for nothing, and 'bad' when the typed text makes no sense. */
  entry: (row: Row, texts: Record<Name, string>) => Item | 'bad' | undefined
  /** The figures above the list, from all rows and from what was typed. */
  figures: (rows: readonly Row[], items: readonly Item[]) => Markup
  /** The user may only look: there is nothing to save. */
  looksOnly?: boolean
  /** True while nobody can type, which the page explains. */
  off?: () => boolean
  /** True when nothing can be saved now, whatever is typed; the user was told why. */
  stops?: () => Promise<boolean>
  texts: {
    /** "Invalid or negative amount for: " */
    bad: readonly [title: string, text: string | Markup]
    nothing: string
    /** The title of that message: "Nothing to save". */
    none?: string
    question: string
    saving: string
    notSaved: string
    /** The title of that message: "Not saved". */
    refused?: string
    search: string
    /** The word on the filter for rows that have an opening. */
    rows: readonly [one: string, many: string]
  }
  /** The question before the save, with a warning where it replaces something. Without this nothing is asked. */
  question?: (items: readonly Item[]) => { text: Markup; warns: boolean }
  save: (items: readonly Item[]) => Promise<Accepted>
  saved: (items: readonly Item[]) => string
  /** How many milliseconds the notes stay about a save, an import and a saved template, where it isn't the usual time. */
  lasts?: { saved: number; imported?: number; template?: number }
  /** For lists that take their amounts from a workbook. */
  sheet?: {
    template?: (rows: readonly Row[]) => Promise<Accepted & { canceled?: boolean }>
    /** The message when the template is saved. */
    filled: (rows: readonly Row[]) => string
    /** The question when typed amounts aren't saved yet, and how they are called: "quantities for 2 products". */
    typed: readonly [title: string, text: (count: number) => string]
    read: (cells: SheetCell[][], rows: readonly Row[]) => (Preview<Line> & { lines: readonly Line[]; items: readonly Item[] }) | Fault
    /** The title of the message when the rows are imported: "Saved". */
    imported?: string
    /** True when the list has the workbook now. */
    offered?: () => boolean
  }
  keys?: KeyRow[]
}

/** The buttons that are disabled while nobody can type. The template can be saved at any time. */
const enters = ['#btnUpload', '#btnSave']

/** Shows a page on which a company types its opening stock or balances, and saves them. Call `load` of the returned object to fill the list. */
export function openingList<Row, Name extends string, Item, Line extends SheetLine = SheetLine>(options: OpeningList<Row, Name, Item, Line>) {
  const { title, record, texts, hasOpening, looksOnly = false, off = () => false, searchId = 'openingSearch' } = options
  const sheet = looksOnly ? undefined : options.sheet
  const button = (id: string, label: string, key: string, look = 'btn-quiet') =>
    html`<button type="button" class="btn ${look}" id="${id}">${label} <span class="key">${key}</span></button>`
  show(html`<div class="page-head"><h1>${title}</h1>${options.beside}
      <div class="head-tools">${sheet && html`${button('btnTemplate', 'Download Template', 'ALT+T')}${button('btnUpload', 'Import Excel', 'ALT+I')}`}${!looksOnly && button('btnSave', 'Save', 'ALT+S', 'btn-primary')}</div></div>
    ${options.about}
    <div class="filters"><span class="muted" id="openingFigures"></span>
      <label class="filter"><select class="form-select" id="showFilter" data-no-search="true" aria-label="Show"><option value="">All ${texts.rows[1]}</option><option value="entered">Entered now</option>
        ${hasOpening && html`<option value="existing">With an opening</option><option value="none">Without an opening</option>`}</select></label>
      ${options.filters}<input type="search" class="form-control list-search" id="${searchId}" placeholder="${texts.search}" autocomplete="off" data-kbd-autofocus></div>
    <section class="report-list"></section>`)

  const search = the<HTMLInputElement>(`#${searchId}`)
  const boxes = listBoxes<Row, Name>({ record, columns: options.boxes, last: '#btnSave', search, follow: options.follow, changed: count })
  const list = listTable<Row>({
    ...options.list,
    into: the('.report-list'),
    bodyId: 'tableBody',
    record,
    columns: options.columns(boxes.column, boxes.textsOf),
    search,
    look: row => typeof entryOf(row) === 'object' && 'entered',
    grows: 25, // what a window shows; the others follow
  })
  boxes.attachTo(list)
  const entryOf = (row: Row) => options.entry(row, boxes.textsOf(row))

  /** Returns what was typed, in the order of `read`: the rows as they were read since. They take the place of those in which somebody has typed. */
  function collect(read: readonly Row[] = []) {
    const now = new Map(read.map((row, place) => [record(row), { row, place }]))
    const found = boxes
      .typed()
      .map(([typed]) => now.get(record(typed)) ?? { row: typed, place: read.length })
      .sort((one, other) => one.place - other.place)
      .map(({ row }) => ({ row, entry: entryOf(row) }))
    const items = found.flatMap(({ entry }) => (entry === undefined || entry === 'bad' ? [] : [entry as Item]))
    return { items, bad: found.flatMap(({ row, entry }) => (entry === 'bad' ? row : [])) }
  }
  function count() {
    the('#openingFigures').innerHTML = options.figures(list.rows(), collect().items).text
  }

  /**
   * Reads the rows. Typed texts stay with their rows, unless `anew`. False when the rows can't be read; the user was told. `orNone`: the list is then emptied,
   * because something in it has changed.
   */
  async function load(anew = false, orNone = anew) {
    if (anew) boxes.clear()
    const rows = options.read().then(rows => {
      boxes.turnOff(off())
      return options.grouped ? options.grouped(rows) : rows
    })
    const isRead = await list.read(rows, { orNone })
    for (const id of enters) document.querySelector(id)?.toggleAttribute('disabled', off())
    count()
    return isRead
  }

  /** Until when the message about the last save shows. */
  let savedUntil = 0
  const post = once(async (items: readonly Item[], done: string = 'Saved', lasts: number = options.lasts?.saved ?? 1800) => {
    try {
      const { success, message } = await ui.busy(texts.saving, () => disabledUntil(the('#btnSave'), options.save(items)))
      if (!success) {
        const lines = (message || texts.notSaved).split('\n')
        await ui.alert(texts.refused ?? 'Not saved', html`${lines.map((line, place) => html`${place > 0 && html`<br>`}${line}`)}`, 'error')
        return false
      }
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      await ui.alert('Error', error.message || texts.notSaved, 'error')
      return false
    }
    ui.toast(done, 'success', options.saved(items), lasts)
    savedUntil = performance.now() + lasts
    await load(true)
    return true
  })

  const save = once(async () => {
    if (await options.stops?.()) return
    const { items: typed, bad } = collect(list.rows())
    const names = bad.map(row => options.list.name!(row))
    if (bad[0]) {
      const row = record(bad[0])
      search.value = filter.value = '' // they may hide it
      list.narrow(undefined)
      list.reveal(row)
      return tellFault({
        title: texts.bad[0],
        text: html`${texts.bad[1]}${names.slice(0, 5).join(', ')}${names.length > 5 && ' …'}`,
        at: `[data-rk="${row}"] [data-box]`,
      })
    }
    if (typed.length === 0 && performance.now() < savedUntil) return // the key was pressed once more
    if (typed.length === 0) return ui.alert(texts.none ?? 'Nothing to save', texts.nothing, 'info')
    if (options.question && !(await ui.busy('Please wait...', () => load()))) return // the question names what another PC has entered since
    const { items } = collect(list.rows())
    const asked = options.question?.(items)
    const agreed =
      !asked || (await ui.ask({ title: texts.question, text: asked.text, yes: 'Yes, Save', no: 'Cancel', icon: asked.warns ? 'warning' : 'question' }))
    if (agreed) await post(items)
  })

  const template = once(async () => {
    const { success, canceled, message } = await sheet!.template!(list.rows())
    if (success) ui.toast('Template Downloaded', 'success', sheet!.filled(list.rows()), options.lasts?.template ?? 2200)
    else if (!canceled) await ui.alert('Error', message || 'Download failed', 'error')
  })

  const bringIn = once(async () => {
    if (await options.stops?.()) return
    const { items: valid, bad } = collect()
    const typed = valid.length + bad.length
    const text = `You typed ${sheet!.typed[1](typed)} that are not saved yet. Importing Excel reloads the list and clears them. Continue?`
    if (typed > 0 && !(await ui.ask({ title: sheet!.typed[0], text, yes: 'Continue', no: 'Cancel', loses: true, startsOnNo: true }))) return
    let cells: SheetCell[][] | undefined
    let loaded: Promise<boolean> | undefined
    const reading = (file: string) => {
      const read = cellsIn(file) // it leaves before the rows are read anew
      loaded = load()
      return read
    }
    try {
      cells = await chooseSheet(reading)
    } catch (error) {
      return ui.alert('Could not read Excel', error instanceof Unanswered ? error.message : 'Check the file and try again.', 'error')
    }
    if (!cells || !(await loaded)) return
    const read = sheet!.read(cells, list.rows())
    if (!('lines' in read)) return tellFault(read)
    const { items, ...preview } = read
    const yes = items.length > 0 ? `Import ${counted(items.length, 'Row')}` : undefined
    await previewSheet<Line>({ ...preview, yes, take: async () => (await post(items, sheet!.imported, options.lasts?.imported)) === true })
  })

  const filter = the<HTMLSelectElement>('#showFilter')
  filter.addEventListener('change', () => {
    const stays: Record<string, (row: Row) => boolean> = {
      entered: row => entryOf(row) !== undefined,
      ...(hasOpening && { existing: hasOpening, none: row => !hasOpening(row) }),
    }
    const chosen = stays[filter.value]
    list.narrow(chosen && { stays: chosen })
  })
  document.querySelector('#btnSave')?.addEventListener('click', save)
  document.querySelector('#btnTemplate')?.addEventListener('click', template)
  document.querySelector('#btnUpload')?.addEventListener('click', bringIn)
  const isOffered = () => sheet?.offered?.() ?? true
  addKeys([
    ...(looksOnly ? [] : [{ key: 'Alt+S', label: 'Save Opening', act: () => void save() }]),
    ...(sheet
      ? [
          { key: 'Alt+I', label: 'Import Excel', when: isOffered, act: () => void bringIn() },
          { key: 'Alt+T', label: 'Download Template', when: isOffered, act: () => void template() },
        ]
      : []),
    { key: 'Alt+F', label: `Search ${texts.rows[0]}`, act: `#${searchId}` },
    ...(options.keys ?? []),
  ])
  return { list, boxes, load }
}

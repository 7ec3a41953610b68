// Adds the buttons and keys that export a list as a workbook, as a PDF, or as a file for a chat. Under a filter they export what it leaves.
import { atMost } from '../../toolkit/page/at-most.ts'
import { createdLines, readCreated } from '../../toolkit/page/created-lines.ts'
import { addKeys, pressKey } from '../../toolkit/page/keys.ts'
import {
  allFiltered,
  arrangedLists,
  FILTER_NOTE_MS,
  filteredLists,
  filterReady,
  filterText,
  hasList,
  isFree,
  latestFiltered,
  meantList,
  openFilter,
  shownLists,
  sumsOf,
  tellFilter,
} from '../../toolkit/page/list-filter.ts'
import { type AnyList, whenListed } from '../../toolkit/page/list-table.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { idsIn, recordIn } from '../../toolkit/page/record-details.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { watch, watchAttribute } from '../../toolkit/page/watch.ts'
import { formatDisplayDate, today } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { isLine, recordsOf } from '../../toolkit/rules/list-lines.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'
import { listFileModel, listModel } from '../rules/list-model.ts'
import { sendModel, sendNext, type Way, whileFiltered } from './export-model.ts'
import { printPage } from './print-page.ts'

const isFiltered = (list: AnyList) => filteredLists().includes(list)

/** True on HR's screens, whose files have names of their own as long as no filter is on. */
const isHr = () => screenAt(document.body.dataset.screen!)?.hr !== undefined
/** What HR says after a list was saved. Other screens say how many rows the file has. */
const savedInHr: Partial<Record<Way, string>> = { xlsx: 'Exported to Excel', pdf: 'PDF saved' }

/** Returns the sums for the foot of a list's file. A filtered list without sums or totals of its own gets those that the filter's bar shows. */
function sumsFor(list: AnyList) {
  const sums = list.sums()
  const hasTotals = Object.keys(sums).length > 0 || list.found().some(entry => isLine(entry) && entry.kind !== 'head')
  if (!isFiltered(list) || hasTotals) return sums
  const shown = sumsOf(list)
  return shown.some(({ sum }) => sum !== 0) ? Object.fromEntries(shown.map(({ name, sum }) => [name, sum])) : {}
}

/** Returns the days in the first two date boxes beside a list, for the head of its file: "01 Dec 2026 to 31 Dec 2026". */
function daysBeside({ into }: AnyList) {
  const boxes = [...into.closest('.modal, body')!.querySelectorAll<HTMLInputElement>('[type=date]')]
  const filled = boxes.filter(box => box.value && box.checkVisibility() && !into.contains(box))
  return filled
    .slice(0, 2)
    .map(({ value }) => formatDisplayDate(value))
    .join(' to ')
}

/** How many milliseconds a file waits to learn when its records were made. Then it is made without. */
const createdPatience = 3000

/** A second press within this time is no wish for a second file. */
const REPEAT_MS = 1500
let latest: { list: AnyList; way: Way; at: number } | undefined

/** Exports the list as it is shown, with all its pages. */
async function exportList(list: AnyList, way: Way) {
  const at = performance.now()
  if (latest?.list === list && latest.way === way && at - latest.at < REPEAT_MS) return
  latest = { list, way, at }
  await filterReady(list)
  const isOwnFile = isHr() && !arrangedLists().includes(list)
  const about = filterText(list)
  const found = list.found()
  const count = list.count()
  if (count === 0) return tellFilter(isFiltered(list) ? 'No rows match the filter — nothing to export' : 'Nothing to export')
  const make = async () => {
    const column = list.createdAt()
    if (column) await atMost(readCreated(recordsOf(found).map(list.record)), createdPatience)
    const model = listModel({
      title: list.title,
      columns: list.columns(),
      isNumbered: list.number !== false,
      hidesTax: list.hidesTax?.(),
      found,
      sums: sumsFor(list),
      sumsName: list.sumsName,
      belowSums: list.belowSums?.(found),
      about: [list.about?.() || daysBeside(list), ...about],
      isFiltered: isFiltered(list),
      off: list.whyOff,
      notes: list.notes(),
      ...(column && { created: { column, line: row => createdLines(list.record(row)) ?? '' } }),
    })
    if (!isOwnFile) return model
    return { ...model, bare: true, fileName: way === 'pdf' ? list.title : `Harlo_${list.title.replace(/\s+/g, '_')}_${today(new Date())}` }
  }
  const ownWords = isOwnFile && savedInHr[way]
  return sendNext(make, way, {
    exported: ownWords ? [ownWords, '', 3200] : [`Exported ${counted(count, isFiltered(list) ? 'filtered row' : 'row')}`, '', FILTER_NOTE_MS],
    copied: ['Copied — paste it in WhatsApp / mail', '', FILTER_NOTE_MS],
    kept: ['Saved for sharing', '', FILTER_NOTE_MS],
    failed: why => ui.toast(`Export failed: ${why || 'unknown error'}`, 'error', '', 6000),
  })
}

/** Saves the workbook of a master's list: the records that its search leaves, in columns of their own. */
async function exportOwn(list: AnyList) {
  await filterReady(list)
  const rows = recordsOf(list.found())
  const searched = list.searched()
  if (rows.length === 0) return ui.alert('Nothing to export', searched ? 'No records match the search.' : 'The list is empty.', 'info')
  return sendModel(listFileModel(list.file!(), rows, searched, today(new Date())), 'xlsx', {
    exported: ['Exported', `${counted(rows.length, 'record')} saved`, 1800],
    failed: why => ui.alert('Export failed', why || 'Unknown error', 'error'),
  })
}

async function exportAs(list: AnyList, way: Way) {
  // Also while the list is filtered: the paper has the rows that are left. A list that could not be read isn't printed as an empty one.
  if (way === 'pdf' && list.paper && (await list.ready())) return printPage(list.paper())
  if (arrangedLists().includes(list)) return exportList(list, way)
  if (way === 'pdf' && list.savePdf && list.count() > 0) return list.savePdf()
  if (way === 'share' && list.share) return list.share()
  return way === 'xlsx' && list.file ? exportOwn(list) : exportList(list, way)
}

const buttons: [way: Way, label: string, title: string, key: string][] = [
  ['xlsx', 'Excel', 'Export Excel', 'ALT+E'],
  ['pdf', 'PDF', 'Export PDF', 'ALT+D'],
  ['share', 'Share', 'Share Excel', ''],
]

/**
 * Marks a screen's own buttons for files as those of all lists are marked, by which add-ons of other makers find them. Those without a text under the mouse get
 * their label there.
 */
function markOwn(button: HTMLElement) {
  const label = button.textContent.replace(button.querySelector('.key')?.textContent ?? '', '').trim()
  const kind = /^(?:(?:export|download) )?(excel|pdf|share)$/i.exec(label)?.[1]
  if (!kind) return
  button.classList.add('lt-ico')
  button.dataset.ltIco = kind.toLowerCase()
  button.title ||= label
  button.ariaLabel ??= button.title
}

function addButtons(list: AnyList) {
  const { tools } = list
  if (!tools) return
  /** True on screens that make their workbook and PDF themselves. */
  const isOwn = !list.file && screenAt(document.body.dataset.screen!)?.ownExport
  /** HR's lists have a button "Export", but its reports one for each kind of file. */
  const isExport = isHr() && document.body.dataset.screen !== 'hr_reports'
  tools.insertAdjacentHTML(
    'afterbegin',
    html`${buttons
      .filter(([way]) => way === 'share' || (!isOwn && (way === 'xlsx' || !list.file)))
      .map(
        ([way, label, title, key]) =>
          html`<button type="button" class="btn btn-quiet lt-ico ${isOwn && 'lt-added'}" data-file="${way}" data-lt-ico="${way === 'xlsx' ? 'excel' : way}"${list.file && way === 'xlsx' && html` data-ml-export data-ml-target="${list.body.id}"`} title="${title}" aria-label="${title}">${isExport && way === 'xlsx' ? 'Export' : label}${key && html` <span class="key">${key}</span>`}</button>`,
      )}`.text,
  )
  if (!isOwn) {
    tools.classList.add('lt-bar') // add-ons of other makers look for it
    tools.dataset.noComma = ''
  }
  tools.addEventListener('click', ({ target }) => {
    const way = (target as Element).closest<HTMLElement>('[data-file]')?.dataset.file
    if (way) void exportAs(list, way as Way)
  })
}

/** Returns the list with a filter on, or with details shown. Of several, returns the one beside the `button`, or else the one whose filter was changed last. */
function arrangedList(button?: Element) {
  const all = isFree() ? arrangedLists() : []
  let around = button ?? document.body
  const inside = () => all.filter(({ into }) => around.contains(into))
  while (all.length > 0 && inside().length === 0) around = around.parentElement!
  return inside().find(list => list === latestFiltered) ?? inside()[0]
}

/** Exports the filtered list, if there is one. True then: whatever else the key or the button does must not happen. */
function exportFiltered(way: Way, button?: Element) {
  const list = arrangedList(button)
  if (!list) return false
  void exportList(list, way)
  return true
}

/** Returns the kind of file that a button exports, by its texts and names. Undefined for other buttons, such as "Import Excel" or "offer.pdf". */
function exportedBy(button: HTMLElement): Way | undefined {
  const { textContent, title, ariaLabel, id, className, dataset } = button
  const texts = [textContent, (button as HTMLInputElement).value, title, ariaLabel].join(' ')
  if (/import|upload|sample|template|print|share|\.(pdf|xlsx?)\b/i.test(texts)) return
  const names = [texts, id, className, dataset.kbd, button.getAttribute('onclick')].join(' ')
  const isPdf = /pdf/i.test(names)
  if (/excel|xlsx?\b/i.test(names) !== isPdf) return isPdf ? 'pdf' : 'xlsx'
}

/**
 * Adds buttons and keys to every list on the page. They save the list as a workbook or PDF, or copy it for a chat. Where a screen has buttons of its own for
 * files, one with `data-shares-list` copies the list on show.
 */
export function installListFiles() {
  whenListed(addButtons)
  watch('.head-tools button:not([data-file]), .head-boxes button', buttons => buttons.forEach(markOwn))
  whileFiltered(exportFiltered)
  // An add-on marks a table that shall have no such buttons.
  watchAttribute('data-no-list-tools', tables => {
    for (const { body, tools } of shownLists()) {
      const table = body.closest('table')!
      if (tables.includes(table)) for (const button of tools?.querySelectorAll<HTMLElement>('[data-file]') ?? []) button.hidden = 'noListTools' in table.dataset
    }
  })
  // While the list is filtered, other buttons for files save what the filter leaves, too, also those of add-ons. One in a row is for that row, and one with
  // `data-own-file` always makes the screen's file.
  document.addEventListener(
    'click',
    event => {
      const button = (event.target as Element).closest<HTMLElement>('#page :is(button, a, [role=button], [type=button], .btn)')
      const way = button && !button.matches('[data-file], [data-own-file], td *, th *') && exportedBy(button)
      if (!way || !exportFiltered(way, button)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true },
  )
  document.addEventListener('click', ({ target }) => {
    if (!(target as Element).closest('[data-shares-list]')) return
    const [list] = shownLists()
    list ? void exportList(list, 'share') : tellFilter('Nothing to export')
  })
  addKeys([
    { key: 'Alt+E', layer: 'filter', when: () => arrangedList() !== undefined, act: () => exportFiltered('xlsx') },
    { key: 'Alt+D', layer: 'filter', when: () => arrangedList() !== undefined, act: () => exportFiltered('pdf') },
    // A master has no button for it.
    {
      key: 'Alt+D',
      layer: 'standard',
      label: 'Export PDF',
      when: () => shownLists()[0]?.file !== undefined,
      act: () => void exportList(shownLists()[0]!, 'pdf'),
    },
  ])
  const wayOf = (format: string): Way => (format === 'pdf' ? 'pdf' : 'xlsx')
  const listAround = (table: Element) => shownLists().find(({ into }) => into.contains(table))
  function exportOne(list: AnyList | undefined, way: Way) {
    if (list) void exportList(list, way)
    return list !== undefined
  }
  publish({
    TallyFilter: {
      open: () => void (hasList() ? openFilter('basic') : pressKey('Ctrl+F')), // the key may first lead to a search box
      isActive: () => allFiltered().length > 0,
      exportFiltered: (format: string) => exportFiltered(wayOf(format)),
      exportTable: (format: string) => exportOne(isFree() ? (arrangedList() ?? meantList()) : undefined, wayOf(format)),
      exportThis: (table: Element, format: string, options?: { share?: boolean } | null) =>
        exportOne(isFree() ? listAround(table) : undefined, options?.share ? 'share' : wayOf(format)),
      tables: () => shownLists().map(({ body }) => body.closest('table')!),
      /** The name of the page's function that draws another page of a list: null, for lists draw themselves. */
      pagerOf: () => null,
      rowRefs(row: HTMLElement | null) {
        if (!row) return []
        const { module, ids } = idsIn(recordIn({ body: row.parentElement!, record: () => row.dataset.rk ?? '' }, row)) ?? { module: '', ids: [] }
        return ids.map(id => `${module}:${id}`)
      },
    },
    NivraListTools: {
      refresh() {
        for (const list of shownLists()) list.draw()
      },
    },
  })
}

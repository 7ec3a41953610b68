// The dialogs of the list filter: one condition (Ctrl+F), all conditions with details below each row (Alt+F12), and how many records each one matches.
import { today } from '../rules/calendar.ts'
import {
  type Condition,
  conditionFault,
  conditionText,
  type FieldType,
  type FilterField,
  type Operator,
  operatorLabel,
  operators,
  valuesOf,
} from '../rules/conditions.ts'
import { html, type Markup } from '../rules/html.ts'
import { grouped, rupees } from '../rules/inr.ts'
import { the } from './dom.ts'
import { addKeys, type KeyRow, toFocus } from './keys.ts'
import {
  allFiltered,
  clearFilters,
  config,
  detailsKindsOf,
  type FilterDialogKind,
  fieldsIn,
  fieldsNamed,
  filterAgain,
  filteredLists,
  filterOf,
  filterRoot,
  matchesAlone,
  meantList,
  setFilter,
  shownLists,
  sumsOf,
  tellFilter,
} from './list-filter.ts'
import type { AnyList } from './list-table.ts'
import { readDetails, readFields, recordIn } from './record-details.ts'

// biome-ignore lint/suspicious/noExplicitAny: a filter takes the records of any list
type AnyField = FilterField<any>

/** With more values than these, none are suggested. */
const mostSuggested = 400

let dialog: HTMLElement | undefined
let kind: FilterDialogKind
let lists: AnyList[] = []
let list: AnyList
let fields: AnyField[] = []
let before: Element | null = null
/** The list whose fields are still being read. */
let learning: AnyList | undefined

const typeOf = (name: string): FieldType => fields.find(field => field.name === name)?.type ?? 'text'
const option = (value: string, text: string, chosen: boolean) => html`<option value="${value}"${chosen && html` selected`}>${text}</option>`
const select = (does: string, says: string, options: unknown) =>
  html`<select class="form-select" data-does="${does}" aria-label="${says}" data-no-search="true">${options}</select>`

const fieldOptions = (chosen: string) => {
  const group = (detail: boolean) => fields.filter(field => Boolean(field.detail) === detail).map(({ name, label }) => option(name, label, name === chosen))
  return html`${option('', 'All Fields', chosen === '')}${group(false)}${
    fields.some(({ detail }) => detail)
      ? html`<optgroup label="More fields — inside each entry">${group(true)}</optgroup>`
      : learning === list && html`<option disabled>Loading more fields…</option>`
  }`
}
const operatorOptions = (type: FieldType, chosen: Operator) => operators[type].map(op => option(op, operatorLabel(op), op === chosen))
const hints: Record<FieldType, string> = { text: 'Text', number: 'Amount', date: 'dd-mm-yyyy' }

const blank: Condition = { field: '', op: 'contains', v1: '', v2: '', join: 'and' }

/** A condition as a row of boxes: the basic dialog has one, the advanced one as many as one likes. */
function conditionRow(condition: Condition, place: number): Markup {
  const type = typeOf(condition.field)
  const op = operators[type].includes(condition.op) ? condition.op : operators[type][0]!
  const id = `tf-values-${crypto.randomUUID()}`
  const value = (does: 'v1' | 'v2', says: string, hint: string, shown: boolean) =>
    html`<input class="form-control ${!shown && 'invisible'}" data-does="${does}" aria-label="${says}" placeholder="${hint}" value="${condition[does]}"${
      does === 'v1' && html` list="${id}"`
    } data-keep-zero data-no-comma data-inr-skip autocomplete="off" spellcheck="false">`
  return html`<div class="tf-row">${
    kind === 'basic'
      ? ''
      : place === 0
        ? html`<span class="muted">Where</span>`
        : select('join', 'And or Or', [option('and', 'And', condition.join === 'and'), option('or', 'Or', condition.join === 'or')])
  }${select('field', 'Field', fieldOptions(condition.field))}${select('op', 'Condition', operatorOptions(type, op))}${value('v1', 'Value', hints[type], valuesOf(op) > 0)}${value(
    'v2',
    'Second value',
    type === 'date' ? 'dd-mm-yyyy' : 'to',
    valuesOf(op) === 2,
  )}${
    kind === 'advanced' &&
    html`<button type="button" class="icon-row remove" tabindex="-1" data-does="delete" aria-label="Delete condition" title="Delete condition (Alt+D)">×</button>`
  }<datalist id="${id}"></datalist></div>`
}

const box = <E extends HTMLInputElement | HTMLSelectElement>(row: Element, does: string) => row.querySelector<E>(`[data-does=${does}]`)
const conditionIn = (row: Element): Condition => ({
  field: box(row, 'field')!.value,
  op: box(row, 'op')!.value as Operator,
  v1: box(row, 'v1')!.value,
  v2: box(row, 'v2')!.value,
  join: (box(row, 'join')?.value ?? 'and') as Condition['join'],
})
const rowsNow = () => [...dialog!.querySelectorAll('.tf-row')]

/** Suggests the values of a text column, where there are few enough to choose from. */
function suggestValues(row: Element) {
  const field = fields.find(({ name }) => name === box(row, 'field')!.value)
  const values = new Set<string>()
  if (field?.type === 'text')
    for (const record of list.rows()) {
      for (const value of [field.value(record)].flat()) if (value) values.add(String(value))
      if (values.size > mostSuggested) break
    }
  const few = values.size > mostSuggested ? [] : [...values].sort((one, other) => one.localeCompare(other))
  const suggested = the('datalist', row as HTMLElement)
  suggested.toggleAttribute('data-too-many', values.size > mostSuggested)
  suggested.innerHTML = html`${few.map(value => html`<option value="${value}"></option>`)}`.text
}

/** Draws a row anew for its field and operator; what is typed stays. The list `kept` isn't replaced, so that the user's next letters go on choosing in it. */
function follow(row: Element, kept: Element) {
  const drawn = document.createElement('div')
  drawn.innerHTML = conditionRow(conditionIn(row), rowsNow().indexOf(row)).text
  const parts = [...drawn.firstElementChild!.children]
  for (const [place, part] of [...row.children].entries()) if (part !== kept) part.replaceWith(parts[place]!)
  suggestValues(row)
  showTip()
}

function showTip() {
  const tip = dialog!.querySelector('.tf-tip')
  if (!tip) return
  const chosen = box(rowsNow()[0]!, 'field')!.value
  const type = chosen ? typeOf(chosen) : 'number'
  const code = (texts: string[]) => texts.map(text => html`<code>${text}</code> `)
  const tips = {
    number: html`Tip: ${code(['>1000', '<100', '>=500', '100..500', 'above 1000', 'below 100'])}${!chosen && 'search every amount column.'}`,
    date: html`Dates: ${code(['01-04-2025', '1-4-25', '1-Apr-25', 'today'])}Periods such as <i>this month</i> or <i>this financial year</i> are under Condition.`,
    text: html`${!the('datalist', dialog).hasAttribute('data-too-many') && 'Start typing — values from this column are suggested.'}`,
  }
  tip.innerHTML = tips[type].text
}

const listPicker = () =>
  html`<label class="filter">List ${select(
    'list',
    'List',
    lists.map((other, place) => option(String(place), other.title, other === list)),
  )}</label>`

const switches = () => {
  const row = (name: keyof typeof config, label: string) =>
    html`<label><input type="checkbox" class="form-check-input" data-config="${name}"${config[name] && html` checked`}> ${label}</label>`
  return html`<div class="tf-config"${kind !== 'details' && html` hidden`}>${row('caseSensitive', 'Capitals count')}${row('wholeWord', 'Whole words only')}${row(
    'highlight',
    'Mark what matched',
  )}</div>`
}

const keyHint = (key: string, label: string) => html`<span class="tf-keys"><b>${key}</b> ${label}</span>`
const button = (does: string, label: string, key = '', look = 'btn-quiet') =>
  html`<button type="button" class="btn ${look}" data-does="${does}">${label}${key && html` <span class="key">${key}</span>`}</button>`

function basic() {
  const kept = filterOf(list).conditions
  const join =
    kept.length > 0 &&
    html`<div class="tf-below"><label>With the filter that is on:</label>${select('with', 'With the filter that is on', [
      option('replace', 'Replace it', true),
      option('and', 'And', false),
      option('or', 'Or', false),
    ])}</div>`
  return html`<div class="tf-rows">${conditionRow(blank, 0)}<p class="tf-tip muted"></p></div>${join}${switches()}
    <footer>${keyHint('F12', 'Configure')}${keyHint('ESC', 'Close')}${button('toAdvanced', 'More conditions', 'ALT+F12', 'btn-text')}${button('remove', 'Remove filter')}${button('apply', 'Apply', 'ENTER', 'btn-primary')}</footer>`
}

/** A select for each detail shown below the rows, and an empty one for another. */
function notePickers(picked: string[]) {
  const offered = fields
    .filter(({ detail, type }) => detail && type === 'text')
    .sort((one, other) => Number(/special note/i.test(other.label)) - Number(/special note/i.test(one.label)))
  const picker = (own: string) =>
    select('note', 'Show below each row', [
      option('', '— None —', own === ''),
      ...offered.filter(({ name }) => name === own || !picked.includes(name)).map(({ name, label }) => option(name, label, name === own)),
      offered.length === 0 && learning === list && html`<option disabled>Loading…</option>`,
    ])
  return html`<label>Show below each row:</label>${[...picked, ''].map(picker)}`
}

const advanced = (conditions: Condition[]) => html`<div class="tf-rows">${(conditions.length > 0 ? conditions : [blank]).map(conditionRow)}${button(
  'add',
  '+ Condition',
  'ALT+N',
  'btn-text',
)}</div>
    <div class="tf-below" data-notes>${notePickers(filterOf(list).notes)}</div>${switches()}
    <footer>${keyHint('ALT+D', 'Delete condition')}${keyHint('F12', 'Configure')}${keyHint('ESC', 'Close')}${button('remove', 'Remove filter')}${button(
      'apply',
      'Apply',
      'CTRL+ENTER',
      'btn-primary',
    )}</footer>`

const details = () => html`<div class="tf-rows">${allFiltered().map(list => {
  const { conditions } = filterOf(list)
  const alone = matchesAlone(list)
  const own = fieldsIn(list)
  const line = (label: unknown, value: string) => html`<tr><td>${label}</td><td class="amount">${value}</td></tr>`
  return html`<table class="list"><thead><tr><th>${list.title}</th><th class="amount">Matches</th></tr></thead><tbody>${conditions.map((condition, place) =>
    line(html`${place > 0 && html`<b class="good">${condition.join}</b> `}${conditionText(condition, own)}`, grouped(alone[place])),
  )}${line('Entries shown', `${list.count()} of ${list.searchedRows().length}`)}${sumsOf(list).map(({ head, sum }) => line(`Total ${head} (filtered)`, rupees(sum)))}</tbody></table>`
})}<p class="muted">Highlighted cells in the list are the fields that matched. Summary rows (Total / Opening / Closing) are hidden while a filter is on; the totals above are for the filtered entries only.</p></div>${switches()}
    <footer>${keyHint('F12', 'Configure')}${keyHint('ESC', 'Close')}${button('removeAll', 'Remove All')}${button('toAdvanced', 'Edit')}${button('close', 'Close', '', 'btn-primary')}</footer>`

const titles: Record<FilterDialogKind, string> = { basic: 'Filter', advanced: 'Advanced filter', details: 'Filter Details' }

function draw(conditions = filterOf(list).conditions) {
  fields = fieldsIn(list)
  dialog!.classList.toggle('wide', kind === 'advanced')
  dialog!.innerHTML =
    html`<header><h2 class="modal-title" id="tf-title">${titles[kind]}</h2>${kind !== 'details' && lists.length > 0 && listPicker()}<button type="button"
    class="btn-close" tabindex="-1" data-does="close" aria-label="Close"></button></header>${kind === 'basic' ? basic() : kind === 'advanced' ? advanced(conditions) : details()}`.text
  for (const row of rowsNow()) suggestValues(row)
  showTip()
  const start = { basic: '[data-does=v1]', advanced: '[data-does=field]', details: '.btn-primary' }[kind] // one condition is mostly a word to look for
  the(start, dialog).focus()
}

/** Reads the names of the details, and offers them. What is chosen and typed meanwhile stays. */
async function learnDetails() {
  const kinds = detailsKindsOf(list)
  if (kinds.length === 0 || kind === 'details') return
  const asked = list
  learning = asked
  drawFields()
  const unknown = filterOf(list).notes.filter(name => fieldsNamed(fields, [name]).length === 0) // no picker offers them yet
  drawNotes(pickedNotes())
  // Where a list has several kinds of records, these are being read anyway: their replies name the details, too.
  await (kinds.length > 1 ? readDetails(list.rows().map(row => recordIn(list, row))) : readFields(kinds[0]!))
  if (learning === asked) learning = undefined
  if (!dialog || asked !== list) return
  fields = fieldsIn(list)
  drawFields()
  drawNotes([...new Set([...unknown, ...pickedNotes()])])
}
function drawFields() {
  for (const row of rowsNow()) {
    const field = box(row, 'field')!
    field.innerHTML = fieldOptions(field.value).text
  }
}

const notePickersNow = () => [...dialog!.querySelectorAll<HTMLSelectElement>('[data-does=note]')]
const pickedNotes = () => [
  ...new Set(
    notePickersNow()
      .map(({ value }) => value)
      .filter(Boolean),
  ),
]
/** Draws the pickers anew. The cursor stays in the one that has it. */
function drawNotes(picked: string[]) {
  const place = dialog!.querySelector('[data-notes]')
  if (!place) return
  const focused = notePickersNow().indexOf(document.activeElement as HTMLSelectElement)
  place.innerHTML = notePickers(picked).text
  notePickersNow()[focused]?.focus()
}

/**
 * Opens the dialog of the list filter, or changes the open one. 'basic': asks for a new condition. 'advanced': shows all conditions. 'details': shows how many
 * records each condition matches. `conditions`: for 'advanced', in place of the list's own.
 */
export function openFilterDialog(wanted: FilterDialogKind, conditions?: Condition[]) {
  if (!dialog) {
    before = document.activeElement
    const backdrop = document.createElement('div')
    backdrop.className = 'tf-backdrop'
    backdrop.innerHTML = '<div class="tf-dialog" role="dialog" aria-modal="true" aria-labelledby="tf-title" data-no-unsaved></div>'
    filterRoot().append(backdrop)
    dialog = the('.tf-dialog', backdrop)
    backdrop.addEventListener('mousedown', event => {
      if (event.target !== backdrop) return
      event.preventDefault() // the cursor stays where it is put back
      close()
    })
    dialog.addEventListener('click', pressed)
    dialog.addEventListener('change', changed)
    removeKeys = addKeys(keys)
    lists = shownLists()
    const [filtered] = filteredLists()
    list = (wanted === 'details' ? (filtered ?? meantList()) : (meantList() ?? filtered))!
    if (wanted !== 'details') void readDetails(lists.flatMap(list => list.rows().map(row => recordIn(list, row)))) // they are here once the condition is typed
  }
  kind = wanted
  draw(conditions)
  void learnDetails()
}

let removeKeys = () => {}
function close() {
  removeKeys()
  dialog?.closest('.tf-backdrop')?.remove()
  dialog = undefined
  if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true })
}

/** Takes over the dialog's settings, which count for all lists. */
function readConfig() {
  const before = JSON.stringify(config)
  for (const input of dialog!.querySelectorAll<HTMLInputElement>('[data-config]')) config[input.dataset.config as keyof typeof config] = input.checked
  if (JSON.stringify(config) !== before) filterAgain()
}

/** Filters the list, and then says how many records match, unless the user has changed the filter again. */
async function filter(changed: Parameters<typeof setFilter>[1]) {
  const filtered = list
  if (!(await setFilter(filtered, changed))) return
  const count = filtered.count()
  tellFilter(count > 0 ? `${count} of ${filtered.searchedRows().length} entries match` : 'No entries match this filter')
}

/** False when a typed value is wrong: the user reads why, and the cursor goes there. */
function approved(condition: Condition, row: Element) {
  const fault = conditionFault(condition, condition.field ? typeOf(condition.field) : 'text', today(new Date()))
  if (!fault) return true
  tellFilter(fault, 'warning')
  box(row, 'v1')!.focus()
  return false
}

function apply() {
  if (kind === 'details') return close()
  readConfig()
  const rows = rowsNow()
  const kept = filterOf(list)
  if (kind === 'basic') {
    const condition = conditionIn(rows[0]!)
    if (!approved(condition, rows[0]!)) return
    const join = dialog!.querySelector<HTMLSelectElement>('[data-does=with]')?.value ?? 'replace'
    close()
    const conditions = join === 'replace' ? [condition] : [...kept.conditions, { ...condition, join: join as Condition['join'] }]
    return void filter({ conditions })
  }
  const filled = rows.filter(row => conditionIn(row).v1.trim() || valuesOf(conditionIn(row).op) === 0)
  if (!filled.every(row => approved(conditionIn(row), row))) return
  const conditions = filled.map(conditionIn)
  const notes = pickedNotes()
  const labels = fieldsNamed(fields, notes).map(({ label }) => label)
  close()
  if (conditions.length > 0) return void filter({ conditions, notes })
  void setFilter(list, { conditions, notes })
  tellFilter(
    notes.length > 0
      ? `Showing ${labels.join(', ')} below each row`
      : kept.notes.length > 0 && kept.conditions.length === 0
        ? 'Details line removed'
        : 'Filter removed',
  )
}

/** Goes on to all conditions; the one that was being typed is added. */
function toAdvanced() {
  if (kind === 'advanced') return
  readConfig()
  const join = dialog!.querySelector<HTMLSelectElement>('[data-does=with]')?.value === 'or' ? 'or' : 'and'
  const typed = kind === 'basic' ? [{ ...conditionIn(rowsNow()[0]!), join } as const].filter(({ v1, op }) => v1.trim() || valuesOf(op) === 0) : []
  openFilterDialog('advanced', [...filterOf(list).conditions, ...typed])
}

function addRow() {
  the('[data-does=add]', dialog).insertAdjacentHTML('beforebegin', conditionRow(blank, rowsNow().length).text)
  box(rowsNow().at(-1)!, 'field')!.focus()
}

function deleteRow(row: Element | null | undefined) {
  if (!row) return
  const place = rowsNow().indexOf(row)
  const left = rowsNow()
    .filter(other => other !== row)
    .map(conditionIn)
  for (const old of rowsNow()) old.remove()
  the('.tf-rows', dialog).insertAdjacentHTML('afterbegin', html`${(left.length > 0 ? left : [blank]).map(conditionRow)}`.text)
  for (const drawn of rowsNow()) suggestValues(drawn)
  box(rowsNow()[Math.min(place, rowsNow().length - 1)]!, 'field')!.focus()
}

const presses: Record<string, (row: Element | null) => unknown> = {
  close,
  apply,
  toAdvanced,
  add: addRow,
  delete: deleteRow,
  remove() {
    close()
    void setFilter(list, { conditions: [] })
    tellFilter('Filter removed')
  },
  removeAll() {
    close()
    clearFilters()
  },
}

function pressed({ target }: Event) {
  const pressed = (target as Element).closest('button')
  if (pressed) void presses[pressed.dataset.does!]?.(pressed.closest('.tf-row'))
}

function changed({ target }: Event) {
  const changed = target as HTMLSelectElement
  const row = changed.closest('.tf-row')
  const { does } = changed.dataset
  if (does === 'list') {
    list = lists[Number(changed.value)]!
    draw()
    void learnDetails()
    the('[data-does=list]', dialog).focus()
  } else if (does === 'note') {
    const place = notePickersNow().indexOf(changed)
    drawNotes(pickedNotes())
    notePickersNow()[changed.value ? place : Math.max(0, place - 1)]!.focus()
  } else if (row && (does === 'field' || does === 'op')) {
    follow(row, changed)
    // The values of a detail are there to choose from once the records have been read.
    if (fields.find(({ name }) => name === changed.value)?.detail)
      void readDetails(list.rows().map(row => recordIn(list, row))).then(() => {
        if (!dialog) return
        rowsNow().forEach(suggestValues)
        showTip()
      })
  } else if (changed.dataset.config && kind === 'details') {
    readConfig()
    draw()
    the(`[data-config=${changed.dataset.config}]`, dialog).focus()
  }
}

// ---- keys: nothing behind the dialog sees them

const controls = (which = 'select, input, button') =>
  [...dialog!.querySelectorAll<HTMLElement>(which)].filter(control => control.checkVisibility({ visibilityProperty: true }))
/** The boxes of the conditions, through which Enter leads. */
const conditionBoxes = () => controls('.tf-row select, .tf-row input')

function step(by: 1 | -1) {
  const all = controls().filter(({ tabIndex }) => tabIndex >= 0)
  all.at((all.indexOf(document.activeElement as HTMLElement) + by) % all.length)!.focus()
}

/** Moves the cursor to the next box, and applies the filter from the last one. */
function enter() {
  const now = document.activeElement as HTMLElement
  if (now instanceof HTMLButtonElement) return now.click()
  const all = conditionBoxes()
  const next = all[all.indexOf(now) + 1]
  next && all.includes(now) ? next.focus() : apply()
}

function configure() {
  const panel = the('.tf-config', dialog)
  panel.hidden = !panel.hidden
}

const inside = () => dialog!.contains(document.activeElement)
const acts: Record<string, () => unknown> = {
  Escape() {
    const panel = the('.tf-config', dialog)
    if (kind === 'details' || panel.hidden) return close()
    panel.hidden = true
    conditionBoxes()[0]!.focus()
  },
  F12: configure,
  'Alt+F12': toAdvanced,
  'Ctrl+Enter': apply,
  'Alt+N': () => kind === 'advanced' && addRow(),
  'Alt+D': () => kind === 'advanced' && deleteRow(document.activeElement?.closest('.tf-row')),
  Enter: enter,
  Tab: () => step(1),
  'Shift+Tab': () => step(-1),
}
const back = () => void (conditionBoxes()[0] ?? controls()[0])?.focus()
const keys: KeyRow[] = [
  {
    key: '*',
    layer: 'filter',
    when: () => true,
    act: ({ altKey, key }: KeyboardEvent) => (inside() ? (altKey && key !== 'Alt' ? undefined : toFocus) : back()),
    keeps: /./,
  },
  ...Object.entries(acts).map(([key, act]): KeyRow => ({ key, layer: 'filter', act: () => void (inside() || /Escape|F12/.test(key) ? act() : back()) })),
]

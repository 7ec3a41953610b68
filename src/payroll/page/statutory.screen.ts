// Shows and saves what the company owes to the state on a day: GST by the nature of supply, provident fund and others by who pays.
import { ask, must } from '../../toolkit/page/ask.ts'
import { dayEntry } from '../../toolkit/page/day-entry.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { type ListBox, listBoxes } from '../../toolkit/page/list-boxes.ts'
import { type ListTable, listTable } from '../../toolkit/page/list-table.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { isOld } from '../../toolkit/page/old.ts'
import { trueOrWhy } from '../../toolkit/page/record-life.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { exactMoney } from '../../toolkit/rules/inr.ts'
import { type Entry, Line } from '../../toolkit/rules/list-lines.ts'
import { withoutCommas } from '../../toolkit/rules/read-amount.ts'
import type { DueLine, Nature } from '../operations.ts'
import { amountIn, type DuePart, dueOf, GST, isFirst, lineOf, partSum, taxedIn, taxes, titleOf } from '../rules/dues.ts'
import '../../toolkit/page/grid.css'
import '../../toolkit/page/report-page.css'

type Row = Nature & { stored?: DueLine }

show(html`<div class="page-head"><h1 id="dueTitle">${titleOf(GST)}</h1>
    <div class="head-boxes"><label for="pay_date">Date</label><input type="date" class="form-control" id="pay_date" data-no-unsaved>
      <label for="statutory_id">Head</label><select class="form-select" id="statutory_id" data-no-search="true" data-no-unsaved></select></div></div>
  <div class="filters" hidden></div><section class="report-list grid few" id="dueLines"></section>`)
const date = the<HTMLInputElement>('#pay_date')
const head = the<HTMLSelectElement>('#statutory_id')
const saveButton = () => the<HTMLButtonElement>('#saveDueBtn')
const isGst = () => head.value === GST

let rows: readonly Row[] = []
let hint = 'What is due is the first section less the second.'
const heads = { igst: 'IGST', cgst: 'CGST', sgst: 'SGST', other_amt: 'Amount' }
/** With its third decimal, if it has one: without it the sums would change after the save. */
const shown = (amount: number | undefined) => (amount ? withoutCommas(exactMoney(amount)) : '')
const box = (part: DuePart): ListBox<Row> => ({ says: heads[part], hint: () => '0', start: ({ stored }) => shown(stored?.[part]) })
const boxes = listBoxes<Row, DuePart>({
  record: ({ id }) => `nature:${id}`,
  last: '#saveDueBtn',
  columns: { igst: box('igst'), cgst: box('cgst'), sgst: box('sgst'), other_amt: box('other_amt') },
  changed: () => redraw(),
  ways: cursor => ({
    ArrowLeft: () => cursor.moveInRow(-1) || (isInFirstRow() && head.focus()),
    ArrowRight: () => cursor.moveInRow(1),
    ArrowUp: () => cursor.moveRows(-1) || head.focus(),
    ArrowDown: () => cursor.moveRows(1) || saveButton().focus(),
    Enter: () => cursor.moveInRow(1, true) || saveButton().focus(),
  }),
})
const isInFirstRow = () => list.body.querySelector('tr[data-rk]')!.contains(document.activeElement)
const typed = (which: readonly Row[] = rows) => which.map(row => [row, boxes.textsOf(row)] as const)

const nature: Column<Row> = { name: 'descr', head: 'Nature of supply', rest: true }
const columns = (): Column<Row>[] =>
  isGst()
    ? [
        nature,
        ...taxes.map((tax): Column<Row> => ({ name: tax, head: heads[tax], ...boxes.column(tax) })),
        { name: 'net', head: 'Total', kind: 'count', value: row => taxedIn(boxes.textsOf(row)), show: row => taxedIn(boxes.textsOf(row)).toFixed(2) },
      ]
    : [
        { ...nature, head: 'Particulars' },
        { name: 'net', head: 'Amount', ...boxes.column('other_amt') },
      ]

const list: ListTable<Row> = listTable<Row>({
  into: the('#dueLines'),
  bodyId: 'dueRows',
  record: ({ id }) => `nature:${id}`,
  number: false,
  grows: true,
  columns: columns(),
  foot: () =>
    html`<tr><td colspan="${isGst() ? 4 : 1}">${isGst() ? 'Net GST payable' : 'Total'}</td><td class="amount"><b id="dueNet">${dueOf(head.value, typed()).toFixed(2)}</b></td></tr>`,
  empty: 'Nothing to enter',
})
const cursor = boxes.attachTo(list)
function redraw() {
  list.draw()
}
the('.list-sheet').insertAdjacentHTML(
  'beforeend',
  html`<div class="form-foot"><p class="muted" id="dueHint"></p><button type="button" class="btn btn-primary" id="saveDueBtn" data-kbd="save">Save<span class="key">ALT+S</span></button></div>`
    .text,
)

/** Returns a section of GST with its heading and its sums, which follow what is typed. */
function section(title: string, own: readonly Row[]): Entry<Row>[] {
  const sums = () => ({
    ...Object.fromEntries(taxes.map(tax => [tax, partSum(typed(own), tax).toFixed(2)])),
    net: typed(own)
      .reduce((sum, [, texts]) => sum + taxedIn(texts), 0)
      .toFixed(2),
  })
  return own.length > 0 ? [new Line<Row>('head', title), ...own, new Line<Row>('sum', 'Total', sums)] : []
}
function place(found: readonly Row[], isAgain = false) {
  if (!isAgain) boxes.clear()
  rows = isGst() ? [...found.filter(isFirst), ...found.filter(row => !isFirst(row))] : found
  the('#dueTitle').textContent = titleOf(head.value)
  the('#dueHint').textContent = isGst() ? hint : ''
  list.setColumns(columns())
  list.show(
    isGst()
      ? [
          ...section('Output tax', rows.filter(isFirst)),
          ...section(
            'Input tax credit',
            rows.filter(row => !isFirst(row)),
          ),
        ]
      : rows,
    { anew: true },
  )
}

/** The head whose lines were read last. */
let lastHead = ''
let readAt = Date.now()
const entry = dayEntry<Row[]>({
  key: () => (date.value ? `${date.value} ${head.value}` : ''), // a server without heads may have lines all the same
  async read() {
    readAt = Date.now()
    const key = { date: date.value, statutory_id: head.value }
    const both = Promise.all([must('getNatureSupplies', key.statutory_id), must('getStatutoryData', key)])
    // For another day there is no message: it would take the cursor from a date that is half typed.
    const [natures, stored] = await (lastHead === head.value ? both : ui.busy('Please wait...', () => both))
    lastHead = key.statutory_id
    return natures.map(row => ({ ...row, stored: stored.find(({ nature_id }) => nature_id === row.id) }))
  },
  show: (found, isAgain) => place(found ?? [], isAgain),
  unread(why) {
    place([])
    list.showUnread(why)
  },
  isTyped: () => boxes.typed().length > 0,
  back(key) {
    const [day, id] = key.split(' ')
    date.value = day!
    head.value = id!
  },
})

const save = entry.saveHandler(async key => {
  if (!key) return tellFault({ title: 'Select date', at: date })
  if (!head.value) return tellFault({ title: 'Select head', at: head })
  if (isOld(readAt) && !(await ui.busy('Please wait...', entry.load))) return // another PC may have changed lines that the user left as they were
  const asked = { date: date.value, statutory_id: head.value }
  const lines = typed()
  const due = { ...asked, net: dueOf(head.value, lines).toFixed(2), subData: lines.map(line => lineOf(head.value, line)) }
  const outcome = await ui.busy('Please wait...', async () => {
    const { paid, msg } = await ask('checkStatutoryPaymentDone', asked)
    return paid ? { blocked: msg || 'This is already paid.' } : trueOrWhy(must('saveStatutory', due))
  })
  if (typeof outcome === 'object') return ui.alert('Blocked', outcome.blocked, 'error')
  if (outcome !== true) return ui.alert('Failed', `Failed to save data.\n${outcome}`.trim(), 'error')
  for (const [row, texts] of lines)
    row.stored = { nature_id: row.id, ...Object.fromEntries(([...taxes, 'other_amt'] as const).map(part => [part, amountIn(texts, part)])) } as DueLine
  boxes.clear()
  list.draw()
  await ui.alert('Saved', 'Saved successfully.', 'success')
})

saveButton().addEventListener('click', save)
for (const box of [date, head]) box.addEventListener('change', () => void entry.dateChanged())
date.addEventListener('blur', () => void entry.dateLeft())
const first = () => void entry.enterPressed(() => cursor.toListEnd(false) || saveButton().focus())
const at = (element: () => HTMLElement) => () => document.activeElement === element()
addKeys([
  { key: 'Alt+S', label: 'Save', act: () => void save() },
  { key: 'Alt+1', label: 'Date', act: '#pay_date' },
  { key: 'Alt+F', label: 'Head', act: '#statutory_id' },
  { key: 'Home', act: () => void cursor.toListEnd(false) },
  { key: 'End', act: () => void cursor.toListEnd(true) },
  { key: 'Enter', when: at(() => date), act: () => head.focus() },
  { key: 'Enter', when: at(() => head), act: first },
  { key: 'ArrowUp', when: at(saveButton), act: () => void cursor.toListEnd(true) },
])

const edited = Number(new URLSearchParams(location.search).get('edit'))
const [all, known, { is_composition }] = await needed(
  Promise.all([must('getStatutory'), edited ? ask('getStatutoryKey', { id: edited }) : null, ask('getOrganisation')]),
)
if (is_composition === 1) hint = 'Under the composition scheme the tax is a cost of the company, and there is no input tax credit.'
head.innerHTML = html`${all.map(({ id, descr }) => html`<option value="${id}"${String(id) === GST && html` selected`}>${descr}</option>`)}`.text
date.value = known?.date ?? today(new Date())
if (known) head.value = known.statutory_id
else if (edited) ui.toast('Choose the date and the head of this entry', 'info') // some servers can't find a due by its id
await entry.load()
date.focus()

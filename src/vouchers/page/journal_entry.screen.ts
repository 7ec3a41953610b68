// Enters journal vouchers: any number of lines whose debit and credit sides are equal.
import { ask, must } from '../../toolkit/page/ask.ts'
import { atMost } from '../../toolkit/page/at-most.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import type { Editor } from '../../toolkit/page/record-page.ts'
import { isTyping, ui } from '../../toolkit/page/ui.ts'
import { financialYear, isDay, startYear, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { JournalRow, JournalVoucher } from '../operations.ts'
import { type Fault, journalTotals, linesToSave } from '../rules/journal.ts'
import { journalLines, linesMarkup, totalsText } from './journal-lines.ts'
import { printJournal } from './print-vouchers.ts'
import { dateBox, listPeriodBoxes, setToday, voucherPage } from './voucher-page.ts'
import './journal.css'

type Collected = ReturnType<typeof linesToSave>
interface Typed {
  id: number | null
  jvDate: string
  narration: string
  /** The lines, or why they can't be saved. */
  lines: Collected
}

const narration = () => the<HTMLInputElement>('#jv_narration')
let editing: JournalVoucher | undefined
/** False while a saved journal is open, until it is saved again or deleted: a new journal then begins with today's date. */
let keepsDay = true

function showTotals() {
  const { dr, cr, difference } = totalsText(lines.typed())
  the('#jv_tot_dr').textContent = dr
  the('#jv_tot_cr').textContent = cr
  the('#jv_diff').innerHTML = difference.text
}
const lines = journalLines({ journalId: () => editing?.id ?? 0, changed: showTotals, nextBox: narration })

const markup = html`<input type="hidden" id="jv_id">${linesMarkup}<div class="entry-foot"><div><label for="jv_narration">Narration</label><input class="form-control" id="jv_narration" autocomplete="off"></div>
  <div class="column-totals"><span>Total</span><b id="jv_tot_dr">0.00</b><b id="jv_tot_cr">0.00</b><div class="difference" id="jv_diff"></div></div></div>`

const weekdays = new Intl.DateTimeFormat('en-IN', { weekday: 'long', timeZone: 'UTC' })
/** Shows the number that a new journal of this day will get, unless a saved journal was opened meanwhile. */
const showNextNumber = latest(
  (day: string) => ask('jvNextNumber', day),
  number => {
    if (!editing) the('#jv_no_label').textContent = number
  },
)
function showDay() {
  const { value } = dateBox('jv_date')
  the('#jv_day').textContent = isDay(value) ? weekdays.format(new Date(value)) : ''
  if (!editing) void showNextNumber(value)
}

const form: Editor<JournalVoucher, Typed> = {
  markup,
  placed() {
    lines.placed()
    dateBox('jv_date').addEventListener('change', showDay)
  },
  fill(journal) {
    editing = journal
    the<HTMLInputElement>('#jv_id').value = String(journal.id)
    keepsDay = false
    dateBox('jv_date').value = journal.jv_date
    the('#jv_no_label').textContent = journal.vch_no
    narration().value = journal.narration
    lines.show(journal.lines)
    lines.focus()
    showDay()
  },
  /** Empties the form, but keeps the day of a journal that was just saved or deleted. */
  reset() {
    editing = undefined
    the<HTMLInputElement>('#jv_id').value = ''
    if (!keepsDay || !dateBox('jv_date').value) setToday('jv_date')
    narration().value = ''
    lines.show([])
    showDay()
  },
  known: lines.known,
  collect: () => ({ id: editing?.id ?? null, jvDate: dateBox('jv_date').value, narration: narration().value, lines: linesToSave(lines.typed()) }),
  async approved({ id, lines: entered }) {
    if ('why' in entered) return tellFault({ title: 'Cannot save', text: entered.why, at: lines.boxToMend(entered.line) })
    return ui.ask({ title: id ? 'Save changes?' : 'Accept?', text: `Journal for ₹ ${money(journalTotals(entered).dr)}`, yes: 'Yes', no: 'No' })
  },
  focus: () => lines.focus(),
}

const print = Object.assign(document.createElement('button'), {
  id: 'printBtn',
  type: 'button',
  className: 'btn btn-quiet',
  textContent: 'Print',
  hidden: true,
})
print.addEventListener('click', () => printJournal(editing!.id))

const asked = ask('getActiveFYdate')
const period = listPeriodBoxes(() => page.reload())
let saved: { id: number; vch_no: string; warning?: string } | undefined
const page = voucherPage<JournalRow, Typed, JournalVoucher>({
  title: 'Journal',
  ids: { form: 'journalForm', create: 'createJv', save: 'saveBtn', cancel: 'cancelEditBtn' },
  texts: {
    create: 'New voucher',
    record: 'Journal',
    empty: 'No journal vouchers in this period',
    notSaved: 'Failed to save journal voucher',
    saving: 'Saving...',
    missing: { title: 'Not found', text: 'This journal voucher could not be opened.', icon: 'error' },
    delete: '',
    notDeleted: 'Failed to delete',
    deleted: '',
    titles: { delete: 'Delete?', notDeleted: 'Not deleted' },
  },
  date: 'jv_date',
  lacksDate: { title: 'Date required', text: 'Select the voucher date.' },
  anyDay: true,
  before: html`<label>Number</label><b id="jv_no_label"></b>`,
  after: html`<span class="muted" id="jv_day"></span>`,
  form,
  lists: [
    { tab: 'Register', pane: 'listJv', search: 'journalSearch', body: 'jvTableBody', boxes: period.markup, enterEdits: true, keys: { leave: undefined } },
  ],
  list: {
    columns: [
      { name: 'jv_date', head: 'Date', kind: 'date', wide: true },
      { name: 'vch_no', head: 'Number' },
      { name: 'dr_ledgers', head: 'Ledgers', wide: true, value: ({ dr_ledgers }) => `Dr: ${dr_ledgers}`, second: ({ cr_ledgers }) => `Cr: ${cr_ledgers}` },
      { name: 'tot_dr', head: 'Amount', kind: 'amount', sum: 'main', sumId: 'jvListTotal' },
      { name: 'narration', head: 'Narration' },
    ],
    record: ({ id }) => `journal:${id}`,
    notRead: 'Journal Register',
    grows: true,
    actions: [{ name: 'print', label: 'Print', act: ({ id }) => printJournal(id) }],
  },
  deleteLast: true,
  async load() {
    const { from_date, to_date } = period.now()
    return (await must('jvList', { fromDate: from_date, toDate: to_date })).data
  },
  async read(id) {
    const [journal] = await Promise.all([must('jvGet', id), lines.load()])
    return journal
  },
  async save({ lines, ...journal }) {
    const answer = await ask('jvSave', { ...journal, lines: lines as Exclude<Collected, Fault> })
    if (!answer.success) return answer.message
    saved = answer
    keepsDay = true
    return true
  },
  staysInForm: true,
  async saved(_journal, isNew) {
    const { id, vch_no, warning } = saved!
    const text = html`Journal No. ${vch_no} saved.${warning && html`<br><br>${warning}`}`
    const way = await ui.choose({ title: isNew ? 'Saved' : 'Updated', text, yes: 'OK', other: 'Print', no: '', icon: 'success' })
    if (way === 'other') await printJournal(id) // first, for it gives the cursor back to where it was
    return false
  },
  filled: row => void (print.hidden = !row),
  loses: async ({ vch_no }) => html`Journal No. ${vch_no} will be removed`,
  async remove(id) {
    const answer = await ask('jvDelete', id)
    if (answer.success) ui.toast('Deleted', 'success', '', 1200)
    keepsDay ||= answer.success && id === editing?.id
    return answer
  },
})

the('#cancelEditBtn').before(print)
const isInBox = () => document.activeElement instanceof HTMLInputElement
addKeys([
  { key: 'Alt+R', label: 'Remove line', when: () => !the('#createJv').hidden, act: lines.removeLine },
  { key: 'Delete', when: () => !the('#listJv').hidden && !isInBox(), act: '#listJv tr.current [data-action=delete]' },
])
const loaded = lines.load().then(
  () => true,
  () => true, // the user is told why they aren't there
)
// On a slow line the user reads what the page waits for, unless he is typing already.
if (!(await atMost(loaded, 400)) && !isTyping()) {
  ;(document.activeElement as HTMLElement).blur() // the list opens only when the cursor comes anew
  await ui.busy('Loading ledgers...', () => atMost(loaded, 10_000))
  lines.focus()
}
const year = await asked
period.placed(isDay(year.from_dt?.slice(0, 10)) ? year.from_dt!.slice(0, 10) : financialYear(startYear(today(new Date()))).from)
await page.reload()
await page.openNamed(async open => /^\d+$/.test(new URLSearchParams(location.search).get('edit')!) && open())

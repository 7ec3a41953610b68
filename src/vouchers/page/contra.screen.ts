// Enters contras: money that is moved between the cash box and a bank, or between two banks.

import type { PayingAccount } from '../../organisation/operations.ts'
import { accountName } from '../../organisation/rules/banks.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { BankRef } from '../../toolkit/page/bank-ref.ts'
import { nameForAddOns, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { choicesOf } from '../../toolkit/page/needed.ts'
import type { Editor } from '../../toolkit/page/record-page.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Contra, ContraEntry } from '../operations.ts'
import { dateBox, doneOrWhy, listPeriodBoxes, setToday, voucherPage } from './voucher-page.ts'
import '../../trade/page/money-boxes.css'

/**
 * The position in this list is the `contra_stat` that is saved: 0 for cash to bank, 1 for bank to
 * cash, 2 for bank to bank. The comparisons below rely on that order.
 */
const kinds = ['Cash → Bank', 'Bank → Cash', 'Bank → Bank']

const box = (id: string) => the<HTMLInputElement>(`#${id}`)
const select = (id: string) => the<HTMLSelectElement>(`#${id}`)
/**
 * An empty box or a text that is no number counts as 0, which `approved` refuses.
 */
const amount = () => Number(box('contra_amt').value) || 0
/**
 * Keeps two texts for each bank: `label` is what the user sees, `name` is what `collect` sends
 * along with the id.
 */
const byId = (banks: readonly PayingAccount[]) => new Map(banks.map(bank => [bank.id, { name: bank.org_bank_name, label: accountName(bank) }]))
/**
 * Replaced when `read` gets newer banks, so the functions below look banks up here each time they
 * run.
 */
let known = byId(await choicesOf('The bank accounts', must('getOrgBanksnew')))

const markup = html`<input type="hidden" id="contra_id"><div class="voucher-body"><div class="voucher-boxes"><section class="voucher-part">
    <div><label for="contra_stat">Kind</label><select class="form-select" id="contra_stat">${kinds.map((kind, value) => html`<option value="${value}">${kind}</option>`)}</select></div>
    <div class="wide"><label for="contra_bank">Bank <span class="needed">*</span></label><select class="form-select" id="contra_bank"></select></div>
    <div class="wide" id="toBankBlock" hidden><label for="to_bank">To bank <span class="needed">*</span></label><select class="form-select" id="to_bank"></select></div>
    <div><label for="contra_amt">Amount <span class="needed">*</span></label><input class="form-control amount" id="contra_amt" inputmode="decimal" data-inr-amt autocomplete="off"></div>
    <div class="wide"><label for="contra_desc">Description</label><input class="form-control" id="contra_desc" autocomplete="off"></div>
  </section></div><aside class="voucher-sum"><div class="figure-row"><span>Amount</span><span class="pay-total">₹ <span id="sumTotal">0.00</span></span></div></aside></div>`

/**
 * Rebuilds a list from `known`. New markup drops the choice, so it is read before and set again
 * after; a bank that is no longer known leaves the list with nothing chosen.
 */
function fillBanks(id: string, first: string) {
  const { value } = select(id)
  select(id).innerHTML = html`<option value="">${first}</option>${[...known].map(([id, { label }]) => html`<option value="${id}">${label}</option>`)}`.text
  select(id).value = value
}

/** Fits the boxes to the kind of contra: with cash there is one bank, which gets or gives the money. */
function showKind() {
  const kind = select('contra_stat').value
  fillBanks('to_bank', 'Select To Bank')
  fillBanks('contra_bank', kind === '0' ? 'Select To Bank' : 'Select From Bank')
  the('#toBankBlock').hidden = kind !== '2'
  // A bank left in the hidden list would still be collected. Emptied, it gives `to_bank_id` 0.
  if (kind !== '2') select('to_bank').value = ''
}
const showAmount = () => void (the('#sumTotal').textContent = money(amount()))

const form: Editor<Contra, ContraEntry> = {
  markup,
  placed() {
    select('contra_stat').addEventListener('change', showKind)
    box('contra_amt').addEventListener('input', showAmount)
  },
  // The kind has to be set before `showKind`, and the banks after it, because `showKind` rebuilds
  // both lists and empties the second one unless the kind is 2.
  fill({ id, contra_date, contra_stat, from_bank, to_bank, contra_amt, contra_desc, bank_ref_no }) {
    box('contra_id').value = String(id)
    dateBox('contra_date').value = contra_date
    select('contra_stat').value = String(contra_stat)
    select('contra_stat').disabled = true // a saved contra keeps its kind
    showKind()
    // The first list holds the only bank of a contra with cash, whichever side it is on. With kind
    // 0 and `to_bank` 5 it shows bank 5; with kinds 1 and 2 it shows `from_bank`.
    select('contra_bank').value = String(contra_stat === 0 ? to_bank : from_bank)
    select('to_bank').value = contra_stat === 2 ? String(to_bank) : ''
    BankRef.set('contra_bank', bank_ref_no)
    box('contra_amt').value = String(contra_amt || '')
    box('contra_desc').value = contra_desc
    showAmount()
  },
  // The form's own reset neither enables a disabled list nor fires `change` or `input`, so the
  // kind is unlocked here and the boxes and the sum are brought up to date by hand.
  reset() {
    the<HTMLFormElement>('#contraForm').reset()
    box('contra_id').value = ''
    select('contra_stat').disabled = false
    BankRef.reset('contra_bank')
    setToday('contra_date')
    showKind()
    showAmount()
  },
  // A list without a choice gives the id 0, and an empty `contra_id` gives null. `contra_stat`
  // stays the list's text here, so `approved` compares it with '2', while a saved contra has the
  // number 2.
  collect: () => ({
    id: Number(box('contra_id').value) || null,
    contra_date: dateBox('contra_date').value,
    contra_stat: select('contra_stat').value,
    contra_bank: known.get(Number(select('contra_bank').value))?.name ?? '',
    contra_bank_id: Number(select('contra_bank').value),
    to_bank_id: Number(select('to_bank').value),
    contra_amt: amount(),
    contra_desc: box('contra_desc').value,
    bank_ref_no: BankRef.forSave('contra_bank', amount()),
  }),
  // Checks in order: that there are banks at all, that the needed boxes are filled, that the two
  // banks differ. The first failure is told at its box and ends the check.
  async approved({ contra_stat, contra_bank_id, to_bank_id, contra_amt }) {
    const refuse = (text: string, at: string) => tellFault({ title: 'Invalid', text, icon: 'error', at })
    // Asks again only when no bank is known. Just an answer with zero rows counts as having none;
    // if the request fails, the usual message for an unfilled box follows.
    const hasNoBank = known.size === 0 && (await must('getOrgBanksnew').catch(() => undefined))?.length === 0
    if (hasNoBank) return refuse('There is no bank account yet. Enter it under Organisation.', '#contra_bank')
    const lack = !contra_bank_id ? '#contra_bank' : contra_stat === '2' && !to_bank_id ? '#to_bank' : !(contra_amt > 0) ? '#contra_amt' : undefined
    if (lack) return refuse('Fill all fields correctly', lack)
    // Also right for contras with cash: `to_bank_id` is 0 there, and `contra_bank_id` can't be 0
    // after the check above.
    return contra_bank_id !== to_bank_id || refuse('From bank and To bank cannot be same.', '#to_bank')
  },
  focus: () => dateBox('contra_date').focus(),
}

/**
 * Falls back to the name saved with the contra when the bank isn't among the known ones, and then
 * to a plain word.
 */
const labelOf = (id: number, name: string | null) => known.get(id)?.label ?? (name || 'Bank')
const bankText = ({ contra_stat, from_bank, from_bank_name, to_bank, to_bank_name, contra_bank }: Contra) =>
  contra_stat === 2
    ? `${labelOf(from_bank, from_bank_name)} → ${labelOf(to_bank, to_bank_name)}`
    : (known.get(contra_stat === 0 ? to_bank : from_bank)?.label ?? contra_bank)

/** The last period that was typed to its end, and was right. */
let right = { from_date: '', to_date: '' }
/**
 * The dates are texts with the year first, so comparing them as texts follows the calendar. A
 * period with an open end is never wrong.
 */
const isWrong = ({ from_date, to_date }: typeof right) => from_date !== '' && to_date !== '' && from_date > to_date
const period = listPeriodBoxes(() => (isWrong(period.now()) ? settleSoon() : void page.reload()), ['contra_from_date', 'contra_to_date'])

let waiting: number | undefined
/** Looks at the period once the user types no more: on its way to the 20th, a day is the 2nd for a moment. */
function settleSoon() {
  // Each call starts the second anew, so `settle` runs once after the last key.
  clearTimeout(waiting)
  waiting = window.setTimeout(settle, 1000)
}
/** Refuses a wrong period: the boxes and the list go back to the last right one. */
function settle() {
  const typed = period.now()
  if (/^0/.test(typed.from_date) || /^0/.test(typed.to_date)) return // the year 26 becomes 2026 when its box is left
  // A right period is remembered here, and becomes what a later wrong one is set back to.
  if (!isWrong(typed)) return void (right = typed)
  dateBox('contra_from_date').value = right.from_date
  dateBox('contra_to_date').value = right.to_date
  // Setting a box's value from code fires no event, so the list has to be loaded again explicitly.
  void page.reload()
  // Points to the date that was changed. If the last right period was 1 to 10 May and the user
  // typed 30 April as its end, the start is unchanged, so the note goes to the To box.
  const at = typed.from_date === right.from_date ? '#contra_to_date' : '#contra_from_date'
  setTimeout(() => void tellFault({ title: 'Invalid Date Range', text: 'From date cannot be after To date.', at })) // the next box has the cursor by then
}

const page = voucherPage<Contra, ContraEntry>({
  title: 'Contra',
  ids: { form: 'contraForm', create: 'createContra', save: 'saveBtn', cancel: 'cancelBtn' },
  texts: {
    create: 'New contra',
    record: 'Contra',
    save: ['Save', 'Update'],
    empty: 'No contra entries',
    notSaved: 'The contra entry could not be saved',
    delete: 'This contra entry will be removed',
    deleted: 'Contra removed successfully.',
    titles: { delete: 'Delete?', notDeleted: 'Not deleted' },
  },
  date: 'contra_date',
  form,
  lists: [
    {
      tab: 'List',
      pane: 'listContra',
      search: 'contraSearch',
      body: 'contraTableBody',
      boxes: html`${period.markup}<button type="button" class="btn btn-quiet" id="contra_date_clear">Clear</button>`,
    },
  ],
  list: {
    columns: [
      { name: 'contra_date', head: 'Date', kind: 'date' },
      { name: 'contra_stat', head: 'Type', value: ({ contra_stat }) => kinds[contra_stat] },
      { name: 'bank', head: 'Bank', wide: true, value: bankText },
      { name: 'contra_amt', head: 'Amount', kind: 'amount', sum: 'main' },
      { name: 'contra_desc', head: 'Description', show: ({ contra_desc }) => html`<span title="${contra_desc}">${contra_desc}</span>` },
    ],
    record: ({ id }) => `contra:${id}`,
    grows: true,
  },
  amount: ({ contra_amt }) => contra_amt,
  async load() {
    const { from_date, to_date } = period.now()
    // An empty `from_date` lets every date pass, as no text sorts before the empty one. An empty
    // `to_date` would let none pass, so it needs a test of its own.
    return (await must('getContras')).filter(({ contra_date }) => contra_date >= from_date && (!to_date || contra_date <= to_date))
  },
  async read(id) {
    const [contras, banks] = await Promise.all([must('getContras'), ask('getOrgBanksnew')])
    // Done before the contra is returned, so that `fill` builds its lists from the new banks. An
    // empty answer leaves the former ones in place.
    if (banks.length > 0) known = byId(banks) // its bank may be new
    return contras.find(contra => contra.id === id) ?? null
  },
  save: async (contra, isNew) => doneOrWhy(await ask(isNew ? 'addContra' : 'updateContra', contra)),
  staysInForm: true,
  says: 'Contra saved successfully.',
  remove: id => ask('deleteContra', id),
})

nameForAddOns({ contraListScroll: '#listContra .list-scroll' })
await null // the box that takes the list's place is there now, and opens its choices
select('contra_stat').focus() // today's date rarely changes
period.placed('', '')
// Typing a right period must reach `settle` too, since the callback of the period boxes calls it
// only for wrong ones.
for (const id of ['contra_from_date', 'contra_to_date']) box(id).addEventListener('keydown', settleSoon)
// On the window, this comes after the year is completed, and before the rule for all periods corrects the dates with a note of its own.
addEventListener('focusout', ({ target }) => /^contra_(from|to)_date$/.test((target as Element).id) && settle(), true)
the('#contra_date_clear').addEventListener('click', () => {
  dateBox('contra_from_date').value = dateBox('contra_to_date').value = ''
  // Makes the empty period the last right one. Otherwise a wrong date typed next would bring back
  // the period that was cleared.
  settle()
  void page.reload()
})
await page.reload()
await page.openNamed(async open => open())

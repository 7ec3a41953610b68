// Enters expenses: the head, the party, the GST, how the expense was paid, and the supplier's bill as a file.
import { offerReportFiles } from '../../print/page/report-files.ts'
import { ask, askPatiently, must } from '../../toolkit/page/ask.ts'
import { nameForAddOns, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { fileBox } from '../../toolkit/page/file-box.ts'
import { goOnFromChoice } from '../../toolkit/page/focus-flow.ts'
import { type NamedBox, namedBox } from '../../toolkit/page/named-box.ts'
import { publish, publishLive } from '../../toolkit/page/publish.ts'
import type { Editor } from '../../toolkit/page/record-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, roundMoney } from '../../toolkit/rules/inr.ts'
import { sameName } from '../../toolkit/rules/name-master.ts'
import { rests } from '../../trade/rules/money-split.ts'
import { settledWords } from '../../trade/rules/settled-words.ts'
import type { Advance, Expense, ExpenseRow, Particular } from '../operations.ts'
import { expenseDocument, expenseTotal, paidTo, signOn } from '../rules/expense.ts'
import { moneyPart } from './money-part.ts'
import { partyPart } from './party-part.ts'
import { printExpense } from './print-vouchers.ts'
import { taxPart } from './tax-part.ts'
import { dateBox, listPeriodBoxes, saveVoucher, setToday, voucherPage } from './voucher-page.ts'

/** The head of expenses for which no other was chosen. */
const UNMAPPED = 7

const box = (id: string) => the<HTMLInputElement>(`#${id}`)
const amount = () => Number(box('exp_amt').value) || 0
const party = partyPart('Supplier', () => tax.renew())
const tax = taxPart({ beforeTax: amount, inOne: true, changed: () => follow() })
const total = () => roundMoney(amount() + tax.amounts().cgst + tax.amounts().sgst)

let editing: Expense | undefined
let head = UNMAPPED
let sign: Expense['exp_sign']
let spentOn: NamedBox
/** The advance that was paid towards this head; `applied` is how much of it this expense uses. */
let advance: Pick<Advance, 'id' | 'adv_name' | 'rem_adv_amt'> | undefined
let applied = 0
/** How much the open expense has used when it was saved. It counts until the user types an amount; the box for it is empty. */
let kept = 0
/** The advance that the open expense has used when it was saved. What it has used counts as free for it. */
let own: typeof advance

const part = moneyPart({
  form: '#expenseForm',
  ids: { cash: 'exp_cash', bank: 'exp_bank', credit: 'exp_credit', provision: 'exp_provision' },
  bank: 'bankDropdown',
  rest: rests.expense,
  due: () => roundMoney(total() - applied),
  marks: { begins: 'credit' },
  exceeds: () => 'Entered amounts exceed the Total Expense Amount',
  before: html`<div class="pay-way" id="expenseAdvanceSection" hidden><div><label for="expAdvApply">Advance</label></div>
    <input class="form-control amount currency-input" id="expAdvApply" inputmode="decimal" data-inr-amt autocomplete="off" data-allow-blank>
    <div class="pay-before">of <span id="expAdvRem"></span> · <span id="expAdvName"></span></div></div>`,
})

/** For a listed advance, the first row of its name. A typed name means that row: an advance that names no account is found by its name alone. */
const namesakes = new WeakMap<Particular, Particular>()
async function findSpentOn(typed: string) {
  const found = await must('searchParticular', typed.trim())
  for (const row of found) {
    const first = row.type === 'adv' && found.find(({ name }) => sameName(name, row.name))
    if (first && first !== row) namesakes.set(row, first)
  }
  return found
}
/** Returns the head that a listed row is booked to. For an advance that names no account, that is the head of its name. */
function headOf(row: Particular) {
  const { id, type, per_id } = row.per_id ? row : (namesakes.get(row) ?? row)
  return type === 'mas' ? id : per_id || UNMAPPED
}

const markup = html`<input type="hidden" id="exp_id"><div class="voucher-body"><div class="voucher-boxes"><section class="voucher-part">
    <div><label for="exp_descr">Spent on</label><input class="form-control" id="exp_descr" autocomplete="off"></div>
    ${party.markup}
    <div><label for="party_name">Details</label><input class="form-control" id="party_name" autocomplete="off"></div>
    <div><label for="exp_amt">Amount${tax.before}</label><input class="form-control amount currency-input" id="exp_amt" inputmode="decimal" data-inr-amt autocomplete="off"></div>
    ${tax.markup}
  </section><section class="voucher-part">${part.markup}${part.account}<div>${fileBox.markup}</div></section></div>
  <aside class="voucher-sum" id="taxTotalText"><div class="figure-row"><span>Total</span><span class="pay-total">₹ <span id="sumTotal"></span></span></div>
    <div class="figure-row"><span>Amount</span><span id="netAmount"></span></div>${tax.figures}
    <div class="figure-row parted" id="bookedTo" hidden><span>Booked to</span><span></span></div>
    <div class="figure-row parted" id="advanceChip" hidden><span>Advance set off</span><span>− <span id="advanceChipAmt"></span></span></div>
    <div class="figure-row" id="toPay" hidden><span>To pay</span><b></b></div></aside></div>`

function showSums() {
  the('#sumTotal').textContent = money(total())
  the('#netAmount').textContent = money(amount())
  tax.showFigures()
  the('#advanceChip').hidden = the('#toPay').hidden = applied === 0
  the('#advanceChipAmt').textContent = money(applied)
  the('#toPay b').textContent = money(total() - applied)
}

/** Shows the head that the expense will be booked to, as a text that is no head's name goes to a general one. */
async function showHead() {
  const [now, row] = [head, the('#bookedTo')]
  const found = box('exp_descr').value.trim() ? await ask('getPerMasById', now) : null
  if (head !== now) return
  row.hidden = !found
  the(':last-child', row).textContent = found?.p_name ?? ''
  the(':last-child', row).classList.toggle('warn', now === UNMAPPED)
}

/**
 * Works out the advance that is used, up to what is left of it and up to the total. If the rest is paid in one way, such as in cash, that way gets its new
 * amount. If it is paid in several ways, the credit box gets what the others leave.
 */
function follow() {
  applied = roundMoney(Math.max(Math.min(Number(box('expAdvApply').value) || kept, advance?.rem_adv_amt || 0, total()), 0))
  if (part.wayOfAll() === 'credit' || !part.keepsWay()) {
    const { cash, bank, provision } = part.boxes.typed()
    part.boxes.box('credit').value = Math.max(roundMoney(total() - applied - cash - bank - provision), 0).toFixed(2)
  }
  showSums()
}

function showAdvance(found: typeof advance, used = 0) {
  advance = found
  applied = kept = used
  the('#expenseAdvanceSection').hidden = !found
  box('expAdvApply').value = ''
  the('#expAdvName').textContent = found?.adv_name ?? ''
  the('#expAdvRem').textContent = money((found?.rem_adv_amt ?? 0) - used)
}

const form: Editor<Expense> = {
  markup,
  placed() {
    party.placed()
    tax.placed()
    part.placed()
    fileBox.placed()
    const description = box('exp_descr')
    description.addEventListener('input', event => {
      the('#bookedTo').hidden = true
      // An empty box, or a letter typed over the whole text, begins a new description.
      if (description.value.trim() !== '' && description.value !== (event as InputEvent).data) return
      head = UNMAPPED
      if (!advance) return
      showAdvance(undefined) // it was paid towards the former head
      follow()
    })
    spentOn = namedBox<Particular>(description, {
      id: 'suggestionsBox',
      rows: findSpentOn,
      isOffer: row => namesakes.has(row),
      text: ({ name }) => name,
      unknown: showHead,
      async pick(row, leaving) {
        const { name } = row
        head = headOf(row)
        void showHead()
        if (!leaving) goOnFromChoice(description)
        const found = await askPatiently('getAdvanceByName', name)
        if (description.value !== name) return
        const isOwn = own !== undefined && head === editing?.per_sub_id && (!found || found.id === own.id)
        if (isOwn) showAdvance(own, editing!.adv_inv_amt)
        else showAdvance(found ?? undefined)
        follow()
      },
    })
    box('exp_amt').addEventListener('input', follow)
    box('expAdvApply').addEventListener('input', () => {
      kept = 0
      follow()
    })
  },
  async fill(expense) {
    editing = expense
    box('exp_id').value = String(expense.id)
    head = expense.per_sub_id || UNMAPPED
    dateBox('exp_date').value = expense.exp_date
    spentOn.put(expense.exp_descr)
    void showHead()
    box('party_name').value = expense.party_name ?? ''
    box('exp_amt').value = String(expense.exp_amt || '')
    party.put(expense.cus_id, expense.exp_cus_name || expense.cus_name || '')
    fileBox.put(expense.invoice_doc)
    const used = expense.adv_id ? expense.adv_inv_amt : 0
    own = used > 0 ? { id: expense.adv_id, adv_name: '', rem_adv_amt: used } : undefined
    showAdvance(own, used)
    the('#expenseAdvanceSection').hidden = true // until it is known what is left of the advance
    await Promise.all([tax.fill(expense), part.fill(expense)])
    if (editing === expense && !expense.org_bank_id) box('bankDropdown').value = ''
    if (used > 0) part.boxes.tick() // the advance has paid some of it
    showSums()
    const found = used > 0 && (await ask('getAdvanceById', expense.adv_id))
    if (!found || editing !== expense) return
    own = { ...found, rem_adv_amt: roundMoney((found.rem_adv_amt ?? 0) + used) }
    showAdvance(own, applied)
  },
  reset() {
    the<HTMLFormElement>('#expenseForm').reset()
    setToday('exp_date')
    editing = undefined
    box('exp_id').value = ''
    head = UNMAPPED
    spentOn.put('')
    void showHead()
    party.put(0, '')
    fileBox.put('')
    own = undefined
    showAdvance(undefined)
    void tax.reset().then(showSums)
    void part.reset()
    showSums()
  },
  async known() {
    await Promise.all([spentOn.known(), party.known()])
    sign = signOn(await must('getPerMasById', head))
  },
  collect: () => ({
    id: editing?.id ?? null,
    exp_date: dateBox('exp_date').value,
    exp_descr: box('exp_descr').value.trim(),
    party_name: box('party_name').value.trim(),
    per_sub_id: head,
    exp_sign: sign,
    cus_id: party.id(),
    exp_cus_name: party.name(),
    exp_amt: amount(),
    ...tax.fields(),
    ...part.split(),
    adv_id: applied > 0 ? advance!.id! : 0,
    adv_inv_amt: applied,
    invoice_doc: fileBox.value(),
  }),
  async approved(expense) {
    if (!(expense.exp_amt > 0)) return tellFault({ title: 'Invalid', text: 'Enter valid amount.', at: '#exp_amt' })
    const fault =
      part.sumFault(expense, { title: 'Amount Mismatch', text: `Cash, bank, credit and provision must come to ₹ ${money(total() - applied)}` }) ??
      part.signFault(expense) ??
      (expense.in_bank > 0 ? await part.bankFault() : undefined) ??
      (expense.id === null ? undefined : await ui.busy('Please wait...', () => whyKept(expense.id, 'Update')))
    return !fault || tellFault(fault)
  },
  focus: () => dateBox('exp_date').focus(),
}

/** Returns the message when an expense can't be changed or deleted, as some of it was paid later. */
async function whyKept(id: number | null, word: 'Update' | 'Delete') {
  const paid = id !== null && (await must('checkexpenseAdjusted', id))
  if (paid) return { title: `Cannot ${word}`, text: settledWords(`Outstanding adjusted. Not able to ${word}. Contact admin.`, paid) }
}

const period = listPeriodBoxes(() => page.reload())
/** The expenses in the server's order. Reports keep it, while the list groups them by day. */
let listed: readonly ExpenseRow[] = []
let reading: Promise<ExpenseRow[]>
const page = voucherPage<ExpenseRow, Expense, Expense>({
  title: 'Expense',
  ids: { form: 'expenseForm', create: 'create', save: 'saveBtn', cancel: 'cancelEditBtn' },
  texts: {
    create: 'New expense',
    record: 'Expense',
    empty: 'No expenses on these days',
    notSaved: 'The expense could not be saved',
    missing: { title: 'Not found', text: 'Expense missing.', icon: 'error' },
    delete: 'Delete this expense?',
    deleted: 'Expense deleted.',
    titles: { agree: 'Yes, delete', notDeleted: 'Not deleted' },
  },
  date: 'exp_date',
  form,
  lists: [{ tab: 'List', pane: 'list', search: 'expenseSearch', body: 'expenseAccordion', boxes: period.markup, keys: { isRing: true, inLevels: true } }],
  list: {
    actionsHead: 'Actions',
    columns: [
      { name: 'exp_descr', head: 'Description', wide: true },
      { name: 'party', head: 'Party Name', value: paidTo },
      { name: 'amount', head: 'Amount (₹)', kind: 'amount', value: expenseTotal, sum: 'main' },
    ],
    record: ({ id }) => `expense:${id}`,
    actions: [{ name: 'voucher', label: 'Voucher PDF', act: ({ id }) => printExpense(id) }],
    name: ({ cus_name }) => cus_name ?? '',
    searchFolds: true,
    words: ({ exp_descr, party_name, cus_name }) => [exp_descr, party_name, cus_name].join('\n').toLowerCase(), // no search goes across two of them
  },
  amount: expenseTotal,
  days: ({ exp_date }) => exp_date,
  async load() {
    const asked = must('getExpenses', period.now())
    reading = asked
    const rows = await asked
    if (asked === reading) listed = rows // otherwise the user has chosen other days since
    return rows
  },
  read: id => must('getExpenseById', id),
  keep: async ({ id }, doing) => (doing === 'delete' ? whyKept(id, 'Delete') : undefined),
  save: expense => saveVoucher({ kind: 'expense', voucher: expense, party: expense.exp_cus_name || expense.exp_descr }),
  staysInForm: true,
  says: 'Expense saved successfully.',
  remove: id => ask('deleteExpense', id),
})

nameForAddOns({ expenseTableBody: '#list .list' })
period.placed(today(new Date()))
const files = offerReportFiles(
  page.lists[0]!,
  onPaper => ({ document: expenseDocument(listed, period.now(), onPaper), name: 'Expense_Report' }),
  the('.head-tools'),
  {
    excel: ['Export Failed', ''],
    pdf: ['PDF Failed', ''],
  },
)
publish({
  editExpense: page.forAddOns.edit,
  deleteExpense: page.forAddOns.remove,
  downloadExpenseVoucher: printExpense,
  downloadExpenseExcel: files.saveExcel, // all listed expenses: the buttons save those that a filter leaves
  downloadExpensePDF: files.print,
  cancelEdit: page.forAddOns.cancel,
  calculateExpenseTax: () => tax.amounts(),
})
publishLive({
  selectedPerMasId: {
    get: () => head,
    set(id: unknown) {
      head = Number(id) || UNMAPPED
      void showHead()
    },
  },
  selectedCusId: party.forAddOns,
  expAdvance: () => advance ?? null,
  appliedExpAdvance: () => applied,
  originalExpCredit: () => roundMoney(part.boxes.amount('credit') + applied),
  expense_finalBase64: () => fileBox.value() || null,
  isGSTEnabled: tax.isRegistered,
})
await page.reload()
await page.openNamed(async open => open())

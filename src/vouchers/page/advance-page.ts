// The page of advances: it enters and lists those of the chosen kind. A profile says which kinds the page has, and how the money is entered.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { type Fault, tellFault } from '../../toolkit/page/fault.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import type { Editor } from '../../toolkit/page/record-page.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { Advance, AdvanceRow, MoneySplit } from '../operations.ts'
import { type AdvanceType, advanceTypeOf, advanceTypes, useNote, whyFixed } from '../rules/advance.ts'
import { advanceParty, chooseParty } from './advance-party.ts'
import { dateBox, saveVoucher, setToday, voucherPage } from './voucher-page.ts'

const buttons: Record<AdvanceType, { id: string; label: string; key: string; says: string }> = {
  receive: { id: 'btnCustomer', label: 'Receive Advance', key: 'Alt+C', says: 'Advance type: Customer' },
  pay: { id: 'btnSupplier', label: 'Pay Advance', key: 'Alt+V', says: 'Advance type: Supplier' },
  employee: { id: 'btnEmployee', label: 'Employee Advance', key: 'Alt+Y', says: 'Advance type: Employee' },
}
const allTypes = Object.keys(buttons) as AdvanceType[]

/** Returns the amount in the form. */
export const typedAmount = () => Number(the<HTMLInputElement>('#adv_amt').value) || 0

/** The part of the form that says how an advance is paid. */
export interface AdvanceMoney {
  markup: Markup
  placed(): void
  /** Called when another amount was typed. */
  due?(): void
  fill(advance: Advance): unknown
  reset(): unknown
  split(): MoneySplit
  /** True when the user has typed into the boxes, even if they come to 0. */
  isTyped?(): boolean
  /** Returns the error when the bank account is missing. */
  bankFault(): Promise<Fault | undefined>
}

export interface AdvanceProfile {
  /** The ledger head of the kind that the page opens with. */
  wanted: number
  /** The kinds that the page has. Those that aren't `offered` have no button, only a key. */
  types?: readonly AdvanceType[]
  offered: readonly AdvanceType[]
  money: AdvanceMoney
  /** Writes the amounts of the list, where they don't look like "₹ 1,750.00". */
  writesAmount?: (amount: number) => string
  /** True when the page leaves it to the server to refuse an advance without a payee. A missing customer or employee is always left to the server. */
  serverDecides?: true
  /** Deletes an advance without a question before, and without a message after. */
  deletesAtOnce?: true
}

/** Returns the error when an advance can't be saved. `missing`: the error when it has no party, if one is needed. */
async function faultOf({ adv_amt, in_cash, in_bank, cus_id }: Advance, part: AdvanceMoney, missing?: Fault): Promise<Fault | undefined> {
  if (!(adv_amt > 0)) return { title: 'Invalid', text: 'Enter valid amount.', icon: 'error', at: '#adv_amt' }
  const noBank = await part.bankFault()
  if (noBank) return noBank
  if (in_cash + in_bank === 0 && !part.isTyped?.()) return { title: 'Select Mode', text: 'Select cash or bank.', at: '#adv_cash' }
  if (Math.min(in_cash, in_bank) < 0)
    return { title: 'Mismatch', text: "An amount can't be below 0.", icon: 'error', at: in_cash < 0 ? '#adv_cash' : '#adv_bank' }
  if (Math.abs(in_cash + in_bank - adv_amt) > 0.0001) return { title: 'Mismatch', text: 'Split must equal amount.', icon: 'error', at: '#adv_cash' }
  return cus_id ? undefined : missing
}

// ---- an advance for a hotel's booking, to which the user goes back afterwards

const query = new URLSearchParams(location.search)
const forBooking = query.get('from') === 'booking'
const backToBooking = () => go('booking', { resume: 1 })
async function offerBooking(text: string) {
  if (await ui.ask({ title: 'Saved', text, yes: 'Back to Booking', no: 'Stay Here', icon: 'success' })) backToBooking()
}
function addWayBack() {
  the('#create').insertAdjacentHTML(
    'beforebegin',
    html`<div class="for-booking"><b>Advance for Hotel Booking</b><button type="button" class="btn btn-quiet" id="backToBooking">Back to Booking</button></div>`
      .text,
  )
  the('#backToBooking').addEventListener('click', backToBooking)
}
/** Chooses the guest of the booking, who may be missing in the list of customers. */
function chooseGuest() {
  const guest = query.get('cus')
  if (!guest || query.has('edit')) return
  const box = the<HTMLSelectElement>('#cus_id')
  chooseParty(box, guest, query.get('cusName') || `Customer #${guest}`)
  box.dispatchEvent(new Event('change', { bubbles: true }))
  the('#adv_amt').focus()
}

/**
 * Builds the page of advances. At first it shows the kind of advances that belongs to the ledger head `wanted`. Resolves when the list is read. If the address
 * names an advance, that advance is open then.
 */
export async function advancePage({ wanted, types = allTypes, offered, money: part, writesAmount, serverDecides, deletesAtOnce }: AdvanceProfile) {
  const party = advanceParty(advanceTypeOf(wanted))
  const markup = html`<input type="hidden" id="adv_id"><input type="hidden" id="per_sub_id"><div class="voucher-body"><div class="voucher-boxes"><section class="voucher-part">
    ${party.markup}
    <div><label for="adv_amt">Amount</label><input class="form-control amount" id="adv_amt" inputmode="decimal" data-inr-amt placeholder="Enter Amount" autocomplete="off"></div>
    <div><label for="adv_descr">Description</label><input class="form-control" id="adv_descr" placeholder="Enter Description" autocomplete="off"></div>
  </section><section class="voucher-part">${part.markup}</section></div>
  <aside class="voucher-sum"><div class="figure-row"><span>Amount</span><span class="pay-total">₹ <span id="sumTotal">0.00</span></span></div></aside></div>`

  const showAmount = () => void (the('#sumTotal').textContent = money(typedAmount()))

  function showType(chosen: AdvanceType) {
    party.setType(chosen)
    the<HTMLInputElement>('#per_sub_id').value = String(advanceTypes[chosen])
    for (const name of types) the(`#${buttons[name].id}`).classList.toggle('active', name === chosen)
  }

  async function choose(chosen: AdvanceType) {
    showType(chosen)
    await keysWaitFor(ui.busy('Please wait...', page.reload)) // the party and the amount can be typed at once
    the('#create').hidden ? page.openList() : form.focus()
  }

  /** Holds the id of the advance that is being edited. */
  const editing = () => the<HTMLInputElement>('#adv_id')
  const form: Editor<Advance> = {
    markup,
    placed() {
      part.placed()
      party.placed()
      the('#adv_amt').addEventListener('input', () => {
        part.due?.()
        showAmount()
      })
    },
    fill(advance) {
      const { id, per_sub_id, description, adv_amt } = advance
      editing().value = String(id)
      showType(advanceTypeOf(per_sub_id))
      const fillParty = () => {
        const listed = page.lists[0]!.rows().find(row => row.id === id)
        party.fill(advance, advance.adv_name || listed?.name || listed?.emp_name || '')
      }
      // Advances that a payment has left have no name of their own. The list may still be that of another kind, and then has no name either.
      void page.reload().then(() => editing().value === String(id) && !party.name() && fillParty())
      dateBox('adv_date').value = advance.adv_date
      the<HTMLInputElement>('#adv_descr').value = description ?? ''
      the<HTMLInputElement>('#adv_amt').value = String(adv_amt)
      fillParty()
      void part.fill(advance)
      showAmount()
    },
    reset() {
      the<HTMLFormElement>('#advanceForm').reset()
      party.forget()
      editing().value = ''
      void part.reset()
      showAmount()
    },
    collect: () => ({
      id: Number(editing().value) || null,
      adv_date: dateBox('adv_date').value,
      adv_amt: typedAmount(),
      description: the<HTMLInputElement>('#adv_descr').value.trim(),
      per_sub_id: advanceTypes[party.type()],
      ...part.split(),
      ...party.typed(),
    }),
    async approved(advance) {
      const fault = await faultOf(advance, part, serverDecides ? undefined : party.missing())
      return !fault || tellFault(fault)
    },
    focus: () => dateBox('adv_date').focus(),
    begun: () => dateBox('adv_date').showPicker(),
  }

  const page = voucherPage<AdvanceRow, Advance, Advance>({
    title: 'Advance Payment',
    ids: { form: 'advanceForm', create: 'create', save: 'saveBtn', cancel: 'cancelEditBtn' },
    texts: {
      create: 'CREATE Advance',
      record: 'Advance',
      empty: 'No advances yet',
      notSaved: 'The advance could not be saved',
      missing: { title: 'Not found', text: 'Advance missing.', icon: 'error' },
      ...(!deletesAtOnce && { delete: 'Delete this advance?' }),
      deleted: '',
      titles: { agree: 'Yes, delete', notSaved: 'Not saved' },
    },
    date: 'adv_date',
    form,
    lists: [{ tab: 'Advance LIST', pane: 'list', search: 'advanceSearch', body: 'advanceTableBody' }],
    list: {
      actionsHead: 'Actions',
      columns: [
        { name: 'name', head: 'Name', wide: true, value: ({ name, emp_name }) => name || emp_name || '-' },
        { name: 'description', head: 'Description' },
        { name: 'adv_amt', head: 'Amount (₹)', kind: 'amount', sum: 'main', second: useNote },
      ],
      writesAmount,
      record: ({ id }) => `advance:${id}`,
      about: () => buttons[party.type()].label,
    },
    amount: ({ adv_amt }) => adv_amt,
    days: ({ adv_date }) => adv_date,
    load: () => must('getAdvances', advanceTypes[party.type()]),
    read: id => must('getAdvanceById', id),
    fixed: whyFixed,
    async save(advance, isNew) {
      const done = await saveVoucher({ kind: 'advance', voucher: advance, party: party.name() })
      return isNew || typeof done !== 'string' ? done : { title: 'Not changed', text: done || 'The advance could not be saved' }
    },
    says: 'Advance saved successfully.',
    ...(forBooking && { leads: offerBooking }),
    async remove(id) {
      const answer = await ask('deleteAdvance', id)
      return answer.success ? answer : { title: 'Not deleted', text: answer.message || 'Unable to delete' }
    },
  })

  // The buttons are beside both tabs, as the list also shows only one kind.
  the('[role=tablist]').insertAdjacentHTML(
    'afterend',
    html`<div class="tabs" role="group">${types.map(
      name =>
        html`<button type="button" class="tab" id="${buttons[name].id}" tabindex="-1"${!offered.includes(name) && html` hidden`}>${buttons[name].label}</button>`,
    )}</div>`.text,
  )
  addKeys([
    ...types.map(name => ({
      key: buttons[name].key,
      label: name === 'receive' ? 'Customer / Party' : buttons[name].label,
      says: buttons[name].says,
      act: () => void choose(name),
    })),
    { key: 'Alt+P', label: 'Print', says: 'Print the screen', act: () => print() },
  ])
  for (const name of types) the(`#${buttons[name].id}`).addEventListener('click', () => void choose(name))

  if (forBooking) addWayBack()

  showType(party.type())
  setToday('adv_date')
  await (forBooking ? keysWaitFor(party.listed().then(chooseGuest)) : party.listed()) // an amount that is typed meanwhile isn't for the date
  await page.reload()
  await page.openNamed(async open => open())
}

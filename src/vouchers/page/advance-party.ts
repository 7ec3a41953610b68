// Whom an advance is from or for: a customer, a supplier or an expense, or an employee. Each kind of advance has a box of its own.
import type { FoundParty } from '../../masters/operations.ts'
import { employeeChoices, sharedNames } from '../../masters/rules/employee.ts'
import { besideName } from '../../masters/rules/party.ts'
import { ask, must, type Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import type { Fault } from '../../toolkit/page/fault.ts'
import { choicesOf } from '../../toolkit/page/needed.ts'
import { renewChoices } from '../../toolkit/page/old.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Advance, Payee } from '../operations.ts'
import { type AdvanceType, payeeId } from '../rules/advance.ts'

const noPayee: Fault = { title: 'Expense/Supplier Not Found', text: 'Failed', icon: 'error', at: '#adv_name' }

/** Reads the employees. The list is empty for a user who may not see them, and with a server that doesn't have them. */
const readEmployees = () =>
  must('getEmployees_master').catch((error: Unanswered) => {
    if (error.isRefused || error.saysNo) return []
    throw error
  })

/** Chooses a party in `list`. A party that the list lacks is added as `name`: otherwise a saved advance would lose its party. */
export function chooseParty(list: HTMLSelectElement, id: string, name: string) {
  const option = [...list.options].find(({ value }) => value === id) ?? list.appendChild(new Option('', id))
  option.text ||= name // which may be known later than the id
  list.value = id
}

/** Fills a list with these parties. Whoever was chosen stays, and so does what the user is typing, which setting the list's `value` would end. */
function fill(select: string, first: string, parties: { id: number; name: string }[]) {
  const list = the<HTMLSelectElement>(select)
  const chosen = Number(list.value)
  const unlisted = chosen && !parties.some(({ id }) => id === chosen) ? [{ id: chosen, name: list.selectedOptions[0]!.text }] : []
  const options = [...parties, ...unlisted].map(({ id, name }) => html`<option value="${id}"${id === chosen && html` selected`}>${name}</option>`)
  list.innerHTML = html`<option value="">${first}</option>${options}`.text
}
/** Fills the list of customers. Phone and town follow a name that several have. */
function fillCustomers(customers: readonly FoundParty[]) {
  const shared = sharedNames(customers.map(({ cus_name }) => cus_name))
  const nameOf = (party: FoundParty) => [party.cus_name, shared.has(party.cus_name) && besideName(party)].filter(Boolean).join(' · ')
  fill(
    '#cus_id',
    'Select Customer',
    customers.map(party => ({ id: party.id, name: nameOf(party) })),
  )
}

/** Fills the lists of customers and employees. */
async function fillLists() {
  const [customers, employees] = await Promise.all([choicesOf('The customers', must('getCustomersadvance')), choicesOf('The employees', readEmployees())])
  fillCustomers(customers)
  fill('#emp_id', 'Select Employee', employeeChoices(employees))
}

/**
 * Returns the boxes for an advance's party as `markup`, and functions that fill and read them. Call `placed` when the boxes are on the page. `type`: the kind
 * of advance that the page begins with.
 */
export function advanceParty(type: AdvanceType) {
  let payee: Payee | undefined
  let listed = Promise.resolve()
  const select = () => the<HTMLSelectElement>(type === 'employee' ? '#emp_id' : '#cus_id')
  const nameBox = () => the<HTMLInputElement>('#adv_name')

  return {
    markup: html`<div data-type="receive" id="customerSection"><label for="cus_id">Customer</label><select class="form-select" id="cus_id"></select></div>
    <div data-type="pay" id="expenseSection"><label for="adv_name">Paid to</label><input class="form-control" id="adv_name" placeholder="Enter Expense Name" autocomplete="off"></div>
    <div data-type="employee"><label for="emp_id">Employee</label><select class="form-select" id="emp_id"></select></div>`,
    placed() {
      listed = fillLists()
      renewChoices(the('#cus_id'), () => must('getCustomersadvance').then(fillCustomers, console.error))
      nameBox().addEventListener('input', () => (payee = undefined))
      suggest<Payee>(nameBox(), {
        id: 'advSuggestionsBox',
        rows: typed => ask('searchParticularadv', typed.trim()),
        text: ({ name }) => name,
        line: ({ name, type }) => html`${name} <small class="muted">${type === 'customer' ? 'Supplier' : 'Expense'}</small>`,
        pick(row) {
          payee = row
          the('#adv_amt').focus()
        },
        wrap: true,
      })
    },
    /** Resolves when the customers and employees are in their lists. */
    listed: () => listed,
    type: () => type,
    /** Shows the box for another kind of advance. */
    setType(chosen: AdvanceType) {
      type = chosen
      for (const box of document.querySelectorAll<HTMLElement>('[data-type]')) box.hidden = box.dataset.type !== type
    },
    /** Shows the party of a saved advance. `name`: the name of the payee, or of a customer or employee who is missing in the list. */
    fill({ cus_id, adv_stat }: Advance, name: string) {
      payee = type === 'pay' ? { id: cus_id, name, type: adv_stat === 1 ? 'mas' : 'customer' } : undefined
      nameBox().value = type === 'pay' ? name : ''
      if (type !== 'pay') void listed.then(() => chooseParty(select(), String(cus_id || ''), name))
    },
    /** Empties the boxes. Call this after the form's own reset, which would choose whoever was chosen when a list was last filled. */
    forget() {
      payee = undefined
      for (const list of ['#cus_id', '#emp_id']) the<HTMLSelectElement>(list).value = ''
    },
    /** Returns the party's fields. `cus_id` is 0 when none was chosen. */
    typed(): Pick<Advance, 'cus_id' | 'emp_id' | 'adv_name' | 'adv_stat'> {
      if (type === 'pay') return { cus_id: payee ? payeeId(payee) : 0, adv_name: nameBox().value.trim(), adv_stat: payee && payee.type !== 'customer' ? 1 : 0 }
      const cus_id = Number(select().value)
      return { cus_id, ...(type === 'employee' && { emp_id: cus_id }), adv_stat: 0 }
    },
    /** The party's name; empty when none is chosen. */
    name: () => (type === 'pay' ? nameBox().value.trim() : select().value ? select().selectedOptions[0]!.text : ''),
    /** Returns the error for an advance without a party. Undefined where the server decides: some take money of unnamed customers. */
    missing: () => (type === 'pay' ? noPayee : undefined),
  }
}

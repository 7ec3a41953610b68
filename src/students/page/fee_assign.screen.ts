// Assigns fees and their amounts to a class and batch, step by step. The assigned fees are listed below.
import { lostOr } from '../../masters/page/why-unsaved.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { ignoreSecondClick } from '../../toolkit/page/double-tap.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { along, backAlong, focusFlow, formStops } from '../../toolkit/page/focus-flow.ts'
import { stepPanels, steppedMarkup } from '../../toolkit/page/form-steps.ts'
import { listBoxes } from '../../toolkit/page/list-boxes.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { type ListTable, listTable } from '../../toolkit/page/list-table.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { circle } from '../../toolkit/rules/columns.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { inGroups } from '../../toolkit/rules/list-lines.ts'
import type { ClassFee } from '../operations.ts'
import { frequencyName } from '../rules/frequencies.ts'
import { choiceBoxes, fillChoice, idOf, selectOf, textOf } from './class-choices.ts'
import './students.css'

interface Fee {
  prd_freq_id: number
  prod_name: string
  freq_id: number
  with_gst?: number
}

show(html`<div class="page-head"><h1>Assign Fees to Class & Batch</h1><span class="muted">Build a fee schedule step by step, then apply it to a class and batch</span></div>
  <form class="sheet fee-steps" id="feeSteps" autocomplete="off" novalidate>${steppedMarkup([
    {
      title: 'Select Class & Batch',
      about: 'Choose the class and batch you want to assign fees to',
      body: html`<div class="school-choices">${choiceBoxes(['class', 'batch'])}</div>`,
    },
    { title: 'Select Fees', about: 'Select fee items (fee heads) that apply to this class', body: html`<div id="feeChoices"></div>` },
    { title: 'Set Amounts', about: 'Enter the amount for each selected fee', body: html`<div id="feeAmounts"></div>` },
    { title: 'Review & Confirm', about: 'Review and confirm the fee structure', body: html`<div id="feeReview"></div>` },
  ])}<div class="form-foot"><button type="button" class="btn btn-quiet" data-step-back id="stepBack">Back</button><span class="muted" id="feeTotal"></span><button class="btn btn-primary" id="stepNext"></button></div></form>
  <div class="page-head"><h2>Assigned Fees</h2><input type="search" id="assignedSearch" class="form-control list-search" placeholder="Search class or batch..." autocomplete="off"><div class="head-tools"></div></div><section id="assigned"></section>`)

const steps = stepPanels(the('#feeSteps'))
let fees: Fee[] = []
const selected = new Set<number>()
/** The amounts as typed. A fee that is taken out again keeps its amount. */
const amounts = new Map<number, string>()
const chosen = () => fees.filter(({ prd_freq_id }) => selected.has(prd_freq_id))
const of = () => ({ class_id: idOf('class'), batch_id: idOf('batch') })
const amountOf = ({ prd_freq_id }: Fee) => roundMoney(Number(amounts.get(prd_freq_id)) || 0)
const total = () => sumOf(chosen().map(amountOf))
const tag = (id: number) => html`<span class="badge-soft">${frequencyName(id)}</span>`
const gst = ({ with_gst }: { with_gst?: number }) => with_gst === 1 && html` <small class="muted">with GST</small>`

function sayTotal() {
  const texts = ['', `${selected.size} selected`, `Total Amount ₹ ${money(total())}`, '']
  the('#feeTotal').textContent = texts[steps.now]!
}

function go(step: number) {
  steps.show(step)
  the('#stepBack').hidden = steps.now === 0
  the('#stepNext').textContent = steps.now === 3 ? 'Confirm & Generate' : 'Next'
  sayTotal()
  const box = steps.panels[steps.now]!.querySelector<HTMLElement>('input:not([type=hidden])')
  ;(box ?? the('#stepNext')).focus()
}

/** For each step what happens on Next. True when the next step may open. */
const leaves: (() => Promise<unknown>)[] = [
  async () => {
    const { class_id, batch_id } = of()
    if (!class_id || !batch_id) return tellFault({ title: 'Required', text: 'Please select both class and batch', at: selectOf(class_id ? 'batch' : 'class') })
    fees = await ui.busy('Loading fee items...', () => must('getAvailableFeesForClassBatch', of()))
    selected.clear()
    amounts.clear()
    the('#feeChoices').innerHTML = (
      fees.length === 0
        ? html`<p class="muted">All configured fees are already assigned to this class & batch.</p>`
        : html`${fees.map(
            ({ prd_freq_id, prod_name, freq_id }) =>
              html`<label class="fee-choice"><input type="checkbox" class="form-check-input" value="${prd_freq_id}" data-no-unsaved> <span>${prod_name}</span> ${tag(freq_id)}</label>`,
          )}`
    ).text
    return true
  },
  async () => {
    if (selected.size === 0) return tellFault({ title: 'Select Fees', text: 'Please select at least one fee item', at: '#feeChoices input' })
    the('#feeAmounts').innerHTML = html`${chosen().map(
      ({ prd_freq_id, prod_name, freq_id, with_gst }) =>
        html`<div class="fee-choice"><label for="amount${prd_freq_id}">${prod_name}${gst({ with_gst })}</label> ${tag(freq_id)}
          <span class="sign">₹</span><input class="form-control amount" id="amount${prd_freq_id}" data-fee="${prd_freq_id}" inputmode="decimal" placeholder="0" autocomplete="off" value="${amounts.get(prd_freq_id)}"></div>`,
    )}`.text
    return true
  },
  async () => {
    const without = chosen().find(fee => !(amountOf(fee) > 0))
    if (without)
      return tellFault({ title: 'Enter Amount', text: `Please enter a valid amount for "${without.prod_name}"`, at: `#amount${without.prd_freq_id}` })
    const pupils = await ui.busy('Fetching student count...', () => must('getStudentsByBatch', of()).catch(() => undefined))
    the('#feeReview').innerHTML = html`<table class="list"><thead><tr><th>Fee</th><th class="amount">Amount</th><th>Frequency</th></tr></thead>
      <tbody>${chosen().map(fee => html`<tr><td>${fee.prod_name}</td><td class="amount">₹ ${money(amountOf(fee))}</td><td>${frequencyName(fee.freq_id)}</td></tr>`)}</tbody>
      <tfoot><tr><td>Total</td><td class="amount">₹ ${money(total())}</td><td></td></tr></tfoot></table>
      <p class="muted">This will create a fee schedule for <b>${pupils ? counted(pupils.length, 'student') : 'an unknown number of students'}</b> in <b>${textOf('class')}</b> (${textOf('batch')}) based on the selected fees.</p>`.text
    return true
  },
  async () => {
    const items = chosen().map(fee => ({ prd_freq_id: fee.prd_freq_id, prod_Amt: amountOf(fee) }))
    const { success, message } = await ui.busy('Generating fee schedule...', () => ask('generateClassFeeMappings', { ...of(), items }))
    if (!success) {
      await load() // it may have been done all the same
      return void (await ui.alert('Failed', lostOr(message) || 'Could not generate fee schedule', 'error'))
    }
    ui.toast('Fee Schedule Created', 'success', `${items.length} fee(s) assigned to ${textOf('class')} (${textOf('batch')})`, 1800)
    for (const choice of ['class', 'batch'] as const) selectOf(choice).value = ''
    selected.clear()
    go(0)
    await load()
  },
]
const next = once(async () => {
  try {
    if (await leaves[steps.now]!()) go(steps.now + 1)
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Not Loaded', error.message, 'error')
  }
})
the('#feeSteps').addEventListener('submit', event => {
  event.preventDefault()
  void next()
})
the('#stepBack').addEventListener('click', () => go(steps.now - 1))
focusFlow('#feeSteps', [{ at: 'input:not([data-for])', ArrowDown: along(formStops), ArrowUp: backAlong(formStops) }])
the('#feeChoices').addEventListener('change', ({ target }) => {
  const { checked, value } = target as HTMLInputElement
  if (checked) selected.add(Number(value))
  else selected.delete(Number(value))
  sayTotal()
})
the('#feeAmounts').addEventListener('input', ({ target }) => {
  const box = target as HTMLInputElement
  amounts.set(Number(box.dataset.fee), box.value.replaceAll(',', ''))
  sayTotal()
})

// ---- the assigned fees

/** Rows whose amount is being changed. */
const changing = new Set<number>()
const isChanging = ({ id }: ClassFee) => changing.has(id)
const record = ({ id }: ClassFee) => `classFee:${id}`
const boxes = listBoxes<ClassFee, 'amount'>({
  record,
  columns: { amount: { says: 'Amount', start: ({ prod_Amt }) => String(prod_Amt) } },
  last: '#assignedSearch',
  ways: cursor => ({
    ArrowDown: () => cursor.moveRows(1),
    ArrowUp: () => cursor.moveRows(-1),
    'Alt+S': () => saveHere(),
    Enter: () => saveHere(),
    Escape: cancel,
  }),
})
const search = the<HTMLInputElement>('#assignedSearch')
const list: ListTable<ClassFee> = listTable<ClassFee>({
  into: the('#assigned'),
  title: 'Assigned Fees',
  tools: the('.head-tools'),
  ownCreated: true,
  search,
  record,
  words: ({ class_name, batch_name }) => `${class_name} ${batch_name}`.toLowerCase(),
  number: false,
  columns: [
    { name: 'prod_name', head: 'Fee', rest: true },
    { name: 'freq_id', head: 'Frequency', words: ({ freq_id }) => frequencyName(freq_id), show: ({ freq_id }) => tag(freq_id) },
    {
      name: 'prod_Amt',
      head: 'Amount',
      kind: 'amount',
      show: row => (isChanging(row) ? html`<span class="new-amount">₹ ${boxes.column('amount').show!(row)}${gst(row)}</span>` : `₹ ${money(row.prod_Amt)}`),
    },
  ],
  actions: [
    { name: 'edit', label: 'Edit Amount', when: row => !isChanging(row), act: change },
    { name: 'delete', label: 'Delete', look: 'danger', when: row => !isChanging(row), act: remove },
    { name: 'save', label: 'Save', when: isChanging, act: row => save(row) },
    { name: 'cancel', label: 'Cancel', when: isChanging, act: cancel },
  ],
  look: row => isChanging(row) && 'changing',
  loading: 'Loading assigned fees...',
  empty: 'No fees assigned yet. Use the wizard above to assign fees to a class & batch.',
  grows: true,
})
boxes.attachTo(list)
const cursor = listCursor(list, { search })

/** Reads the list: under a heading for each class and batch all its fees, whatever was searched for. */
function load() {
  search.value = '' // at once: what is typed while the server answers stays
  return list.read(
    must('getClassFeeMappings').then(rows =>
      inGroups(
        rows,
        ({ class_id, batch_id }) => `${class_id} ${batch_id}`,
        (_key, own) => {
          const { class_name, batch_name } = own[0]!
          const sum = sumOf(own.map(({ prod_Amt }) => prod_Amt))
          return {
            text: html`<span class="fee-group">${circle(class_name)}<b>${class_name}</b> <span class="muted">Batch ${batch_name} · Total ₹ ${money(sum)}</span>
              <span class="badge-soft">${counted(own.length, 'fee')}</span></span>`,
            cells: () => ({}),
          }
        },
        { folds: false },
      ),
    ),
  )
}

async function change(row: ClassFee) {
  changing.add(row.id)
  list.draw()
  ignoreSecondClick() // Save now stands where Edit was
  await null // the new box groups its figure first: that would end the selection
  the(`[data-rk="${record(row)}"] [data-box]`, list.body).focus()
}
/** Closes all boxes without saving, and shows all fees again, as after a save. */
function cancel() {
  const row = list.rowOf(document.activeElement)
  changing.clear()
  boxes.clear()
  search.value = ''
  list.search()
  if (row) cursor.markRow(record(row))
}
const save = once(async (row: ClassFee) => {
  const amount = roundMoney(Number(boxes.textsOf(row).amount.replaceAll(',', '')))
  if (!(amount > 0)) return tellFault({ title: 'Invalid Amount', text: 'Please enter a valid amount', at: `[data-rk="${record(row)}"] [data-box]` })
  const { success, message } = await ui.busy('Updating...', () => ask('updateClassFeeMappingAmount', { id: row.id, prod_Amt: amount }))
  if (!success) return ui.alert('Failed', message || 'Could not update amount', 'error')
  changing.delete(row.id)
  boxes.clear(row)
  ui.toast('Updated', 'success', '', 1200)
  await load()
  const open = list.body.querySelector<HTMLElement>('[data-box]')
  if (open) open.focus()
  else cursor.markRow(record(row))
})
const saveHere = () => void save(list.rowOf(document.activeElement)!)

async function remove({ id, class_name, prod_name }: ClassFee) {
  const about = `${class_name}, ${prod_name}`
  if (!(await ui.ask({ title: 'Are you sure?', about, text: 'This fee assignment will be removed', yes: 'Yes, delete', no: 'Cancel', loses: true }))) return
  const { success, message } = await ui.busy('Deleting...', () => ask('deleteClassFeeMapping', id))
  if (success) ui.toast('Deleted', 'success', '', 1200)
  else await ui.alert('Failed', message || 'Could not delete', 'error')
  await load() // without an answer it may be deleted all the same
}

await needed(Promise.all([fillChoice('class'), fillChoice('batch')]))
go(0)
await load()

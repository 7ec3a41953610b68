// Tax rates: named percentages that products and vouchers are taxed by. The server holds the rules and answers every change with the whole list.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { type ListTable, listTable } from '../../toolkit/page/list-table.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { TaxAnswer, TaxMaster, TaxRow } from '../operations.ts'
import { lockedText, taxHint, usageText, usualName, whyKept } from '../rules/tax.ts'
import './masters.css'

show(html`<div class="page-head"><h1>Tax Master</h1><span class="badge-soft" id="activeTaxes"></span><span class="muted" id="inactiveTaxes"></span><div class="head-tools"></div></div>
  <form id="taxForm" class="sheet tax-form" autocomplete="off" hidden><div class="inner">
    <div><label for="taxName">Name</label><input class="form-control" id="taxName" maxlength="30"></div>
    <div><label for="taxValue">Value %</label><input class="form-control amount" id="taxValue" inputmode="numeric" data-keep-zero data-inr-skip></div>
    <button class="btn btn-primary" id="addTaxBtn" data-hint="ALT+S">Add tax</button><p id="taxHint"></p></div></form>
  <section class="taxes"></section>`)

const form = the<HTMLFormElement>('#taxForm')
const nameBox = the<HTMLInputElement>('#taxName')
const valueBox = the<HTMLInputElement>('#taxValue')

let master: TaxMaster = { can_manage: false, can_delete: false, taxes: [] }
let editing: number | undefined
/** The name follows the value until the user types one. */
let isNamed = false
let isBusy = false

const digits = (text: string) => text.replace(/\D/g, '').slice(0, 3)
const isEdited = ({ id }: TaxRow) => id === editing

const shownName = (tax: TaxRow) =>
  isEdited(tax) ? html`<input class="form-control" data-edit="name" aria-label="Name" maxlength="30" value="${tax.tax_name}">` : tax.tax_name
const shownValue = (tax: TaxRow) =>
  isEdited(tax)
    ? html`<input class="form-control amount" data-edit="value" aria-label="Value" maxlength="3" inputmode="numeric" data-keep-zero data-inr-skip value="${tax.tax_val}"${
        tax.used ? html` disabled title="${lockedText(tax)}"` : ''
      }>`
    : String(tax.tax_val)
function shownUsage(tax: TaxRow) {
  if (!isEdited(tax)) return html`<span class="muted">${usageText(tax)}</span>`
  return html`<span class="muted">${tax.used ? html`<i class="bi bi-lock"></i> Value locked — used` : 'Not used yet'}</span>`
}
const state = ({ active }: TaxRow) => (active ? 'Active' : 'Inactive')
const shownState = (tax: TaxRow) =>
  isEdited(tax)
    ? ''
    : html`<label class="form-check form-switch"><input class="form-check-input" type="checkbox" role="switch" tabindex="-1" data-no-unsaved${tax.active ? html` checked` : ''}${
        master.can_manage ? '' : html` disabled`
      }>${state(tax)}</label>`

const list: ListTable<TaxRow> = listTable({
  into: the('.taxes'),
  title: 'Tax Master',
  tools: the('.head-tools'),
  bodyId: 'taxRows',
  number: false,
  grows: true,
  record: ({ id }) => `tax:${id}`,
  columns: [
    { name: 'tax_name', head: 'Name', show: shownName },
    { name: 'tax_val', head: 'Value %', kind: 'count', show: shownValue },
    { name: 'used', head: 'Usage', wide: true, words: usageText, show: shownUsage },
    { name: 'active', head: 'Status', words: state, show: shownState },
  ],
  actions: [
    { name: 'edit', label: 'Edit', when: tax => master.can_manage && !isEdited(tax), act: edit },
    { name: 'delete', label: 'Delete', look: 'danger', when: tax => master.can_delete && !tax.used && !isEdited(tax), act: remove },
    { name: 'save', label: 'Save', when: isEdited, act: save },
    { name: 'cancel', label: 'Cancel', when: isEdited, act: cancel },
  ],
  empty: 'No taxes yet.',
  look: tax => [!tax.active && 'inactive', isEdited(tax) && 'current'].filter(Boolean).join(' '),
  built(built) {
    for (const row of built) row.tabIndex = isEdited(taxOf(row)!) ? -1 : 0
  },
})
const rows = list.body
const taxOf = (element: Element | null | undefined) => list.rowOf(element ?? null)
const rowOf = (id: number) => rows.querySelector<HTMLElement>(`tr[data-id="${id}"]`)

function draw() {
  const { taxes } = master
  list.show(taxes)
  const active = taxes.filter(({ active }) => active).length
  the('#activeTaxes').textContent = `${active} active`
  the('#inactiveTaxes').textContent = `${taxes.length - active} inactive`
  form.hidden = !master.can_manage
  tellHint()
}

function tellHint() {
  const { text, warns } = taxHint(valueBox.value, nameBox.value, master.taxes)
  the('#taxHint').textContent = text
  the('#taxHint').className = warns ? 'warns' : 'muted'
}

/** One request at a time. A refusal leaves everything as it was; the list of a success replaces the page's. */
async function change(cover: string, refused: string, send: () => Promise<TaxAnswer>) {
  if (isBusy) return
  isBusy = true
  const { success, message, data } = await ui.busy(cover, send).finally(() => (isBusy = false))
  if (success && data) {
    master.taxes = data.taxes
    if (!data.taxes.some(isEdited)) editing = undefined // somebody else has deleted it
    return data
  }
  await ui.alert(refused, message, 'error')
}

function point(id: number) {
  const row = rowOf(id)
  row?.classList.add('fresh')
  row?.scrollIntoView({ block: 'nearest' })
  return row
}

async function valueMissing(box: HTMLInputElement) {
  await ui.alert('Enter the tax value')
  box.focus()
}

async function add() {
  if (!master.can_manage || isBusy) return
  if (!valueBox.value) return valueMissing(valueBox)
  const sent = { tax_name: nameBox.value.trim(), tax_val: valueBox.value }
  const added = await change('Saving…', 'Could not add', () => ask('saveTax', sent))
  if (!added) return
  nameBox.value = valueBox.value = ''
  isNamed = false
  draw()
  if (added.id) point(added.id)
  ui.toast(added.revived ? 'Tax switched back on' : 'Tax added')
  nameBox.focus()
}

function edit(tax: TaxRow) {
  editing = tax.id
  draw()
  const box = the<HTMLInputElement>('[data-edit=name]', rows)
  box.focus()
  box.select()
}

function cancel() {
  const id = editing!
  editing = undefined
  draw()
  rowOf(id)?.focus()
}

async function save() {
  if (isBusy) return
  const tax = master.taxes.find(({ id }) => id === editing)!
  const value = the<HTMLInputElement>('[data-edit=value]', rows)
  const tax_val = value.disabled ? String(tax.tax_val) : value.value
  if (!tax_val) return valueMissing(value)
  const sent = { id: tax.id, tax_name: the<HTMLInputElement>('[data-edit=name]', rows).value.trim(), tax_val }
  if (!(await change('Saving…', 'Could not save', () => ask('saveTax', sent)))) return
  editing = undefined
  draw()
  point(tax.id)?.focus()
  ui.toast('Tax updated')
}

async function turn({ id, tax_name }: TaxRow, active: boolean) {
  const question = {
    title: `Make "${tax_name}" inactive?`,
    text: 'It will be hidden from the tax dropdowns. Old entries are not changed.',
    yes: 'Yes, Inactive',
    no: 'Cancel',
  }
  const agreed = master.can_manage && !isBusy && (active || (await ui.ask(question)))
  if (!agreed || !(await change('Saving…', 'Could not change', () => ask('setTaxActive', { id, active })))) return false
  draw()
  point(id)
  ui.toast(`${tax_name} is ${active ? 'active' : 'inactive'}`)
  return true
}

async function remove(tax: TaxRow) {
  if (!master.can_delete || isBusy) return
  if (tax.used) return ui.alert("Can't delete", whyKept(tax), 'info')
  const text = 'This tax was never used. It will be removed permanently.'
  if (!(await ui.ask({ title: `Delete "${tax.tax_name}"?`, text, yes: 'Yes, Delete', no: 'Cancel', loses: true }))) return
  if (!(await change('Deleting…', 'Could not delete', () => ask('deleteTax', { id: tax.id })))) return
  draw()
  ui.toast('Tax deleted')
}

valueBox.addEventListener('input', () => {
  valueBox.value = digits(valueBox.value)
  if (!isNamed) nameBox.value = usualName(valueBox.value)
  tellHint()
})
nameBox.addEventListener('input', () => {
  isNamed = nameBox.value !== ''
  tellHint()
})
form.addEventListener('submit', event => {
  event.preventDefault()
  void add()
})
rows.addEventListener('input', ({ target }) => {
  if (target instanceof HTMLInputElement && target.dataset.edit === 'value') target.value = digits(target.value)
})
rows.addEventListener('change', async ({ target }) => {
  const tax = taxOf(target as Element)
  const box = target as HTMLInputElement
  if (tax && box.type === 'checkbox' && !(await turn(tax, box.checked))) box.checked = Boolean(tax.active) // the switch shows what is stored
})
/** The row that has the cursor itself, not a control in it. */
const focused = () => (document.activeElement?.matches('#taxRows tr') ? document.activeElement : undefined)
const inEdited = () => document.activeElement?.matches('[data-edit]') ?? false
const step = (to: 'previousElementSibling' | 'nextElementSibling') => () => {
  const row = focused()
  if (!row) return false
  ;(row[to] as HTMLElement | null)?.focus()
}
const onTax = (act: (tax: TaxRow) => unknown) => () => (focused() ? void act(taxOf(focused())!) : false)
addKeys([
  { key: 'ArrowDown', act: step('nextElementSibling') },
  { key: 'ArrowUp', act: step('previousElementSibling') },
  { key: 'Enter', act: onTax(tax => master.can_manage && edit(tax)) },
  { key: 'Enter', when: inEdited, act: () => void save() },
  { key: 'Escape', when: inEdited, act: cancel },
  { key: 'Delete', act: onTax(remove) },
  { key: 'Alt+N', label: 'New tax', group: 'Go to', when: () => master.can_manage, act: () => nameBox.focus() },
  { key: 'Alt+S', label: 'Save', when: () => master.can_manage, act: () => void (editing === undefined ? add() : save()) },
])

try {
  master = (await must('getTaxMaster'))!
  draw()
  if (master.can_manage) nameBox.focus()
} catch (error) {
  if (!(error instanceof Unanswered)) throw error
  list.unread(error.message)
}

// The form in which a table is entered, changed or deleted, with its card as the floor will show it.
import { ask } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { type Field, recordForm } from '../../toolkit/page/record-form.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { areaOf, type DiningTable, extraOf, extraText, firstArea, kinds, seatsOf } from '../rules/tables.ts'
import { areaPicker } from './area-picker.ts'
import { readAreas, readTables, tableMaster } from './known-tables.ts'
import { chooseKind, formOf, kindButtons, popup, sharedFields, stepSeats } from './table-boxes.ts'
import { tableCard } from './table-cards.ts'

type Boxes = Omit<DiningTable, 'id'>

const fields: Field<Boxes>[] = [
  { name: 'table_name', label: 'Table Name / Number', starred: true, wide: 7, longest: 30 },
  { name: 'sort_order', label: 'Sort Order', kind: 'amount', start: 0, blank: true, wide: 5, hint: 'Last' },
  ...sharedFields,
  { name: 'stat', label: 'Active', kind: 'switch', start: 1, wide: 5 },
]

/** Returns the function that opens the form for a table, or for a new table when called without one. Nothing opens for users who may not change tables. */
export function tableForm() {
  const form = recordForm(fields, {
    prefix: 'table_',
    checks: [
      ({ table_name }) => !table_name.trim() && { title: 'Enter the table name / number', text: '', field: 'table_name' },
      ({ area }) => !area && { title: 'Select the area / floor section', text: '', field: 'area' },
    ],
  })
  const modal = addElement(
    popup(
      'tableModal',
      '',
      html`<div class="table-picture" id="tablePicture" inert></div>${form.line('table_name', 'sort_order')}${form.line('area')}<p class="said-below" id="tableExtra"></p>
        <div class="seats-and-kind">${form.line('seats', 'kind')}${kindButtons}${form.line('stat')}</div>`,
      html`<button type="button" class="btn btn-danger me-auto" id="deleteTable">Delete</button><button class="btn btn-primary" id="saveTable">Save<span class="key">ALT+S</span></button>`,
    ),
  )
  const element = formOf(modal)
  const picker = areaPicker(form.box('area') as HTMLSelectElement)
  stepSeats(form.box('seats') as HTMLInputElement)
  const showKind = chooseKind(element, form.box('kind') as HTMLInputElement)
  let editing: DiningTable | undefined

  function draw() {
    const { table_name, kind, stat } = form.collect()
    const table = { id: 0, table_name: table_name.trim() || 'T?', seats: seatsOf(form.box('seats').value), kind }
    the('#tablePicture').innerHTML = tableCard({ table, state: kinds[kind], classes: stat ? '' : 'off', buttons: html`` }).text
    const extra = extraOf(areaOf(tableMaster.areas, form.box('area').value) ?? {})
    the('#tableExtra').textContent = extra > 0 ? `POS adds ${extraText(extra)} to every item on this floor.` : ''
  }
  for (const type of ['input', 'change']) element.addEventListener(type, draw)

  const save = once(async () => {
    const boxes = form.collect()
    if (!(await form.approved(boxes))) return
    const table = { ...boxes, table_name: boxes.table_name.trim(), seats: seatsOf(boxes.seats), sort_order: Math.trunc(boxes.sort_order) || 0 }
    const { success, message } = await ui.busy('Saving…', () => ask('storeDiningTable', { ...table, ...(editing && { id: editing.id }) }))
    if (!success) {
      void readTables() // without an answer it may be saved all the same
      return ui.alert('Could not save', message, 'error')
    }
    closeModal(modal)
    ui.toast(editing ? 'Table updated' : 'Table added')
    await readAreas()
    await readTables()
  })
  element.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })

  const remove = once(async () => {
    const { id, table_name } = editing!
    const text = 'It will no longer appear on the floor plan.'
    if (!(await ui.ask({ title: `Delete ${table_name}?`, text, yes: 'Yes, Delete', no: 'Cancel', loses: true }))) return
    const { success, message } = await ui.busy('Deleting…', () => ask('removeDiningTable', { id }))
    if (success) {
      closeModal(modal)
      ui.toast('Table deleted')
    } else await ui.alert('Could not delete', message, 'error')
    await readTables()
    // Without an answer it may be deleted all the same. By now the form may show another table.
    if (editing?.id === id && !tableMaster.tables.some(table => table.id === id)) closeModal(modal)
  })
  the('#deleteTable').addEventListener('click', () => void remove())

  return (table?: DiningTable) => {
    if (!tableMaster.isManager || topModal()) return
    editing = table
    if (table) form.fill({ ...table, kind: table.kind in kinds ? table.kind : 'table' })
    else form.reset()
    picker.fill(table?.area ?? tableMaster.tables.at(-1)?.area ?? firstArea)
    showKind()
    draw()
    the('#tableModalTitle').textContent = table ? `Edit ${table.table_name}` : 'New Table'
    the('#deleteTable').hidden = !table
    return openModal(modal)
  }
}

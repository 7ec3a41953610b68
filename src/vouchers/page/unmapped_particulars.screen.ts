// Lists expenses that were saved without a ledger head, and lets the user choose one.
import { ask, askPatiently, must } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { UnmappedExpense } from '../operations.ts'

show(html`<div class="page-head"><h1>Unmapped Particulars</h1><div class="head-tools"></div></div><section id="unmappedTable" class="no-comma"></section>
  <div class="modal" id="mapModal" tabindex="-1" aria-labelledby="mapTitle"><div class="modal-dialog"><form class="modal-content">
    <div class="modal-header"><h2 class="modal-title" id="mapTitle"></h2><button type="button" class="btn-close" data-bs-dismiss="modal" title="Close (Esc)" tabindex="-1"></button></div>
    <div class="modal-body"><input type="hidden" id="map_exp_id"><label for="per_select">Particular</label><select class="form-select" id="per_select"></select></div>
    <div class="form-foot"><button class="btn btn-primary" data-hint="ALT+S">Save</button></div></form></div></div>`)
const modal = the('#mapModal')
const choice = the<HTMLSelectElement>('#per_select')

async function map({ id, exp_descr }: UnmappedExpense) {
  const heads = await askPatiently('getActiveParticulars')
  the<HTMLInputElement>('#map_exp_id').value = String(id)
  the('#mapTitle').textContent = exp_descr || 'Expense'
  choice.innerHTML = html`<option value="">Select</option>${heads.map(({ id, p_name }) => html`<option value="${id}">${p_name}</option>`)}`.text
  await openModal(modal)
}

const list = listTable<UnmappedExpense>({
  into: the('#unmappedTable'),
  title: 'Unmapped Particulars',
  tools: the('.head-tools'),
  record: ({ id }) => `expense:${id}`,
  grows: true,
  columns: [
    { name: 'exp_date', head: 'Date', kind: 'date' },
    { name: 'exp_descr', head: 'Description', rest: true },
    { name: 'exp_amt', head: 'Amount', kind: 'amount', show: ({ exp_amt }) => exp_amt.toFixed(2), sum: 'main', total: sum => sum.toFixed(2) },
  ],
  actions: [{ name: 'map', label: 'Map', icon: 'bi-link-45deg', act: map }],
  empty: 'No Unmapped Records',
})
const cursor = listCursor(list, { open: { label: 'Map', act: map } })

const load = () => list.read(must('getUnmappedExpenses'))

/** Maps an expense to a head. Also true when only the server's answer got lost: the expense then has this head. */
const isMapped = async (asked: { exp_id: number; per_id: number; p_name: string }) =>
  (await ask('mapExpenseParticular', asked)).success || (await ask('getExpenseById', asked.exp_id))?.per_sub_id === asked.per_id

the('form', modal).addEventListener('submit', async event => {
  event.preventDefault()
  if (!choice.value) return tellFault({ title: 'Please select a Particular', icon: null, at: choice })
  const sent = { exp_id: Number(the<HTMLInputElement>('#map_exp_id').value), per_id: Number(choice.value), p_name: choice.selectedOptions[0]!.text }
  if (!(await ui.busy('Please wait...', () => isMapped(sent)))) {
    void load() // another PC may have mapped it
    return ui.alert('Error while mapping', '', null)
  }
  ui.toast('Mapped Successfully', 'success', '', 1200)
  closeModal(modal)
  await load()
  cursor.markRow()
})
await load()
cursor.markRow()

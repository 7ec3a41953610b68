// How often each fee is charged. Only fees with a frequency can be assigned to a class.
import { ask, must, type Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listBoxes } from '../../toolkit/page/list-boxes.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { refused } from '../../toolkit/rules/operations.ts'
import type { FeeFrequency } from '../operations.ts'
import { choiceFor, frequencyOf, offered } from '../rules/frequencies.ts'
import '../../toolkit/page/grid.css'
import './students.css'

interface Fee {
  id: number
  prod_name: string
  saved?: FeeFrequency
}

show(html`<div class="page-head"><h1>Fee Frequencies</h1><span class="muted" id="feeCount"></span><input type="search" id="feeSearch" class="form-control list-search" placeholder="Search fee item..." autocomplete="off">
    <button type="button" class="btn btn-primary" id="saveAllBtn" data-kbd="save">Save all<span class="key">ALT+S</span></button></div><section id="fees" class="grid fee-frequencies"></section>`)

let fees: Fee[] = []
const search = the<HTMLInputElement>('#feeSearch')
const boxes = listBoxes<Fee, 'freq' | 'descr'>({
  record: ({ id }) => `fee:${id}`,
  last: '#saveAllBtn',
  search,
  columns: {
    freq: { says: 'Frequency', choices: offered, entered: true, start: ({ saved }) => choiceFor(saved?.freq_id ?? 0) },
    descr: { says: 'Description', text: true, hint: () => 'Description (optional)', start: ({ saved }) => saved?.descr ?? '' },
  },
  changed: () => count(),
})
const numberOf = (fee: Fee) => fees.indexOf(fee) + 1
const list = listTable<Fee>({
  number: numberOf, // a search finds a fee by its number, too
  words: fee => [numberOf(fee), fee.prod_name, ...offered, fee.saved && 'Saved'].join(' ').toLowerCase(),
  into: the('#fees'),
  search,
  record: ({ id }) => `fee:${id}`,
  columns: [
    { name: 'prod_name', head: 'Fee', wide: true },
    { name: 'freq', head: 'Frequency', ...boxes.column('freq') },
    { name: 'descr', head: 'Description', rest: true, ...boxes.column('descr') },
    {
      name: 'saved',
      head: '',
      words: ({ saved }) => (saved ? 'Saved' : ''),
      show: ({ saved }) => (saved ? html`<span class="good"><i class="bi bi-check2"></i> Saved</span>` : ''),
    },
  ],
  actions: [
    { name: 'delete', label: 'Delete', says: 'Delete saved setting', look: 'danger', locked: ({ saved }) => !saved && 'Nothing saved yet', act: remove },
  ],
  look: row => `${boxes.isTyped(row) ? 'current' : ''} ${frequencyOf(boxes.textsOf(row).freq) ? 'charged' : ''}`,
  loading: 'Loading fee items...',
  empty: 'No fees yet — add them under Services, as income.',
  grows: true,
})
boxes.attachTo(list)
focusFlow('#page', [{ at: '#fees [data-box]', Enter: along('#fees [data-box], #saveAllBtn') }])

function count() {
  const [saved, typed] = [fees.filter(fee => fee.saved).length, boxes.typed().length]
  const parts = [counted(fees.length, 'fee item'), `${saved} saved`, typed > 0 && counted(typed, 'unsaved change')]
  the('#feeCount').textContent = fees.length > 0 ? parts.filter(Boolean).join(' · ') : ''
}

async function readFees() {
  const [items, set] = await Promise.all([must('getFeeProducts'), must('getProductFrequencies')])
  const byFee = new Map(set.map(row => [row.prod_id, row]))
  boxes.clear()
  fees = items.map(({ id, prod_name }) => ({ id, prod_name, saved: byFee.get(id) }))
  return fees
}
/** Shows all fees, whatever was searched for. If they can't be read the list is empty, so that nothing can be saved: each fee would get a second setting. */
async function load() {
  search.value = '' // at once: what is typed while the server answers stays
  if (!(await list.read(readFees(), { anew: true, orNone: true }))) fees = []
  count()
}

/**
 * Saves these settings. Whether a fee has one already is read again: an earlier try may have saved it without an answer. A second one would bill it twice. A
 * setting that the user left as it was stays as another PC has changed it since.
 */
async function send(rows: Omit<FeeFrequency, 'id'>[]) {
  const saved = new Map((await must('getProductFrequencies')).map(row => [row.prod_id, row]))
  const typed = new Set(boxes.typed().map(([{ id }]) => id))
  return ask(
    'saveProductFrequencies',
    rows.map(row => {
      const now = saved.get(row.prod_id)
      const kept = now && !typed.has(row.prod_id) && { freq_id: now.freq_id, descr: now.descr ?? '' }
      return { ...row, ...kept, id: now?.id ?? null }
    }),
  )
}

const save = once(async () => {
  const rows = fees.flatMap(fee => {
    const { freq, descr } = boxes.textsOf(fee)
    const freq_id = frequencyOf(freq)
    return freq_id ? { prod_id: fee.id, freq_id, descr } : []
  })
  if (rows.length === 0) return ui.alert('Nothing to Save', 'Select a frequency for at least one item before saving.', 'info')
  const { success, message } = await ui.busy('Saving changes...', () => send(rows)).catch((error: Unanswered) => refused(error.message))
  if (!success) return ui.alert('Failed', message || 'Could not save changes', 'error')
  await load()
  ui.toast('Saved', 'success', `${counted(rows.length, 'fee item')} updated successfully`, 1500)
})

async function remove(fee: Fee) {
  const text = `Remove the saved frequency setting for "${fee.prod_name}"?`
  if (!(await ui.ask({ title: 'Are you sure?', text, yes: 'Yes, remove', no: 'Cancel', loses: true }))) return
  const { success, message } = await ui.busy('Removing...', () => ask('deleteProductFrequency', fee.saved!.id))
  if (!success) return ui.alert('Failed', message || 'Could not remove setting', 'error')
  boxes.clear(fee)
  fees = fees.map(other => (other === fee ? { id: fee.id, prod_name: fee.prod_name } : other))
  search.value = ''
  list.show(fees)
  count()
  the('[data-box]', list.reveal(`fee:${fee.id}`)).focus() // the button that had the cursor is gone
  ui.toast('Removed', 'success', '', 1200)
}

the('#saveAllBtn').addEventListener('click', () => void save())
addKeys([{ key: 'Alt+S', label: 'Save all', when: () => !topModal(), act: () => void save() }])
await load()

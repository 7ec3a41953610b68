// A plain page for openings of all kinds, typed or from a workbook. Most kinds also have a list of their own, to which Opening Balances leads.
import { ask, must } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { openingList } from '../../toolkit/page/opening-list.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { grouped } from '../../toolkit/rules/inr.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { ImportedRecord, OpeningImport, OpeningImportRow } from '../operations.ts'
import { type ImportKind, type ImportLine, importKindIn, importLines, kindsOfImport, liabilityParts, rowToImport } from '../rules/import-kinds.ts'
import { mayEnter, openingDate } from './opening-date.ts'
import './openings.css'

interface Requests {
  list: () => Promise<ImportedRecord[]>
  save: (sent: OpeningImport) => Promise<Accepted>
  template?: () => Promise<Accepted>
}

async function saveLiabilities({ entry_date, rows }: OpeningImport): Promise<Accepted> {
  const { owed, others } = liabilityParts(rows)
  const first = owed.length > 0 ? await ask('importLiabilitiesOpening', { entry_date, rows: owed }) : { success: true }
  return first.success && others.length > 0 ? ask('importLiabilitiesNormalOpening', { entry_date, rows: others }) : first
}

const requests: Record<ImportKind, Requests> = {
  debtors: {
    list: () => must('getImportSimple', { type: 'debtors' }) as Promise<ImportedRecord[]>,
    save: sent => ask('importDebtorsOpening', sent),
    template: () => ask('downloadDebtorsTemplate', { names: [] }),
  },
  creditors: {
    list: () => must('getImportSimple', { type: 'creditors' }) as Promise<ImportedRecord[]>,
    save: sent => ask('importCreditorsOpening', sent),
    template: () => ask('downloadCreditorsTemplate', { names: [] }),
  },
  expense: { list: () => must('getExpenseImportList'), save: sent => ask('importExpenseOpening', sent), template: () => ask('downloadExpenseTemplate') },
  liabilities: { list: () => must('getLiabilitiesImportList'), save: saveLiabilities, template: () => ask('downloadLiabilitiesTemplate') },
  fixed_assets: { list: () => must('getFixedAssetsImportList'), save: sent => ask('importFixedAssetsOpening', sent) },
  current_assets: { list: () => must('getCurrentAssetsImportList'), save: sent => ask('importCurrentAssetsOpening', sent) },
  employee_salary: { list: () => must('getEmployeeSalaryImportList'), save: sent => ask('importEmployeeSalaryOpening', sent) },
  loans_imp: { list: () => must('getLoanImportList'), save: sent => ask('importLoanOpening', sent) },
}

const asked = new URLSearchParams(location.search)
const kind = importKindIn(asked.get('type'))
const { head, name: field, boxes } = kind ? kindsOfImport[kind] : { head: 'Name', name: 'item_name' as const, boxes: undefined }
const isOpen = await mayEnter()
const nameOf = (record: ImportedRecord) => String(record[field] ?? '')
const untyped = () => tellFault({ title: 'Select type first', at: '#importType' })

const page = openingList<ImportedRecord, 'debit' | 'credit' | 'amount', OpeningImportRow, ImportLine>({
  title: 'Data Import',
  beside: html`<select class="form-select import-type" id="importType" aria-label="Type" data-no-unsaved><option value="">Select Type</option>${Object.entries(
    kindsOfImport,
  ).map(([value, { says }]) => html`<option value="${value}"${value === kind && html` selected`}>${says}</option>`)}</select>${openingDate.markup}`,
  looksOnly: !isOpen,
  record: ({ id, is_bank }) => `${is_bank ? 'bank' : 'opening'}:${id}`,
  boxes: { debit: { says: 'Debit', hint: () => '0' }, credit: { says: 'Credit', hint: () => '0' }, amount: { says: 'Amount', hint: () => '0' } },
  list: { words: record => nameOf(record).toLowerCase(), name: nameOf, empty: 'No Data' },
  columns: box => [
    { name: 'name', head, rest: true, value: nameOf },
    ...(boxes === 'sides' && isOpen
      ? [
          { name: 'debit', head: 'Debit', ...box('debit') },
          { name: 'credit', head: 'Credit', ...box('credit') },
        ]
      : []),
    ...(boxes === 'amount' && isOpen ? [{ name: 'amount', head: 'Amount', ...box('amount') }] : []),
  ],
  read: async () => (kind ? requests[kind].list() : []),
  entry: rowToImport,
  figures: (records, rows) => html`<b>${grouped(records.length)}</b> listed · <b>${grouped(rows.length)}</b> entered`,
  async stops() {
    if (!kind) await untyped()
    return !kind || openingDate.isMissing('Select date')
  },
  texts: {
    bad: ['', ''],
    nothing: '',
    none: 'Enter at least one value',
    question: '',
    saving: 'Please wait...',
    notSaved: 'Could not save the opening balance.',
    refused: 'Error',
    search: 'Name',
    rows: ['Name', 'names'],
  },
  save: rows => requests[kind!].save({ entry_date: openingDate.value(), rows: [...rows] }),
  saved: rows => `${rows.length} ${rows.length === 1 ? 'opening' : 'openings'}`,
  lasts: { saved: 1200, imported: 1500, template: 1200 },
  sheet: (!kind || requests[kind].template) && {
    template: async () => {
      if (!kind) return untyped().then(() => ({ success: false, canceled: true }))
      const { success, message } = await requests[kind].template!()
      return { success, message: message || 'Download failed' } // cancelling shows the same message as a failure
    },
    filled: () => '',
    imported: 'Imported Successfully',
    typed: ['Unsaved amounts', count => `${count} ${count === 1 ? 'amount' : 'amounts'}`],
    read(cells, records) {
      const lines = importLines(kind!, cells, records)
      if (!lines)
        return {
          title: 'Columns not found',
          text: 'The sheet needs the headings "Name", "Debit" and "Credit". Use Download Template to get the right format.',
        }
      return {
        title: 'Data Import',
        columns: [
          { name: 'name', head, rest: true },
          { name: 'debit', head: 'Debit', kind: 'count', show: ({ debit }) => String(debit || 0) },
          { name: 'credit', head: 'Credit', kind: 'count', show: ({ credit }) => String(credit || 0) },
        ],
        lines,
        items: lines.flatMap(({ item }) => item ?? []),
        empty: 'No Data',
      }
    },
  },
  filters: isOpen ? html`<button type="button" class="btn btn-quiet" id="addLedgerBtn">Add</button>` : undefined,
})

/** Adds an expense, and asks for its name again when it was refused. `typed`: the refused name. */
async function addExpense(typed = '') {
  const p_name = await ui.name({ title: 'New Expense', label: 'Expense name', value: typed, missing: 'Enter expense name' })
  if (!p_name) return
  const { success, message } = await ui.busy('Please wait...', () => ask('addExpenseLedger', { p_name }))
  if (success) ui.toast('Added', 'success', '', 1200)
  else await ui.alert('Error', message || '', 'error')
  await page.load() // without an answer it may be there all the same
  if (!success) await addExpense(p_name)
}
document.querySelector('#addLedgerBtn')?.addEventListener('click', () => {
  if (!kind) return untyped()
  return kind === 'expense' ? addExpense() : ui.alert('Add allowed only for Expense now')
})

const [type, date] = [the<HTMLSelectElement>('#importType'), the<HTMLInputElement>('#openingDate')]
date.value = asked.get('date') ?? ''
if (!kind) focusQuietly(type)
type.addEventListener('change', () => {
  const next = new URLSearchParams({ type: type.value, date: date.value })
  type.value = kind ?? '' // the user may stay, when asked about typed amounts
  location.assign(`/data-import?${next}`)
})
await Promise.all([openingDate.placed(), page.load()])

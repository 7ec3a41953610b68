// The master of customers and suppliers; in a school, of students.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { publish, publishLive } from '../../toolkit/page/publish.ts'
import { trueOrWhy } from '../../toolkit/page/record-life.ts'
import { type RecordPage, recordPage } from '../../toolkit/page/record-page.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { gstin, pan } from '../../toolkit/rules/fields.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Party, PartyToSave } from '../operations.ts'
import { partyFile, stateDigits } from '../rules/party.ts'
import { notOpened } from '../rules/party-opening.ts'
import { importNames } from './import-names.ts'
import { partyForm } from './party-form.ts'
import { partySheets } from './party-sheets.ts'
import { whyPartyUnsaved } from './why-unsaved.ts'

const form = partyForm()

const columns = ({ gst, school }: { gst: boolean; school: boolean }): Column<Party>[] => [
  { name: 'cus_name', head: school ? 'Student Name' : 'Customer Name', headId: 'nameHead', rest: true },
  ...(school
    ? [
        { name: 'roll_no', head: 'Roll No', headId: 'rollNoHead' },
        { name: 'class_name', head: 'Class', headId: 'classHead' },
        { name: 'father_name', head: 'Father’s Name', headId: 'fatherHead' },
      ]
    : []),
  { name: 'cus_phone', head: 'Phone' },
  { name: 'cus_addr', head: 'Address', wide: true },
  ...(gst ? [{ name: 'gst_num', head: 'GSTIN', headId: 'gstHeadSales' }] : []),
  { name: 'cus_email', head: 'E-mail', spare: true },
  ...(gst
    ? ([
        { name: 'cus_pan', head: 'PAN', headId: 'panHeadSales', spare: true },
        { name: 'state_code', head: 'Code', headId: 'stateCodeHeadSales', spare: true },
        { name: 'state_name', head: 'State', headId: 'stateNameHeadSales', spare: true },
      ] satisfies Column<Party>[])
    : []),
]

const texts = {
  create: 'New party',
  empty: 'Nobody is entered yet',
  saving: 'Please wait...',
  deleting: 'Deleting customer...',
  notSaved: 'Could not save the customer. Please try again.',
  delete: 'This customer will be deleted',
  deleted: 'Customer deleted successfully',
  titles: { agree: 'Yes, delete', notDeleted: 'Error' },
}

const sheets = partySheets(() => page.imported())
const page: RecordPage<Party> = recordPage<Party, PartyToSave>({
  title: 'Customer/Supplier Master',
  sign: 'bi-people',
  ids: {
    form: 'customerForm',
    create: 'createCustomer',
    save: 'saveCustomerBtn',
    cancel: 'cancelCustomerEditBtn',
  },
  texts,
  form: { ...form, collect: form.party },
  lists: [
    {
      tab: 'CUSTOMER / SUPPLIER LIST',
      tabId: 'listTabText',
      pane: 'salesCustomerList',
      search: 'salesSearchInput',
      hint: 'Search', // beside the long title there is little room
      body: 'salesCustomerTableBody',
      sheet: sheets,
      file: () => partyFile({ ...facts, gst: facts.gst && !facts.school }),
    },
  ],
  list: { columns: columns({ gst: true, school: false }), record: ({ id }) => `party:${id}`, name: ({ cus_name }) => cus_name },
  gate: guardEditDelete,
  async load() {
    const [parties] = await Promise.all([must('getCustomers'), form.renewGroups(), followGst()]) // a party may be in a class that was entered since
    return parties
  },
  async save(party, isNew) {
    if (await (isNew ? ask('addCustomer', { ...party, cus_cat: 0 }) : ask('updateCustomer', party))) return true
    const why = await whyPartyUnsaved()
    if (party.opening) return why || notOpened
    if (!why) return why
    return { title: 'Not saved', text: html`${texts.notSaved}<br>${why}`, icon: 'error' }
  },
  keep: async ({ id }, doing) =>
    doing === 'delete' && (await must('deletecusval', id)).delete_val ? { title: 'Not Allowed', text: 'Customer already mapped to accounts' } : undefined,
  remove: async ({ id }) => (await trueOrWhy(must('deleteCustomer', id))) || 'The customer could not be deleted',
})

const facts = await needed(form.begin())
/** Shows the boxes and columns for GST as long as the company has a GSTIN: it may have got one, or lost it, since the page was opened. */
async function followGst() {
  await form.renew()
  form.box('st_id').required = false // the form's own check asks for it, in a message
  if (facts.gst === form.gst()) return
  facts.gst = form.gst()
  for (const list of page.lists) list.setColumns(columns(facts))
}
// Add-ons of other makers find the boxes for students in one block.
const forStudents = ['roll_no', 'class_id', 'father_name'].map(id => the(`#${id}`).closest('[class*=col-]')!)
forStudents[0]!.before(Object.assign(document.createElement('div'), { id: 'studentFields', hidden: !facts.school }))
the('#studentFields').append(...forStudents)
if (facts.school) {
  page.title('Student Master')
  the('h1 i').className = 'bi bi-backpack'
  the('[data-pane=createCustomer]').textContent = texts.create = 'New student'
  the('#listTabText').textContent = 'STUDENT LIST'
}
for (const list of page.lists) list.setColumns(columns(facts))
publishLive({ __customerListData: () => ({ customers: page.lists[0]!.rows(), isSchool: facts.school, hasGST: facts.gst }) })
const sheet = importNames(sheets.bringIn)
/** Chooses the usual state for a new party; that of a saved one stays. */
const setDefaultState = () => void (the<HTMLInputElement>('#cus_id').value || form.chooseOwnState())
publish({
  loadCustomers: page.reload,
  saveCustomer: page.forAddOns.save,
  editCustomer: page.forAddOns.edit,
  cancelEditCustomer: page.forAddOns.cancel,
  deleteCustomer: page.forAddOns.remove,
  loadStates: () => form.completeStates().then(setDefaultState),
  setDefaultState,
  checkGSTConfiguration: followGst,
  isValidGST: gstin.valid,
  isGSTStateMatching: (number: string, state: string | number) => !number || number.trim().slice(0, 2) === stateDigits(state),
  isValidPAN: pan.valid,
  filterTable(body: string, query: string) {
    page.forAddOns.search(body, query)
    page.lists[0]!.search()
  },
  debouncedFilter: page.forAddOns.search,
  getPartyImportSchema: () => import('../rules/party-import-schema.ts'),
  downloadTemplate: sheets.template,
  handleExcelUpload: sheet.upload,
  renderExcelPreview: sheet.preview,
  confirmExcelImport: sheet.confirm,
})
await page.reload()
await page.openNamed()

// Repair jobs on customers' devices: a form on the left, the list of jobs on the right, and a slip to print for the customer.
import { type PartyPopup, partyPopup } from '../../masters/page/party-popup.ts'
import { phoneOf, student } from '../../masters/rules/party.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { leaveBox } from '../../toolkit/page/controls.ts'
import { enterValue, show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { listCursor } from '../../toolkit/page/list-cursor.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { choicesOf } from '../../toolkit/page/needed.ts'
import { renewChoices } from '../../toolkit/page/old.ts'
import { once } from '../../toolkit/page/once.ts'
import { recordForm } from '../../toolkit/page/record-form.ts'
import { dayFilter } from '../../toolkit/page/report-filters.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { mayReplace } from '../../toolkit/page/unsaved.ts'
import { dashedDay, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { spacedRupees } from '../../toolkit/rules/inr.ts'
import { withOthersChanges } from '../../toolkit/rules/others-changes.ts'
import type { JobSheet, JobSheetRow } from '../operations.ts'
import '../../toolkit/page/report-page.css'
import './orders.css'

/**
 * In the form the id is a number, with 0 for a job that isn't saved yet, where JobSheet has null.
 * save() turns the 0 into null again.
 */
type Boxes = Omit<JobSheet, 'id'> & { id: number }

/**
 * The names are the keys of JobSheet and go to the server just as they are spelt here, so only the
 * labels can be changed freely. The wide values of neighbouring boxes add up to 12, as in 7 and 5
 * or 4 and 8.
 */
const form = recordForm<Boxes>(
  [
    { name: 'id', label: '', kind: 'hidden', start: 0, blank: true },
    { name: 'job_num', label: '', kind: 'hidden' },
    { name: 'job_date', label: 'Job date', kind: 'date', wide: 6 },
    { name: 'finished_date', label: 'Finished date', kind: 'date', wide: 6 },
    {
      name: 'cus_id',
      id: 'customerSelect',
      label: 'Customer',
      starred: true,
      kind: 'choice',
      start: 0,
      wide: 7,
      options: [{ value: '', text: 'Select Customer' }],
    },
    { name: 'mobile_no', label: 'Mobile no.', wide: 5 },
    { name: 'IMEI_no', label: 'IMEI no.', wide: 7 },
    { name: 'mobile_name', label: 'Device', hint: 'Name or model', wide: 5 },
    { name: 'compliant', label: 'Complaint', wide: 12 },
    { name: 'amt', label: 'Amount', kind: 'amount', start: 0, blank: true, wide: 4 },
    { name: 'naration', label: 'Narration', wide: 8 },
  ],
  {
    checks: [
      ({ cus_id }) => !cus_id && { title: 'Customer Required', text: 'Please select or create a customer first.', field: 'cus_id' },
      ({ amt }) => amt < 0 && { title: 'Invalid Amount', text: 'Amount cannot be negative.', field: 'amt' },
    ],
  },
)
const from = dayFilter({ id: 'fromDate', label: 'From', begins: '' })
const to = dayFilter({ id: 'toDate', label: 'to', begins: '' })

show(html`<div class="page-head"><h1>Job Sheet</h1><span class="muted" id="jobNumber"></span><div class="head-tools"><button type="button" class="btn btn-quiet" id="newJobBtn">+ New Job <span class="key">ALT+N</span></button></div></div>
  <div class="form-and-list"><form class="sheet" id="jobForm" autocomplete="off" novalidate><div class="inner">${form.markup}</div>
      <div class="form-foot"><button class="btn btn-primary" id="saveBtn"><span></span> <span class="key">ALT+S</span></button>
        <button type="button" class="btn btn-quiet" id="printBtn">Print slip <span class="key">ALT+P</span></button>
        <button type="button" class="btn btn-danger-quiet" id="deleteBtn">Delete</button></div></form>
    <div><div class="filters">${from.markup}${to.markup}<input type="search" class="form-control list-search" id="jobSearch" placeholder="Customer, number, IMEI or device" autocomplete="off"></div>
      <section class="report-list"></section></div></div>`)
// Can only be done now, as the label comes from the form's markup. The button is left out of the
// tab order, so tabbing goes straight on to the customer box; Alt+A does the same as a click.
the('[for=customerSelect]').insertAdjacentHTML(
  'beforeend',
  html` <button type="button" class="new-one" id="newCustomerBtn" tabindex="-1">New <kbd>Alt+A</kbd></button>`.text,
)

const search = the<HTMLInputElement>('#jobSearch')
const list = listTable<JobSheetRow>({
  into: the('.report-list'),
  title: 'Job Sheets',
  tools: the('.head-tools'),
  bodyId: 'jobTableBody',
  number: false,
  grows: true,
  columns: [
    { name: 'job_date', head: 'Job date', kind: 'date', show: ({ job_date }) => dashedDay(job_date) || '-' },
    { name: 'cus_name', head: 'Customer', rest: true, show: ({ cus_name }) => cus_name || '-' },
    { name: 'mobile_no', head: 'Mobile no.', show: ({ mobile_no }) => mobile_no || '-' },
    { name: 'amt', head: 'Amount', kind: 'amount', show: ({ amt }) => spacedRupees(amt) },
  ],
  // reload(), open() and this line build the same key, such as "jobsheet:5". If one of them
  // changed alone, the open job would no longer be marked in the list.
  record: ({ id }) => `jobsheet:${id}`,
  attributes: ({ id }) => html`data-job-id="${id}"`, // add-ons of other makers look for it
  empty: 'No data to display',
})
/** Set from typing in the search box until the list shows what was found. */
let searching: ReturnType<typeof setTimeout> | undefined
/**
 * While a search is under way the rows still belong to the earlier text, so the cursor is off
 * until find() has finished.
 */
const cursor = listCursor(list, {
  active: () => !searching && document.activeElement !== the('#saveBtn'), // whoever tabs through the form stays in it
  leave: () => search.focus(),
  search,
  open: { label: 'Open', act: ({ id }) => open(id) },
})

/**
 * The boxes are looked at when this is called, so each read uses the filters of that moment.
 */
const readJobs = () => must('getJobSheets', { fromDate: from.value(), toDate: to.value(), search: search.value.trim() })
async function reload() {
  // A read that gives no result ends here and leaves the mark as it is. Otherwise the job in the
  // form is marked again, provided the new list still contains it.
  if (!(await list.read(readJobs(), { anew: true }))) return
  const open = `jobsheet:${form.collect().id}`
  if (list.holds(open)) cursor.markRow(open)
}

/** All customers but students. */
const readParties = async () => (await must('getCustomers')).filter(({ cus_cat }) => cus_cat !== student)
/**
 * Empty until the customers arrive at the end of the start. Adding one and renewing the choices
 * replace the whole array, and offerParties() must follow each time.
 */
let parties: Awaited<ReturnType<typeof readParties>> = []
const offerParties = () =>
  form.setOptions('cus_id', [
    { value: '', text: 'Select Customer' },
    ...parties.map(party => ({ value: party.id, text: [party.cus_name, phoneOf(party)].filter(Boolean).join(' — ') })),
  ])
const partyOf = (cus_id: number) => parties.find(({ id }) => id === cus_id)
/**
 * Takes the phone number of the chosen customer in place of what the box held. Without a customer,
 * phoneOf() gets an empty object.
 */
const takePhone = () => enterValue(form.box('mobile_no'), phoneOf(partyOf(form.collect().cus_id) ?? {}))

/** The saved job in the form, as it was opened. */
let opened: JobSheet | undefined
/**
 * Puts a saved job into the form, or without one a new job with today's dates and the amount 0. It
 * also sets opened, so the boxes and the state that save() compares them with always change
 * together.
 */
function fill(job?: JobSheet) {
  opened = job
  const day = today(new Date())
  form.fill(job ? { ...job, id: job.id! } : { job_date: day, finished_date: day, amt: 0 })
  // The dates carry the mark only for a saved job. It must be taken off again for a new one, as
  // the same boxes are used for both.
  for (const date of ['job_date', 'finished_date'] as const) form.box(date).toggleAttribute('data-saved', job !== undefined)
  the('#jobNumber').textContent = job ? job.job_num : 'New'
  the('#saveBtn span').textContent = job ? 'Update' : 'Save'
}

/**
 * Asked before another job takes the place of what is in the form. After a deletion begin() runs
 * without this question.
 */
const isFree = () => mayReplace(the('#jobForm'))

/**
 * Asks about unsaved entries first and only then reads the job. If it can't be loaded, the form
 * keeps what it had.
 */
async function open(id: number) {
  if (!(await isFree())) return
  const job = await ui.busy('Loading job sheet...', () => ask('getJobSheetById', id))
  if (!job) return ui.alert('Not Found', 'This job sheet could not be loaded.', 'error')
  fill(job)
  cursor.markRow(`jobsheet:${id}`)
  void list.read(readJobs(), { quiet: true }) // the row may be older than the form
}

function begin() {
  fill()
  cursor.unmark()
  form.box('job_date').focus()
}

/**
 * Runs from collecting the boxes through the checks to the request, then shows the stored job and
 * reads the list again. A failure leaves the boxes as they are for another try.
 */
const save = once(async () => {
  const boxes = form.collect()
  if (!(await form.approved(boxes))) return
  const texts = ['mobile_no', 'IMEI_no', 'mobile_name', 'compliant', 'naration'] as const
  // The five text fields lose the spaces around them, and an id of 0 becomes null, which leads to
  // adding instead of updating.
  const job: JobSheet = { ...boxes, ...Object.fromEntries(texts.map(name => [name, boxes[name].trim()])), id: boxes.id || null }
  let saved = job
  const answer = await ui.busy('Saving job sheet...', async () => {
    if (job.id) {
      // Reads the job once more just before the update, since someone else may have changed it
      // after it was opened here. Three states go into the merge: the boxes, the job as opened and
      // the job as it is now. The "opened!" holds because fill() sets it along with the id.
      const now = await ask('getJobSheetById', job.id)
      // Given back in the form of a refused save, so the message below handles it too. Without the
      // current state nothing is written.
      if (!now) return { success: false as const, error: 'The saved job sheet could not be read. Please try again.' }
      saved = withOthersChanges(job, opened!, now)
      return ask('updateJobSheet', saved)
    }
    const added = await ask('addJobSheet', job)
    // The id and the job number come from the server. With them in the form, the next save updates
    // this job and doesn't add a second one.
    if (added.success) saved = { ...job, id: added.insertId, job_num: added.job_num }
    return added
  })
  if (!answer.success) return ui.alert('Save Failed', answer.error || 'Could not save this job sheet.', 'error')
  // Shows what was stored, including the changes of others, and makes it the opened state for the
  // next save. With the old state kept, the next merge would start from the wrong point.
  fill(saved)
  ui.toast('Saved', 'success', '', 1200)
  await reload()
})

const remove = once(async () => {
  const { id } = form.collect()
  if (!id) return ui.alert('Nothing To Delete', 'Load or save a job sheet first.', 'info')
  const question = { title: 'Are you sure?', text: 'Do you really want to delete this job sheet?', yes: 'Yes, delete it', no: 'Cancel', loses: true }
  if (!(await ui.ask(question))) return
  const { success } = await ui.busy('Deleting...', () => ask('deleteJobSheet', id))
  if (success) {
    ui.toast('Deleted', 'success', '', 1200)
    // Comes before reload(), which reads the id from the form and would otherwise look for the
    // deleted job.
    begin()
  } else await ui.alert('Failed', 'Could not delete this job sheet.', 'error')
  await reload() // without an answer it may be deleted all the same
})

/** Prints the slip with what is in the boxes, also with changes that aren't saved yet. */
const print = once(async () => {
  // The id only serves to refuse a job that isn't saved. The slip gets the customer's name in
  // place of cus_id, or an empty one if the customer isn't in the list.
  const { id, cus_id, ...job } = form.collect()
  if (!id) return ui.alert('Save First', 'Please save this job sheet before printing.', 'info')
  const user = await ask('getLocalUser')
  const paper = { ...job, customer: { cus_name: partyOf(cus_id)?.cus_name ?? '' }, created_usr: user?.user_id ?? null }
  const { success } = await ui.busy('Preparing warranty slip...', () => ask('print-job-sheet', paper))
  if (!success) await ui.alert('Print Failed', 'Could not generate the warranty slip.', 'error')
})

let popup: PartyPopup | undefined
async function addCustomer() {
  // Made at the first use and kept for the next ones.
  popup ??= partyPopup({
    word: 'Customer',
    cus_cat: 0,
    onlyBoxes: ['cus_name', 'cus_phone', 'cus_addr'],
    words: {
      lacks: { cus_name: ['Name Required', "Please enter the customer's name."] },
      saving: 'Saving customer...',
      unsaved: ['Failed', 'Could not save the customer.'],
    },
  })
  const party = (await popup.create())?.party
  // Nothing was created, so the form keeps its customer.
  if (!party) return
  // The new customer goes to the end, and find() below takes the first match. An older customer
  // with the same phone number therefore wins, while one without a phone number matches nobody and
  // is taken directly.
  parties = [...parties, party]
  offerParties()
  // A phone number stands for one customer: whoever was entered first with it gets the job.
  const { id } = parties.find(other => phoneOf(other) && phoneOf(other) === phoneOf(party)) ?? party
  // Setting the value from code fires no change event, so takePhone() has to be called by hand.
  form.box('cus_id').value = String(id)
  takePhone()
  form.box('mobile_no').focus() // on the button, Enter would open the pop-up again
}

the('#jobForm').addEventListener('submit', event => {
  // Without this the browser would send the form itself and load the page anew. Enter in a box
  // arrives here as well as the button.
  event.preventDefault()
  void save()
})
the('#newJobBtn').addEventListener('click', async () => (await isFree()) && begin())
the('#deleteBtn').addEventListener('click', () => void remove())
the('#printBtn').addEventListener('click', () => void print())
the('#newCustomerBtn').addEventListener('click', () => void addCustomer())
form.box('cus_id').addEventListener('change', takePhone)
list.body.addEventListener('click', ({ target }) => {
  // A click in the body that hits no row finds no job and is ignored.
  const job = list.rowOf(target as Element)
  if (job) void open(job.id)
})
for (const filter of [from, to]) filter.placed?.(reload)
/** Reads the list for what was typed. If the user has left the search box by then, the first job found is selected. */
async function find() {
  // Remembers which timer started this run. If something was typed while the list was being read,
  // searching holds a newer timer, and this run stops and leaves the rest to the later one.
  const own = searching
  await reload()
  if (searching !== own) return
  searching = undefined
  // Nothing has the focus when it is on the body, so this never moves a user who is still typing
  // or already in the form.
  if (document.activeElement === document.body) cursor.markRow()
}
// Waits until 250 ms have passed without typing. With keys at 0, 100 and 200 ms there is one
// search, at 450 ms, as each key cancels the timer before it.
search.addEventListener('input', () => {
  clearTimeout(searching)
  searching = setTimeout(find, 250)
})
const group = 'This job'
// The test for an open pop-up keeps these keys from working on the form behind it.
addKeys([
  { key: 'Alt+N', label: 'New job', group: 'Go to', when: () => !topModal(), act: '#newJobBtn' },
  { key: 'Alt+1', label: 'Job date', group, when: () => !topModal(), act: '#job_date' },
  { key: 'Alt+2', label: 'Finished date', group, when: () => !topModal(), act: '#finished_date' },
  { key: 'Alt+C', label: 'Customer', group, when: () => !topModal(), act: '#customerSelect' },
  { key: 'Alt+A', label: 'New customer', group, when: () => !topModal(), act: () => void addCustomer() },
  { key: 'Alt+F', label: 'Find a job', group, when: () => !topModal(), act: '#jobSearch' },
  // The page opens with the cursor in a date, which the arrows change. After Esc they walk through the list.
  { key: 'Escape', when: () => !topModal() && document.activeElement !== document.body, act: () => leaveBox(document.activeElement) },
  { key: 'ArrowUp', when: () => !topModal() && document.activeElement === document.body && !list.body.querySelector('.current'), act: '#jobSearch' },
  {
    key: 'Escape',
    layer: 'popup',
    // Covers Escape in the list of customers, where the general Escape above isn't enough to leave
    // the box in one press.
    when: () => document.activeElement!.matches('[data-for=customerSelect]'),
    act() {
      queueMicrotask(() => leaveBox(document.activeElement)) // after the key has closed the list of customers
      return false
    },
  },
])

// Fills the form before anything is waited for, so the user can begin at once and reload() finds
// an id of 0 in it.
begin()
parties = await choicesOf('The customers', readParties())
offerParties()
// A failed read is only logged, and the customers known so far stay on offer.
renewChoices(form.box('cus_id') as HTMLSelectElement, () =>
  readParties().then(now => {
    parties = now
    offerParties()
  }, console.error),
)
await reload()
const named = Number(new URLSearchParams(location.search).get('edit'))
// Comes last, as the customer box can only show a customer who is already among its choices.
// Without the parameter named is 0, and the new job stays in the form.
if (named) await open(named)

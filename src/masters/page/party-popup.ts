// The pop-up in which a party is added or changed, without leaving the document that needs it.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { addElement, enterValue, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { along, backAlong, focusFlow, formStops } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { offerForm } from '../../toolkit/page/open-form.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { gstin } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { trimmed } from '../../toolkit/rules/record-fields.ts'
import type { Party, PartyToSave } from '../operations.ts'
import { student } from '../rules/party.ts'
import { notOpened } from '../rules/party-opening.ts'
import { sameStudent } from '../rules/student.ts'
import { type PartyLabels, partyForm } from './party-form.ts'
import { whyPartyUnsaved } from './why-unsaved.ts'

type Told = readonly [title: string, text?: string]
const required = (text: string): Told => ['Required', text]
/** The message in a new school, which has no classes to choose from. */
const noClasses = required('There are no classes yet. Enter them first under School, Classes & Fee Set-up.')

export interface PartyPopupOptions {
  /** What the page calls the party. */
  word: 'Customer' | 'Supplier' | 'Student'
  /** What the party is saved as: 0 a customer, 1 a supplier, 3 a student. */
  cus_cat: 0 | 1 | 3
  /** Boxes that must be filled, in addition to the name. */
  needs?: readonly ('cus_phone' | 'cus_addr' | 'roll_no' | 'class_id')[]
  /** Shows only these boxes, in this order. */
  onlyBoxes?: readonly (keyof Party)[]
  /** Leaves out the opening balance. */
  noOpening?: boolean
  /** Reads the page's own list of parties, in which the saved one is then looked up. */
  list?: () => Promise<Party[]>
  /** Other ids for the pop-up and its form, another beginning for those of its boxes, and other ends for some of them. */
  ids?: { modal: string; form: string; prefix: string; boxes?: Partial<Record<keyof PartyLabels, string>> }
  /** The page's own texts: for the labels, for boxes that are empty, for the time while a party is saved, and for a new party that was saved or wasn't. */
  words?: { labels?: PartyLabels; lacks: Partial<Record<keyof PartyLabels, Told>>; saving?: string; added?: Told; unsaved?: Told }
  /** The page saves new parties itself, perhaps with more boxes. */
  own?: {
    title: () => string
    more: Markup
    emptied(): void
    /** Checks the page's own boxes, before all others. Returns true when they are right. Otherwise tells the user what is wrong. */
    approved(): Promise<boolean>
    /** Returns true when the party is saved. Otherwise tells the user why not. */
    save(party: PartyToSave): Promise<boolean>
  }
}

/** The list of parties after a save, the saved party in it, if it is found there, and its name. */
export interface SavedParty {
  name: string
  party?: Party
  parties: Party[]
}

/** The first boxes, in their order. Those of students are hidden for others. */
const usualOrder: (keyof Party)[] = ['cus_name', 'roll_no', 'class_id', 'batch_id', 'father_name', 'cus_phone', 'cus_email', 'cus_pan', 'gst_num']

/** What is saved of a party when the company has no GST, also if the party had a state before; and when the pop-up doesn't ask for a state. */
const untaxed = { st_id: 0, state_code: '', state_name: '', tax_type: 0 }

const usualIds = { modal: 'customerQuickModal', form: 'quickCustomerForm', prefix: 'q_' }

export type PartyPopup = ReturnType<typeof partyPopup>

/**
 * Builds the pop-up that adds and changes parties. `create` opens it for a new party, `edit` for the saved party with this id. When the pop-up has closed, both
 * return the saved `party` and all `parties`, or undefined when nothing was saved. With `own`, the page saves parties itself, and both return undefined.
 */
export function partyPopup({
  word,
  cus_cat,
  needs = [],
  onlyBoxes,
  noOpening,
  list = () => ask('getPartyList', cus_cat),
  ids = usualIds,
  words,
  own,
}: PartyPopupOptions) {
  const isStudent = cus_cat === student
  const form = partyForm({
    prefix: ids.prefix,
    boxIds: { batch_id: 'student_batch_id', ...ids.boxes }, // the pop-up for goods has a `q_batch_id`, too
    labels: words?.labels,
    order: onlyBoxes ?? usualOrder,
    needs,
    classed: true,
    supplier: cus_cat === 1,
    asksGstin: !onlyBoxes, // vouchers, which choose the boxes, are without GST where the company is
    pupil: isStudent,
    anyEmail: !own,
    savedByPage: own !== undefined,
    noOpening,
  })
  const modal = addElement(
    html`<div class="modal" id="${ids.modal}" tabindex="-1" aria-labelledby="${ids.modal}Label"><div class="modal-dialog modal-lg"><form class="modal-content" id="${ids.form}" autocomplete="off" novalidate>
      <div class="modal-header"><h2 class="modal-title" id="${ids.modal}Label"></h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
      <div class="modal-body">${form.markup}${own?.more}</div><div class="form-foot">${own && html`<button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button>`}<button class="btn btn-primary" id="saveCustomerBtn" data-hint="ALT+S"></button></div></form></div></div>`,
  )
  form.placed()
  const element = the<HTMLFormElement>(`#${ids.form}`)
  const missing = {
    cus_name: required(`${isStudent ? 'Customer' : word} name is required`),
    roll_no: required('Roll No is required'),
    class_id: required('Class is required'),
    cus_phone: required('Phone number is required'),
    cus_addr: required(isStudent ? 'Address is required' : `${word} address is required`),
    st_id: required('Please select state'),
    ...words?.lacks,
  }
  let isEdit = false
  let saved: SavedParty | undefined

  /** The form with its lists. A reading that fails is tried again the next time. */
  let begun: ReturnType<typeof form.begin> | undefined
  async function ready() {
    if (begun) await begun.then(() => Promise.all([form.completeStates(), form.renewGroups()]))
    const renewed = begun && form.renew()
    if (onlyBoxes) await renewed // customers at the counter don't wait for it
    begun ??= form.begin({ mayLackStates: true }).catch(error => {
      begun = undefined
      throw error
    })
    return begun
  }

  /** True when all needed boxes are filled; otherwise names the first empty one to the user. */
  async function isFilled() {
    for (const [name, told] of Object.entries(missing) as [keyof typeof missing, Told][]) {
      const box = form.box(name)
      if (!box.required || box.value.trim() !== '') continue
      if (name === 'st_id') await form.completeStates() // else nothing could be chosen until the form opens again
      const [title, text] = name === 'class_id' && (box as HTMLSelectElement).options.length === 1 ? noClasses : told
      return tellFault({ title, text, at: box })
    }
    return true
  }

  /** Saves the party, and returns its name; undefined when it wasn't saved. */
  async function saveNow() {
    if (!own && !onlyBoxes) await form.renew()
    const typed = trimmed(form.party())
    const isTaxed = form.gst() && (!onlyBoxes || onlyBoxes.includes('st_id'))
    const party = own || isTaxed ? typed : { ...typed, ...untaxed }
    if ((own && !(await own.approved())) || !(await isFilled()) || !(await form.approved(party))) return
    if (own) {
      if (!(await own.save(party))) return
      closeModal(modal)
      return party.cus_name
    }
    const [done, parties] = await ui.busy(words?.saving ?? 'Saving…', async () => {
      const done = await ask(isEdit ? 'updateCustomer' : 'addCustomer', party)
      const listed = await list()
      return [done, done && listed.length === 0 ? await list() : listed] // the party is among them: an empty list is a failed one
    })
    const isIt = (other: Party) => (isStudent ? sameStudent(party, other) : other.cus_name === party.cus_name)
    const found = parties.findLast(other => (isEdit ? other.id === party.id : isIt(other)))
    const isThere = done || (!isEdit && found) // the check has found no such party before, so it was saved now and only the answer got lost
    if (!isThere) {
      const why = await whyPartyUnsaved()
      const failed = `Failed to ${isEdit ? 'update' : 'create'} ${word === 'Supplier' ? word : word.toLowerCase()}`
      const [title, text] = words?.unsaved ?? ['Error', isStudent ? `${failed}.${isEdit ? '' : ' Please check the backend.'}` : failed]
      const isAboutOpening = party.opening !== undefined
      const says = isAboutOpening ? why || notOpened : isStudent ? why || text : html`${text}${why && html`<br><small>${why}</small>`}`
      await ui.alert(isAboutOpening ? 'Not saved' : title, says, 'error')
      return
    }
    const [title, text] = words?.added ?? [`${word} ${isEdit ? 'Updated' : 'Added'}`, party.cus_name]
    ui.toast(title, 'success', text, words?.added ? 1500 : 1200)
    saved = { name: party.cus_name, parties, party: found }
    closeModal(modal)
    return party.cus_name
  }
  const save = once(() => keysWaitFor(saveNow(), { ignoresRepeat: true }))
  offerForm(modal, { isNew: () => !isEdit, boxes: form.boxes, save })

  /** Fills the form with a saved party, or empties it for a new one. `start`: what is known of the new one. */
  function begin(filled: Party | undefined, start: Partial<Party> = {}) {
    isEdit = filled !== undefined
    if (filled) form.fill(filled)
    else {
      form.reset()
      form.put({ ...form.collect(), cus_cat, ...start })
      if (start.gst_num) enterValue(form.box('gst_num'), start.gst_num) // state and tax follow it, as if typed
      own?.emptied()
    }
    form.showField('cus_cat', false) // the page decides between customer and supplier
    for (const { name, kind } of form.fields) if (onlyBoxes && kind !== 'hidden' && !onlyBoxes.includes(name)) form.showField(name, false)
    the(`#${ids.modal}Label`).textContent = own?.title() ?? `${isEdit ? 'Edit' : 'Create'} ${word}`
    the('#saveCustomerBtn').textContent = `${isEdit ? 'Update' : 'Save'} ${word}`
  }
  async function open(filled: Party | undefined, start?: Partial<Party>) {
    if (isOpen(modal.id)) return
    saved = undefined
    begin(filled, start)
    await openModal(modal)
    return saved as SavedParty | undefined
  }

  /** Runs `then`. When the server doesn't answer, tells the user instead. */
  async function orTold<T>(then: () => Promise<T>) {
    try {
      return await then()
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      await ui.alert('Error', `Could not load ${word.toLowerCase()} details`, 'error')
    }
  }

  element.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  const gstNumber = form.box('gst_num') as HTMLInputElement
  gstNumber.addEventListener('blur', ({ relatedTarget }) => {
    if (own || (isStudent && !form.gst())) return // such a page tells of a wrong GSTIN only when the user saves; a school without GST takes any
    const isLeft = isOpen(modal.id) && document.activeElement !== gstNumber && !(relatedTarget instanceof HTMLButtonElement) // saving checks it, too
    if (isLeft && !gstin.valid(gstNumber.value)) void ui.alert(gstin.title, gstin.text, 'error')
  })
  const priceType = form.box('cus_pr_type')
  let typeBefore = ''
  element.addEventListener('focusin', () => void (typeBefore = priceType.value))
  focusFlow(`#${ids.form}`, [
    // Another type that was chosen leads to the button that saves. Enter on the type as it is leads through the opening balance.
    { at: `[data-for="${priceType.id}"]`, Enter: (from, within) => (priceType.value === typeBefore ? along(formStops)(from, within) : '#saveCustomerBtn') },
    { at: 'input:not([type=date], [data-for])', ArrowDown: along(formStops), ArrowUp: backAlong(formStops) }, // in choices and dates the arrows have work of their own
    { at: 'input, select', Enter: along(formStops) },
    { at: '#saveCustomerBtn', ArrowUp: backAlong(formStops) },
  ])
  addKeys([{ key: 'Alt+S', label: 'Save', group: `This ${word.toLowerCase()}`, when: () => isOpen(modal.id), act: () => element.requestSubmit() }])

  return {
    /** Reads the lists to choose from, such as states and classes, also while the pop-up is closed. */
    readLists: async () => void (await ready()),
    /** Goes on with an empty form for a new party. */
    renew: () => begin(undefined),
    /** Chooses the state in which new parties start. A saved party in the form keeps its own. */
    chooseOwnState: () => void (isEdit || form.chooseOwnState()),
    /** Opens the pop-up for a new party, and returns the saved one once it has closed. `start`: what is known already. */
    create: (start?: Partial<Party>) =>
      orTold(async () => {
        await keysWaitFor(ready())
        return open(undefined, { ...start, ...(!form.gst() && { st_id: 0 }) })
      }),
    /** Opens the pop-up for a saved party, as the server has it now. */
    edit: (id: Party['id']) =>
      orTold(async () => {
        const read = () => Promise.all([must(isStudent ? 'getCustomers_stud' : 'getCustomers'), ready(), must('getStates')]) // a save would empty the state
        const [parties] = await ui.busy('Opening…', read)
        const party = parties.find(party => party.id === id)
        if (!party) throw new Unanswered('It is no longer there')
        return open(party)
      }),
  }
}

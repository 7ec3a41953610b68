// The organisation's form: name and address, tax registration, document numbers, the look of printed documents, and bank accounts.
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { type Check, type Field, recordForm } from '../../toolkit/page/record-form.ts'
import type { Editor } from '../../toolkit/page/record-page.ts'
import { hasGst, pan, pin } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Organisation, OrganisationRecord, OrgBank } from '../operations.ts'
import { businessTypes, ownershipTypes } from '../rules/lists.ts'
import {
  lengthHints,
  type Numbering,
  type NumberingBoxes,
  numberHints,
  numberingBoxes,
  numberingFault,
  numberingToSave,
  RET_NUM_BOXES,
  type Switch,
} from '../rules/numbering.ts'
import { ownershipOf, registrationOf, type Taxpayer } from '../rules/taxpayer.ts'
import { bankAccounts, bankSection } from './bank-accounts.ts'
import { OrgState, stateToSave } from './org-state.ts'
import { fetchTaxpayer } from './taxpayer.ts'

/** An organisation with its bank accounts. A new one has no `id`. */
export type WholeOrganisation = Organisation & Partial<Numbering> & { banks?: OrgBank[] }

type Boxes = Required<Omit<Organisation, 'id' | 'org_gst_display' | 'is_composition'>> & { org_id: number } & NumberingBoxes

const choose = { value: '', text: 'Select' } as const
const numberBox = (name: Exclude<keyof NumberingBoxes, Switch>, label: string, wide = 4): Field<Boxes> => ({ name, label, kind: 'text', wide })

export const organisationFields: readonly Field<Boxes>[] = [
  { name: 'org_id', label: '', kind: 'hidden', start: 0, blank: true },
  { name: 'org_name', label: 'Organisation Name', required: true, wide: 6 },
  { name: 'ownership_type', label: 'Ownership', kind: 'choice', options: [choose, ...ownershipTypes], required: true, blank: true, keeps: true },
  { name: 'org_type', label: 'Business Type', kind: 'choice', start: null, options: [choose, ...businessTypes], required: true, keeps: true },
  { name: 'org_addr', label: 'Address', wide: 6 },
  { name: 'org_city', label: 'City' },
  { name: 'org_pin', label: 'PIN Code', starred: true },
  { name: 'state_code', id: 'org_state_code', label: 'State', kind: 'choice', start: 0, options: [{ value: '', text: 'Select State' }] },
  { name: 'org_phone', label: 'Phone' },
  { name: 'org_email', label: 'E-mail', wide: 6 },
  { name: 'org_gst', label: 'GSTIN', wide: 6 },
  {
    name: 'org_gst_type',
    label: 'GST Registration',
    kind: 'choice',
    options: [
      { value: 'regular', text: 'Regular' },
      { value: 'composition', text: 'Composition' },
    ],
  },
  { name: 'org_pan', label: 'PAN' },
  { name: 'comp_inv', label: 'Prefix', longest: 10 },
  { name: 'inv_no_prefix_off', label: '', kind: 'switch' },
  numberBox('inv_start_from', 'Last Invoice No.', 6),
  { name: 'b2c_series_on', label: '', kind: 'switch' },
  numberBox('b2c_start_pattern', 'Last B2C Invoice No.', 6),
  { name: 'ret_num_continue', label: '', kind: 'switch' },
  ...RET_NUM_BOXES.map(({ box, label }) => numberBox(box, `Last ${label} No.`)),
  { name: 'org_logo', label: 'Logo', kind: 'picture', wide: 4 },
  { name: 'org_signature', label: 'Signature', kind: 'picture', wide: 4 },
  { name: 'hide_org_print', label: '', kind: 'switch' },
]

const checks: Check<Boxes>[] = [
  ({ org_pan }) => !pan.valid(org_pan) && { title: pan.title, text: pan.text, field: 'org_pan' },
  numberingFault,
  ({ org_pin }) => !pin.complete(org_pin) && { title: pin.title, text: pin.text, field: 'org_pin' },
]

const boxes = recordForm(organisationFields, { checks })

const section = (title: string | Markup, says: string, content: Markup) =>
  html`<section class="form-section"><header><h2>${title}</h2><p>${says}</p></header><div>${content}</div></section>`

/** Returns a switch with an explanation, and below it the boxes that are shown while it is on. */
const option = (name: string, label: string, says: string, opens?: Markup) =>
  html`<div class="form-check form-switch option"><input class="form-check-input" type="checkbox" role="switch" id="${name}" name="${name}">
<label for="${name}">${label}<small>${says}</small></label></div>${opens}`

const wrap = (id: string, content: Markup) => html`<div class="opened" id="${id}" hidden>${content}</div>`

const markup = html`${section(
  'Organisation',
  'Stands at the top of bills and reports.',
  html`${boxes.line('org_id', 'org_name', 'ownership_type', 'org_type', 'org_addr', 'org_city', 'org_pin', 'state_code', 'org_phone', 'org_email')}`,
)}${section(
  'Tax',
  'With a GSTIN, bills charge GST. Under the composition scheme they don’t.',
  html`${boxes.line('org_gst', 'org_gst_type', 'org_pan')}<div class="said-below" id="org_gst_type_hint" hidden>Bills of a composition dealer charge no GST.</div>`,
)}${section(
  'Document numbers',
  'The next number is given when a document is saved.',
  html`${boxes.line('comp_inv')}
${option('inv_no_prefix_off', 'Continue from my own last invoice number', 'For a shop that already has bills of this year.', wrap('inv_start_from_wrap', boxes.line('inv_start_from')))}
${option('b2c_series_on', 'Separate numbers for customers without GSTIN', 'B2B and B2C invoices are counted apart.', wrap('b2c_series_wrap', boxes.line('b2c_start_pattern')))}
${option('ret_num_continue', 'Continue returns, challans and proformas too', 'Each from the last number you have used.', wrap('ret_num_continue_wrap', boxes.line(...RET_NUM_BOXES.map(({ box }) => box))))}`,
)}${section(
  'On printed documents',
  'Your logo at the top, your signature below.',
  html`${boxes.line('org_logo', 'org_signature')}${option('hide_org_print', 'Print on my own letterhead', 'Leaves out logo, name and contact details.')}`,
)}${section(html`Bank accounts <span class="badge-soft" id="bankCount">0</span>`, 'Payments go to the active one unless you choose another.', bankSection)}`

/** Shows the boxes for last numbers, and below each box the next number. */
function showNumbers() {
  const typed = boxes.collect()
  for (const [wrap, on] of [
    ['inv_start_from_wrap', typed.inv_no_prefix_off],
    ['b2c_series_wrap', typed.b2c_series_on],
    ['ret_num_continue_wrap', typed.ret_num_continue],
  ] as const)
    the(`#${wrap}`).hidden = on !== 1
  the('#inv_start_from_label').textContent = typed.b2c_series_on === 1 ? 'Last B2B Invoice No.' : 'Last Invoice No.'
  for (const [box, { text, bad = false }] of Object.entries(numberHints(typed, typed.comp_inv))) {
    const hint = the(`#${box}_hint`)
    hint.textContent = text
    hint.classList.toggle('bad', bad)
  }
  const isCounted = hasGst(typed.org_gst)
  for (const [box, text] of Object.entries(lengthHints(typed, typed.comp_inv))) {
    const isUsed = isCounted && (box !== 'comp_inv' || typed.inv_no_prefix_off !== 1)
    the(`#${box}_length`).textContent = isUsed ? text : ''
  }
}

type BoxOf = (name: 'org_name' | 'org_gst' | 'org_gst_type' | 'ownership_type') => HTMLInputElement | HTMLSelectElement

/**
 * Without a GSTIN in the form, sets the GST registration to "regular" and locks its box. With a GSTIN, unlocks the box. Returns true when "composition" is
 * chosen.
 */
export function followGstin(box: BoxOf) {
  const type = box('org_gst_type') as HTMLSelectElement
  const registered = hasGst(box('org_gst').value)
  if (!registered) type.value = 'regular'
  type.disabled = !registered
  return type.value === 'composition'
}

/**
 * Returns a function that chooses a taxpayer's ownership and GST registration in the form, as the GST portal gives them. If a value is missing or can't be
 * chosen, its box stays as it is.
 */
export const fillTypes = (box: BoxOf) => (taxpayer: Taxpayer) => {
  const [ownership, registration] = [box('ownership_type') as HTMLSelectElement, box('org_gst_type')]
  const [owned, registered] = [ownershipOf(taxpayer), registrationOf(taxpayer)]
  if (owned && [...ownership.options].some(({ value }) => value === owned)) enterValue(ownership, owned)
  if (registered) enterValue(registration, registered)
  box('org_name').dispatchEvent(new Event('blur')) // as if the name had been typed
}

const below = (id: string) => Object.assign(document.createElement('div'), { id, className: 'said-below' })

let accounts: ReturnType<typeof bankAccounts>
const settle = () => {
  OrgState.sync()
  the('#org_gst_type_hint').hidden = !followGstin(boxes.box)
  showNumbers()
}

/** Requires of a new organisation what it must have. What a saved one has always lacked can stay empty, also in its bank accounts. */
function requireBoxes(isSaved: boolean) {
  for (const name of ['org_name', 'ownership_type', 'org_type'] as const) boxes.box(name).required = true
  if (!isSaved) return
  for (const box of boxes.box('org_name').form!.querySelectorAll<HTMLInputElement>('[required]')) box.required = box.value !== ''
}

export const organisationForm = {
  markup,
  placed() {
    for (const box of ['inv_start_from', 'b2c_start_pattern', ...RET_NUM_BOXES.map(({ box }) => box)] as const)
      boxes.box(box).after(below(`${box}_hint`), below(`${box}_length`))
    boxes.box('comp_inv').after(below('comp_inv_length'))
    the('label[for=inv_start_from]').id = 'inv_start_from_label'
    accounts = bankAccounts(banks => {
      the('#bankCount').textContent = String(banks)
    })
    const [name, address, pin, city, pan, next] = (['org_name', 'org_addr', 'org_pin', 'org_city', 'org_pan', 'org_phone'] as const).map(boxes.box)
    fetchTaxpayer({ gstin: boxes.box('org_gst'), boxes: { name, address, pin, city, pan }, next: next!, also: fillTypes(boxes.box) })
    const form = boxes.box('org_name').form!
    for (const type of ['input', 'change']) form.addEventListener(type, settle)
    form.addEventListener('reset', () => setTimeout(settle)) // the boxes are emptied after the event
  },
  fill({ id, banks = [], ...org }: WholeOrganisation) {
    boxes.fill({
      ...org,
      ...numberingBoxes(org),
      org_id: id,
      org_gst_type: org.org_gst_type?.trim().toLowerCase() === 'composition' ? 'composition' : 'regular',
    })
    OrgState.set(org.state_code)
    accounts.show(banks)
    requireBoxes(id !== undefined)
    settle()
  },
  reset() {
    boxes.reset()
    OrgState.reset()
    accounts.show([])
    requireBoxes(false)
    settle()
  },
  collect(): WholeOrganisation {
    const pan = boxes.box('org_pan')
    pan.value = pan.value.trim().toUpperCase()
    const { org_id, ret_num_continue, ...typed } = boxes.collect()
    return {
      ...typed,
      ...numberingToSave({ ...typed, ret_num_continue }),
      id: org_id || undefined,
      state_code: stateToSave(),
      banks: accounts.collect(),
    }
  },
  approved: () => boxes.approved(boxes.collect()),
  focus: boxes.focus,
  box: boxes.box,
} satisfies Editor<WholeOrganisation> & Pick<typeof boxes, 'box'>

/** Returns the organisation in the form in which it is sent. `deletedBankIds` is always empty, for accounts are deleted at once. */
export const sentOf = ({ id, banks = [], ...org }: WholeOrganisation): OrganisationRecord => ({ ...org, org_id: id ?? 0, banks, deletedBankIds: [] })

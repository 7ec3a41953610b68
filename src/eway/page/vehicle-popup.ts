// The pop-up that asks how goods travel, the same for every document with an e-way bill.
import type { State } from '../../core/operations.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { firstUsable, usable } from '../../toolkit/page/controls.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import { allowedTypes, documentTypes, subSupplies, supplies } from '../rules/combinations.ts'
import type { EwayData, VehicleDetails } from '../rules/documents.ts'
import { type Box, type Boxes, badBoxes, detailsOf, filledWith, type Shown, shownParts, type TransportRules } from '../rules/transport.ts'
import { idIn, type Prefix } from './kinds.ts'
import './eway.css'

const transactionTypes = { 1: 'Regular', 2: 'Bill To - Ship To', 3: 'Bill From - Dispatch From', 4: 'Combination of 2 and 3' }
const vehicleTypes = { R: 'Regular', O: 'Over Dimensional Cargo' }
const transportTypes = { 0: '-- Select --', 1: 'Road', 2: 'Rail', 3: 'Air', 4: 'Ship' }

const options = (of: Record<string, string>) => html`${Object.entries(of).map(([value, name]) => html`<option value="${value}">${name}</option>`)}`
const listed = <Code extends string | number>(codes: readonly Code[], names: Record<Code, string>) =>
  html`${codes.map(code => html`<option value="${code}">${names[code]}</option>`)}`.text

/** Enter moves the cursor along these boxes, and to any other that must still be filled in. After the last it saves. */
const stops: Box[] = ['driverName', 'vehicleNo', 'shippingAddress', 'shippingPin']

/** The pop-up with empty boxes. `id` returns the id of a box or another element. `isBill`: it can be saved without PIN code and state of another place. */
function popupMarkup(id: (name: string) => string, isBill: boolean) {
  const label = (name: Box, words: string, needed = false) => html`<label for="${id(name)}">${words}${needed && html` <span class="needed">*</span>`}</label>`
  const box = (name: Box, words: string, { wide = 3, needed = false, marks = html`` } = {}) =>
    html`<div class="col-${wide}">${label(name, words, needed)}<input class="form-control" id="${id(name)}" autocomplete="off" ${marks}></div>`
  const choice = (name: Box, words: string, of: Markup, { wide = 3, needed = false } = {}) =>
    html`<div class="col-${wide}">${label(name, words, needed)}<select class="form-select" id="${id(name)}">${of}</select></div>`
  const card = (icon: string, title: string, content: Markup, name = '') =>
    html`<section class="way-card" ${name && html`id="${id(name)}"`}><h3><i class="bi ${icon}"></i>${title}</h3>${content}</section>`
  const elsewhere = (
    side: 'shipping' | 'dispatch',
    address: Box,
  ) => html`<div class="row g-2">${box(`${side}Name`, 'Name', { wide: 4 })}${box(`${side}Gst`, 'GSTIN', { wide: 4 })}
    ${box(`${side}Number`, 'Phone', { wide: 4 })}${box(address, 'Address', { wide: 4 })}${box(`${side}Pin`, 'PIN code', { wide: 2, needed: !isBill })}
    ${box(`${side}City`, 'City')}${choice(`${side}State`, 'State', html``, { needed: !isBill })}</div>`
  const end = (side: 'from' | 'to') => html`<div class="col-2 end-name"><small>${side === 'from' ? 'From' : 'To'}</small><b id="${id(`${side}Name`)}"></b></div>
    <div class="col-2" id="${id(`${side}PinWrap`)}">${label(`${side}Pin`, 'PIN code', true)}<input class="form-control" id="${id(`${side}Pin`)}" autocomplete="off"></div>
    <div class="col-2" id="${id(`${side}PlaceWrap`)}">${label(`${side}Place`, 'Place')}<input class="form-control" id="${id(`${side}Place`)}" autocomplete="off"></div>`

  return html`<div class="modal way-popup" id="${id('vehicleModal')}" tabindex="-1" aria-labelledby="${id('vehicleModalTitle')}">
  <div class="modal-dialog modal-lg modal-dialog-scrollable"><div class="modal-content"><div class="modal-header"><i class="bi bi-truck"></i>
    <h2 class="modal-title" id="${id('vehicleModalTitle')}">Vehicle Details<small>Transport details used for the E-Way Bill</small></h2>
    <button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
  <div class="modal-body">
    ${card('bi-file-earmark-text', 'Document', html`<div class="row g-2">${choice('transactionType', 'Transaction Type', options(transactionTypes), { wide: 6 })}${choice('ewayDocType', 'Document Type', html``, { wide: 6 })}</div>`)}
    ${card(
      'bi-truck',
      'Vehicle & Transport',
      html`<div class="row g-2">${box('driverName', 'Driver Name')}${box('vehicleNo', 'Vehicle No', { needed: true, marks: html`placeholder="KA01AB1234"` })}
      ${choice('transportType', 'Transport Type', options(transportTypes), { wide: 2, needed: true })}
      <div class="col-4">${label('vehicleDistance', 'Distance (KM)', true)}<input class="form-control" id="${id('vehicleDistance')}" inputmode="decimal" autocomplete="off">
        <button type="button" class="distance-help" tabindex="-1"><i class="bi bi-geo-alt"></i> Don't know the distance? <u>Check it here</u></button></div></div>
    <div class="row g-2">${choice('vehicleType', 'Vehicle Type', options(vehicleTypes))}${choice('ewaySupplyType', 'Supply Type', options(supplies))}${choice('ewaySubSupplyType', 'Sub Supply Type', html``)}
      <div class="col-3" id="${id('subDescWrap')}">${label('ewaySubDesc', 'What it is', true)}<input class="form-control" id="${id('ewaySubDesc')}" autocomplete="off"></div></div>`,
    )}
    ${card('bi-geo', 'Ship To', elsewhere('shipping', 'shippingAddress'), 'shippingSection')}
    ${card('bi-box-arrow-up-right', 'Dispatch From', elsewhere('dispatch', 'dispatchAddr'), 'dispatchSection')}
    ${card('bi-signpost', 'Places', html`<div class="row g-2">${end('from')}${end('to')}</div>`, 'locationSection')}
  </div>
  <div class="modal-footer"><small class="me-auto"><span class="needed">*</span> Required fields</small>
    <button type="button" class="btn btn-primary" id="${id('saveVehicleBtn')}">Save <span class="key">ALT+S</span></button></div></div></div></div>`
}

/** Returns the first of these elements that comes after `from` on the page. */
function nextOf(from: HTMLElement, elements: readonly HTMLElement[]) {
  const isLater = (element: HTMLElement, than: HTMLElement) => Boolean(than.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING)
  const later = elements.filter(element => isLater(element, from))
  return later.reduce<HTMLElement | undefined>((first, element) => (first && isLater(element, first) ? first : element), undefined)
}

interface TransportQuestion {
  rules: TransportRules
  /** The document whose transport is asked for. */
  data: EwayData
  /** The message when the user saves without them. */
  missing: string
  /** Saves the transport with the document. `stateName` returns the name of a state by its code. */
  save(details: VehicleDetails, stateName: (code: string) => string): Promise<Accepted>
}

export type VehiclePopup = ReturnType<typeof vehiclePopup>

/**
 * Adds the pop-up that asks how goods travel. Call this only once for a page. Returns the function that opens the pop-up and waits until it is closed. That
 * function returns true when the transport was saved. `prefix`: the beginning of all ids.
 */
export function vehiclePopup(prefix: Prefix) {
  const id = (name: string) => idIn(prefix, name)
  const modal = addElement(popupMarkup(id, prefix === ''))

  const control = (name: Box) => the<HTMLInputElement | HTMLSelectElement>(`#${id(name)}`)
  /** The elements to mark for a box: a select that is searched by typing has a second one. */
  const seen = (name: Box) => [control(name), modal.querySelector<HTMLElement>(`[data-for="${id(name)}"]`)].filter(element => element !== null)
  let opened: TransportQuestion | undefined
  let shown: Shown = { shipping: false, dispatch: false, from: false, to: false }
  let names: Boxes | undefined
  let states: readonly State[] = []

  const typed = () => Object.fromEntries(Object.keys(names!).map(name => [name, control(name as Box).value])) as unknown as Boxes
  const mark = (bad: readonly Box[]) => {
    for (const name of Object.keys(names!) as Box[]) for (const element of seen(name)) element.classList.toggle('is-invalid', bad.includes(name))
  }

  /** Fills the lists of sub supply types and documents with what goes with the chosen supply type. */
  function offer(sub = control('ewaySubSupplyType').value, doc = control('ewayDocType').value) {
    const { rules } = opened!
    const now = allowedTypes(rules.combinations, { supply: control('ewaySupplyType').value, sub: Number(sub), doc })
    control('ewaySubSupplyType').innerHTML = listed(now.subs, subSupplies)
    control('ewaySubSupplyType').value = String(now.sub)
    control('ewayDocType').innerHTML = listed(now.docs, documentTypes)
    control('ewayDocType').value = now.doc
    the(`#${id('subDescWrap')}`).hidden = now.sub !== 8 || rules.isBill === true
  }

  function showSections() {
    if (!opened) return // an add-on asks while the pop-up is closed
    const { rules, data } = opened
    shown = shownParts(rules, data, Number(control('transactionType').value))
    the(`#${id('shippingSection')}`).hidden = !shown.shipping
    the(`#${id('dispatchSection')}`).hidden = !shown.dispatch
    for (const side of ['from', 'to'] as const) for (const part of ['Pin', 'Place']) the(`#${id(`${side}${part}Wrap`)}`).hidden = !shown[side]
    the(`#${id('locationSection')}`).hidden = !shown.from && !shown.to
  }

  const stateName = (code: string) => states.find(({ st_code }) => Number(st_code) === Number(code))?.st_name ?? ''
  /** Fills the lists of states, once for a page. */
  async function listStates() {
    if (states.length > 0) return
    states = await ask('getStates')
    const list = html`<option value="">-- Select State --</option>${states.map(({ st_code, st_name }) => html`<option value="${st_code}" data-name="${st_name}">${st_name} - ${st_code}</option>`)}`
    for (const name of ['shippingState', 'dispatchState'] as const) control(name).innerHTML = list.text
  }

  function fill() {
    const { rules, data } = opened!
    names = filledWith(rules, data)
    const { ewaySubSupplyType, ewayDocType, shippingState, dispatchState, ...others } = names
    for (const [name, value] of Object.entries(others)) control(name as Box).value = value
    if (!(control('ewaySupplyType').value in supplies)) control('ewaySupplyType').value = 'O'
    offer(ewaySubSupplyType, ewayDocType)
    for (const [name, code] of Object.entries({ shippingState, dispatchState })) {
      const isUnread = rules.isBill === true && states.length === 0 && Number(code) > 0
      if (isUnread) control(name as Box).append(new Option(code, code)) // a bill is saved without a state, too, which would empty its own
      control(name as Box).value = isUnread ? code : (states.find(({ st_code }) => code !== '' && Number(st_code) === Number(code))?.st_code ?? '')
    }
    the(`#${id('fromName')}`).textContent = data.from.name
    the(`#${id('toName')}`).textContent = data.to.name
    showSections()
    mark([])
    return badBoxes(rules, typed(), shown)
  }

  const save = once(async () => {
    if (!opened) return
    const { rules, data, missing, save } = opened
    const boxes = typed()
    const bad = badBoxes(rules, boxes, shown)
    mark(bad)
    if (bad[0]) return tellFault({ title: 'Missing Details', text: missing, at: `#${id(bad[0])}` })
    const details = detailsOf(boxes, shown, data.document)
    const { success, message } = await ui.busy('Saving…', () => save(details, stateName))
    if (!success) return ui.alert('Save Failed', message || 'Could not update vehicle details', 'error')
    ui.toast('Saved', 'success', '', 1000)
    Object.assign(data.document, details)
    isSaved = true
    closeModal(modal)
  })
  let isSaved = false

  control('transactionType').addEventListener('change', showSections)
  control('ewaySupplyType').addEventListener('change', () => offer())
  control('ewaySubSupplyType').addEventListener('change', () => offer())
  the(`#${id('saveVehicleBtn')}`).addEventListener('click', () => void save())
  the('.distance-help', modal).addEventListener('click', async () => {
    await ask('open-pincode-distance')
    const distance = control('vehicleDistance') as HTMLInputElement
    distance.focus()
    distance.select()
  })

  /** Takes the mark from boxes that have been put right. */
  const unmark = () => opened && mark(badBoxes(opened.rules, typed(), shown).filter(name => control(name).classList.contains('is-invalid')))
  for (const type of ['input', 'change']) modal.addEventListener(type, unmark)

  focusFlow(`#${id('vehicleModal')}`, [
    {
      at: 'input, select',
      Enter(from) {
        const unfilled = badBoxes({}, typed(), shown) // also where a bill can do without
        const stop = nextOf(from, [...stops, ...unfilled].flatMap(seen).filter(usable))
        if (!stop) void save()
        return stop
      },
    },
  ])
  addKeys([{ key: 'Alt+S', when: () => isOpen(modal.id), act: () => void save() }])

  /** Opens the pop-up. When it has closed: true if the transport was saved; `now.data.document` then has it. */
  return async (now: TransportQuestion): Promise<boolean> => {
    opened = now
    isSaved = false
    await listStates()
    const bad = fill()
    const closed = openModal(modal)
    const first = firstUsable(`#${id((!now.rules.isBill && bad[0]) || 'driverName')}`) // the driver is printed on the bill
    first?.focus()
    if (first instanceof HTMLInputElement) first.select()
    await closed
    opened = undefined
    return isSaved
  }
}

// Where Enter and the arrows move the cursor in a form or a table. A screen says it in a table of steps:
//
//   focusFlow('#page', [
//     { at: '#invoiceNo', Enter: '#customerSearch' },
//     { at: '#productSearch:placeholder-shown', Enter: ['#overallDiscount', '#generateInvoiceBtn'] },
//     { at: '[data-field]', Enter: inRow(['qty', 'free_qty', 'prod_price'], '#productSearch'), ArrowUp: above('#productSearch'), ArrowDown: below },
//     { at: 'input', Enter: along('input, #addItemBtn, #generateInvoiceBtn') },
//   ])
//
// The first step counts that matches the field and names the key. Buttons and text areas have none: Enter is theirs. In a form without steps, Enter leads from
// box to box by itself, and Shift+Enter back.
import { firstUsable, usable } from './controls.ts'
import { keyName } from './key-name.ts'
import { addKeys, type Layer } from './keys.ts'
import { atEnd } from './lifetime.ts'
import { topModal } from './modals.ts'

const keys = ['Enter', 'ArrowUp', 'ArrowDown'] as const
type Key = (typeof keys)[number]

/** Where the cursor goes. Of several selectors the first counts that finds a usable control; undefined keeps the cursor where it is. */
type Place = HTMLElement | string | string[] | undefined
type Way = Place | ((from: HTMLElement, within: HTMLElement) => Place)
export type Step = { at: string } & { [key in Key]?: Way }

const flows = new Set<{ within: string; steps: Step[] }>()
let areKeysThere = false

function addFlowKeys() {
  areKeysThere = true
  const here = () => document.activeElement as HTMLElement
  addKeys(keys.map(key => ({ key, when: () => here() !== document.body, act: () => goOn(here(), key) }))) // in pop-ups, too
  atEnd(() => void (areKeysThere = false))
}

/**
 * Sets where Enter, ↑ and ↓ move the cursor in a part of the page. `within`: the selector of that part. Only the first of the `steps` that matches both field
 * and key is used.
 */
export function focusFlow(within: string, steps: Step[]) {
  if (!areKeysThere) addFlowKeys()
  const flow = { within, steps }
  flows.add(flow)
  atEnd(() => flows.delete(flow))
}

/** Moves the cursor from a field to where `focusFlow` leads on this key. Returns false when `focusFlow` has no step for the field and the key. */
export function goOn(from: HTMLElement, key: Key = 'Enter') {
  for (const flow of flows) {
    const within = from.closest<HTMLElement>(flow.within)
    const way = within && flow.steps.find(step => step[key] && from.matches(step.at))?.[key]
    if (!way) continue
    const place = typeof way === 'function' ? way(from, within) : way
    if (!place) return true
    from.blur() // what was typed takes effect first, and may draw the table anew
    put((place instanceof HTMLElement ? place : firstUsable(place)) ?? from)
    return true
  }
  return false
}

function put(control: HTMLElement | null) {
  control?.focus()
  if (control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement) control.select()
}

/** The controls that match the selector `stops`, in the order of the page. A box outside a form can belong to it, by its attribute `form`. */
const stopsOf = (stops: string, within: HTMLElement) =>
  within instanceof HTMLFormElement
    ? ([...within.elements] as HTMLElement[]).filter(stop => stop.matches(stops))
    : [...within.querySelectorAll<HTMLElement>(stops)]
const otherStops = (stops: string, from: HTMLElement, within: HTMLElement) =>
  stopsOf(stops, within).filter(stop => stop !== from && stop.tabIndex >= 0 && usable(stop))
function next(stops: string, from: HTMLElement, within: HTMLElement) {
  const others = otherStops(stops, from, within)
  return others.find(stop => from.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING) ?? others[0]
}

/** For a step: leads to the next control that matches the selector `stops`, in the order of the page, and from the last one to the first. */
export const along = (stops: string) => (from: HTMLElement, within: HTMLElement) => next(stops, from, within)
/** For a step: leads back to the control before. On the first one the cursor stays. */
export const backAlong = (stops: string) => (from: HTMLElement, within: HTMLElement) =>
  otherStops(stops, from, within).findLast(stop => from.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_PRECEDING)

/**
 * The selector for the fields of a form and the button that saves it. Enter passes by what is marked `data-beside`, for the few who need it, and by
 * checkboxes and radio buttons in a form with `data-enter-nav`.
 */
export const formStops =
  'input:not([type=hidden], [type=file], [data-beside], [type=radio]:not(:checked), [data-enter-nav] :is([type=checkbox], [type=radio])), select, textarea, [type=submit], button:not([type])'

/**
 * Moves the cursor on after a choice in a select's search box. It goes where `focusFlow` leads on Enter, or else to the form's next field. Returns false when
 * there is neither.
 */
export function goOnFromChoice(box: HTMLInputElement) {
  if (goOn(box)) return true
  if (box.form) put(next(formStops, box, box.form) ?? null)
  return box.form !== null
}

/**
 * Makes Enter lead to the next field in each form where nothing else uses it, and Shift+Enter to the field before: the browser would save what is half filled. A
 * form with a single box is sent, and so is one with `data-enter-saves`. Also keeps Tab within the pop-up on top: otherwise one press led out of the page, and
 * the cursor was nowhere.
 */
export function installForms() {
  tabRound(topModal, 'dialog')
  addEventListener('keydown', event => {
    const box = event.target as HTMLInputElement
    const name = keyName(event)
    if (!/^(Shift\+)?Enter$/.test(name) || event.defaultPrevented || !box.matches('input, select') || !box.form?.matches(':not([data-enter-saves])')) return
    if (otherStops('input, select, textarea', box, box.form).length === 0) return
    event.preventDefault()
    const place = name === 'Enter' ? next(formStops, box, box.form) : (backAlong(formStops)(box, box.form) ?? otherStops(formStops, box, box.form).at(-1))
    box.blur() // as in `goOn`
    put(place ?? null)
  })
}

/** Where the styles let Tab reach a button later than in the order of the page, this is above 0. */
const readingOrder = (stop: HTMLElement) => Number(getComputedStyle(stop).getPropertyValue('reading-order'))
const tabStops = 'a[href], button, input:not([type=hidden]), select, textarea, iframe, video[controls], [contenteditable], [tabindex]'

/** True for a radio button that Tab passes by, because another one of its group is ticked. */
const isUntickedChoice = (stop: HTMLElement) =>
  stop instanceof HTMLInputElement &&
  stop.type === 'radio' &&
  !stop.checked &&
  (stop.form ?? document).querySelector(`[type=radio][name="${CSS.escape(stop.name)}"]:checked`) !== null

/** Keeps Tab within a part of the page, while `part` returns one: Tab leads from its last control to the first, and Shift+Tab the other way round. */
export function tabRound(part: () => HTMLElement | undefined, layer: Layer = 'screen') {
  const round = (back: boolean) => () => {
    const stops = [...(part()?.querySelectorAll<HTMLElement>(tabStops) ?? [])].filter(stop => stop.tabIndex >= 0 && usable(stop) && !isUntickedChoice(stop))
    stops.sort((one, other) => readingOrder(one) - readingOrder(other))
    if (back) stops.reverse()
    const here = document.activeElement!
    const isOutside = here.matches('body, .frame:not(:has(.show)) *') // nowhere, or on the frame's menu after it has closed
    if (!stops[0] || !(isOutside || here === stops.at(-1))) return false
    if (here.matches('[type=date], [type=time], [type=month]')) return false // Tab leads through its day, month and year first
    put(stops[0])
  }
  addKeys([
    { key: 'Tab', layer, act: round(false) },
    { key: 'Shift+Tab', layer, act: round(true) },
  ])
}

// Cells are boxes in the rows of a table. `data-index` has the row's number, `data-field` the field's name.

const cellAt = (index = '', field = '') => `[data-index="${index}"][data-field="${field}"]`

/** For a step: leads to the next of these fields in the same row that the user can fill, and after the last one to the selector `otherwise`. */
export const inRow =
  (fields: string[], otherwise: string): Way =>
  ({ dataset: { index, field } }) => [...fields.slice(fields.indexOf(field!) + 1).map(later => cellAt(index, later)), otherwise]

/** The cell of the same field in another row: 1 is the next one, -1 the one before. */
const inColumn = (from: HTMLElement, within: HTMLElement, rows: 1 | -1) => {
  const cells = [...within.querySelectorAll<HTMLElement>(`[data-field="${from.dataset.field}"]`)].filter(usable)
  const cell = cells[cells.indexOf(from) + rows]
  return cell && cellAt(cell.dataset.index, cell.dataset.field)
}
/** For a step: leads to the same field in the next row. In the last row the cursor stays. */
export const below: Way = (from, within) => inColumn(from, within, 1)
/** For a step: leads to the same field in the row before, and from the first row to the selector `otherwise`. */
export const above =
  (otherwise: string): Way =>
  (from, within) =>
    inColumn(from, within, -1) ?? otherwise

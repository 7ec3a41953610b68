// The Fetch button beside the GSTIN box of a form. It asks the GST portal about the number, and fills the other boxes as if the user had typed.
//
//   fetchTaxpayer({ gstin: form.box('gst_num'), boxes: { name: form.box('cus_name'), … }, next: form.box('cus_phone') })
import { ask } from '../../toolkit/page/ask.ts'
import { disabledUntil } from '../../toolkit/page/controls.ts'
import { enterValue } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { gstin as rule } from '../../toolkit/rules/fields.ts'
import { html } from '../../toolkit/rules/html.ts'
import { hasTwoNames, isActive, isWrongNumber, type Taxpayer, taxpayerDetails } from '../rules/taxpayer.ts'
import './taxpayer.css'

type Box = HTMLInputElement | HTMLSelectElement

export interface TaxpayerForm {
  gstin: Box
  /** The boxes to fill. Those that the portal knows nothing for stay as they are. */
  boxes: Partial<Record<'name' | 'address' | 'pin' | 'city' | 'pan', Box>>
  /** The box that gets the cursor afterwards. */
  next: Box
  /** Fills further boxes of the form, such as the state. */
  also?: (taxpayer: Taxpayer) => void
}

function empty(box: Box) {
  enterValue(box, '')
  box.classList.remove('is-invalid', 'pg-invalid')
  box.focus()
}

const label = html`<i class="bi bi-download"></i> Fetch <span class="key">ALT+G</span>`
const waiting = html`<span class="spinner-border spinner-border-sm"></span> Fetching…`

/** Shows the details, and returns which name to use; undefined when the user doesn't want them. */
const shown = (taxpayer: Taxpayer) =>
  ui.form<'trade' | 'legal'>({
    title: 'GST Taxpayer Details',
    yes: '✓ Fill Details',
    yesFirst: true,
    content: html`<div class="taxpayer"><p><span class="badge-soft ${isActive(taxpayer) ? 'good' : 'bad'}">${taxpayer.status || 'Unknown'}</span>${
      !isActive(taxpayer) && html` <span class="bad">This GSTIN is not active</span>`
    }</p>
      <table>${taxpayerDetails(taxpayer).map(({ field, label, text }) => html`<tr class="${field}"><th>${label}</th><td>${text}</td></tr>`)}</table>${
        hasTwoNames(taxpayer) &&
        html`<p class="names">Use as Name: <label><input type="radio" name="taxpayerName" value="trade" checked> Trade name</label>
          <label><input type="radio" name="taxpayerName" value="legal"> Legal name</label></p>`
      }</div>`,
    read: popup => (popup.querySelector<HTMLInputElement>('[name=taxpayerName]:checked')?.value === 'legal' ? 'legal' : 'trade'),
  })

/** Asks the portal and fills the form. Only one request runs at a time, also with several forms on the page. */
const fetchFor = once(async ({ gstin, boxes, next, also }: TaxpayerForm, button: HTMLButtonElement) => {
  const asked = gstin.value.replace(/\s/g, '').toUpperCase()
  gstin.value = asked
  const canTell = await import('sweetalert2').then(
    () => true,
    () => false,
  )
  if (!canTell) return window.alert('Could not load the popup library')
  if (!rule.complete(asked)) {
    await ui.alert('Enter a valid GSTIN', 'Type the 15-character GSTIN, then Fetch.')
    return empty(gstin)
  }
  button.innerHTML = waiting.text
  const asking = ask('gstSearchTaxpayer', asked).catch(({ message }: Error) => ({ success: false, message, data: null }))
  const answer = await disabledUntil(button, asking)
  button.innerHTML = label.text
  if (gstin.value !== asked || !gstin.checkVisibility()) return // meanwhile the user has typed another number, or opened another record
  const taxpayer = answer.success ? answer.data : null
  if (!taxpayer) {
    const message = answer.message || 'No details found for this GSTIN'
    await ui.alert('GST search failed', message, 'error')
    return isWrongNumber(message) ? empty(gstin) : gstin.focus()
  }
  const name = await shown(taxpayer)
  if (!name) return gstin.focus()
  const { legal_name, trade_name, address, pincode: pin, city, pan } = taxpayer
  const known = { name: (name === 'trade' && trade_name) || legal_name || trade_name, address, pin, city, pan }
  if (taxpayer.gstin) enterValue(gstin, taxpayer.gstin)
  for (const [field, box] of Object.entries(boxes) as [keyof typeof known, Box][]) if (known[field]) enterValue(box, known[field])
  also?.(taxpayer)
  const goOn = next.checkVisibility() ? next : gstin
  goOn.focus()
})

/**
 * Adds a Fetch button beside a form's GSTIN box. The button shows what the GST portal knows of the typed number. If the user agrees, name, address and so on
 * are filled in. Adds no button where the portal can't be asked.
 */
export function fetchTaxpayer(form: TaxpayerForm) {
  if (lacks('taxpayers')) return
  const { gstin } = form
  const group = Object.assign(document.createElement('div'), { className: 'input-group fetches' })
  const button = Object.assign(document.createElement('button'), {
    type: 'button',
    className: 'btn btn-quiet',
    tabIndex: -1,
    title: 'Fetch details from the GST portal (ALT+G)',
    innerHTML: label.text,
  })
  gstin.replaceWith(group)
  group.append(gstin, button)
  button.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box, or leaving the box would check the half-typed number
  const act = () => fetchFor(form, button)
  button.addEventListener('click', () => void act())
  const isOnTop = () => gstin.checkVisibility() && (gstin.closest<HTMLElement>('.modal') ?? undefined) === topModal()
  addKeys([{ key: 'Alt+G', label: 'Fetch GSTIN', layer: gstin.closest('.modal') ? 'popup' : 'screen', when: isOnTop, act }])
}

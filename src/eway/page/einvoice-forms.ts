// The small forms of an e-invoice: the transport for its e-way bill, and the numbers of an e-invoice that was made elsewhere.
import type { SaleBill } from '../../billing/page/sale.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { chosenDataUrl } from '../../toolkit/page/data-url.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { SaleEwayMade } from '../operations.ts'
import { ackDateOf, whyNotIrn } from '../rules/einvoice.ts'
import { vehicleNumber } from '../rules/transport.ts'
import { showEwayError } from './refused.ts'

/** The small forms by id. Each is made once for a page. */
const forms = new Map<string, HTMLElement>()
function formOf(id: string, title: string, button: [id: string, label: string], boxes: Markup) {
  const known = forms.get(id)
  if (known) return known
  const modal =
    addElement(html`<div class="modal" id="${id}" tabindex="-1" aria-labelledby="${id}Title" data-no-unsaved><div class="modal-dialog"><div class="modal-content">
    <div class="modal-header"><h2 class="modal-title" id="${id}Title">${title}</h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
    <div class="modal-body portal-login">${boxes}</div>
    <div class="modal-footer"><button type="button" class="btn btn-primary" id="${button[0]}">${button[1]}</button></div></div></div></div>`)
  forms.set(id, modal)
  focusFlow(`#${id}`, [{ at: 'input, select', Enter: along(`input, #${button[0]}`) }])
  return modal
}
const box = (id: string, label: string, marks = html``) =>
  html`<label for="${id}">${label}</label><input class="form-control" id="${id}" autocomplete="off" ${marks}>`
const typed = (id: string) => the<HTMLInputElement>(`#${id}`).value.trim()

/**
 * Asks for the transport of an e-invoice, and makes its e-way bill. `transport`: what the form shows at first. Returns the server's reply and the transport as
 * typed, or undefined when the user closes the form without an e-way bill.
 */
export async function makeEwayByIrn(invoiceId: number, transport: SaleBill['now']['transport']) {
  const modal = formOf(
    'ewbGenModal',
    'E-Way Bill of the e-invoice',
    ['ewbGenerateBtn', 'Generate'],
    html`${box('ewbGenDistance', 'Distance (KM)', html`inputmode="decimal"`)}${box('ewbGenTransId', 'Transporter ID')}
      ${box('ewbGenTransName', 'Transporter')}${box('ewbGenVehicle', 'Vehicle No')}
      <label for="ewbGenType">Vehicle Type</label><select class="form-select" id="ewbGenType"><option value="R">Regular</option><option value="O">Over Dimensional Cargo</option></select>`,
  )
  const { vehicle_no, distance, vehicleType, driver_name } = transport
  const filled = { ewbGenVehicle: vehicle_no, ewbGenDistance: distance, ewbGenTransId: '', ewbGenTransName: driver_name, ewbGenType: vehicleType || 'R' }
  for (const [box, value] of Object.entries(filled)) the<HTMLInputElement>(`#${box}`).value = value
  let done: { made: SaleEwayMade; typed: SaleBill['now']['transport'] } | undefined
  const send = once(async () => {
    const way = { transMode: '1', transId: typed('ewbGenTransId'), transName: typed('ewbGenTransName'), transDocNo: '' }
    const [vehNo, distance, vehType] = [vehicleNumber(typed('ewbGenVehicle')), typed('ewbGenDistance'), typed('ewbGenType')]
    const made = await ui.busy('Generating the E-Way Bill…', () => ask('generate-ewaybill-by-irn', { invoiceId, ...way, vehNo, distance, vehType }))
    if (!made.success) return showEwayError(made.message)
    done = { made, typed: { ...transport, vehicle_no: vehNo, distance, vehicleType: vehType, trans_type: Number(way.transMode) } }
    closeModal(modal)
  })
  the('#ewbGenerateBtn').onclick = () => void send()
  await openModal(modal)
  return done
}

/**
 * Asks for the numbers and files of an e-invoice that was made elsewhere, and saves them with the bill. Returns whether they were saved. `invoiceId`: null
 * while the bill isn't saved; then only the form can be looked at.
 */
export async function enterEinvoice(invoiceId: number | null) {
  const file = (id: string, label: string, accept: string) =>
    html`<label for="${id}">${label}</label><input class="form-control" type="file" id="${id}" accept="${accept}">`
  const modal = formOf(
    'einvoiceModal',
    'E-invoice made elsewhere',
    ['saveEinvoiceBtn', 'Save'],
    html`${box('einvIrn', 'IRN')}${box('einvAckNo', 'Ack No')}${box('einvAckDate', 'Ack Date', html`placeholder="30-12-2026 14:30"`)}
      ${file('einvPdf', 'E-invoice PDF', 'application/pdf')}${file('einvQr', 'QR picture', 'image/*')}`,
  )
  for (const input of modal.querySelectorAll('input')) input.value = ''
  const chosen = async (id: string) => {
    const [picked] = the<HTMLInputElement>(`#${id}`).files!
    return picked ? chosenDataUrl(picked) : ''
  }
  let isSaved = false
  const save = once(async () => {
    if (invoiceId === null) return ui.alert('Generate Invoice First')
    const ack_date = ackDateOf(typed('einvAckDate'))
    const wrongIrn = whyNotIrn(typed('einvIrn'))
    if (wrongIrn) return tellFault({ title: 'Not Saved', text: wrongIrn, at: '#einvIrn' })
    if (ack_date === undefined)
      return tellFault({ title: 'Not Saved', text: 'Please write the Ack Date as the e-invoice does: 30-12-2026 14:30', at: '#einvAckDate' })
    const [pdf, qr] = [await chosen('einvPdf'), await chosen('einvQr')]
    if (pdf === undefined || qr === undefined) return
    const given = { irn: typed('einvIrn'), ack_no: typed('einvAckNo'), ack_date, pdf, qr, invoiceId }
    const { success, message } = await ui.busy('Saving…', () => ask('save-einvoice-details', given))
    if (!success) return ui.alert('Not Saved', message || 'The e-invoice could not be saved.', 'error')
    isSaved = true
    closeModal(modal)
    ui.toast('Saved', 'success', 'E-Invoice updated successfully')
  })
  the('#saveEinvoiceBtn').onclick = () => void save()
  await openModal(modal)
  return isSaved
}

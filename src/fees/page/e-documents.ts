// The pop-up behind the button "Vehicle" of a fee bill: how goods travel, and the files for the tax portals. Few of a school's bills need it.
import type { SaleBill } from '../../billing/page/sale.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { chosenDataUrl } from '../../toolkit/page/data-url.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { onDemand } from '../../toolkit/page/lifetime.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { addBillAction } from '../../trade/page/bill-actions.ts'
import '../../eway/page/eway.css'
import './fees.css'

const vehicle = { driver_name: 'Driver name', vehicle_no: 'Vehicle number', shippingAddress: 'Shipping address', shippingPin: 'Shipping PIN' }
const eway = { eway_no: 'E-way bill number', valid_till: 'Valid until', transporter_id: 'Transporter ID', distance: 'Distance (km)' }
const boxes = (names: Record<string, string>) =>
  html`<div class="fee-boxes">${Object.entries(names).map(([name, label]) => html`<div><label for="fee_${name}">${label}${name === 'vehicle_no' && html` <span class="needed">*</span>`}</label><input class="form-control" id="fee_${name}" autocomplete="off" data-inr-skip></div>`)}</div>`
const box = (name: string) => the<HTMLInputElement>(`#fee_${name}`)
const texts = <Name extends string>(names: Record<Name, string>) =>
  Object.fromEntries(Object.keys(names).map(name => [name, box(name).value.trim()])) as Record<Name, string>

const files = {
  einvoice: { title: 'E-Invoice Ready', portal: 'e-Invoice portal', failed: 'Failed to generate E-Invoice JSON' },
  ewaybill: { title: 'E-Way Bill Ready', portal: 'E-Way Bill portal', failed: 'Failed to generate E-Way Bill JSON' },
} as const

/** Adds the button "Vehicle" (F9) to the page of a fee bill. It opens the pop-up for the transport of goods and the files for the tax portals. */
export function offerEDocuments(bill: SaleBill) {
  const opened = onDemand(() => {
    const modal =
      addElement(html`<div class="modal way-popup" id="vehicleModal" tabindex="-1" aria-labelledby="feeVehicleTitle"><div class="modal-dialog modal-lg"><form class="modal-content" id="feeVehicleForm" autocomplete="off" novalidate>
      <div class="modal-header"><i class="bi bi-truck"></i><h2 class="modal-title" id="feeVehicleTitle">Vehicle Details<small>Transport details used for the E-Way Bill</small></h2>
        <button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
      <div class="modal-body"><section class="way-card"><h3><i class="bi bi-truck"></i>Vehicle & Transport</h3>${boxes(vehicle)}</section>
        <section class="way-card" id="feePortals"><h3><i class="bi bi-bank"></i>For the tax portals</h3>
        <div><button type="button" class="btn btn-quiet" data-portal="einvoice">E-Invoice JSON</button> <button type="button" class="btn btn-quiet" data-portal="ewaybill">E-Way Bill JSON</button></div>
        ${boxes(eway)}<div><label for="fee_pdf">E-way bill (PDF)</label> <input type="file" id="fee_pdf" accept="application/pdf" data-no-unsaved> <button type="button" class="btn btn-quiet" id="saveEwayDetailsBtn">Save e-way details</button></div></section></div>
      <div class="modal-footer"><small class="me-auto"><span class="needed">*</span> Required fields</small><button class="btn btn-primary" data-hint="ALT+S">Save</button></div></form></div></div>`)
    const form = the<HTMLFormElement>('#feeVehicleForm')
    focusFlow('#feeVehicleForm', [{ at: '#fee_shippingPin', Enter: '#feeVehicleForm .modal-footer .btn-primary' }]) // past the boxes for the portals
    form.addEventListener('submit', async event => {
      event.preventDefault()
      const given = texts(vehicle)
      const isChanged = Object.entries(given).some(([name, text]) => text !== (bill.now.transport[name as keyof typeof vehicle] ?? ''))
      if (isChanged) bill.markUnsaved() // the server has it only once the bill is saved again
      bill.change({ transport: { ...bill.now.transport, ...given } })
      if (!given.vehicle_no) return tellFault({ title: 'Required', text: 'Vehicle number required', at: '#fee_vehicle_no' })
      ui.toast('Saved', 'success', '', 1000)
      closeModal(modal)
    })
    const make = once(async (portal: keyof typeof files) => {
      const { goesAsSaved } = await import('../../eway/page/flow.ts')
      if (!(await goesAsSaved())) return
      const { title, portal: where, failed } = files[portal]
      const { success, name } = await ui.busy('Please wait...', () => ask('saveFeeFile', { portal, invoiceId: bill.now.savedId! }))
      if (!success) return ui.alert('Error', failed, 'error')
      ui.toast(title, 'success', html`JSON file downloaded successfully<br>Location: Downloads / ${name}<br>Please upload this file in the ${where}`, 2500)
    })
    modal.addEventListener('click', ({ target }) => {
      const portal = (target as HTMLElement).dataset.portal as keyof typeof files | undefined
      if (portal) void make(portal)
    })
    the('#saveEwayDetailsBtn').addEventListener(
      'click',
      once(async () => {
        const file = box('pdf').files?.[0]
        const pdf = file ? await chosenDataUrl(file) : ''
        if (pdf === undefined) return
        const { success, message } = await ui.busy('Please wait...', () => ask('save-eway-details', { ...texts(eway), pdf, invoiceId: bill.now.savedId! }))
        if (success) ui.toast('Saved', 'success', 'E-Way Bill updated successfully')
        else await ui.alert('Not Saved', message || 'The e-way bill details could not be saved.', 'error')
      }),
    )
    addKeys([{ key: 'Alt+S', label: 'Save', group: 'Vehicle', when: () => topModal() === modal, act: () => form.requestSubmit() }])
    return modal
  })
  async function open() {
    const modal = opened()
    for (const name of Object.keys(vehicle)) box(name).value = bill.now.transport[name as keyof typeof vehicle] ?? ''
    for (const name of Object.keys(eway)) box(name).value = ''
    the('#feePortals').hidden = bill.now.savedId === null || !bill.facts.taxed // the portals know only bills that are saved
    await openModal(modal)
  }
  addBillAction({ id: 'vehicleBtn', label: 'Vehicle', key: 'F9', press: open })
  addKeys([
    { key: 'F9', label: 'Vehicle', says: 'How goods travel, and files for the tax portals', group: 'This bill', when: () => !topModal(), act: '#vehicleBtn' },
  ])
}

// What the buttons of a sales bill do at the tax office: transport, e-way bill with or without an IRN, and the e-invoice, made here or elsewhere.
import type { SaleBill } from '../../billing/page/sale.ts'
import { type Registered, shipTo } from '../../billing/rules/sales-invoice.ts'
import { registeredAs } from '../../billing/rules/saved-sale.ts'
import { printWithBalance } from '../../print/page/open-bill.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { dataUrl } from '../../toolkit/page/data-url.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Refresh } from '../../trade/page/next-bill.ts'
import type { SaleEwayMade } from '../operations.ts'
import { allCombinations } from '../rules/combinations.ts'
import { type EwayData, shownTime, whyNotNumbered } from '../rules/documents.ts'
import { transportOf, vehicleNumber, wayOfBill } from '../rules/transport.ts'
import { downloadPaper, ewayFlow, sayMade } from './flow.ts'
import type { EwayKind } from './kinds.ts'
import { mayRegister, type PortalLoginPopup, portalLoginPopup } from './portal-login.ts'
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

/** An end of a bill's way without an address: the addresses are in its transport. */
const unsaid = { name: '', addr: '', city: '', pin: '' }

let gstLogin: PortalLoginPopup | undefined
const einvoiceLogin = () =>
  (gstLogin ??= portalLoginPopup({
    ids: { modal: 'gstLoginModal', user: 'gstUsername', password: 'gstPassword', button: 'generateIrnBtn' },
    kind: 'einv',
    title: 'E-Invoice login',
    button: 'Generate',
    missing: 'Please enter GST Username and Password',
  }))

/**
 * Returns a function for each button of a sales bill that concerns the tax office: transport, e-way bill, e-invoice and their PDFs. `hasEway` tells whether the
 * company makes e-way bills. `refresh` keeps the saved bill on the page until such a step has ended, and then opens a fresh page.
 */
export function saleFlow(bill: SaleBill, { refresh, hasEway }: { refresh: Refresh; hasEway: boolean }) {
  async function isSaved() {
    if (bill.now.savedId === null) await ui.alert('Generate Invoice First')
    return bill.now.savedId !== null
  }
  /** Notes new numbers of the portals on the bill with this id. If another bill is on the page by now, nothing changes. */
  const take = (id: number | null, got: Partial<Registered>) => {
    if (bill.now.savedId === id) bill.change({ registered: { ...bill.now.registered, ...got } })
  }
  async function readAgain() {
    const { savedId } = bill.now
    const saved = savedId && (await ask('getInvoiceById', { invoiceId: savedId }))
    if (saved) take(savedId, registeredAs(saved))
  }

  function data(): EwayData {
    const { savedId, party, transport, registered } = bill.now
    const shipped = party && Object.fromEntries(Object.entries(shipTo(party)).map(([field, own]) => [field, transport[field as keyof typeof transport] || own]))
    const gone = { eway_bill_no: registered.ewbNo, eway_valid_till: '', eway_pdf: registered.ewbPdfUrl }
    return {
      document: { id: savedId ?? 0, cus_id: party?.id, inv_num: bill.now.number, ...wayOfBill({ ...transport, ...shipped }), ...gone },
      items: [],
      org: { org_gst: '', org_name: '', state_code: '' },
      from: unsaid,
      to: unsaid,
    }
  }
  const kind: EwayKind = {
    prefix: '',
    remade: 'bill',
    rules: { isBill: true, combinations: allCombinations, starts: () => ({ supply: 'O', sub: 1, doc: bill.pricing().untaxed ? 'BIL' : 'INV' }) },
    read: async () => ({ success: true, data: data() }),
    unread: '',
    missing: 'Please fill Vehicle No, Transport Type, and Distance',
    async saveWay(invoiceId, details, stateName) {
      const transport = transportOf(details, stateName)
      bill.change({ transport })
      return invoiceId ? ask('update-vehicle-details', { invoiceId, ...transport }) : { success: true }
    },
    isSaved,
    generate: (invoiceId, login) => ask('generate-ewaybill', { invoiceId, ...login }),
    cancel: (invoiceId, how) => ask('cancel-ewaybill', { invoiceId, ...how }),
    file: 'ewaybill_',
  }

  const papers = {
    invoice: {
      url: () => bill.now.registered.einvoicePdfUrl,
      name: () => `einvoice_${bill.now.registered.irn || 'download'}.pdf`,
      called: 'E-Invoice',
      failed: 'Failed to download invoice / e-invoice',
    },
    eway: {
      url: () => bill.now.registered.ewbPdfUrl,
      name: () => `ewaybill_${bill.now.registered.ewbNo || 'download'}.pdf`,
      called: 'E-Way Bill',
      failed: 'Failed to download invoice / e-way bill',
    },
  }
  const download = ({ url, name }: (typeof papers)['eway']) => downloadPaper(url(), name())

  /** Opens the bill's paper, and downloads the portal's PDF. */
  async function downloadBoth(paper: (typeof papers)['eway']) {
    try {
      await ui.busy('Preparing downloads...', readAgain)
      await printWithBalance(bill)
      if (paper.url()) return await download(paper)
      await ui.alert('Invoice opened', `${paper.called} PDF isn't ready yet — use the PDF icon on the ${paper.called} status card in a moment.`, 'info')
    } catch (error) {
      console.error(error)
      await ui.alert('Error', paper.failed, 'error')
    }
  }

  async function ewayMade(reply: SaleEwayMade, distance?: Record<string, unknown>) {
    refresh.hold()
    const { ewbNo = '', ewbDate = '', rawData, pdf_url } = reply
    take(bill.now.savedId, { ewbNo, ewbDate: rawData?.data?.ewayBillDate || ewbDate, ...(pdf_url && { ewbPdfUrl: pdf_url }) })
    void readAgain()
    const told = { 'EWB No': ewbNo, 'Valid Upto': shownTime(reply.validTill ?? ''), ...distance }
    if (await sayMade('E-Way Bill Generated Successfully', told, '📥 Download Invoice + E-Way Bill')) await downloadBoth(papers.eway)
  }

  const eway = ewayFlow(kind, async () => hasEway, ewayMade)
  const id = () => bill.now.savedId ?? 0
  /** Returns `work` as a step after a save: when the step ends, also by a failure, the page goes on to the next bill, for this one is saved. */
  const step = (work: () => Promise<unknown>) => async () => {
    try {
      await work()
    } finally {
      refresh.finish()
    }
  }

  const register = step(async () => {
    if (!(await isSaved()) || !(await mayRegister(true))) return
    const tooLong = whyNotNumbered(bill.now.number, 'bill')
    if (tooLong) return ui.alert('Number too long', tooLong)
    const invoiceId = id()
    const reply = await einvoiceLogin().send(
      'Registering the invoice…',
      ({ username, password }) => ask('generate-irn-whitebooks', { invoiceId, gstUsername: username, gstPassword: password }),
      message => showEwayError(message, { title: 'Error' }),
    )
    if (!reply) return
    refresh.hold()
    const { irn = '', ackNo = '', ackDate = '', einvoiceNo, pdf_url: einvoicePdfUrl = '' } = reply
    take(invoiceId, { irn, ackNo, ackDate, einvoicePdfUrl })
    void readAgain()
    const told = { IRN: irn, 'Ack No': ackNo, 'E-Invoice No': einvoiceNo }
    if (await sayMade('E-Invoice Generated Successfully', told, '📥 Download Invoice + E-Invoice')) await downloadBoth(papers.invoice)
  })

  /** Makes the e-way bill of an e-invoice. The portal has the invoice already, so the form only asks for the transport. */
  const byIrn = step(async () => {
    if (!(await isSaved())) return
    const modal = formOf(
      'ewbGenModal',
      'E-Way Bill of the e-invoice',
      ['ewbGenerateBtn', 'Generate'],
      html`${box('ewbGenVehicle', 'Vehicle No')}${box('ewbGenDistance', 'Distance (KM)', html`inputmode="decimal"`)}
        ${box('ewbGenTransId', 'Transporter ID')}${box('ewbGenTransName', 'Transporter')}
        <label for="ewbGenType">Vehicle Type</label><select class="form-select" id="ewbGenType"><option value="R">Regular</option><option value="O">Over Dimensional Cargo</option></select>`,
    )
    const { vehicle_no, distance, vehicleType, driver_name } = bill.now.transport
    const filled = { ewbGenVehicle: vehicle_no, ewbGenDistance: distance, ewbGenTransId: '', ewbGenTransName: driver_name, ewbGenType: vehicleType || 'R' }
    for (const [box, value] of Object.entries(filled)) the<HTMLInputElement>(`#${box}`).value = value
    let done: SaleEwayMade | undefined
    const invoiceId = id()
    const send = once(async () => {
      const way = { transMode: '1', transId: typed('ewbGenTransId'), transName: typed('ewbGenTransName'), transDocNo: '' }
      const vehicle = { distance: typed('ewbGenDistance'), vehNo: vehicleNumber(typed('ewbGenVehicle')), vehType: typed('ewbGenType') }
      const reply = await ui.busy('Generating the E-Way Bill…', () => ask('generate-ewaybill-by-irn', { invoiceId, ...way, ...vehicle }))
      if (!reply.success) return showEwayError(reply.message)
      done = reply
      closeModal(modal)
    })
    the('#ewbGenerateBtn').onclick = () => void send()
    await openModal(modal)
    if (done) await ewayMade(done, { Distance: `${done.distance ?? ''} KM` })
  })

  async function enterIrn() {
    if (!(await isSaved())) return
    const file = (id: string, label: string, accept: string) =>
      html`<label for="${id}">${label}</label><input class="form-control" type="file" id="${id}" accept="${accept}">`
    const modal = formOf(
      'einvoiceModal',
      'E-invoice made elsewhere',
      ['saveEinvoiceBtn', 'Save'],
      html`${box('einvIrn', 'IRN')}${box('einvAckNo', 'Ack No')}${box('einvAckDate', 'Ack Date', html`placeholder="2026-05-09 14:30"`)}
        ${file('einvPdf', 'E-invoice PDF', 'application/pdf')}${file('einvQr', 'QR picture', 'image/*')}`,
    )
    for (const input of modal.querySelectorAll('input')) input.value = ''
    const chosen = async (id: string) => {
      const [picked] = the<HTMLInputElement>(`#${id}`).files!
      return picked ? dataUrl(picked) : ''
    }
    const invoiceId = id()
    const save = once(async () => {
      const [pdf, qr] = [await chosen('einvPdf'), await chosen('einvQr')]
      const given = { irn: typed('einvIrn'), ack_no: typed('einvAckNo'), ack_date: typed('einvAckDate'), pdf, qr, invoiceId }
      const { success, message } = await ui.busy('Saving…', () => ask('save-einvoice-details', given))
      if (!success) return ui.alert('Not Saved', message || 'The e-invoice could not be saved.', 'error')
      closeModal(modal)
      ui.toast('Saved', 'success', 'E-Invoice updated successfully')
      await readAgain()
    })
    the('#saveEinvoiceBtn').onclick = () => void save()
    await openModal(modal)
  }

  return {
    openVehicle: step(() => eway.openVehicle(id())),
    generate: step(async () => (await isSaved()) && (await eway.generate(id()))),
    register,
    byIrn,
    enterIrn,
    async cancel() {
      if (await eway.cancel(id())) await readAgain()
    },
    downloadInvoicePaper: () => download(papers.invoice),
    downloadEwayPaper: () => download(papers.eway),
  }
}

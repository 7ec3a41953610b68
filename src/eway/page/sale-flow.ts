// What the buttons of a sales bill do at the tax office: transport, e-way bill with or without an IRN, and the e-invoice, made here or elsewhere.
import type { SaleBill } from '../../billing/page/sale.ts'
import { ewayBegins, type Registered, shipTo } from '../../billing/rules/sales-invoice.ts'
import { registeredAs } from '../../billing/rules/saved-sale.ts'
import { printWithBalance } from '../../print/page/open-bill.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Refresh } from '../../trade/page/next-bill.ts'
import type { SaleEwayMade } from '../operations.ts'
import { allCombinations } from '../rules/combinations.ts'
import { type EwayData, shownTime, whyNotNumbered } from '../rules/documents.ts'
import { transportOf, wayOfBill } from '../rules/transport.ts'
import { enterEinvoice, makeEwayByIrn } from './einvoice-forms.ts'
import { downloadPaper, ewayFlow, goesAsSaved, sayMade } from './flow.ts'
import type { EwayKind } from './kinds.ts'
import { mayRegister, type PortalLoginPopup, portalLoginPopup } from './portal-login.ts'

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

/** A sales bill as a document with an e-way bill. `isSaved` tells the user when the bill must be saved first. */
function kindOf(bill: SaleBill, isSaved: () => Promise<boolean>): EwayKind {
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
  return {
    prefix: '',
    remade: 'bill',
    rules: { isBill: true, combinations: allCombinations, starts: () => ewayBegins(!bill.pricing().untaxed) },
    read: async () => ({ success: true, data: data() }),
    unread: '',
    missing: 'Please fill Vehicle No, Transport Type, and Distance',
    async saveWay(invoiceId, details, stateName) {
      const { shippingStateCode, shippingState, dispatchStateCode, dispatchState } = bill.now.transport
      const known = new Map([
        [Number(dispatchStateCode), dispatchState],
        [Number(shippingStateCode), shippingState],
      ])
      const transport = transportOf(details, code => stateName(code) || known.get(Number(code)) || '') // the list of states may not have been read
      bill.change({ transport })
      return invoiceId ? ask('update-vehicle-details', { invoiceId, ...transport }) : { success: true }
    },
    isSaved,
    generate: (invoiceId, login) => ask('generate-ewaybill', { invoiceId, ...login }),
    cancel: (invoiceId, how) => ask('cancel-ewaybill', { invoiceId, ...how }),
    file: 'ewaybill_',
    tag: '[EWB]',
  }
}

interface Paper {
  url: () => string
  name: () => string
  /** What users call it. */
  called: string
  /** The message when it can't be downloaded. */
  failed: string
}
/** The portals' PDFs of a sales bill. */
const papersOf = (bill: SaleBill): Record<'invoice' | 'eway', Paper> => ({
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
})

/**
 * Returns the functions behind a sales bill's buttons for transport, e-way bill and e-invoice. Where the bill must be saved first, the user is told. `hasEway`:
 * the company makes e-way bills. `refresh.finish` runs after transport, e-way bill and e-invoice.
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

  const papers = papersOf(bill)
  const download = ({ url, name }: Paper) => downloadPaper(url(), name())

  /** Opens the bill's paper, and downloads the portal's PDF. */
  async function downloadBoth(paper: Paper) {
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

  const kind = kindOf(bill, isSaved)
  const saveWay: EwayKind['saveWay'] = async (...way) => {
    const answer = await kind.saveWay(...way)
    if (answer.success) await readAgain() // another PC may have registered the bill meanwhile
    return answer
  }
  const eway = ewayFlow({ ...kind, saveWay }, async () => hasEway, ewayMade)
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
    if (!(await goesAsSaved())) return
    const invoiceId = id()
    const reply = await einvoiceLogin().send(
      'Registering the invoice…',
      ({ username, password }) => ask('generate-irn-whitebooks', { invoiceId, gstUsername: username, gstPassword: password }),
      message => ui.alert('Error', message || 'Something went wrong. Please try again.', 'error'),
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
    const done = await makeEwayByIrn(id(), bill.now.transport)
    if (!done) return
    bill.change({ transport: done.typed })
    await ask('update-vehicle-details', { invoiceId: id(), ...done.typed }) // so that the saved bill names the vehicle, too
    await ewayMade(done.made, { Distance: `${done.made.distance ?? ''} KM` })
  })

  async function enterIrn() {
    if (await enterEinvoice(bill.now.savedId)) await readAgain()
  }

  return {
    openVehicle: step(() => eway.openVehicle(id())),
    generate: step(async () => (await isSaved()) && (await eway.generate(id(), { waits: true }))),
    register,
    byIrn,
    enterIrn,
    async cancel() {
      if (await eway.cancel(id())) await readAgain()
    },
    downloadInvoicePaper: () => download(papers.invoice),
    downloadEwayPaper: () => download(papers.eway),
    /** Reads the numbers again that the portals gave the saved bill. */
    readAgain,
    /** Opens the bill's paper, and downloads the PDF of its e-invoice or e-way bill. */
    downloadBoth: (paper: 'invoice' | 'eway') => downloadBoth(papers[paper]),
  }
}

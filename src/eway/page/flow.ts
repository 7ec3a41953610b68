// The steps from a saved document to its e-way bill: transport, login, the portal's reply, the PDF; and how the e-way bill is cancelled.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { isUnsaved } from '../../toolkit/page/unsaved.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import type { EwayMade } from '../operations.ts'
import { type EwayData, shownTime, whyNotAddressed, whyNotNumbered } from '../rules/documents.ts'
import { missingDetails } from '../rules/transport.ts'
import { hasPortals } from './documents.ts'
import { type EwayKind, idIn } from './kinds.ts'
import { hasGstin, type Login, mayRegister, type PortalLoginPopup, portalLoginPopup } from './portal-login.ts'
import { showEwayError } from './refused.ts'
import { type VehiclePopup, vehiclePopup } from './vehicle-popup.ts'

const reasons = { 1: 'Duplicate', 2: 'Order Cancelled', 3: 'Data Entry mistake', 4: 'Others' }

export interface FlowEnd extends EwayMade {
  /** The document has had an e-way bill before. */
  already?: boolean
  /** Only the transport was saved. */
  saved?: boolean
}

const notDone: FlowEnd = { success: false }

/** True when all on the page is saved. Else asks the user whether the portals may get the document as it was saved. */
export const goesAsSaved = async () =>
  !isUnsaved() ||
  ui.ask({
    title: 'Send without your changes?',
    text: 'What you have changed on this page is not saved yet. The tax office gets the document as it was last saved.',
    yes: 'Send as saved',
    no: 'Back',
    isFinal: true,
  })

/** Opens a web address in this PC's browser, and nothing else. */
const browse = (url: string) => void (/^https?:/i.test(url) && window.open(url))

/**
 * Saves the PDF at `url` in the Downloads folder, and tells the user so. An e-way bill or e-invoice is also opened; its `filename` tells that it is one. If
 * saving fails, the browser opens the address. Without a `url` the user is told that there is no PDF.
 */
export async function downloadPaper(url: string | undefined, filename: string) {
  if (!url) return ui.alert('Error', 'No PDF available', 'error')
  const open = /^e(waybill|invoice)_/i.test(filename) // add-ons also save other files
  const answer = await ui.busy('Downloading PDF...', () => ask('download-s3-file', { url, filename, open }).catch(() => undefined))
  if (!answer?.success) return browse(url)
  ui.toast(answer.opened ? 'Downloaded & Opened' : 'Downloaded', 'success', `Saved: ${answer.filepath}`, 2000)
}

const lines = (pairs: Record<string, unknown>) =>
  html`${Object.entries(pairs).map(([name, value]) => html`<div class="told-line"><b>${name}</b> : ${value || '-'}</div>`)}`

/**
 * Shows a message with a `title`, and a line for each name and value in `pairs`. `paper`: the label of a button for the PDF. Returns true when the user presses
 * this button.
 */
export async function sayMade(title: string, pairs: Record<string, unknown>, paper: string | undefined) {
  const way = await ui.choose({ title, text: lines(pairs), icon: 'success', yes: 'OK', other: paper, no: '' })
  return way === 'other'
}

/** The pop-ups of each kind of document, made once for a page. */
const made = new Map<string, { vehicle: VehiclePopup; login: PortalLoginPopup; cancelling: PortalLoginPopup }>()
function popups({ prefix }: EwayKind) {
  const id = (name: string) => idIn(prefix, name)
  const missing = 'Please enter E-Way Bill Username and Password'
  const known = made.get(prefix) ?? {
    vehicle: vehiclePopup(prefix),
    login: portalLoginPopup({
      ids: { modal: id('ewayLoginModal'), user: id('ewbUsername'), password: id('ewbPassword'), button: id('generateEwayFinalBtn') },
      kind: 'ewb',
      title: 'E-Way Bill login',
      button: 'Generate',
      missing,
    }),
    cancelling: portalLoginPopup({
      ids: { modal: id('cancelEwayModal'), user: id('cancelEwbUsername'), password: id('cancelEwbPassword'), button: id('cancelEwayFinalBtn') },
      kind: 'ewb',
      title: 'Cancel the E-Way Bill',
      button: 'Cancel the E-Way Bill',
      missing,
      more: html`<label for="${id('cancelRsnCode')}">Reason</label><select class="form-select" id="${id('cancelRsnCode')}">${Object.entries(reasons).map(
        ([code, name]) => html`<option value="${code}">${name}</option>`,
      )}</select><label for="${id('cancelRmrk')}">Remark</label><input class="form-control" id="${id('cancelRmrk')}" autocomplete="off">`,
      faultOfMore: () =>
        the<HTMLInputElement>(`#${id('cancelRmrk')}`).value.trim() ? undefined : { title: 'Please enter a remark', at: `#${id('cancelRmrk')}` },
    }),
  }
  made.set(prefix, known)
  return known
}

const ewbLogin = ({ username, password }: Login) => ({ ewbUsername: username, ewbPassword: password })

export type EwayFlow = ReturnType<typeof ewayFlow>

/**
 * Returns the functions behind the buttons for e-way bills, for one kind of document. `generate` makes the e-way bill, and asks for missing transport.
 * `openVehicle` always asks how the goods travel, and then makes the e-way bill if `isEnabled` returns true. `succeeded` runs after a new e-way bill, in place
 * of the usual message.
 */
export function ewayFlow(kind: EwayKind, isEnabled: () => Promise<boolean>, succeeded?: (reply: EwayMade) => Promise<unknown>) {
  const { rules, file, tag } = kind
  /** Notes an error in the page's console, for whoever helps the user, and returns it. */
  const noted = (message: string) => {
    console.warn(tag, message)
    return message
  }
  /** The message for a refusal without a reason. Sales bills have the general one, which shows for an empty text. */
  const unsaid = (message: string) => (kind.prefix === '' ? '' : message)
  const download = (url: string | undefined, ewbNo: string | undefined) => downloadPaper(url, `${file}${ewbNo || 'download'}.pdf`)

  async function sayGenerated(reply: EwayMade) {
    const isWanted = await sayMade(
      'E-Way Bill Generated Successfully',
      { 'EWB No': reply.ewbNo, 'Valid Upto': reply.validTill },
      reply.ewayPdfUrl && '📥 Download E-Way Bill',
    )
    if (isWanted) await download(reply.ewayPdfUrl, reply.ewbNo)
  }

  async function load(id: number): Promise<EwayData | undefined> {
    const answer = await ui.busy('Please wait...', () => kind.read(id)).catch((error: Error) => ({ success: false, message: error.message, data: undefined }))
    if (answer.success && answer.data) return answer.data
    await ui.alert('Error', noted(answer.message || kind.unread), 'error')
  }

  async function sendOut(id: number): Promise<FlowEnd> {
    if ((kind.isSaved && !(await kind.isSaved())) || !(await goesAsSaved())) return notDone
    const { login } = popups(kind)
    const reply = await login.send(
      'Generating the E-Way Bill…',
      typed => kind.generate(id, ewbLogin(typed)),
      message => showEwayError(noted(message || unsaid('E-Way Bill generation failed'))),
    )
    if (!reply) return notDone
    await (succeeded ?? sayGenerated)(reply)
    return reply
  }

  async function transport(id: number, data: EwayData): Promise<FlowEnd> {
    const isSaved = await popups(kind).vehicle({
      rules,
      data,
      missing: kind.missing,
      save: (details, stateName) => kind.saveWay(id, details, stateName),
    })
    if (!isSaved) return notDone
    const isLast = data.document.eway_bill_no || (kind.remade && whyNotAddressed(data.document, kind.remade)) || !hasPortals
    if (isLast || !(await isEnabled()) || !(await hasGstin())) return { success: true, saved: true }
    return sendOut(id)
  }

  /** Tells the user that the document has an e-way bill already. Resolves when he has read it. */
  function tellMade({ document: { eway_bill_no, eway_valid_till } }: EwayData) {
    const keepsValidity = kind.prefix !== '' // sales bills don't
    return ui.alert(
      'E-Way Bill already generated',
      lines({ 'EWB No': eway_bill_no, ...((keepsValidity || eway_valid_till) && { 'Valid Upto': shownTime(eway_valid_till) }) }),
      'info',
    )
  }

  return {
    /**
     * Asks how the goods travel, and goes on to the e-way bill where one can be made. `isNew`: the document was just saved; if it has an e-way bill, the user
     * only reads so.
     */
    async openVehicle(asked: number, { isNew = false } = {}): Promise<FlowEnd> {
      const data = await load(asked)
      if (!data) return notDone
      if (!isNew || !data.document.eway_bill_no) return transport(data.document.id, data)
      await tellMade(data)
      return notDone
    },
    download,
    /** `waits`: true resolves only after the user has read that the document has an e-way bill already. */
    async generate(asked: number, { waits = false } = {}): Promise<FlowEnd> {
      const data = (await mayRegister()) && (await load(asked))
      if (!data) return notDone
      const { id } = data.document
      if (data.document.eway_bill_no) {
        const isRead = tellMade(data)
        if (waits) await isRead
        return { success: false, already: true }
      }
      const nobodys = kind.remade && whyNotAddressed(data.document, kind.remade)
      if (nobodys) {
        await ui.alert('Whose goods are these?', nobodys)
        return notDone
      }
      const tooLong = kind.remade && whyNotNumbered(data.document.inv_num ?? '', kind.remade)
      if (tooLong) {
        await ui.alert('Number too long', tooLong)
        return notDone
      }
      const missing = missingDetails(rules, data)
      if (missing.length === 0) return sendOut(id)
      await ui.alert('Vehicle Details Required', `Please fill ${missing.join(', ')} before generating E-Way Bill.`, 'warning', 2000)
      return transport(id, data)
    },
    async cancel(id: number): Promise<Accepted | undefined> {
      const { cancelling } = popups(kind)
      const box = (name: string) => document.getElementById(idIn(kind.prefix, name)) as HTMLInputElement
      box('cancelRmrk').value = ''
      let done: Accepted | undefined
      await cancelling.open(async login => {
        const [cancelRsnCode, cancelRmrk] = [box('cancelRsnCode').value, box('cancelRmrk').value.trim()]
        const reply = await ui.busy('Cancelling…', () => kind.cancel(id, { cancelRsnCode, cancelRmrk, ...ewbLogin(login) }))
        if (!reply.success) await showEwayError(noted(reply.message || unsaid('Cancellation failed')), { title: 'E-Way Bill Not Cancelled' })
        else done = reply
        return reply.success
      })
      if (done) ui.toast('E-Way Bill Cancelled', 'success', '', 2000)
      return done
    },
  }
}

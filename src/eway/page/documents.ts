// E-way bills of purchases, stock transfers and delivery challans, for the pages that show them. What is behind the buttons loads with the first press.
import { settingsOf } from '../../core/rules/settings.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { shownTime, type VehicleDetails } from '../rules/documents.ts'
import type { EwayFlow } from './flow.ts'
import { type EwayKind, kinds } from './kinds.ts'
import './eway.css'

/** Without the tax portals a document keeps how its goods travel, and no more. */
export const hasPortals = !lacks('taxPortals')

/** What stands beside the document: what it is called there, and how one is saved first. */
interface Words {
  title: string
  vehicle: Markup
  generate: string
  first: [title: string, text: string]
}

const truck = html`<i class="bi bi-truck"></i>`

export const action = (look: string, icon: string, title: string, id?: string) =>
  html`<button type="button" class="ewb-act ${look}" title="${title}"${id && html` id="${id}"`}><i class="bi ${icon}"></i></button>`

/** Of several drawings of one place, only the latest counts. */
const drawn = new WeakMap<Element, object>()

function documentEway(given: EwayKind, words: Words) {
  const { prefix } = given
  const told = new Set<(details: VehicleDetails, id: number) => void>()
  const kind: EwayKind = {
    ...given,
    async saveWay(id, details, stateName) {
      const answer = await given.saveWay(id, details, stateName)
      if (answer.success) for (const tell of told) tell(details, id)
      return answer
    },
  }
  let enabled: Promise<boolean> | undefined
  /** Asked once for a page. */
  function isEnabled(force = false) {
    if (force || !enabled) enabled = ask('getSettings').then(settings => settingsOf(settings).e_way_bill_enabled)
    return enabled.catch(() => false)
  }
  let loaded: Promise<EwayFlow> | undefined
  const flow = () => (loaded ??= import('./flow.ts').then(({ ewayFlow }) => ewayFlow(kind, isEnabled)))
  /** One thing at a time: a second press is answered with nothing. */
  const run = once(<T>(act: (flow: EwayFlow) => Promise<T>) => flow().then(act)) as <T>(act: (flow: EwayFlow) => Promise<T>) => Promise<T | undefined>

  const own = {
    isEnabled,
    /** For a page that keeps something of the transport itself. */
    whenSaved(tell: (details: VehicleDetails, id: number) => void) {
      told.add(tell)
      atEnd(() => told.delete(tell))
    },
    openVehicle: (id: number, how?: { isNew: boolean }) => run(flow => flow.openVehicle(id, how)),
    generate: (id: number) => run(flow => flow.generate(id)),
    cancel: (id: number) => run(flow => flow.cancel(id)),
    download: (url: string | undefined, ewbNo: string | undefined) => run(flow => flow.download(url, ewbNo)),

    /** What the document has got, or what it can get. */
    async renderStatus(container: HTMLElement | null | undefined, id?: number | null) {
      if (!container) return
      const turn = {}
      drawn.set(container, turn)
      const isLate = () => drawn.get(container) !== turn
      const isOn = await isEnabled()
      if (!isOn && !isLate()) container.replaceChildren()
      if (!isOn || isLate()) return
      const answer = id ? await kind.read(id).catch(() => undefined) : undefined
      if (isLate()) return
      const document = answer?.data?.document
      if (id && !document) return container.replaceChildren()
      const again = () => own.renderStatus(container, id)
      const press = (look: string, act: () => unknown) => container.querySelector(`.${prefix}-${look}`)?.addEventListener('click', () => void act())
      if (!document?.eway_bill_no) {
        container.innerHTML =
          html`<div class="ewb-actions"><button type="button" class="btn btn-quiet ${prefix}-veh-btn">${words.vehicle}</button>${hasPortals && html`<button type="button" class="btn btn-quiet ${prefix}-ewb-btn">${words.generate}</button>`}</div>`.text
        const first = () => ui.alert(...words.first)
        press('veh-btn', id ? () => own.openVehicle(id).finally(again) : first)
        press('ewb-btn', id ? () => own.generate(id).finally(again) : first)
        return
      }
      const { eway_bill_no, eway_valid_till, eway_pdf } = document
      container.innerHTML =
        html`<div class="ewb-status"><span class="ewb-ic">${truck}</span><span class="ewb-title">${words.title}</span><span class="ewb-sep"></span>
        <span class="ewb-lbl">No</span><span class="ewb-val">${eway_bill_no}</span><span class="ewb-sep"></span><span class="ewb-lbl">Valid Till</span><span class="ewb-val">${shownTime(eway_valid_till)}</span>
        <span class="ewb-acts">${eway_pdf && action(`pdf ${prefix}-ewb-pdf`, 'bi-file-earmark-pdf', 'Download E-Way Bill PDF')}${hasPortals && action(`cancel ${prefix}-ewb-cancel`, 'bi-x-circle', 'Cancel E-Way Bill')}</span></div>`.text
      press('ewb-pdf', () => own.download(eway_pdf, eway_bill_no))
      press('ewb-cancel', async () => (await own.cancel(id!))?.success && again())
    },
  }
  return own
}

export const PurchaseEway = documentEway(kinds.purchase, {
  title: 'E-Way Bill',
  vehicle: html`${truck} Vehicle Details`,
  generate: '🚚 E-Way',
  first: ['Generate Purchase First', 'Please click "Generate Purchase Entry" first, then create the E-Way Bill.'],
})
export const StockTransferEway = documentEway(kinds.transfer, {
  title: 'E-Way Bill',
  vehicle: html`${truck} Vehicle Details`,
  generate: '🚚 E-Way',
  first: ['', ''],
})
export const DcEway = documentEway(kinds.challan, {
  title: 'DC E-Way Bill',
  vehicle: html`DC Vehicle`,
  generate: '🚚 DC E-Way',
  first: ['Generate DC First', 'Please click "Generate DC" first, then create the E-Way Bill.'],
})

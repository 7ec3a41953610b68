// Buttons and status of e-way bills, for the pages of purchases, stock transfers and delivery challans. The steps behind the buttons load with the first press.
import { settingsOf } from '../../core/rules/settings.ts'
import { must } from '../../toolkit/page/ask.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import { onceForEach } from '../../toolkit/page/once.ts'
import { withoutKeys } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import { shownTime, type VehicleDetails } from '../rules/documents.ts'
import type { EwayFlow } from './flow.ts'
import { type EwayKind, kinds } from './kinds.ts'
import './eway.css'

/** False where the tax portals can't be reached: then a document keeps how its goods travel, and gets no e-way bill. */
export const hasPortals = !lacks('taxPortals')

/** The texts beside a document: title, buttons, and what the user must do first while the document isn't saved. */
interface Words {
  title: string
  vehicle: Markup
  generate: string
  first: [title: string, text: string]
}

const truck = html`<i class="bi bi-truck"></i>`

/** Returns a small button that shows only an icon. `look` has further classes. */
export const action = (look: string, icon: string, title: string, id?: string) =>
  html`<button type="button" class="ewb-act ${look}" title="${title}"${id && html` id="${id}"`}><i class="bi ${icon}"></i></button>`

/** The latest drawing of each place, with its document's id: an earlier drawing that is still waiting for its answer draws nothing. */
const drawn = new WeakMap<Element, { id?: number | null }>()

const listeners = new Set<(details: VehicleDetails, id: number) => void>()
/** Calls `tell` whenever the transport of a document is saved here, for a page that shows some of it. */
export function whenTransportSaved(tell: (details: VehicleDetails, id: number) => void) {
  listeners.add(tell)
  atEnd(() => listeners.delete(tell))
}

function documentEway(given: EwayKind, words: Words) {
  const { prefix } = given
  const kind: EwayKind = {
    ...given,
    async saveWay(id, details, stateName) {
      const answer = await given.saveWay(id, details, stateName)
      if (answer.success) for (const tell of listeners) tell(details, id)
      return answer
    },
  }
  let enabled: Promise<boolean> | undefined
  /** True when the company makes e-way bills. Asks once for a page; `force` asks again. */
  function isEnabled(force = false) {
    if (force || !enabled) enabled = must('getSettings').then(settings => settingsOf(settings).e_way_bill_enabled)
    return enabled.catch(() => {
      enabled = undefined // the next call asks again
      return false
    })
  }
  let loaded: Promise<EwayFlow> | undefined
  const flow = () => (loaded ??= withoutKeys(import('./flow.ts').then(({ ewayFlow }) => ewayFlow(kind, isEnabled))))
  const inOrder = inTurn()
  /** Returns `act` as a function that works for one document after the other. A second press for the same one gets the answer of the first. */
  const inFlow = <How, T>(act: (flow: EwayFlow, id: number, how?: How) => Promise<T>) => {
    const run = onceForEach(
      ({ id }: { id: number; how?: How }) => id,
      ({ id, how }) => inOrder(() => flow().then(flow => act(flow, id, how))),
    )
    return (id: number, how?: How) => run({ id, how })
  }
  /** Downloads files side by side, also while an e-way bill is being made. A second press for the same file waits for the first. */
  const download = onceForEach(
    ({ url }) => url,
    ({ url, ewbNo }: { url: string | undefined; ewbNo: string | undefined }) => flow().then(flow => flow.download(url, ewbNo)),
  )

  const own = {
    isEnabled,
    openVehicle: inFlow((flow, id, how?: { isNew: boolean }) => flow.openVehicle(id, how)),
    generate: inFlow((flow, id, how?: { waits: boolean }) => flow.generate(id, how)),
    cancel: inFlow((flow, id) => flow.cancel(id)),
    download: (url: string | undefined, ewbNo: string | undefined) => download({ url, ewbNo }),

    /** Draws the document's e-way bill into `container`, or the buttons that make one. Without an `id` the buttons ask the user to save first. */
    async renderStatus(container: HTMLElement | null | undefined, id?: number | null) {
      if (!container) return
      const turn = { id }
      if (drawn.get(container)?.id !== id) container.replaceChildren() // its buttons are for another document
      drawn.set(container, turn)
      const isLate = () => drawn.get(container) !== turn
      const isOn = await isEnabled()
      if (!isOn && !isLate()) container.replaceChildren()
      if (!isOn || isLate()) return
      const answer = id ? await kind.read(id).catch(() => undefined) : undefined
      if (isLate()) return
      const document = answer?.data?.document
      if (id && !document) return container.replaceChildren()
      // The cursor stays in its box, where the user goes on after a button. The e-way bill's number can still be selected.
      container.onmousedown = event => (event.target as Element).closest('button') && event.preventDefault()
      let isHere = false // the cursor, when a button is pressed by key: that button is drawn anew
      const again = async () => {
        await own.renderStatus(container, id)
        if (isHere) container.querySelector('button')?.focus()
      }
      const press = (look: string, act: () => unknown) =>
        container.querySelector(`.${prefix}-${look}`)?.addEventListener('click', ({ currentTarget }) => {
          isHere = (currentTarget as Element).matches(':focus')
          void act()
        })
      if (!document?.eway_bill_no) {
        container.innerHTML =
          html`<div class="ewb-actions"><button type="button" class="btn btn-quiet ${prefix}-veh-btn">${words.vehicle}</button>${hasPortals && html`<button type="button" class="btn btn-primary ${prefix}-ewb-btn">${words.generate}</button>`}</div>`.text
        const first = () => ui.alert(...words.first)
        press('veh-btn', id ? () => own.openVehicle(id).finally(again) : first)
        press('ewb-btn', id ? () => own.generate(id, { waits: true }).finally(again) : first)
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
  vehicle: html`${truck} DC Vehicle`,
  generate: '🚚 DC E-Way',
  first: ['Generate DC First', 'Please click "Generate DC" first, then create the E-Way Bill.'],
})

// The switch to estimates (bills without GST, with numbers of their own), and the banner that shows it.
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type OrderLine, withOrderTax, withProductTax } from '../rules/order-lines.ts'
import { numberShown } from './number-preview.ts'
import type { SaleBill } from './sale.ts'

/** How many milliseconds the notice of the switch stays. */
const NOTICE_MS = 2200

/** Takes the GST off the lines of a sales order, or puts it back. Other lines keep what they have. */
function applyMode(bill: SaleBill) {
  const lines: OrderLine[] = bill.now.lines
  if (lines.some(line => line.__soGst)) bill.change({ lines: lines.map(line => withOrderTax(line, bill.now.estimate, bill.pricing())) })
}

/**
 * Makes the bill an estimate, or an ordinary bill again. In an ordinary bill, all lines have GST. In an estimate, lines from a sales order lose theirs, and so do
 * those that were added to the estimate before.
 */
export function setEstimate(bill: SaleBill, estimate: boolean) {
  bill.change({ estimate })
  applyMode(bill)
  const { products } = bill.catalogue
  // A product may have the same id as a fixed asset.
  const productOf = (line: OrderLine) => products.find(({ id, block_id }) => id === line.id && Boolean(block_id) === Boolean(line.block_id))
  bill.change({ lines: bill.now.lines.map(line => withProductTax(line, estimate, productOf(line), bill.pricing())) })
}

/** Lets the user switch by Alt+Q between estimate and ordinary bill, and shows a badge on estimates. */
export function showEstimateMode(bill: SaleBill) {
  the('#gstPriceModeMount').insertAdjacentHTML('afterend', html`<span class="badge-soft warn" id="estimateModeBanner" hidden>New lines: no GST</span>`.text)
  const banner = the('#estimateModeBanner')
  bill.whenChanged(({ estimate }) => void (banner.hidden = !estimate))
  // An add-on may have set this variable before the page was there. Once a bill is published, the variable has a getter, and no value of its own.
  if (Object.getOwnPropertyDescriptor(window, '__estimateMode')?.value === true) bill.change({ estimate: true })

  function toggleEstimateMode() {
    bill.markUnsaved()
    setEstimate(bill, !bill.now.estimate)
    const name = bill.now.estimate ? 'Estimated Mode' : 'Normal Mode'
    ui.stepOn() // the notice of the other mode goes
    ui.toast(name, 'info', `${name} — Active.`, NOTICE_MS)
    const toProduct = () => the(bill.view.product).focus() // a barcode that is scanned now belongs there
    toProduct()
    setTimeout(() => document.activeElement === document.body && toProduct(), NOTICE_MS)
  }

  addKeys([
    {
      key: 'Alt+Q',
      label: 'Estimate',
      says: 'A bill without GST, or with it again',
      group: 'This bill',
      when: () => !topModal() && bill.now.opened !== 'challan',
      act: toggleEstimateMode,
    },
  ])
  publish({
    async toggleEstimateMode() {
      toggleEstimateMode()
      await numberShown() // whoever called it may go on with the new number
    },
    applyEstimateModeToSoLines: () => applyMode(bill),
  })
}

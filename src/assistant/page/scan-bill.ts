// Fills a purchase from the supplier's bill: it is read, checked by the user, and put onto the page. The user saves it.
import type { Party, Product } from '../../masters/operations.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { fileBox } from '../../toolkit/page/file-box.ts'
import { inPieces } from '../../toolkit/page/in-pieces.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { fillBill, kinds } from '../../trade/page/fill-bill.ts'
import type { Opened } from '../../trade/page/trade-page.ts'
import type { Paper } from '../operations.ts'
import { findProducts, findSupplier, linesToFill, type Review, shelfOf } from '../rules/review.ts'
import type { ScannedBill } from '../rules/scans.ts'
import { bytesOf, photographOf } from './paper.ts'
import { reviewBill, type TickedHead } from './scan-review.ts'
import { showScanning } from './scanning.ts'

const LONGEST_SIDE = 2000

/** Tells the user that the bill wasn't read or the purchase wasn't filled, and why. */
export const failed = (message = '') => ui.alert('AI Scan failed', message || 'Please try again.', 'error')

/** Returns the attached bill as it is sent: a photograph no larger than needed, a PDF as it is. */
async function toSend(url: string): Promise<Paper> {
  const file = await (await fetch(url)).blob()
  if (file.type === 'application/pdf') return { bytes: await bytesOf(file), type: file.type, filename: fileBox.file()?.name ?? 'Invoice.pdf' }
  return photographOf(file, LONGEST_SIDE)
}

/** Has the bill read. A PDF that was chosen on this PC is read from the disk by the host. */
async function read(url: string) {
  const file = fileBox.file()
  if (file && /^data:application\/pdf/i.test(url)) {
    publish({ nivraDropped: [file] })
    const answer = await ask('scanPurchaseInvoice', { type: 'application/pdf', filename: file.name })
    if (answer.success || !answer.unseen) return answer
  }
  return ask('scanPurchaseInvoice', await toSend(url))
}

/** Returns the products that can be bought. If there are none, they are read again: the page may have failed to load them. */
async function productsOf(bill: Opened['bill']) {
  const look = () => bill.catalogue.products
  const products = await bill.lookUp(look)
  return products.length > 0 ? products : bill.lookAgain(look)
}

/**
 * Has the attached supplier's bill read, lets the user check the result, and fills the purchase with it. If no bill is attached, asks for one. Ends as soon as
 * another bill is attached.
 */
export async function scanBill(opened: Opened) {
  const { bill } = opened
  const url = fileBox.value()
  if (!/^data:(image\/(jpe?g|png|webp)|application\/pdf)/i.test(url)) {
    const text = "Upload the supplier's invoice as a JPG image or PDF, then click AI Scan."
    if (await ui.ask({ title: 'Upload invoice first', text, yes: 'Choose file', no: 'Cancel', icon: 'info' })) fileBox.choose()
    return
  }
  const replaced = new Promise<undefined>(done => fileBox.whenChosen(() => done(undefined)))
  const ready = await ask('scanReady')
  if (!ready.success) return failed(ready.message)

  const isAsset = bill.now.salesType === 1
  const view = showScanning(url, fileBox.file()?.name)
  const ended = Promise.race([view.cancelled, replaced])
  let review: Review
  try {
    const reading = read(url)
    const shelf = isAsset ? undefined : productsOf(bill).then(products => inPieces(shelfOf(products))) // while the service reads
    const answer = await Promise.race([reading, ended])
    if (!answer) return
    if (!answer.success) {
      await view.close()
      return failed(answer.message)
    }
    const { data } = answer
    const shown = view.finish()
    const lines = await linesOf(data, await shelf) // the suppliers come with the products
    review = { data, isAsset, ...(await inPieces(findSupplier(bill.catalogue.customers, data.supplier))), lines }
    if (!(await Promise.race([ended, shown]))) return
  } finally {
    await view.close()
  }
  const finish = await reviewBill(opened, review, head => fill(opened, review, head))
  finish?.()
}

const linesOf = async ({ items }: ScannedBill, shelf: Parameters<typeof findProducts>[0] | undefined): Promise<Review['lines']> =>
  shelf
    ? inPieces(findProducts(shelf, items))
    : items.map(it => ({ it, candidates: [], product: undefined, how: '', qty: it.qty, rate: it.rate, isOnPurchase: false }))

const among = <Row extends Party | Product>(rows: readonly Row[], wanted: Row | undefined) => wanted && rows.find(({ id }) => id === wanted.id)

/**
 * Puts the checked bill onto the page. An unticked number or date stays as it is there. Returns a function that enters the date and tells the user: call it once
 * the review has closed.
 */
async function fill({ bill }: Opened, review: Review, { number, date }: TickedHead): Promise<() => void> {
  if (bill.isSaving || bill.isClosed) return () => ui.toast('Not filled', 'warning', 'The purchase is being saved.')
  let added = 0
  await fillBill(bill, kinds.scannedBill, {
    find: ({ customers }) => ({ party: among(customers, review.supplier), isWhole: true }),
    content() {
      const { products } = bill.catalogue
      const lines = linesToFill(
        { ...review, lines: review.lines.map(line => ({ ...line, product: among(products, line.product) })) },
        bill.pricing(),
        bill.facts.taxed,
      )
      added = lines.length
      return { lines, changes: number === undefined ? {} : { number } }
    },
  })
  if (number !== undefined) the('#invoiceNo').dispatchEvent(new Event('input', { bubbles: true })) // for add-ons
  return () => {
    if (date) typeDate(date)
    const skipped = review.lines.filter(({ product }) => !product).length
    const left = skipped > 0 && html` <b class="warn">${skipped} skipped</b> — add them manually.`
    ui.toast('Filled from invoice', 'success', html`${added} item(s) added.${left} <br>Please check qty, price and totals before saving.`, 3000)
    focusQuietly(the(bill.view.product))
  }
}

/** Enters the date as a user does, so that the page corrects an impossible one and says so. */
function typeDate(day: string) {
  const box = the<HTMLInputElement>('#invoiceDate')
  if (box.disabled || box.readOnly) return
  focusQuietly(box)
  enterValue(box, day, { __userPick: true })
  box.blur()
}

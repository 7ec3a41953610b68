// The head of the bill: its number and its date, which decides what is in stock.
import { the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Catalogue } from '../operations.ts'
import { asProduct } from '../rules/assets.ts'
import type { Bill } from './bill.ts'
import { follow } from './follow.ts'

export const billHead = ({ words, latestDay, number }: Pick<Bill['side'], 'words' | 'latestDay' | 'number'>) => html`<div class="page-head">
    <h1>${words.title}</h1><span id="gstPriceModeMount"></span>
    <div class="head-boxes"><label for="invoiceNo">Number</label><input class="form-control" id="invoiceNo" autocomplete="off" ${number === 'server' && html`readonly tabindex="-1"`}>
      <label for="invoiceDate">Date</label><input class="form-control" id="invoiceDate" type="date" ${latestDay === 'today' && 'data-until-today'}></div></div>`

export function showHead(bill: Bill) {
  follow(bill, '#invoiceNo', { read: now => now.number, ...(bill.side.number === 'typed' && { type: number => ({ number }) }) })
  follow(bill, '#invoiceDate', { read: now => now.date })
  const box = the<HTMLInputElement>('#invoiceDate')
  bill.whenChanged(({ savedId }) => box.toggleAttribute('data-saved', savedId !== null))
  const settled = () => {
    if (box.value !== bill.now.date) bill.change({ date: box.value })
  }
  // A date that is typed passes through others; it counts when the box is left. A pick counts at once.
  box.addEventListener('change', ({ isTrusted }) => isTrusted || settled())
  box.addEventListener('blur', settled)
}

/** Fixed assets in place of the goods, for the same parties. */
export async function withAssets({ assets }: Bill['side']['catalogue'], day: string, { customers }: Catalogue): Promise<Catalogue> {
  return { customers, products: (await assets!(day)).map(asProduct), batches: [] }
}

/** Who leafs through saved bills stays on each for less, and would wait behind the catalogue of every day he passes. */
const LEAFING_MS = 1000
export const stays = () => new Promise(done => setTimeout(done, LEAFING_MS))

/**
 * Fetches the catalogue: this PC's copy at once, or that of the last bill (`kept`), and the server's own once that is `wanted`, for what is asked
 * behind it waits for seconds. The bill's side says when another one is needed: for a sale, on another date. A saved bill is corrected with that of
 * its own day.
 */
export function openShelves({ catalogue }: Pick<Bill['side'], 'catalogue'>, day: string, wanted: Promise<unknown>, kept?: Catalogue) {
  let isOther = false
  let shown: Bill | undefined
  let deliver: (fresh: Catalogue) => void
  const delivered = new Promise<Catalogue>(done => (deliver = done))
  const isWanted = wanted.then(() => !isOther)
  const first = kept ?? catalogue.first(day, fresh => deliver(fresh), isWanted)
  if (first === kept) void isWanted.then(is => (is ? catalogue.fresh(day).then(deliver, console.error) : undefined))
  else (first as Promise<Catalogue>).catch(() => {}) // heard when the bill is stocked
  /** The goods, for when the bill turns back from fixed assets to them. */
  let goods: { day: string; catalogue: Catalogue } | undefined
  async function stock(bill: Bill) {
    shown = bill
    isOther = bill.now.date !== day
    const reload = latest(async (ask: () => Promise<Catalogue>, isOpening: boolean) => {
      if (isOpening) await stays()
      return ask()
    }, bill.setCatalogue)
    const back = async () => (goods?.day === bill.now.date || !catalogue.hasStock ? goods!.catalogue : catalogue.fresh(bill.now.date))
    bill.whenChanged((now, before) => {
      const isTurned = now.salesType !== before.salesType
      if (isTurned && now.salesType === 1) goods = { day: before.date, catalogue: bill.catalogue }
      const ask = !isTurned ? catalogue.again?.(now, before) : now.salesType === 1 ? () => withAssets(catalogue, now.date, bill.catalogue) : back
      if (!ask) return
      isOther = true
      reload(ask, now.savedId !== before.savedId).catch(error => console.error(error)) // the earlier one stays
    })
    bill.setCatalogue(await first)
    const { customers } = bill.catalogue
    void delivered.then(fresh => {
      const now = bill.catalogue.customers // whoever was entered meanwhile is among them
      if (!isOther) bill.setCatalogue(now === customers ? fresh : { ...fresh, customers: now })
      else if (goods?.day === day) goods.catalogue = fresh
    })
  }
  return {
    stock,
    /** What the next bill begins with; nothing while that of another day or of fixed assets is there. */
    usual: () => (isOther ? undefined : shown?.catalogue),
  }
}

// The head of the bill: its number and its date, which decides what is in stock.
import { the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Catalogue } from '../operations.ts'
import { asProduct } from '../rules/assets.ts'
import type { Bill } from './bill.ts'
import { follow } from './follow.ts'

/** Returns the markup of the page's title and the boxes for number and date. */
export const billHead = ({ words, latestDay, number }: Pick<Bill['side'], 'words' | 'latestDay' | 'number'>) => html`<div class="page-head">
    <h1>${words.title}</h1><span id="gstPriceModeMount"></span>
    <div class="head-boxes"><label for="invoiceNo">Number</label><input class="form-control" id="invoiceNo" autocomplete="off" ${number === 'server' && html`readonly tabindex="-1"`}>
      <label for="invoiceDate">Date</label><input class="form-control" id="invoiceDate" type="date" ${latestDay === 'today' && 'data-until-today'}></div></div>`

/** Keeps the boxes of `billHead` equal to the bill. A typed date changes the bill when the cursor leaves the box. */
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

/** Returns a catalogue whose products are the fixed assets that can be traded on `day`. The customers come from the given catalogue. */
export async function catalogueOfAssets({ assets }: Bill['side']['catalogue'], day: string, { customers }: Catalogue): Promise<Catalogue> {
  return { customers, products: (await assets!(day)).map(asProduct), batches: [] }
}

/** A user who leafs through saved bills looks at each for less than this, and would wait for the catalogue of every day on the way. */
const LEAFING_MS = 1000
/** Resolves after a second, when a user who only leafs through saved bills has gone on to the next. */
export const leafingPause = () => new Promise(done => setTimeout(done, LEAFING_MS))

/**
 * Begins to fetch the catalogue for a new bill. `giveTo` puts `kept` or this PC's copy on the bill. Later, `takeFresh` gets the server's catalogue. The
 * server is asked after `wanted` has resolved. `renew` asks the server once more. `forNext` returns the catalogue if the next bill can use it, else undefined.
 */
export function fetchCatalogue({ catalogue }: Pick<Bill['side'], 'catalogue'>, day: string, wanted: Promise<unknown>, kept?: Catalogue) {
  /** True while the bill needs another catalogue than that of `day`: one of another date, or of fixed assets. */
  let isOther = false
  let shown: Bill | undefined
  /** Puts a catalogue of `day` on the bill once it has come, if the bill still needs that. */
  let take = (_coming: Promise<Catalogue>) => {}
  let deliver: (fresh: Catalogue) => void
  const delivered = new Promise<Catalogue>(done => (deliver = done))
  const isWanted = wanted.then(() => !isOther)
  const first = kept ?? catalogue.first(day, fresh => deliver(fresh), isWanted)
  if (first === kept) void isWanted.then(is => (is ? catalogue.fresh(day).then(deliver, console.error) : undefined))
  else (first as Promise<Catalogue>).catch(() => {}) // heard when a bill gets it
  /** False while fixed assets are on offer. After a turn this changes only once the other catalogue has come. */
  let offersGoods = true
  async function giveTo(bill: Bill, takeFresh = bill.setCatalogue) {
    shown = bill
    isOther = bill.now.date !== day
    /** Puts another catalogue on the bill. `isTurned`: the bill has turned between goods and fixed assets, so that its lines aren't priced again. */
    const reload = latest(
      async (ask: () => Promise<Catalogue>, { isOpening = false, isTurned }: { isOpening?: boolean; isTurned: boolean }) => {
        if (isOpening && !isTurned) await leafingPause() // after a turn, products of the wrong kind would be on offer meanwhile
        return { fresh: await ask(), isTurned }
      },
      ({ fresh, isTurned }) => {
        offersGoods = bill.now.salesType !== 1
        if (isTurned) bill.setCatalogue(fresh)
        else takeFresh(fresh)
      },
    )
    /** Returns the fixed assets; none when they can't be read, for goods must not be offered in their place. The search then asks for them again. */
    async function assets(): Promise<Catalogue> {
      const read = await catalogueOfAssets(catalogue, bill.now.date, bill.catalogue).catch(error => {
        console.error(error)
        return { products: [], batches: [] }
      })
      return { ...read, customers: bill.catalogue.customers } // newer ones may have come meanwhile
    }
    const back = async () => (bill.goods?.day === bill.now.date || !catalogue.hasStock ? bill.goods!.catalogue : catalogue.fresh(bill.now.date))
    bill.whenChanged((now, before) => {
      const isTurned = now.salesType !== before.salesType
      if (isTurned && now.salesType === 1 && offersGoods) bill.goods = { day: before.date, catalogue: bill.catalogue }
      const ask = !isTurned ? catalogue.again?.(now, before) : now.salesType === 1 ? assets : back
      if (!ask) return
      isOther = true
      reload(ask, { isOpening: now.savedId !== before.savedId, isTurned }).catch(error => console.error(error)) // the earlier one stays
    })
    const arrived = await Promise.resolve(first).catch(error => {
      bill.setCatalogue(bill.catalogue) // still empty: a search then asks the server again, and says what it doesn't find
      throw error
    })
    if (bill.goods && bill.now.salesType === 1) {
      bill.goods.catalogue = arrived // the user has turned to fixed assets before the goods came
      await reload(() => catalogueOfAssets(catalogue, bill.now.date, arrived), { isTurned: true })
    } else bill.setCatalogue(arrived)
    take = coming => {
      const { customers } = bill.catalogue
      coming.then(fresh => {
        const now = bill.catalogue.customers // whoever was entered meanwhile is among them
        const renewed = now === customers ? fresh : { ...fresh, customers: now }
        if (!isOther) return takeFresh(renewed)
        if (bill.goods?.day !== day) return
        bill.goods.catalogue = renewed
        if (bill.now.salesType === 1) takeFresh({ ...bill.catalogue, customers: renewed.customers })
        else if (bill.now.date === day) takeFresh(renewed) // the bill has turned to fixed assets and back
      }, console.error)
    }
    take(delivered)
  }
  return {
    giveTo,
    renew() {
      const { date, salesType } = shown!.now
      if (salesType === 1) return
      day = date // after midnight it is another one
      isOther = false
      take(catalogue.fresh(day))
    },
    /** Returns the catalogue for the next bill; undefined while the page has that of another day, or fixed assets. */
    forNext: () => (isOther || day !== today(new Date()) ? undefined : shown?.catalogue),
  }
}

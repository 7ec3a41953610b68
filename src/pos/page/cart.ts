// The order beside the tiles, with its lines and its note. It shows and changes the bill of the page, which also works out all figures.
import type { SaleBill } from '../../billing/page/sale.ts'
import { comeFrom, isStill } from '../../toolkit/page/come-from.ts'
import { takeTyped } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, roundMoney, roundQuantity } from '../../toolkit/rules/inr.ts'
import { follow } from '../../trade/page/follow.ts'
import { serials } from '../../trade/page/line-columns.ts'
import { areaExtra } from '../../trade/rules/area-price.ts'
import { isComplete } from '../../trade/rules/bill-state.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { extraText } from '../rules/tables.ts'
import { cartSums } from './cart-sums.ts'
import { typeAlso } from './type-also.ts'

const priceTitle = (line: BillingItem) => {
  const extra = areaExtra(line)
  return `${extra > 0 ? `Floor price (${extraText(extra)}) — ` : ''}Click to change the price`
}
/** What tells a line from others of the same product. */
const second = (line: BillingItem) => [line.batch_no && `batch ${line.batch_no}`, serials(line)].filter(Boolean).join(' · ')
const keyOf = ({ id, batch_id }: BillingItem) => `${id}|${batch_id ?? ''}`

/** `place`: the line's place on the bill. `price`: per piece, as the user types it. */
const cartRow = (line: BillingItem, place: number, price: number): KeptRow => [
  keyOf(line),
  html`<tr data-place="${place}"><td class="amount muted"><span>${place + 1}</span><button type="button" class="icon-row given remove" title="Remove" tabindex="-1"><i class="bi bi-x-lg"></i></button></td>
      <td class="wide" title="${line.prod_name}">${line.prod_name}${second(line) && html`<span class="second">${second(line)}</span>`}</td>
      <td class="pieces"><button type="button" data-by="-1" aria-label="Less" tabindex="-1">−</button><input inputmode="decimal" data-cell="qty" value="${line.qty}" aria-label="Qty" autocomplete="off"
        ><button type="button" data-by="1" aria-label="More" tabindex="-1">+</button></td>
      <td class="amount"><input class="cell${areaExtra(line) > 0 && ' of-area'}" inputmode="decimal" data-cell="price" data-allow-blank value="${price.toFixed(2)}" title="${priceTitle(line)}" aria-label="Price" autocomplete="off"></td>
      <td class="amount"><b>${money(Math.max(line.qty * line.prod_price - line.productDiscount, 0))}</b></td></tr>`,
]

function drawButtons(now: SaleBill['now']) {
  const { savedId, origins, lines } = now
  the<HTMLButtonElement>('#posClearAll').disabled = lines.length === 0
  the<HTMLButtonElement>('#posHoldBtn').disabled = savedId !== null || (lines.length === 0 && !origins.heldOrder)
  const generate = the('#posGenerateBtn')
  generate.classList.toggle('waits', !isComplete(now))
  the('span', generate).textContent = the('#generateInvoiceBtn span').textContent
}

/** Plays the animation in which these table rows disappear. The caller then removes their lines from the bill. */
export async function slideOut(rows: Iterable<Element>) {
  if (isStill.matches) return
  for (const row of rows) row.classList.add('leaves')
  await new Promise(done => setTimeout(done, 180))
}

export type Cart = ReturnType<typeof showCart>

/**
 * Draws the order beside the tiles, where the user changes lines and discount. `rows()` returns its table rows. `discountPercent` is the discount, if it was
 * typed in percent. `toSearch` moves the cursor to the product search.
 */
export function showCart(bill: SaleBill, { toSearch }: { toSearch: () => unknown }) {
  const scroll = the('.order-lines')
  const body = the('tbody', scroll)
  const rows = keptRows(body)
  const sums = cartSums(bill, () => drawSoon())
  const priceCell = () => (bill.pricing().mrpPricing ? 'mrp' : 'prod_price')
  const first = bill.now.lines
  let drawn: readonly BillingItem[] = []
  let isDrawn = false
  let current: string | undefined

  function drawLines() {
    const { lines } = bill.now
    if (isDrawn) return
    isDrawn = true
    const before = new Map(drawn.map(line => [keyOf(line), line]))
    const changed = lines.findLast(line => before.get(keyOf(line)) !== line)
    const hadCursor = body.contains(document.activeElement)
    rows.show(lines.map((line, place) => cartRow(line, place, line[priceCell()])))
    drawn = [...lines] // add-ons change the bill's own list
    if (hadCursor && !body.contains(document.activeElement)) toSearch() // its line is gone
    the('.empty-order', scroll).hidden = lines.length > 0
    for (const [place, line] of lines.entries()) if (!before.has(keyOf(line)) && !first.includes(line)) comeFrom(body.children[place]!, { translate: '12px' })
    const [count, says] = [the('#posCount'), counted(lines.length, 'item')]
    if (count.textContent !== says) comeFrom(count, { scale: 1.15 })
    count.textContent = says
    if (changed) point(keyOf(changed))
  }
  /** Marks a line, which shows its buttons, and scrolls to it. Without a key: the line that was touched last. */
  function point(key = current) {
    current = key
    body.querySelector('.current')?.classList.remove('current')
    const element = body.children[drawn.findIndex(line => keyOf(line) === key)]
    element?.classList.add('current')
    requestAnimationFrame(() => element?.scrollIntoView({ block: 'nearest', behavior: 'instant' })) // in the next frame, so that the page is laid out only once
  }

  let isWaiting = false
  function draw() {
    isWaiting = false
    drawLines()
    sums.draw()
    drawButtons(bill.now)
  }
  /** Draws the order once for all changes of a tap. */
  const drawSoon = () => {
    if (!isWaiting) queueMicrotask(draw)
    isWaiting = true
  }
  bill.whenChanged((now, before) => {
    isDrawn &&= now.lines === before.lines
    drawSoon()
  })
  drawSoon()

  const placeOf = (element: Element) => Number(element.closest<HTMLElement>('[data-place]')!.dataset.place)

  let leaving: Promise<unknown> | undefined
  bill.late.on(async () => void (await leaving)) // nobody pays for a dish that slides out
  /** Slides these rows out. `takeOff` then removes their lines from the bill, and a save waits for that. */
  const leave = (rows: Iterable<Element>, takeOff: () => unknown) => (leaving = slideOut(rows).then(takeOff))

  const remove = once(async (place: number) => {
    const line = bill.now.lines[place]!
    const text = html`Are you sure you want to remove <b>${line.prod_name}</b> from this bill?`
    if (!(await ui.ask({ title: 'Remove this item?', text, yes: '🗑 Yes, remove', no: 'No', loses: true, startsOnNo: true }))) return toSearch()
    const now = () => bill.placeOf(line) // other lines may have been added or removed meanwhile
    if (now() >= 0) await leave([body.children[now()]!], () => now() >= 0 && bill.removeLine(now()))
    toSearch()
  })

  body.addEventListener('click', ({ target }) => {
    const element = target as Element
    if (!element.closest('tr')) return
    if (element.closest('button')) takeTyped()
    const place = placeOf(element)
    const line = bill.now.lines[place]!
    point(keyOf(line))
    const by = Number(element.closest<HTMLElement>('[data-by]')?.dataset.by)
    if (element.closest('.remove') || (by < 0 && line.qty <= 1)) return void remove(place)
    if (by) bill.editCell(place, 'qty', roundQuantity(line.qty + by))
  })
  body.addEventListener('change', ({ target }) => {
    const box = target as HTMLInputElement
    const place = bill.placeOf(drawn[placeOf(box)]!)
    if (place < 0) return // the line is removed, and what was half typed there goes with it
    const line = bill.now.lines[place]!
    const isPrice = box.dataset.cell === 'price'
    const typed = box.value.trim() === '' ? Number.NaN : isPrice ? roundMoney(Math.max(Number(box.value), 0)) : Number(box.value)
    const was = isPrice ? line[priceCell()].toFixed(2) : String(line.qty)
    if (!isPrice && typed === 0) return bill.removeLine(place) // else the bill would list 0 pieces of it
    if (!bill.editCell(place, isPrice ? priceCell() : 'qty', typed)) box.value = was
    box.defaultValue = box.value
  })

  follow(bill, '#posNote', { read: now => now.note, type: typeAlso('#specialNote') })

  return {
    /** Undefined unless the discount was typed in percent. */
    get discountPercent() {
      return sums.discountPercent
    },
    setDiscountPercent: sums.setDiscountPercent,
    /** Returns the table rows of the lines. */
    rows: () => [...body.children],
    leave,
  }
}

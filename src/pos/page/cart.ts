// The order beside the tiles: lines, sums, discount and note. It shows and changes the bill of the page, which also works out all figures.
import type { SaleBill } from '../../billing/page/sale.ts'
import { warnCap } from '../../frame/page/number-boxes.ts'
import { takeTyped } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, toPaise, toThousandths } from '../../toolkit/rules/inr.ts'
import { follow } from '../../trade/page/follow.ts'
import { areaExtra } from '../../trade/rules/area-price.ts'
import { betweenStates, isComplete } from '../../trade/rules/bill-state.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { extraText } from '../rules/tables.ts'

const priceTitle = (line: BillingItem) => {
  const extra = areaExtra(line)
  return `${extra > 0 ? `Floor price (${extraText(extra)}) — ` : ''}Click to change the price`
}
const keyOf = ({ id, batch_id }: BillingItem) => `${id}|${batch_id ?? ''}`
const isStill = matchMedia('(prefers-reduced-motion: reduce)')

/** Moves these table rows out of sight, and resolves when they are gone. The bill's lines don't change. */
export async function slideOut(rows: Iterable<Element>) {
  if (isStill.matches) return
  for (const row of rows) row.classList.add('leaves')
  await new Promise(done => setTimeout(done, 180))
}

const COUNT_MS = 380
function grandTotal(element: HTMLElement) {
  let shown = 0
  return (total: number) => {
    if (total === shown) return
    const [from, began] = [shown, performance.now()]
    shown = total
    // Only the existing text node changes: for a new one the browser would lay out the page again at each step.
    const write = (amount: number) => void (element.firstChild!.nodeValue = `₹ ${money(amount)}`)
    if (isStill.matches) return write(total)
    element.classList.remove('flash')
    requestAnimationFrame(function count(now) {
      if (shown !== total) return // a newer amount is counting
      const part = Math.min(Math.max(now - began, 0) / COUNT_MS, 1)
      write(from + (total - from) * (1 - (1 - part) ** 3))
      element.classList.toggle('flash', part < 1)
      if (part < 1) requestAnimationFrame(count)
    })
  }
}

export type Cart = ReturnType<typeof showCart>

/**
 * Draws the order beside the tiles, where the user changes lines and discount. Returns `percent`, the discount if it was typed in percent; `takePercent`, which
 * sets it; `rows`, which returns the table rows of the lines; and `point`, which marks a line. `toSearch` puts the cursor into the search for products.
 */
export function showCart(bill: SaleBill, { toSearch }: { toSearch: () => unknown }) {
  const pane = the('.order')
  const scroll = the('.order-lines')
  const body = the('tbody', scroll)
  const rows = keptRows(body)
  const sums = the('.order-sums dl')
  const percentBox = the<HTMLInputElement>('#posDiscountPercent')
  const discountBox = the<HTMLInputElement>('#posDiscount')
  const showTotal = grandTotal(the('.grand', pane))
  const priceCell = () => (bill.pricing().mrpPricing ? 'mrp' : 'prod_price')
  /** The discount in percent, if it was typed so: it is worked out again when the bill changes. */
  let percent: number | undefined
  let drawn: readonly BillingItem[] = []
  let current: string | undefined

  const row = (line: BillingItem, place: number): KeptRow => [
    keyOf(line),
    html`<tr data-place="${place}"><td class="amount muted"><span>${place + 1}</span><button type="button" class="icon-row given remove" title="Remove" tabindex="-1"><i class="bi bi-x-lg"></i></button></td>
      <td class="wide" title="${line.prod_name}">${line.prod_name}</td>
      <td class="pieces"><button type="button" data-by="-1" aria-label="Less" tabindex="-1">−</button><input inputmode="decimal" data-cell="qty" value="${line.qty}" aria-label="Qty" autocomplete="off"
        ><button type="button" data-by="1" aria-label="More" tabindex="-1">+</button></td>
      <td class="amount"><input class="cell${areaExtra(line) > 0 && ' of-area'}" inputmode="decimal" data-cell="price" value="${line[priceCell()].toFixed(2)}" title="${priceTitle(line)}" aria-label="Price" autocomplete="off"></td>
      <td class="amount"><b>${money(Math.max(line.qty * line.prod_price - line.productDiscount, 0))}</b></td></tr>`,
  ]

  function drawLines() {
    const { lines } = bill.now
    if (lines === drawn) return
    const before = new Map(drawn.map(line => [keyOf(line), line]))
    const changed = lines.findLast(line => before.get(keyOf(line)) !== line)
    drawn = lines
    rows.show(lines.map(row))
    the('.empty-order', scroll).hidden = lines.length > 0
    the('#posCount').textContent = counted(lines.length, 'item')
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

  /** The amount from which a discount in percent is worked out: the bill with tax, before this discount. */
  const base = () => toPaise(bill.totals().grandTotal + bill.now.overallDiscount)

  function drawSums() {
    const { lines, overallDiscount } = bill.now
    if (lines.length === 0) percent = undefined
    if (percent !== undefined) {
      const discount = toPaise((base() * percent) / 100)
      if (discount !== overallDiscount) return bill.change({ overallDiscount: discount }) // the change draws the sums again
    }
    const { subtotal, cgst, sgst, tax, roundOff, rounded } = bill.totals()
    const taxes = betweenStates(bill.now) ? { IGST: tax } : { CGST: cgst, SGST: sgst }
    const shown = { [`Subtotal (${counted(lines.length, 'item')})`]: subtotal, ...(!bill.pricing().untaxed && taxes), 'Round Off': roundOff }
    sums.innerHTML = html`${Object.entries(shown).map(([name, amount]) => html`<div><dt>${name}</dt><dd>${money(amount)}</dd></div>`)}`.text
    showTotal(rounded)
    if (document.activeElement !== discountBox) discountBox.value = overallDiscount > 0 ? overallDiscount.toFixed(2) : ''
    const share = percent ?? (overallDiscount > 0 && base() > 0 ? toPaise((overallDiscount / base()) * 100) : 0)
    if (document.activeElement !== percentBox) percentBox.value = share > 0 ? String(share) : ''
  }

  function drawButtons() {
    const { savedId, origins, lines } = bill.now
    the<HTMLButtonElement>('#posClearAll').disabled = lines.length === 0
    the<HTMLButtonElement>('#posHoldBtn').disabled = savedId !== null || (lines.length === 0 && !origins.heldOrder)
    const generate = the('#posGenerateBtn')
    generate.classList.toggle('waits', !isComplete(bill.now))
    the('span', generate).textContent = the('#generateInvoiceBtn span').textContent
  }

  let isWaiting = false
  function draw() {
    isWaiting = false
    drawLines()
    drawSums()
    drawButtons()
  }
  /** Draws the order once for all changes of a tap. */
  const drawSoon = () => {
    if (!isWaiting) queueMicrotask(draw)
    isWaiting = true
  }
  bill.whenChanged(drawSoon)
  drawSoon()

  const placeOf = (element: Element) => Number(element.closest<HTMLElement>('[data-place]')!.dataset.place)

  const remove = once(async (place: number) => {
    const line = bill.now.lines[place]!
    const text = html`Are you sure you want to remove <b>${line.prod_name}</b> from this bill?`
    if (!(await ui.ask({ title: 'Remove this item?', text, yes: 'Yes, remove', no: 'No', loses: true }))) return toSearch()
    const now = () => bill.placeOf(line) // other lines may have been added or removed meanwhile
    if (now() >= 0) await slideOut([body.children[now()]!])
    if (now() >= 0) bill.removeLine(now())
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
    if (by) bill.editCell(place, 'qty', toThousandths(line.qty + by))
  })
  body.addEventListener('change', ({ target }) => {
    const box = target as HTMLInputElement
    const place = placeOf(box)
    const line = bill.now.lines[place]!
    const isPrice = box.dataset.cell === 'price'
    const typed = box.value.trim() === '' ? Number.NaN : isPrice ? toPaise(Math.max(Number(box.value), 0)) : Number(box.value)
    const was = isPrice ? line[priceCell()].toFixed(2) : String(line.qty)
    if (!bill.editCell(place, isPrice ? priceCell() : 'qty', typed)) box.value = was
    box.defaultValue = box.value
  })

  percentBox.addEventListener('input', () => {
    const typed = Math.max(Number(percentBox.value) || 0, 0)
    if (typed > 100) {
      percentBox.value = '100'
      warnCap('Discount % cannot be more than 100')
    }
    percent = percentBox.value.trim() === '' ? undefined : Math.min(typed, 100)
    if (percent === undefined) bill.change({ overallDiscount: 0 })
    else drawSums()
  })
  discountBox.addEventListener('input', () => {
    percent = undefined
    bill.change({ overallDiscount: toPaise(Math.max(Number(discountBox.value) || 0, 0)) })
  })
  for (const box of [percentBox, discountBox]) box.addEventListener('blur', drawSoon)
  follow(bill, '#posNote', { read: now => now.note, type: note => ({ note }) })

  return {
    get percent() {
      return percent
    },
    /** Takes over the percentage with which an order was held. */
    takePercent(typed: number | undefined) {
      percent = typed
      drawSoon()
    },
    rows: () => [...body.children],
    point,
  }
}

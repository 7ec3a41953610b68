// The table that spreads an amount over bills: which are ticked, what each gets, and what stays open. Only rows that change are drawn again.
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { compareMoney, grouped, money, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { allocate, type Share } from '../../toolkit/rules/received.ts'

export interface DueBill {
  id: number
  number: string
  due: number
  date?: Markup | ''
  /** What a saved settlement has paid of the bill. */
  share?: Share
}

/** A bill with its share of the amount and of the discount, and what stays open after that. */
export interface SharedBill extends Omit<DueBill, 'share'>, Share {
  open: number
}

export interface SpreadWords {
  /** The word for one document, and for several: "Bill" and "bills". */
  entry: string
  entries: string
  /** The heading above the bills' shares. */
  takes: string
  /** The share of a bill that gets nothing, if that isn't written "0.00". */
  zero?: string
  /** True when the amounts due have no commas while a saved settlement is open. */
  plainIfSaved?: true
  /** Set when the user types each bill's share, beginning with a proposal. Has the labels of the sums, and the text when there is no bill. */
  typed?: { used: string; extra: string; none: string }
}

/** Rows are added as the user scrolls, as there may be thousands. */
const rowsAtOnce = 50
const nothing: Share = { amount: 0, discount: 0 }

/** Returns the empty table as markup. Put it on the page, then call `spreadTable`. */
export const spreadMarkup = ({ entry, takes, typed }: SpreadWords) =>
  html`<div class="settle-bills"><table class="list"><thead><tr>${typed ? html`<th>${entry}</th><th>Date</th>` : html`<th><span class="visually-hidden">Chosen</span></th><th>${entry}</th>`}<th class="amount">Pending</th><th class="amount">${takes}</th><th class="amount">Stays open</th></tr></thead>
      <tbody id="fs_invoice_body"></tbody>
      <tfoot><tr>${!typed && html`<td></td>`}<td id="fs_count" colspan="${typed ? 2 : 1}"></td><td class="amount" id="fs_due_amt"></td><td class="amount"><span id="fs_used_amt"></span><span class="second" id="fs_used_disc"></span></td><td class="amount" id="fs_left_amt"></td></tr>${typed && html`<tr><td colspan="3">${typed.extra}</td><td class="amount" id="fs_extra"></td><td></td></tr>`}</tfoot></table></div>`

const rowMarkup = ({ number, due, date }: DueBill, { takes, typed }: SpreadWords, prints: boolean, isPlain: boolean) =>
  html`<tr>${typed ? html`<td>${number}</td><td>${date}</td>` : html`<td><input type="checkbox" class="form-check-input" aria-label="${number}"></td><td>${number}${prints && html` <button type="button" class="icon-row" data-receipt title="Receipt"><i class="bi bi-printer"></i></button>`}${date}</td>`}<td class="amount">${isPlain ? due.toFixed(2) : money(due)}</td><td class="amount">${typed && html`<input class="form-control amount" inputmode="decimal" autocomplete="off" data-inr-amt aria-label="${takes} ${number}">`}</td><td class="amount"></td></tr>`

/** The elements of a row that change. A row has either a box that is ticked or one for its share. */
interface Row {
  row: HTMLElement
  tick: HTMLInputElement | null
  typed: HTMLInputElement | null
  takes: HTMLElement
  open: HTMLElement
  drawn: string
}

/**
 * Draws what a bill gets and what stays open on it. `isSpent`: nothing is left for a further bill, so that no more can be ticked. `zero`: the text for a bill
 * that gets nothing.
 */
function drawRow(row: Row, { amount, discount, open }: SharedBill, isTicked: boolean, isSpent: boolean, zero = '0.00') {
  const now = `${amount} ${discount} ${isTicked} ${isSpent}`
  if (row.drawn === now) return
  row.drawn = now
  const { tick, typed } = row
  row.row.classList.toggle('left-out', typed ? amount === 0 : !isTicked)
  if (tick) {
    tick.checked = isTicked
    tick.disabled = isSpent && !isTicked
  }
  if (!typed)
    row.takes.innerHTML = html`${amount === 0 ? zero : money(amount)}${discount > 0 && html`<span class="second">Disc ₹ ${money(discount)}</span>`}`.text
  else if (typed !== document.activeElement) typed.value = amount > 0 ? amount.toFixed(2) : '' // not while the user types there
  const shown =
    open === 0 ? html`<span class="good"><i class="bi bi-check2"></i> Settled</span>` : html`<span class="${open < 0 && 'bad'}">${money(open)}</span>`
  row.open.innerHTML = shown.text
}

/** Writes the sums at the foot: what the bills get of the `whole` amount, and what stays open on them. */
function drawFoot(whole: Share, used: Share, open: number) {
  the('#fs_used_amt').textContent = `₹ ${money(used.amount)}`
  the('#fs_used_disc').textContent = used.discount > 0 || whole.discount > 0 ? `Disc ₹ ${money(used.discount)}` : ''
  the('#fs_left_amt').textContent = money(open)
  const left = document.querySelector('#fs_extra')
  if (!left) return
  const extra = roundMoney(whole.amount - used.amount)
  left.textContent = `₹ ${money(Math.max(extra, 0))}`
  left.classList.toggle('bad', extra < 0)
}

/** Returns what all bills together get of the amount and of the discount. */
export const sumOfShares = (bills: readonly Share[]): Share => ({
  amount: sumOf(bills.map(({ amount }) => amount)),
  discount: sumOf(bills.map(({ discount }) => discount)),
})

/**
 * Makes the table of `spreadMarkup` work. Call `show` with the bills. `toSpread`: returns the amount and the discount to spread. `changed`: gets the bills with
 * their shares whenever the table is drawn.
 */
export function spreadTable(words: SpreadWords, toSpread: () => Share, changed: (bills: readonly SharedBill[]) => void) {
  const { entry, entries, typed } = words
  let bills: readonly DueBill[] = []
  /** What each bill gets, in the order of the bills. */
  let parts: readonly Share[] = []
  /** The indexes of the ticked bills, in the order in which they are paid. */
  let ticked: number[] = []
  /** The rows on the page, in the order of the bills. */
  let rows: Row[] = []
  let printAgain: ((id: number) => unknown) | undefined
  const body = the('#fs_invoice_body')

  /** Returns each bill with its share. */
  const shares = () =>
    bills.map((bill, place): SharedBill => {
      const { amount, discount } = parts[place]!
      return { ...bill, amount, discount, open: amount + discount > 0 ? roundMoney(bill.due - amount - discount) : bill.due }
    })

  function draw() {
    const [all, now] = [shares(), toSpread()]
    const used = sumOfShares(all)
    const isSpent = used.amount + used.discount > 0 && compareMoney(now.amount, used.amount) <= 0 && compareMoney(now.discount, used.discount) <= 0
    const isTicked = new Set(ticked)
    for (const [place, row] of rows.entries()) drawRow(row, all[place]!, isTicked.has(place), isSpent, words.zero)
    drawFoot(now, used, sumOf(all.map(({ open }) => open)))
    changed(all)
  }

  /** Adds the next bills below those on the page. */
  function addRows() {
    const more = bills.slice(rows.length, rows.length + rowsAtOnce)
    const isPlain = words.plainIfSaved === true && bills.some(({ share }) => share)
    const markup = html`${more.map(bill => rowMarkup(bill, words, printAgain !== undefined && bill.share !== undefined, isPlain))}`
    body.insertAdjacentHTML('beforeend', markup.text)
    for (const row of [...body.children].slice(rows.length) as HTMLElement[]) {
      const [first, , , takes, open] = row.children as unknown as HTMLElement[]
      rows.push({ row, tick: first!.querySelector('input'), typed: takes!.querySelector('input'), takes: takes!, open: open!, drawn: '' })
    }
  }

  /** Divides the amount among the ticked bills. */
  function divide() {
    const { amount, discount } = toSpread()
    const given = allocate(
      ticked.map(place => bills[place]!.due),
      amount,
      discount,
    )
    const now = bills.map(() => nothing)
    for (const [turn, place] of ticked.entries()) now[place] = given[turn]!
    parts = now
    draw()
  }

  const scroll = the('.settle-bills')
  scroll.addEventListener('scroll', () => {
    if (rows.length === bills.length || scroll.scrollTop + scroll.clientHeight < scroll.scrollHeight - 400) return
    addRows()
    draw()
  })
  body.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('[data-receipt]')
    if (button) printAgain?.(bills[rows.findIndex(({ row }) => row.contains(button))]!.id)
  })
  body.addEventListener('input', ({ target }) => {
    const place = rows.findIndex(({ typed }) => typed === target)
    if (place < 0) return
    parts = parts.with(place, { amount: roundMoney(Number((target as HTMLInputElement).value) || 0), discount: 0 })
    draw()
  })
  body.addEventListener('change', ({ target }) => {
    const place = rows.findIndex(({ tick }) => tick === target)
    if (place < 0) return
    ticked = ticked.filter(other => other !== place)
    if (rows[place]!.tick!.checked) ticked.push(place)
    rows[place]!.drawn = ''
    divide()
  })

  return {
    /** Shows these bills. Those that a saved settlement has paid are ticked, and keep their share until something changes. `prints` prints a bill's receipt. */
    show(due: readonly DueBill[], prints?: typeof printAgain) {
      bills = due
      printAgain = prints
      parts = typed
        ? allocate(
            bills.map(({ due }) => due),
            toSpread().amount,
          )
        : bills.map(({ share = nothing }) => share)
      ticked = bills.flatMap(({ share }, place) => (share ? place : []))
      body.innerHTML = ''
      rows = []
      addRows()
      if (typed && bills.length === 0) body.innerHTML = html`<tr class="nothing"><td colspan="5"><span class="bad">${typed.none}</span></td></tr>`.text
      the('#fs_count').textContent = typed ? typed.used : `${grouped(bills.length)} ${bills.length === 1 ? entry.toLowerCase() : entries}`
      the('#fs_due_amt').textContent = money(sumOf(bills.map(({ due }) => due)))
      draw()
    },
    /** Ticks as many bills from the top as a changed amount and discount can pay. */
    spreadAnew() {
      const { amount, discount } = toSpread()
      let left = roundMoney(amount + discount)
      ticked = []
      for (let place = 0; place < bills.length && left > 0; place++) {
        ticked.push(place)
        left = roundMoney(left - bills[place]!.due)
      }
      divide()
    },
    divide,
    shares,
  }
}

// Spreads one amount over bills in a table: which are ticked, what each gets, and what stays open. Only rows that change are drawn again.
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { compareMoney, grouped, money, sumOf, toPaise } from '../../toolkit/rules/inr.ts'
import { allocate, type Share } from '../../toolkit/rules/received.ts'

export interface DueBill {
  id: number
  number: string
  due: number
  date?: Markup | ''
  /** What a saved settlement has paid of the bill. */
  share?: Share
}

export interface SpreadWords {
  entry: string
  entries: string
  takes: string
  /** Set when the user types each bill's share, beginning with a proposal. Has the labels of the sums, and the text when there is no bill. */
  typed?: { used: string; extra: string; none: string }
}

/** Rows are added as the user scrolls, as there may be thousands. */
const rowsAtOnce = 50
const nothing: Share = { amount: 0, discount: 0 }

/**
 * Returns the table that divides an amount among bills, and its controls: `show` fills in the bills, and `parts` returns how much each of them gets. `ask`
 * returns the amount and the discount to divide. `changed` is called whenever the table is drawn again.
 */
export function spreadTable({ entry, entries, takes, typed }: SpreadWords, ask: { amount: () => number; discount: () => number }, changed: () => void) {
  let bills: DueBill[] = []
  let shares: Share[] = []
  let printAgain: ((id: number) => unknown) | undefined
  /** The indexes of the ticked bills, in the order in which they are paid. */
  let order: number[] = []
  let rows: { row: HTMLElement; tick?: HTMLInputElement; takes: HTMLElement; open: HTMLElement; drawn: string }[] = []
  const body = () => the('#fs_invoice_body')
  const openOn = (place: number) => {
    const { due } = bills[place]!
    const { amount, discount } = shares[place]!
    return amount + discount > 0 ? toPaise(due - amount - discount) : due
  }
  const given = () => ({ amount: sumOf(shares.map(({ amount }) => amount)), discount: sumOf(shares.map(({ discount }) => discount)) })

  function draw() {
    const ticked = new Set(order)
    const { amount, discount } = given()
    const isSpent = amount + discount > 0 && compareMoney(ask.amount(), amount) <= 0 && compareMoney(ask.discount(), discount) <= 0
    for (const [place, row] of rows.entries()) {
      const share = shares[place]!
      const isTicked = ticked.has(place)
      const now = `${share.amount} ${share.discount} ${isTicked} ${isSpent}`
      if (row.drawn === now) continue
      row.drawn = now
      if (row.tick) {
        row.tick.checked = isTicked
        row.tick.disabled = isSpent && !isTicked
      }
      row.row.classList.toggle('left-out', typed ? share.amount === 0 : !isTicked)
      if (typed) write(the<HTMLInputElement>('input', row.takes), share.amount)
      else row.takes.innerHTML = html`${money(share.amount)}${share.discount > 0 && html`<span class="second">Disc ₹ ${money(share.discount)}</span>`}`.text
      const open = openOn(place)
      const shown =
        open === 0 ? html`<span class="good"><i class="bi bi-check2"></i> Settled</span>` : html`<span class="${open < 0 && 'bad'}">${money(open)}</span>`
      row.open.innerHTML = shown.text
    }
    if (typed) {
      const extra = toPaise(ask.amount() - amount)
      the('#fs_extra').textContent = `₹ ${money(Math.max(extra, 0))}`
      the('#fs_extra').classList.toggle('bad', extra < 0)
    }
    the('#fs_used_amt').textContent = `₹ ${money(amount)}`
    the('#fs_used_disc').textContent = discount > 0 || ask.discount() > 0 ? `Disc ₹ ${money(discount)}` : ''
    the('#fs_left_amt').textContent = money(sumOf(bills.map((_bill, place) => openOn(place))))
    changed()
  }

  /** Writes a share into its box, but never into the box where the user is typing. */
  function write(box: HTMLInputElement, amount: number) {
    if (box !== document.activeElement) box.value = amount > 0 ? amount.toFixed(2) : ''
  }

  /** Adds the next bills below those on the page. */
  function build() {
    const more = bills.slice(rows.length, rows.length + rowsAtOnce)
    const markup = html`${more.map(
      ({ number, due, date, share }) =>
        html`<tr><td>${!typed && html`<input type="checkbox" class="form-check-input" aria-label="${number}">`}</td><td>${number}${printAgain && share && html` <button type="button" class="icon-row" data-receipt title="Receipt"><i class="bi bi-printer"></i></button>`}${date}</td><td class="amount">${money(due)}</td><td class="amount">${typed && html`<input class="form-control amount" inputmode="decimal" autocomplete="off" data-inr-amt aria-label="${takes} ${number}">`}</td><td class="amount"></td></tr>`,
    )}`
    body().insertAdjacentHTML('beforeend', markup.text)
    for (const row of [...body().children].slice(rows.length) as HTMLElement[]) {
      const [, , , takes, open] = row.children as unknown as HTMLElement[]
      rows.push({ row, tick: typed ? undefined : the<HTMLInputElement>('input', row), takes: takes!, open: open!, drawn: '' })
    }
  }

  function share() {
    const parts = allocate(
      order.map(place => bills[place]!.due),
      ask.amount(),
      ask.discount(),
    )
    shares = bills.map(() => nothing)
    for (const [turn, place] of order.entries()) shares[place] = parts[turn]!
    draw()
  }

  return {
    markup: html`<div class="settle-bills"><table class="list"><thead><tr><th><span class="visually-hidden">Chosen</span></th><th>${entry}</th><th class="amount">Pending</th><th class="amount">${takes}</th><th class="amount">Stays open</th></tr></thead>
      <tbody id="fs_invoice_body"></tbody>
      <tfoot><tr><td></td><td id="fs_count"></td><td class="amount" id="fs_due_amt"></td><td class="amount"><span id="fs_used_amt"></span><span class="second" id="fs_used_disc"></span></td><td class="amount" id="fs_left_amt"></td></tr>${typed && html`<tr><td></td><td colspan="2">${typed.extra}</td><td class="amount" id="fs_extra"></td><td></td></tr>`}</tfoot></table></div>`,
    placed() {
      const scroll = the('.settle-bills')
      scroll.addEventListener('scroll', () => {
        if (rows.length === bills.length || scroll.scrollTop + scroll.clientHeight < scroll.scrollHeight - 400) return
        build()
        draw()
      })
      body().addEventListener('click', ({ target }) => {
        const button = (target as Element).closest('[data-receipt]')
        if (button) printAgain?.(bills[rows.findIndex(({ row }) => row.contains(button))]!.id)
      })
      body().addEventListener('input', ({ target }) => {
        const place = typed ? rows.findIndex(({ takes }) => takes.contains(target as Node)) : -1
        if (place < 0) return
        shares = shares.with(place, { amount: toPaise(Number((target as HTMLInputElement).value) || 0), discount: 0 })
        draw()
      })
      body().addEventListener('change', ({ target }) => {
        const place = typed ? -1 : rows.findIndex(({ tick }) => tick === target)
        if (place < 0) return
        order = order.filter(other => other !== place)
        if (rows[place]!.tick!.checked) order.push(place)
        rows[place]!.drawn = ''
        share()
      })
    },
    /** Shows these bills. Those that a saved settlement has paid are ticked, and keep their share until something changes. `prints` prints a bill's receipt. */
    show(now: DueBill[], prints?: typeof printAgain) {
      bills = now
      printAgain = prints
      shares = typed
        ? allocate(
            bills.map(({ due }) => due),
            ask.amount(),
          )
        : bills.map(({ share = nothing }) => share)
      order = bills.flatMap(({ share }, place) => (share ? place : []))
      body().innerHTML = ''
      rows = []
      build()
      if (typed && bills.length === 0) body().innerHTML = html`<tr class="nothing"><td colspan="5" class="bad">${typed.none}</td></tr>`.text
      the('#fs_count').textContent = typed ? typed.used : `${grouped(bills.length)} ${bills.length === 1 ? entry.toLowerCase() : entries}`
      the('#fs_due_amt').textContent = money(sumOf(bills.map(({ due }) => due)))
      draw()
    },
    /** Ticks as many bills from the top as amount and discount can pay. */
    reach() {
      let left = toPaise(ask.amount() + ask.discount())
      order = []
      for (let place = 0; place < bills.length && left > 0; place++) {
        order.push(place)
        left = toPaise(left - bills[place]!.due)
      }
      share()
    },
    given,
    /** Returns what is due on each bill, and its share. */
    shares: () => bills.map(({ due }, place) => ({ due, amount: shares[place]!.amount })),
    /** Returns the bills with a share of the amount or of the discount, as they are sent to the server. */
    parts: (part: keyof Share) => bills.flatMap(({ id }, place) => (shares[place]![part] > 0 ? { acc_id: id, amount: shares[place]![part] } : [])),
    paid: () => bills.flatMap(({ id, number }, place) => (shares[place]!.amount > 0 ? { id, number, amount: shares[place]!.amount } : [])),
    /** Returns how many bills are settled, how many stay open, and what is open on these. */
    outcome() {
      const left = bills.map((_bill, place) => openOn(place)).filter(open => open > 0)
      return { settled: bills.length - left.length, open: left.length, sum: sumOf(left) }
    },
  }
}

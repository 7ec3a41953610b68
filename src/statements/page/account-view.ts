// Draws a two-sided statement. Both sides scroll as one; a press on a line opens its ledger, one on the heading of a group its category.

import { categoryOf } from '../../ledgers/rules/ledger-kinds.ts'
import { withGrouping } from '../../ledgers/rules/names.ts'
import { leaveBox } from '../../toolkit/page/controls.ts'
import { consume } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { exactMoney, money, roundMoney } from '../../toolkit/rules/inr.ts'
import type { Line, Opens, Section, Statement } from '../rules/two-sided.ts'
import './statements.css'

interface Does {
  /** Called with what the pressed line or heading leads to. */
  open: (opens: Opens) => unknown
  /** For lines that open something. Tab leads to these lines, too. */
  tooltip?: string
  /** True when groups can be folded, and open their category. */
  canFold: () => boolean
  /** The name of both sides' totals. */
  total?: string
  /** Lines and the sums of their groups share a column, which also has amounts of 0. The lines of both sides stand level. */
  oneColumn?: true
}

/**
 * Returns functions that fill the element `into`: `show` draws a two-sided statement, `showText` a sentence instead. `open` is called with what a pressed line
 * leads to.
 */
export function accountView(into: HTMLElement, { open, tooltip, canFold, total: totalName = 'Total', oneColumn }: Does) {
  const amount = (value: number | undefined) => (value === undefined || (!oneColumn && roundMoney(value) === 0) ? '' : exactMoney(value))
  /** What the drawn lines open, by the number in their `data-opens`. */
  let opened: Opens[] = []
  const folded = new Set<string>()
  /** Tells a group apart from others with the same heading, also when the statement is read again. */
  const groupKey = ({ text = '', opens }: Line) => {
    const row = opens && 'category' in opens ? opens.category.rows[0] : undefined
    return row ? `${row.stat} ${categoryOf(row)}` : text
  }

  const mark = (opens: Opens | undefined) => opens && html` data-opens="${opened.push(opens) - 1}"`

  /** A detail, drawn within the line above it: a bank account as "- Canara Bank : 500.00". */
  function part({ part, text, opens }: Line) {
    const name = withGrouping(part?.text ?? text ?? '')
    const words = html`<span>${opens ? `- ${name} :` : name}</span><span>${part?.amount !== undefined && money(part.amount)}</span>`
    return opens ? html`<button type="button" class="part" tabindex="-1"${mark(opens)}>${words}</button>` : html`<span class="part">${words}</span>`
  }

  function rows(lines: readonly Line[], isInner: boolean): Markup[] {
    const drawn: Markup[] = []
    let group = ''
    /** The group that ends with its sum. */
    let summed: Line | undefined
    function close() {
      if (summed)
        drawn.push(
          html`<tr class="subtotal"><td class="name">${summed.closes}</td>${isInner && html`<td class="amount"></td>`}<td class="amount">${amount(summed.outer)}</td></tr>`,
        )
      summed = undefined
    }
    for (let place = 0; place < lines.length; place++) {
      const line = lines[place]!
      const { kind, text = '', entered = text, inner, outer, opens, isAccount, closes } = line
      const details: Line[] = []
      while (lines[place + 1]?.part) details.push(lines[++place]!)
      if (kind !== 'item' && kind !== 'sub') close()
      if (closes) summed = line
      if (kind === 'group') group = groupKey(line)
      else if (kind === 'item' && folded.has(group)) continue
      const isHead = kind === 'group' && opens !== undefined
      const fold =
        isHead &&
        canFold() &&
        html`<button type="button" class="fold" tabindex="-1" data-fold="${group}" aria-expanded="${String(!folded.has(group))}" aria-label="Fold"><i class="bi bi-chevron-down"></i></button>`
      const leads = opens && (!isHead || canFold())
      const stop = leads && tooltip && html` tabindex="0"`
      drawn.push(
        html`<tr class="${kind} ${isAccount && 'within'} ${leads && 'opens'}"${leads && html`${mark(opens)}${tooltip && html` title="${tooltip}"`}`}><td class="name"${stop}>${fold}<span class="name">${withGrouping(entered)}</span>${details.map(part)}</td>${
          isInner && html`<td class="amount">${amount(inner)}</td>`
        }<td class="amount"${stop}>${amount(closes ? undefined : oneColumn ? (outer ?? inner) : outer)}</td></tr>`,
      )
    }
    close()
    return drawn
  }

  function section({ category, left, right, leftTotal, rightTotal }: Section, statement: Statement, isFirst: boolean, isLast: boolean) {
    const { colCaption, leftHeader, rightHeader } = statement
    const isInner = !oneColumn && [...left, ...right].some(({ kind }) => kind === 'item')
    const title =
      category && (canFold() ? html`<button type="button" class="category" tabindex="-1"${mark({ category })}>${category.title}</button>` : category.title)
    const side = (lines: readonly Line[], head: string | Markup | undefined) =>
      html`<section><table class="list">${(isFirst || title) && html`<thead><tr><th colspan="${isInner ? 3 : 2}"><span>${head}</span><span>${isFirst && colCaption}</span></th></tr></thead>`}<tbody>${rows(lines, isInner)}</tbody></table></section>`
    const total = (sum: number) =>
      html`<p class="account-total ${isLast && 'last'}"><span>${isLast && totalName}</span><b>${isLast && '₹ '}${money(sum)}</b></p>`
    return html`${side(left, title ?? leftHeader)}${side(right, rightHeader)}${total(leftTotal)}${total(rightTotal)}`
  }

  /** Gives lines beside each other the same height, also where one of them has a long name. */
  function level() {
    const [left = [], right = []] = [...into.querySelectorAll('tbody')].map(({ rows }) => [...rows])
    for (const row of [...left, ...right]) row.style.height = ''
    const heights = left.slice(0, right.length).map((row, place) => Math.max(row.offsetHeight, right[place]!.offsetHeight))
    for (const [place, height] of heights.entries()) left[place]!.style.height = right[place]!.style.height = `${height}px`
  }
  if (oneColumn) new ResizeObserver(level).observe(into)

  let shown: Statement | undefined
  function draw() {
    const { scrollTop } = into
    opened = []
    into.innerHTML = html`${shown?.sections.map((part, place, all) => section(part, shown!, place === 0, place === all.length - 1))}`.text
    if (oneColumn) level()
    into.scrollTop = scrollTop
  }

  // ---- the cursor: down the left side, then the right one

  const names = () => [...into.querySelectorAll<HTMLElement>('tr.opens:not(.group)')]
  function point(row: Element | null | undefined) {
    for (const other of into.querySelectorAll('.current')) other.classList.remove('current')
    row?.classList.add('current')
  }
  function current(row: HTMLElement | undefined) {
    point(row)
    row?.scrollIntoView({ block: 'nearest' })
  }
  function step(by: number) {
    leaveBox(document.activeElement) // Enter then opens the ledger, and doesn't press a button again that was used before
    const all = names()
    const now = all.findIndex(row => row.classList.contains('current'))
    current(all[Math.min(Math.max(now + by, 0), all.length - 1)])
  }
  const isActive = () => into.checkVisibility() && !topModal() && !document.activeElement?.matches('input, select, textarea')
  const keys: Record<string, () => unknown> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    Enter: () => into.querySelector<HTMLElement>('tr.current')?.click(),
  }
  document.addEventListener('keydown', event => {
    const key = event.ctrlKey || event.altKey || event.metaKey ? undefined : keys[event.key]
    if (!key || event.defaultPrevented || !isActive() || (event.key === 'Enter' && document.activeElement instanceof HTMLButtonElement)) return
    key()
    consume(event)
  })

  // Where Tab leads to a line, Enter opens that one. The list doesn't move: a press of the mouse comes here, too.
  into.addEventListener('focusin', ({ target }) => (target as Element).matches('td') && point((target as Element).parentElement))
  into.addEventListener('click', ({ target }) => {
    const fold = (target as Element).closest<HTMLElement>('[data-fold]')?.dataset.fold
    if (fold !== undefined) {
      const marked = into.querySelector('tr.current')?.textContent
      folded.delete(fold) || folded.add(fold)
      draw()
      return (names().find(row => row.textContent === marked) ?? names()[0])?.classList.add('current')
    }
    const place = (target as Element).closest<HTMLElement>('[data-opens]')?.dataset.opens
    if (place !== undefined) void open(opened[Number(place)]!)
  })

  /** Shows a sentence instead of a statement: why it can't be read ("unread"), or that there is "nothing" in it. */
  function showText(text: string, kind: 'unread' | 'nothing' = 'unread') {
    shown = undefined
    into.innerHTML = html`<p class="${kind}">${text}</p>`.text
  }

  return {
    /** Draws a statement. Undefined: nothing was posted in the period, and the view says so. */
    show(statement: Statement | undefined) {
      if (!statement) return showText('There is no data for the selected period.', 'nothing')
      shown = statement
      draw()
    },
    showText,
    /** Puts the cursor on the first ledger. */
    selectFirst: () => current(names()[0]),
  }
}

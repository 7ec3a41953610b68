// The boxes of a payment: what is paid by cash, by bank, on credit or as a provision. The caller gives each box its id; the keys that put the whole amount into
// one box work while the boxes are in use.
import { focusQuietly, rendered } from '../../toolkit/page/controls.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { addKeys, type KeyRow } from '../../toolkit/page/keys.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { Way } from '../rules/money-split.ts'
import './money-boxes.css'

const ways: Record<Way, { name: string; key?: string }> = {
  cash: { name: 'Cash', key: 'Ctrl+D' },
  bank: { name: 'Bank', key: 'Ctrl+F' },
  credit: { name: 'Credit', key: 'Ctrl+J' },
  provision: { name: 'Provision' },
}

export interface Used<W extends Way> {
  /** True while the keys are for these boxes. */
  isUsed: () => boolean
  /** Puts the whole amount into one box. False: there is nothing to put there. */
  fill: (way: W) => unknown
}

export type MoneyBoxes<W extends Way> = ReturnType<typeof moneyBoxes<W>>

/**
 * Returns the boxes of a payment: their `markup`, and functions that read, tick and fill them. Call `placed` after you have put the markup on the page. `ids`:
 * the id of the box for each way to pay. `before`: markup in front of the boxes. `marks`: each box always shows a mark, and a click on it puts the whole amount
 * there.
 */
export function moneyBoxes<W extends Way>(ids: Record<W, string>, before?: Markup, marks = false) {
  const names = Object.keys(ids) as W[]
  const box = (way: W) => the<HTMLInputElement>(`#${ids[way]}`)
  const tick = (way: W) => the<HTMLInputElement>(`#${way}${marks ? 'Radio' : 'Check'}`)
  const column = (way: W) => {
    const { name, key } = ways[way]
    return html`<div class="pay-way" id="${way}Way">
      <div><label for="${ids[way]}">${name}</label>${
        marks
          ? html`<input type="radio" name="paidBy" class="form-check-input" id="${way}Radio" aria-label="All by ${name}" tabindex="-1" data-beside${!key && html` hidden`}>`
          : html`<input type="checkbox" class="form-check-input" id="${way}Check" aria-label="All by ${name}" tabindex="-1">`
      }</div>
      <input class="form-control amount currency-input" id="${ids[way]}" inputmode="decimal" autocomplete="off" data-allow-blank data-inr-amt${key && html` data-pay-sc="${way}"`}>
      ${key && html`<button type="button" class="pay-fill pay-sc-hint" data-pay-fill="${way}" tabindex="-1">Whole amount <b>${key}</b></button>`}
      <div class="pay-before" id="old${name}Label" hidden></div></div>`
  }
  /** The amount in a box, in whole paise. */
  const amount = (way: W) => roundMoney(Number(box(way).value) || 0)
  const isEmpty = () => names.every(way => box(way).value.trim() === '')

  return {
    names,
    markup: html`<div class="pay-ways ${marks && 'by-tick'}">${before}${names.map(column)}</div>`,
    box,
    amount,
    /** Calls `act` when the user types into the box, but not when the whole amount is put there. */
    whenTyped: (way: W, act: () => unknown) => box(way).addEventListener('input', event => void ('isWhole' in event || act())),
    typed: () => Object.fromEntries(names.map(way => [way, amount(way)])) as Record<W, number>,
    isEmpty,
    /** True when some of the amount is paid this way: it is typed there, or all of it is ticked. */
    goesBy: (way: W) => (isEmpty() ? tick(way).checked : Number(box(way).value) > 0),
    /** The ways that are ticked. They count only while all boxes are empty. */
    ticked: () => names.filter(way => tick(way).checked),
    tick(...chosen: (W | undefined)[]) {
      for (const way of names) tick(way).checked = chosen.includes(way)
    },
    /** Shows all ticks while all boxes are empty, and otherwise only that of the way which got the whole amount by its key. */
    showTicks() {
      box(names[0]!).closest('.pay-ways')!.classList.toggle('by-tick', isEmpty())
      for (const way of names) the(`#${way}Way`).classList.toggle('whole', tick(way).checked && names.every(other => other === way || amount(other) === 0))
    },
    /** Lets keys and buttons work, once the markup is on the page. */
    placed({ isUsed, fill }: Used<W>) {
      const fillWhole = (way: W) => {
        if (box(way).readOnly || box(way).disabled || fill(way) === false) return
        enterValue(box(way), box(way).value, { __userPick: true, isWhole: true }) // it is unsaved now, as a typed amount is
        focusQuietly(box(way))
        box(way).select()
      }
      for (const way of names) {
        const { name, key } = ways[way]
        if (!key) continue
        if (marks) tick(way).addEventListener('click', () => fillWhole(way))
        the(`[data-pay-fill=${way}]`, the(`#${way}Way`)).addEventListener('click', () => fillWhole(way))
        const row: KeyRow = { key, layer: 'payment', when: isUsed, act: () => void fillWhole(way) }
        addKeys([row, { ...row, label: `All ${name}`, when: () => isUsed() && rendered(box(way)) }])
      }
    },
  }
}

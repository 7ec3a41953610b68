// A table as a card, with its chairs, under the head of its area; and the way of the arrow keys from card to card. The floor of the counter and the master of
// the tables draw with it. What a card says, and what a tap does, is their own.
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import type { KeyRow } from '../../toolkit/page/keys.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { chairsOf, type DiningTable, extraText } from '../rules/tables.ts'
import './table-cards.css'

export interface TableCard {
  table: Pick<DiningTable, 'id' | 'table_name' | 'seats' | 'kind'>
  /** In place of the table's name: a party of several. */
  name?: string
  party?: number
  /** What its ground says, as classes: taken, wants, unpaid, own, off. */
  look?: string
  /** The top line: its state, with a dot. */
  state: string
  amount?: string
  /** Below the name; `wants` is what somebody must see. */
  facts?: string
  wants?: string
  title?: string
  /** Buttons of its own. Without them the whole card is one. */
  tools?: Markup
}

export function tableCard({ table, name = table.table_name, party, look = '', state, amount, facts, wants, title, tools }: TableCard): Markup {
  const { above, below } = chairsOf(table)
  const inside = html`<span><i></i>${state}</span><span>${counted(table.seats, 'seat')}</span><b>${name}</b>${amount ? html`<b class="sum">${amount}</b>` : html`<b></b>`}${facts && html`<small>${facts}</small>`}${wants && html`<em>${wants}</em>`}`
  const chairs = `--above: ${above}; --below: ${below}`
  return tools
    ? html`<div class="table-card ${look}" tabindex="0" role="group" data-table="${table.id}" style="${chairs}" title="${title}" aria-label="${`${name}, ${counted(table.seats, 'seat')}${look.includes('off') ? ', inactive' : ''}`}">${inside}${tools}</div>`
    : html`<button type="button" class="table-card ${look}" data-table="${table.id}" data-party="${party}" style="${chairs}" title="${title}">${inside}</button>`
}

/** What stands above the cards of an area. */
export const areaHead = (name: string, extra: number, tip: (price: string) => string, counts: string) =>
  html`<h2>${name}${extra > 0 && html` <span class="badge-soft" title="${tip(extraText(extra))}">${extraText(extra)} per item</span>`}<span class="muted">${counts}</span></h2>`

/** `cards` missing: the head is all there is. */
export interface CardArea {
  key: string
  head: Markup
  cards?: readonly KeptRow[]
}

/** Areas with their cards, drawn again and again: what didn't change stays as it is, with the cursor. */
export function showAreas(into: Element) {
  const sections = keptRows(into)
  const grids = new WeakMap<Element, ReturnType<typeof keptRows>>()
  return {
    show(areas: readonly CardArea[]) {
      sections.show(areas.map(({ key, head, cards }) => [key, cards ? html`<section>${head}<div class="tables"></div></section>` : head]))
      for (const [place, { cards }] of areas.entries()) {
        const grid = cards && into.children[place]!.querySelector('.tables')!
        if (!grid) continue
        if (!grids.has(grid)) grids.set(grid, keptRows(grid))
        grids.get(grid)!.show(cards)
      }
    },
  }
}

type Arrow = 'ArrowLeft' | 'ArrowRight' | 'ArrowUp' | 'ArrowDown'
export interface Placed {
  top: number
  left: number
}
/** The place of the card that an arrow leads to: along the page, or to the nearest of the next row; the same one at an end. */
function cardBeside(cards: readonly Placed[], from: number, key: Arrow) {
  const along = { ArrowLeft: -1, ArrowRight: 1 }[key as string]
  if (along) return Math.min(Math.max(from + along, 0), cards.length - 1)
  const here = cards[from]!
  let nearest = { place: from, far: Number.POSITIVE_INFINITY }
  for (const [place, { top, left }] of cards.entries()) {
    const down = key === 'ArrowDown' ? top - here.top : here.top - top
    const far = down * 1000 + Math.abs(left - here.left)
    if (down > 1 && far < nearest.far) nearest = { place, far }
  }
  return nearest.place
}

const typedInto = 'input:not([type=checkbox], [type=radio]), textarea'

/** The arrow keys walk the cards; from a box only the one that leads down. */
export const cardKeys = (cards: () => HTMLElement[], when: () => boolean): KeyRow[] =>
  (['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'] as const).map(key => ({
    key,
    when,
    act() {
      const here = document.activeElement as HTMLElement
      if (here.matches('select') || (here.matches(typedInto) && key !== 'ArrowDown')) return false
      const all = cards()
      const place = all.indexOf(here)
      const next =
        all[
          place < 0
            ? 0
            : cardBeside(
                all.map(card => card.getBoundingClientRect()),
                place,
                key,
              )
        ]
      next?.focus()
      next?.scrollIntoView({ block: 'nearest' })
    },
  }))

// Draws tables as cards under the heading of their area, and lets the arrow keys walk from card to card. The counter's floor and the page of tables use it;
// what a card says, and what a tap does, is up to them.
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import type { KeyRow } from '../../toolkit/page/keys.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { chairsOf, type DiningTable, extraText } from '../rules/tables.ts'
import './table-cards.css'

export interface TableCard {
  table: Pick<DiningTable, 'id' | 'table_name' | 'seats' | 'kind'>
  /** The name of a party, in place of the table's name. */
  name?: string
  party?: number
  /** The classes for its colours: taken, wants, unpaid, own, off. */
  classes?: string
  /** The text in the top line, after a dot. `dot`: what the dot says under the mouse. Cards that are `off` have no dot. */
  state: string | Markup
  dot?: string
  amount?: string
  /** The text below the name. `alert` is shown so that nobody misses it. */
  facts?: string
  alert?: string
  title?: string
  /** The card's own buttons. Without them the whole card is a button. */
  buttons?: Markup
}

/** Returns the markup of a table's card, with its chairs. */
export function tableCard({ table, name = table.table_name, party, classes = '', state, dot, amount, facts, alert, title, buttons }: TableCard): Markup {
  const { above, below } = chairsOf(table)
  const inside = html`<span><i${dot && html` title="${dot}"`}></i>${state}</span><span>${counted(table.seats, 'seat')}</span><b>${name}</b>${amount ? html`<b class="sum">${amount}</b>` : html`<b></b>`}${facts && html`<small>${facts}</small>`}${alert && html`<em>${alert}</em>`}`
  const chairs = `--above: ${above}; --below: ${below}`
  return buttons
    ? html`<div class="table-card ${classes}" tabindex="0" role="group" data-table="${table.id}" style="${chairs}" title="${title}" aria-label="${`${name}, ${counted(table.seats, 'seat')}${classes.includes('off') ? ', inactive' : ''}`}">${inside}${buttons}</div>`
    : html`<button type="button" class="table-card ${classes}" data-table="${table.id}" data-party="${party}" style="${chairs}" title="${title}">${inside}</button>`
}

/** Returns the heading of an area, with its extra price per item. `tip` returns the explanation of that price, `counts` is the text at the end. */
export const areaHead = (name: string, extra: number, tip: (price: string) => string, counts: string) =>
  html`<h2>${name}${extra > 0 && html` <span class="badge-soft" title="${tip(extraText(extra))}">${extraText(extra)} per item</span>`}<span class="muted">${counts}</span></h2>`

/** An area on the page. Without `cards` only its heading is drawn. */
export interface CardArea {
  key: string
  head: Markup
  cards?: readonly KeptRow[]
}

/** Returns the function that draws areas with their cards into the element. Cards that haven't changed stay as they are, with the cursor. */
export function areaDrawer(into: Element) {
  const sections = keptRows(into)
  const grids = new WeakMap<Element, ReturnType<typeof keptRows>>()
  return (areas: readonly CardArea[]) => {
    sections.show(areas.map(({ key, head, cards }) => [key, cards ? html`<section>${head}<div class="tables"></div></section>` : head]))
    for (const [place, { cards }] of areas.entries()) {
      const grid = cards && into.children[place]!.querySelector('.tables')!
      if (!grid) continue
      if (!grids.has(grid)) grids.set(grid, keptRows(grid))
      grids.get(grid)!.show(cards)
    }
  }
}

type Arrow = 'ArrowLeft' | 'ArrowRight' | 'ArrowUp' | 'ArrowDown'
export interface Placed {
  top: number
  left: number
}
/** The place of the card to which an arrow key leads: the one beside, or the nearest in the next row. At an end it is the same card. */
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

/** Returns rows for `addKeys`, by which the arrow keys lead from card to card. `when` says whether they work now. From a text box only ↓ leads to the cards. */
export const cardKeys = (cards: () => HTMLElement[], when: () => boolean): KeyRow[] =>
  (['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'] as const).map(key => ({
    key,
    when,
    act() {
      const here = document.activeElement as HTMLElement
      if (here.matches('select') || (here.matches(typedInto) && key !== 'ArrowDown')) return false
      const all = cards()
      const place = all.findIndex(card => card.contains(here)) // the cursor may be on a button of the card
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

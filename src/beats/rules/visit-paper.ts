// The Visit Summary as a page for paper.
import { html } from '../../toolkit/rules/html.ts'
import type { VisitCard } from '../operations.ts'
import { figuresOf, visitCard } from './visit-cards.ts'

const style = html`
@page { margin: 10mm }
body { font: 11px/1.4 Arial, Helvetica, sans-serif; color: #000 }
h1 { margin: 0 0 6px; font-size: 16px }
.figures { display: flex; flex-wrap: wrap; gap: 4px 18px; margin-bottom: 8px }
.figures b { margin-left: 4px }
.visit { margin: 0 0 6px; padding: 6px 8px; border: 1px solid #999; break-inside: avoid; overflow-wrap: anywhere }
.visit header > b { font-size: 13px }
.muted, small { color: #555 }
header .muted { margin-left: 6px }
dl { display: grid; grid-template-columns: repeat(4, 1fr); gap: 4px 12px; margin: 4px 0 }
dt { color: #555; font-size: 9px; text-transform: uppercase }
dd, dd p { margin: 0 }
button { padding: 0; border: 0; background: none; font: inherit }
.badge-soft { font-weight: 700 }
.shop { font-size: 0 }
.shop::after { font-size: 11px; font-weight: 400; content: attr(data-lat) ", " attr(data-lng) }
.bad { color: #b3261e }
.as-typed { white-space: pre-line }
.visit-photos { display: flex; flex-wrap: wrap; gap: 6px }
figure { width: 110px; margin: 0 }
figure img { width: 110px; height: 82px; object-fit: cover }
figcaption { font-size: 9px }
`
/**
 * Returns a whole page to print, with the figures and cards of these visits. `imageOf` returns the address of a photo by its id; photos without one are left
 * out.
 */
export const cardsOnPaper = (title: string, rows: readonly VisitCard[], imageOf: (id: number) => string | undefined) => {
  const photo = (id: number, says: string) => (imageOf(id) ? html`<img src="${imageOf(id)}" alt="${says}">` : html``)
  return html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title><style>${style}</style></head><body><h1>${title}</h1>
<p class="figures">${figuresOf(rows).map(([caption, value]) => html`<span>${caption}<b>${value}</b></span>`)}</p>${rows.map((row, place) => visitCard(row, place + 1, photo))}</body></html>`
}

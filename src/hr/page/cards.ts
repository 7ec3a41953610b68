// Draws the cards of HR's first pages: a heading with its link, and below it short rows or a chart.
import { isBuilt } from '../../toolkit/page/go.ts'
import { circle } from '../../toolkit/rules/columns.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped } from '../../toolkit/rules/inr.ts'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import { can } from './harlo.ts'
import './cards.css'

/** A page of HR, with the fields of its address. */
export interface Way {
  to: ScreenName
  query?: Record<string, string>
}
/**
 * Returns the address of a page, with `query` as its fields: "/hr_leave?tab=list". Undefined when the user may not open the page, or when this Nivra lacks it.
 */
export const addressOf = ({ to, query = {} }: Way) => {
  const right = screens[to].hr?.right
  const fields = new URLSearchParams(query).toString()
  return isBuilt(to) && (!right || can(right)) ? `/${to}${fields && `?${fields}`}` : undefined
}

interface Card {
  title: string
  /** A text after the title. */
  about?: string
  link?: Way & { text: string }
  body: Markup
  /** CSS classes for the card. */
  look?: string
}
/** Returns a card's markup: a heading with a link, and below it `body`. The link is left out when the user may not open its page. */
export const card = ({ title, about, link, body, look }: Card) => {
  const address = link && addressOf(link)
  return html`<section class="sheet ${look}"><div class="card-head"><h2>${title}</h2>${about && html`<span class="muted">${about}</span>`}${
    address && html`<a href="${address}">${link!.text}</a>`
  }</div>${body}</section>`
}

export interface FigureRow {
  name: string
  /** A smaller text below the name. */
  second?: string
  /** The text or markup on the right. */
  figure: string | Markup
  /** A smaller text below the figure. */
  under?: string
  look?: 'bad' | 'warn' | undefined
  /** The name is a person's, and has its initials before it. */
  initials?: boolean
  /** The name stands out from the text below it. */
  bold?: boolean
}
const below = (text: string | undefined) => text && html`<span class="second">${text}</span>`
/** Returns a table with a name on the left and a figure on the right of each row. Without rows it is the text `empty`. */
export const figureTable = (list: readonly FigureRow[], empty: string) =>
  list.length === 0
    ? html`<p class="none">${empty}</p>`
    : html`<table class="list tall"><tbody>${list.map(
        ({ name, second, figure, under, look, initials, bold }) =>
          html`<tr><td>${initials ? html`<div class="party-name">${circle(name)}<span>${name}</span>${below(second)}</div>` : html`${bold ? html`<b>${name}</b>` : name}${below(second)}`}</td><td class="amount ${look}">${figure}${below(under)}</td></tr>`,
      )}</tbody></table>`

/** Returns the markup of figures in large letters, side by side, each with its caption. */
export const figuresOf = (list: readonly (readonly [caption: string, figure: string | number])[]) =>
  html`${list.map(([caption, figure]) => html`<div>${caption}<b>${figure}</b></div>`)}`

/** Returns a list with a name and its figure on each line. */
export const figureList = (list: readonly (readonly [name: string | Markup, figure: string | number | Markup])[]) =>
  html`<dl class="lines">${list.map(([name, figure]) => html`<dt>${name}</dt><dd>${figure}</dd>`)}</dl>`

export interface Bar {
  label: string
  value: number
  /** "92%" */
  text: string
  tip: string
}
/** Returns a chart of columns side by side. A column of the value `top` has the full height: the highest one, if `top` isn't given. */
export const columnChart = (bars: readonly Bar[], top = Math.max(1, ...bars.map(({ value }) => value))) =>
  html`<div class="columns">${bars.map(({ label, value, text, tip }) => html`<div title="${tip}" style="--part: ${Math.max(1, (value / top) * 100)}">${text}<i></i>${label}</div>`)}</div>`

/** Returns a chart with two columns side by side for each label, such as a month. `names` says what the two columns show, such as "joined" and "exited". */
export function pairChart(names: readonly [string, string], list: readonly { label: string; pair: readonly [number, number] }[]) {
  const top = Math.max(1, ...list.flatMap(({ pair }) => pair))
  const bar = (value: number) => html`<i style="--part: ${(value / top) * 100}"></i>`
  return html`<p class="pair-names">${names.map(name => html`<span>${name}</span>`)}</p><div class="columns pairs-of">${list.map(
    ({ label, pair }) =>
      html`<div title="${label} — ${pair.map((value, place) => `${names[place]}: ${value}`).join(' · ')}"><span>${pair.map(bar)}</span>${label}</div>`,
  )}</div>`
}

/** Returns a chart with a horizontal bar for each `name`, as long as its number `n`; "No data" when there are none. */
export const barChart = (bars: readonly { name: string; n: number }[]) => {
  const top = Math.max(1, ...bars.map(({ n }) => n))
  return bars.length === 0
    ? html`<p class="none"><i class="bi bi-bar-chart"></i> No data</p>`
    : html`<div class="bars">${bars.map(({ name, n }) => html`<span>${name}</span><i title="${name}: ${grouped(n)}" style="--part: ${(n / top) * 100}"></i><b>${grouped(n)}</b>`)}</div>`
}

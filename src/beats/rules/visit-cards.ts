// The visits of a period as cards, on the page and on paper, and their figures.
import { phoneOf } from '../../masters/rules/party.ts'
import { dashedDay } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { grouped, rupees } from '../../toolkit/rules/inr.ts'
import type { Point, VisitCard, VisitPlace } from '../operations.ts'
import { distance, isRough, placeText } from './report-tables.ts'
import { cancelledOrder, notAvailable, payModes, rejectedRequest, visited, type Word, wordOf } from './runs.ts'

export const badge = ([text, look]: Word) => html`<span class="badge-soft ${look}">${text}</span>`
const pin = ({ lat, lng }: Point) => html`data-lat="${lat}" data-lng="${lng}"`

/**
 * Returns a small button that says whether the salesman was at the shop. The button holds the position for a map in `data-lat` and `data-lng`. Without a
 * position, returns only the words "not captured". `label`: a text before them.
 */
export function placeChip(place: VisitPlace | null, label = '') {
  const first = label && `${label}: `
  if (!place) return html`<span class="muted">${first}not captured</span>`
  const { at_shop, dist_m, acc } = place
  const [text, look] =
    at_shop === null ? ['No shop location', 'off'] : at_shop ? [`At shop · ${distance(dist_m!)}`, 'good'] : [`${distance(dist_m!)} away`, 'bad']
  return html`<button type="button" tabindex="-1" class="place badge-soft ${look}" ${pin(place)} title="${placeText(place)} — click to open the map">${first}${text}${isRough(place) && html` <small>±${distance(acc!)}</small>`}</button>`
}

const sumOf = (rows: readonly VisitCard[], field: 'order_amt' | 'collected') => rupees(rows.reduce((sum, row) => sum + (row[field] ?? 0), 0))
const all = <T>(rows: readonly VisitCard[], of: (row: VisitCard) => readonly T[], counts: (one: T) => boolean = () => true) =>
  grouped(rows.reduce((sum, row) => sum + of(row).filter(counts).length, 0))

/** Returns the figures above the visits' cards, each as a caption and a text: number of visits, orders, collected money and so on. Empty without visits. */
export function figuresOf(rows: readonly VisitCard[]): [caption: string, value: string][] {
  const many = (is: (row: VisitCard) => boolean) => grouped(rows.filter(is).length)
  const atShop = (place: 'start_loc' | 'end_loc') => {
    const known = rows.flatMap(row => row[place]?.at_shop ?? [])
    return known.length === 0 ? '—' : `${grouped(known.filter(Boolean).length)} / ${grouped(known.length)}`
  }
  if (rows.length === 0) return []
  return [
    ['Visits', grouped(rows.length)],
    ['Visited', many(({ visit_stat }) => visit_stat === visited)],
    ['Not available', many(({ visit_stat }) => visit_stat === notAvailable)],
    ['Started at shop', atShop('start_loc')],
    ['Ended at shop', atShop('end_loc')],
    ['No location', many(({ start_loc, end_loc }) => !start_loc && !end_loc)],
    [
      'Orders',
      `${all(
        rows,
        ({ orders }) => orders,
        ({ del_flag }) => del_flag !== cancelledOrder,
      )} · ${sumOf(rows, 'order_amt')}`,
    ],
    ['Collected', sumOf(rows, 'collected')],
    [
      'Returns',
      all(
        rows,
        ({ returns }) => returns,
        ({ ret_stat }) => ret_stat !== rejectedRequest,
      ),
    ],
    ['Photos', all(rows, ({ photos }) => photos)],
  ]
}

const section = (caption: string, content: Markup | '' | false) => html`<div><dt>${caption}</dt><dd>${content || '—'}</dd></div>`
const lines = (given: readonly Markup[]) => given.length > 0 && html`${given.map(line => html`<p>${line}</p>`)}`

/** Returns the markup of a visit's card. `number`: the card's number in the list. `photo` must return the markup of the photo with this id. */
export function visitCard(row: VisitCard, number: number, photo: (id: number, says: string) => Markup) {
  const { visit_stat, check_in, check_out, minutes, shop_loc, notes, no_order_reason } = row
  const [where, who] = [
    [row.cus_city, phoneOf(row)],
    [dashedDay(row.visit_date), row.salesman_name, row.beat_name],
  ].map(parts => parts.filter(Boolean).join(' · '))
  const small = (text: string) => text && html` <small>${text}</small>`
  const state = wordOf('visit', visit_stat === 0 ? 1 : visit_stat)
  return html`<article class="sheet visit"><header><b>${number}. ${row.cus_name}</b> ${badge(state)}<span class="muted">${[who, where].filter(Boolean).join(' · ')}</span></header>
    <dl>${section('Start', html`<b>${check_in || '—'}</b> ${placeChip(row.start_loc)}`)}
      ${section('End', html`<b>${check_out || '—'}</b> ${placeChip(row.end_loc)}${minutes !== null && ` · ${minutes} min`}`)}
      ${section('Shop location', shop_loc ? html`<button type="button" tabindex="-1" class="place shop badge-soft" ${pin(shop_loc)}>Open on map</button>` : html`Not saved`)}
      ${section('Orders', lines(row.orders.map(({ so_num, amount, del_flag }) => html`${so_num} · ${rupees(amount)} ${badge(wordOf('order', del_flag))}`)))}
      ${section('Collections', lines(row.collections.map(({ mode, amount, ref_no, post_stat }) => html`${payModes[Number(mode)] ?? mode} · ${rupees(amount)}${small(ref_no)} ${badge(wordOf('claim', post_stat))}`)))}
      ${section('Returns', lines(row.returns.map(({ inv_ref, lines, ret_stat, remarks }) => html`${inv_ref || 'Return'} · ${lines} item(s) ${badge(wordOf('request', ret_stat))}${small(remarks)}`)))}
      ${section('Notes', (notes || no_order_reason) && html`${notes && html`<p class="as-typed">${notes}</p>`}${no_order_reason && html`<p class="bad">No order: ${no_order_reason}</p>`}`)}</dl>
    ${
      row.photos.length > 0 &&
      html`<div class="visit-photos">${row.photos.map(({ id, caption, at }) => html`<figure title="${caption}">${photo(id, caption || 'Photo')}<figcaption>${[at, caption].filter(Boolean).join(' · ')}</figcaption></figure>`)}</div>`
    }</article>`
}

// Shows the last three months of sales or purchases while the pointer rests on their tile.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { spacedRupees } from '../../toolkit/rules/inr.ts'
import type { MonthlyTrend } from '../operations.ts'
import { lastMonths } from '../rules/home.ts'

const REST_MS = 200
const MARGIN = 8

/** The totals of the months, read when they are first needed, and again after a failure. */
let trend: Promise<Partial<MonthlyTrend>> | undefined

const beside = (tile: DOMRect, { offsetWidth: width, offsetHeight: height }: HTMLElement) => ({
  left: Math.max(MARGIN, Math.min(tile.left, innerWidth - width - MARGIN)),
  top: Math.max(MARGIN, tile.bottom + MARGIN + height > innerHeight - MARGIN ? tile.top - height - MARGIN : tile.bottom + MARGIN),
})

/** Shows the totals of the last three months while the pointer rests on a tile of Home. `kind`: sales or purchases. */
export function installTrend(tileId: string, title: string, kind: keyof MonthlyTrend) {
  const tile = the(`#${tileId}`)
  const popup = the('#widgetTrendPopup')
  let timer: number | undefined

  const show = async () => {
    trend ??= must('getDashboardMonthlyTrend')
    const read = await trend.catch(() => (trend = undefined))
    if (!tile.matches(':hover')) return
    const rows = read
      ? lastMonths(today(new Date()), read[kind]).map(({ month, total }) => html`<div><span>${month}</span><span>${spacedRupees(total)}</span></div>`)
      : html`<div>The totals could not be read</div>`
    popup.innerHTML = html`<b>${title} — Last 3 Months</b>${rows}`.text
    popup.classList.add('show')
    const { left, top } = beside(tile.getBoundingClientRect(), popup)
    popup.style.left = `${left}px`
    popup.style.top = `${top}px`
  }
  tile.addEventListener('pointerenter', () => {
    timer = setTimeout(show, REST_MS)
  })
  tile.addEventListener('pointerleave', () => {
    clearTimeout(timer)
    popup.classList.remove('show')
  })
}

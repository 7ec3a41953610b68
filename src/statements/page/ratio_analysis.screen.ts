// Seven ratios of the active year. A needle shows where each lies, the colour whether that is healthy.
import type { Plugin } from 'chart.js'
import { resultParts } from '../../frame/page/result-parts.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { currentGauge, debtGauge, type Gauge, gaugeText, grossGauge, netGauge, quickGauge, stockGauge, verdict, workingCapitalGauge } from '../rules/ratios.ts'
import { colour, draw } from './charts.ts'
import './charts.css'

const sales = must('getNetSales')
const parts = sales.then(({ fy_id }) => resultParts({ fy_id }))

/** Each stands as soon as its own figures are there. */
const gauges: [name: string, Promise<Gauge>][] = [
  ['Current Ratio', must('getCurrentRatio').then(currentGauge)],
  ['Quick Ratio', must('getQuickRatio').then(quickGauge)],
  ['Gross Profit Ratio', Promise.all([parts, sales]).then(([parts, { netSales }]) => grossGauge(parts, netSales))],
  ['Net Profit Ratio', Promise.all([parts, sales]).then(([parts, { netSales }]) => netGauge(parts, netSales))],
  ['Stock Turnover', Promise.all([must('getCOGS'), parts]).then(([{ cogs }, { stockData }]) => stockGauge(cogs, stockData))],
  ['Working Capital Turnover', Promise.all([must('getWorkingCapitalData'), parts]).then(([capital, { stockData }]) => workingCapitalGauge(capital, stockData))],
  ['Debt to Equity', Promise.all([must('getDebtEquityData'), parts]).then(([debt, parts]) => debtGauge(debt, parts))],
]

show(html`<div class="page-head"><h1>Ratios</h1></div>
  <div class="gauges">${gauges.map(([name]) => html`<section class="sheet gauge"><h2>${name}</h2><p class="muted"></p><div class="dial"><canvas></canvas></div><b>…</b><span class="verdict"></span></section>`)}</div>`)

const colours = { low: 'bad', healthy: 'good', high: 'warn' } as const

/** From the left end over the top to the right end. */
const needle = ({ value, scale }: Gauge): Plugin => ({
  id: 'needle',
  afterDatasetDraw(chart) {
    const { ctx } = chart
    const { x, y, outerRadius } = chart.getDatasetMeta(0).data[0] as unknown as { x: number; y: number; outerRadius: number }
    ctx.save()
    ctx.translate(x, y)
    ctx.rotate(Math.PI * (Math.min(Math.max(value, 0), scale) / scale - 1))
    ctx.fillStyle = colour('ink')
    ctx.beginPath()
    ctx.moveTo(0, -2)
    ctx.lineTo(outerRadius - 10, 0)
    ctx.lineTo(0, 2)
    ctx.arc(0, 0, 4, 0, 2 * Math.PI)
    ctx.fill()
    ctx.restore()
  },
})

function place(tile: Element, gauge: Gauge) {
  const found = verdict(gauge)
  const { title, about, from, to, unit = '' } = gauge
  the('h2', tile).textContent = title
  the('p', tile).textContent = about
  the('b', tile).textContent = gaugeText(gauge)
  the('.verdict', tile).textContent = `Healthy: ${from === to ? from : `${from} to ${to}`}${unit}`
  the('.verdict', tile).classList.add(colours[found])
  const backgroundColor = [colour(colours[found]), colour('line')]
  draw(the<HTMLCanvasElement>('canvas', tile), {
    type: 'doughnut',
    data: { datasets: [{ data: [1, 1], backgroundColor, borderWidth: 0 }] },
    options: { layout: { padding: { bottom: 4 } }, rotation: -90, circumference: 180, cutout: '75%', events: [], plugins: { tooltip: { enabled: false } } },
    plugins: [needle(gauge)],
  })
}

const tiles = document.querySelectorAll('.gauge')
for (const [at, [, gauge]] of gauges.entries())
  gauge.then(
    gauge => place(tiles[at]!, gauge),
    error => {
      if (!(error instanceof Unanswered)) throw error
      the('b', tiles[at]!).textContent = '–'
      the('.verdict', tiles[at]!).textContent = `Could not be read. ${error.message}`
    },
  )

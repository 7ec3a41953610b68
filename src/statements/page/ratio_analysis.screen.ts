// Seven ratios of the active year. A needle shows the value, its colour whether that is healthy.
import { readResultParts } from '../../frame/page/result-parts.ts'
import { must } from '../../toolkit/page/ask.ts'
import { currentGauge, debtGauge, type Gauge, gaugeText, grossGauge, netGauge, quickGauge, stockGauge, verdict, workingCapitalGauge } from '../rules/ratios.ts'
import { colour } from './charts.ts'
import { type Face, showGauges } from './gauges.ts'

const sales = must('getNetSales')
const parts = sales.then(({ fy_id }) => readResultParts({ fy_id }))

/** What the year has earned, and its stock: a gauge without sales shows them also when the sales can't be read. `fy_id`: the year, as servers name it. */
const earnedIn = (fy_id: number | '') => parts.catch(() => readResultParts({ fy_id: Number(fy_id) }))
const stockIn = (fy_id: number | '') =>
  parts.then(
    ({ stockData }) => stockData,
    () => must('getStockPLData', { fy_id: Number(fy_id) }),
  )

const gauges: [name: string, Promise<Gauge>][] = [
  ['Current Ratio', must('getCurrentRatio').then(currentGauge)],
  ['Quick Ratio', must('getQuickRatio').then(quickGauge)],
  ['Gross Profit Ratio', Promise.all([parts, sales]).then(([parts, { netSales }]) => grossGauge(parts, netSales))],
  ['Net Profit Ratio', Promise.all([parts, sales]).then(([parts, { netSales }]) => netGauge(parts, netSales))],
  ['Stock Turnover', must('getCOGS').then(async ({ fy_id, cogs }) => stockGauge(cogs, await stockIn(fy_id)))],
  ['Working Capital Turnover', must('getWorkingCapitalData').then(async capital => workingCapitalGauge(capital, await stockIn(capital.fy_id)))],
  ['Debt to Equity', must('getDebtEquityData').then(async debt => debtGauge(debt, await earnedIn(debt.fy_id)))],
]

const looks = { low: 'bad', healthy: 'good', high: 'warn' } as const
/** The colour of warnings is made for texts: on a dial it could be taken for the red one. */
const amber = '#f59e0b'

function faceOf(gauge: Gauge): Face {
  const look = looks[verdict(gauge)]
  const { title, about, value, scale, from, to, unit = '', isLoss } = gauge
  return {
    title,
    about,
    text: gaugeText(gauge),
    colours: [look === 'warn' ? amber : colour(look), colour('line')],
    at: Math.min(Math.max(value, 0), scale) / scale,
    verdict: isLoss ? undefined : { text: `Healthy: ${from === to ? from : `${from} to ${to}`}${unit}`, look },
  }
}

showGauges(gauges.map(([name, gauge]) => [name, gauge.then(faceOf)]))

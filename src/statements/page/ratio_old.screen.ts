// The older page with the ratios of the active year.
import { readResultParts } from '../../frame/page/result-parts.ts'
import { periodOf, previousResult } from '../../ledgers/page/read-ledger.ts'
import { must } from '../../toolkit/page/ask.ts'
import { needleAt, netGauge, type OldGauge, oldDebtGauge, stockGauge, workingCapitalGauge } from '../rules/ratios.ts'
import { type Face, showGauges } from './gauges.ts'

const [red, yellow, green, blue] = ['#dc2626', '#facc15', '#16a34a', '#2563eb'] as const
const quarters = [red, yellow, green, blue]
const greens = ['#bbf7d0', '#86efac', '#22c55e', '#15803d']

/** What a server leaves out counts 0. */
function face(gauge: OldGauge, colours: string[] = quarters): Face {
  const value = Number(gauge.value) || 0
  return { title: gauge.title, text: `${value.toFixed(2)}${gauge.unit}`, colours, at: needleAt({ ...gauge, value }) }
}

const sales = must('getNetSales')
const parts = sales.then(({ fy_id }) => readResultParts({ fy_id }))

async function debtToEquity() {
  const [debt, years] = await Promise.all([must('getDebtEquityData'), must('getFinancialYears')])
  const year = years.find(({ id }) => id === Number(debt.fy_id))
  return oldDebtGauge(debt, year ? await previousResult(periodOf(year).to, years) : { profit: 0, loss: 0 })
}

showGauges(
  [
    [
      'Current Ratio',
      must('getCurrentRatio').then(({ ratio }) => face({ title: 'Current Ratio', value: ratio, unit: ' %' }, [red, yellow, blue, green])),
      'ratio',
    ],
    ['Quick Ratio', must('getQuickRatio').then(({ ratio }) => face({ title: 'Quick Ratio', value: ratio, unit: ' %' })), 'quickRatio'],
    ['Gross Profit Ratio', must('getGrossProfitRatio').then(({ ratio }) => face({ title: 'Gross Profit Ratio', value: ratio, unit: ' %' })), 'grossProfit'],
    [
      'Net Profit Ratio',
      Promise.all([parts, sales]).then(([parts, { netSales }]) => {
        const { title, value } = netGauge(parts, netSales)
        return face({ title, value, unit: ' %' }, greens)
      }),
      'netProfit',
    ],
    [
      'Stock Turnover',
      Promise.all([must('getCOGS'), parts]).then(([{ cogs }, { stockData }]) =>
        face({ title: 'Stock Turnover', value: stockGauge(cogs || 0, stockData).value * 100, unit: '' }),
      ),
      'stockTurnover',
    ],
    [
      'Working Capital Turnover',
      Promise.all([must('getWorkingCapitalData'), parts]).then(([capital, { stockData }]) =>
        face({ title: 'Working Capital Turnover', value: workingCapitalGauge(capital, stockData).value, unit: '' }),
      ),
      'wcTurnover',
    ],
    ['Debt-Equity Ratio', debtToEquity().then(gauge => face(gauge)), 'deRatio'],
  ],
  true,
)

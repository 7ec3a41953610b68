// Charts of sales, purchases and expenses: by party, by product, over time, and by state.
import type { ChartConfiguration } from 'chart.js'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import {
  type Analysis,
  averages,
  type ChartPeriod,
  type ChartSubject,
  type Choices,
  firstLines,
  labelText,
  largestAndOthers,
  quantity,
  type StateRow,
  shares,
  tickText,
  trend,
  wrapLabel,
} from '../rules/analytics.ts'
import { colour, drawChart, valueLabels } from './charts.ts'
import { stateMap } from './state-map.ts'
import '../../ledgers/page/ledgers.css'
import './charts.css'

const styles = { bar: 'Bar', line: 'Line', pie: 'Pie', doughnut: 'Donut', area: 'Area' }
type Style = keyof typeof styles

const choice = (id: string, says: string, options: [value: string, text: string][], chosen = '') =>
  html`<select class="form-select" id="${id}" aria-label="${says}" data-no-search="true">${options.map(
    ([value, text]) => html`<option value="${value}" ${value === chosen && 'selected'}>${text}</option>`,
  )}</select>`
const analyses: [Analysis, string][] = [
  ['', 'Select Analysis'],
  ['customer', 'Customer'],
  ['product', 'Product'],
]
const panel = (id: string, title: string, body: Markup) =>
  html`<section class="sheet chart" id="${id}"><h2>${title}</h2>${body}<p class="unread" hidden></p></section>`
const canvas = html`<div class="canvas"><canvas></canvas></div>`
const withLegend = html`<div class="beside">${canvas}<ol class="legend"></ol></div>`

show(html`<div class="page-head report-head analytics"><h1>Analytics</h1><div class="head-boxes">${choice('acc', 'Accounts', [
  ['sales', 'Sales'],
  ['purchase', 'Purchases'],
  ['expense', 'Expenses'],
])}${choice('type', 'Analysis', analyses, 'customer')}<select class="form-select" id="filter" aria-label="Filter" data-keep-blank-option="true"><option value="">All</option></select>${choice(
  'period',
  'Period',
  [
    ['today', 'Today'],
    ['week', 'This week'],
    ['month', 'This month'],
    ['year', 'This year'],
  ],
  'month',
)}${choice(
  'style',
  'Chart',
  Object.entries(styles).map(([value, text]) => [value, `${text} chart`]),
)}</div></div>
  <div class="charts">
    ${panel('main', 'Total Revenue', html`<b class="total"></b>${withLegend}`)}
    <div class="minis">${[1, 2, 3, 4].map(() => panel('', '', canvas))}</div>
    ${panel('trend', 'Trend', canvas)}
    <div class="kpis" id="kpis">${['Sales', 'Purchases', 'Expenses'].map(title => panel('', title, canvas))}</div>
    ${panel('customers', 'Top Customers', withLegend)}
    ${panel('products', 'Top Products', canvas)}
    ${panel('salesMap', 'Sales by State', html`<div class="map"></div>`)}
    ${panel('purchaseMap', 'Purchases by State', html`<div class="map"></div>`)}
  </div>`)

const select = (id: string) => the<HTMLSelectElement>(`#${id}`)
const canvasOf = (part: Element) => the<HTMLCanvasElement>('canvas', part)
const chosen = (): Choices => {
  const acc = select('acc').value as ChartSubject
  const hasAnalysis = acc !== 'expense'
  return {
    acc,
    type: hasAnalysis ? (select('type').value as Analysis) : '',
    filter: hasAnalysis ? select('filter').value : '',
    period: select('period').value as ChartPeriod,
  }
}

// ---- charts of one row of values

/** The colours of slices, on all of which white figures can be read. */
const palette = ['#0b7a6f', '#a8640c', '#3a6ea8', '#b0506a', '#5d7c2b', '#7b62a3', '#2b7f95', '#7d6d5a']
const sliceColour = (place: number) => palette[place % palette.length]!
const isRound = (style: Style) => style === 'pie' || style === 'doughnut'
const rupees = (value: number) => ` ₹ ${money(value)}`

/** The values of a chart, and how they are written. */
interface Figure {
  names: (string | string[])[]
  values: number[]
  /** The text in the tooltip of a point; without it the tooltip shows name and value. */
  told?: (value: number) => string
  /** The text on a bar or a slice. */
  label?: (value: number) => string
  ticks?: (value: number) => string
  /** Leaves out names that have no room, and the end of long ones. */
  isSmall?: boolean
}

function chart(style: Style, { names, values, told, label, ticks = quantity, isSmall = false }: Figure): ChartConfiguration {
  const round = isRound(style)
  const flat = style === 'line' || style === 'area'
  return {
    type: style === 'area' ? 'line' : style,
    data: {
      labels: names,
      datasets: [
        {
          data: values,
          backgroundColor: round ? values.map((_, place) => sliceColour(place)) : style === 'area' ? `${colour('accent')}26` : colour('accent'),
          ...(flat && { borderColor: colour('accent'), borderWidth: 2, tension: 0.35, fill: style === 'area', pointRadius: 3 }),
          ...(style === 'bar' && { borderRadius: 4, maxBarThickness: 44 }),
          ...(round && { borderWidth: 1 }),
        },
      ],
    },
    options: {
      layout: { padding: { top: style === 'bar' ? 18 : 6 } },
      ...(style === 'doughnut' && { cutout: '55%' }),
      plugins: {
        tooltip: {
          callbacks: { title: at => at.map(({ dataIndex }) => [names[dataIndex]].flat().join(' ')), ...(told && { label: ({ raw }) => told(Number(raw)) }) },
        },
      },
      scales: round
        ? {}
        : {
            x: {
              grid: { display: false },
              ticks: {
                maxRotation: 0,
                autoSkip: flat || isSmall,
                font: { size: style === 'bar' && names.length > 7 ? 9 : 11 },
                ...(isSmall && { callback: place => firstLines([names[Number(place)]!].flat()) }),
              },
            },
            y: { beginAtZero: true, border: { display: false }, ticks: { maxTicksLimit: 5, callback: value => ticks(Number(value)) } },
          },
    },
    plugins: label && !flat ? [valueLabels(label)] : [],
  }
}

function legend(part: Element, names: string[], values: number[]) {
  const parts = shares(values)
  the('.legend', part).innerHTML = html`${names.map(
    (name, place) => html`<li title="${name}"><i style="background: ${sliceColour(place)}"></i><span>${name}</span><b>${parts[place]}</b></li>`,
  )}`.text
}

// ---- the panels

/** Returns the function that reads and draws one panel. If its figures can't be read, only this panel says so. */
function panelOf<Answer>(parts: Element[], ask: (choices: Choices) => Promise<Answer>, use: (answer: Answer, choices: Choices) => void) {
  return latest(
    async (choices: Choices) => {
      try {
        const answer = await ask(choices)
        return () => use(answer, choices)
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        return error.message
      }
    },
    found => {
      const fault = typeof found === 'string' ? `Could not be read. ${found}` : ''
      for (const part of parts) {
        part.ariaBusy = null
        part.classList.toggle('failed', fault !== '')
        the('.unread', part).textContent = fault
        the('.unread', part).hidden = !fault
      }
      if (typeof found !== 'string') found()
    },
    () => {
      for (const part of parts) part.ariaBusy = 'true'
    },
  )
}

const [main, customers, products] = [the('#main'), the('#customers'), the('#products')]
const minis = [...document.querySelectorAll('.minis > section')]
const tiles = [...document.querySelectorAll('#kpis > section')]

const loadChart = panelOf(
  [main, ...minis],
  choices => must('getAnalyticsData', choices),
  (answer, { type }) => {
    const rows = largestAndOthers(answer)
    const values = rows.map(({ value }) => value)
    const total = values.reduce((sum, value) => sum + value, 0)
    const isQuantity = type === 'product'
    const style = select('style').value as Style
    const figure = { names: rows.map(({ name }) => wrapLabel(name)), values, label: labelText }
    the('h2', main).textContent = isQuantity ? 'Total Quantity' : 'Total Revenue'
    the('.total', main).textContent = isQuantity ? quantity(total) : `₹ ${money(total)}`
    main.classList.toggle(
      'nothing',
      values.every(value => value === 0),
    )
    the('.legend', main).hidden = !isRound(style)
    legend(
      main,
      rows.map(({ name }) => name),
      values,
    )
    drawChart(canvasOf(main), chart(style, { ...figure, told: isQuantity ? value => ` ${quantity(value)}` : rupees }))
    const others = (Object.keys(styles) as Style[]).filter(other => other !== style)
    for (const [place, other] of others.entries()) {
      the('h2', minis[place]!).textContent = `${styles[other]} Chart`
      drawChart(canvasOf(minis[place]!), chart(other, { ...figure, ticks: tickText, isSmall: true }))
    }
  },
)

const loadTrendChart = panelOf(
  [the('#trend')],
  choices => must('getTrendData', choices),
  (rows, { period }) => drawChart(canvasOf(the('#trend')), chart('area', { ...trend(rows, period), told: rupees })),
)

const loadCustomers = panelOf(
  [customers],
  ({ period }) => must('getTopCustomers', { period }),
  rows => {
    const [names, values] = [rows.map(({ name }) => name), rows.map(({ total }) => total)]
    legend(customers, names, values)
    drawChart(canvasOf(customers), chart('doughnut', { names, values, told: value => ` Rs ${money(value)}` }))
  },
)
const ifAny = (value: number) => (value > 0 ? quantity(value) : '')
const loadProducts = panelOf(
  [products],
  ({ period }) => must('getTopProducts', { period }),
  rows =>
    drawChart(
      canvasOf(products),
      chart('bar', { names: rows.map(({ name }) => wrapLabel(name)), values: rows.map(({ total_qty }) => total_qty), label: ifAny }),
    ),
)

const loadKPICharts = panelOf(
  tiles,
  choices => must('getKPIData', choices),
  answer => {
    for (const [place, kind] of (['sales', 'purchase', 'expense'] as const).entries()) {
      const config = chart('bar', {
        names: ['Average', 'Today'],
        values: averages(answer[kind]),
        told: rupees,
        label: ifAny,
        ticks: value => (labelText(value) || '0').replace(/\.0(?=[KL]$)/, ''), // short, as the names below the bars need the room
      })
      const layout = { padding: { top: 30 } } // two large sums have no room beside each other, and stand one above the other
      drawChart(canvasOf(tiles[place]!), { ...config, options: { ...config.options, layout, interaction: { mode: 'index', intersect: false } } })
    }
  },
)

const maps = [the('#salesMap'), the('#purchaseMap')]
const hasMaps = !lacks('outlines')
for (const part of maps) part.hidden = !hasMaps
/** The functions that draw on the two maps. They are made once the outlines have been read; after a failure the next choice tries again. */
let drawn: ((rows: readonly StateRow[]) => void)[] | undefined
const loadHeatmaps = panelOf(
  maps,
  ({ period }) =>
    Promise.all([
      must('getStateHeatmapData', { type: 'sales', period }),
      must('getStateHeatmapData', { type: 'purchase', period }),
      drawn ? undefined : must('getStateOutlines'),
    ]),
  ([sales, purchases, outlines]) => {
    drawn ??= maps.map(part => stateMap(the('.map', part), outlines!))
    for (const [place, rows] of [sales, purchases].entries()) drawn[place]!(rows)
  },
)

function load() {
  const choices = chosen()
  const panels = [loadChart, loadTrendChart, loadCustomers, loadProducts, loadKPICharts, ...(hasMaps ? [loadHeatmaps] : [])]
  return Promise.all(panels.map(panel => panel(choices)))
}

// ---- choices

const fill = (box: HTMLSelectElement, options: (readonly [value: string, text: string])[]) =>
  void (box.innerHTML = html`${options.map(([value, text]) => html`<option value="${value}">${text}</option>`)}`.text)

/** Fills the filter with the parties or products of the chosen analysis. `isEmptied`: empties it instead, and drops a list that is still on its way. */
const loadFilter = latest(
  async (isEmptied?: boolean) => (isEmptied ? undefined : must('getFilterList', { acc: chosen().acc, type: chosen().type }).catch(() => [])),
  rows => rows && fill(select('filter'), [['', 'All'], ...rows.map(({ id, name }) => [String(id), name] as const)]),
  (isEmptied?: boolean) => isEmptied && fill(select('filter'), [['', 'Filter']]),
)

select('acc').addEventListener('change', () => {
  the('.head-boxes').classList.toggle('no-analysis', select('acc').value === 'expense')
  select('type').value = ''
  void loadFilter(true)
  void load()
})
select('type').addEventListener('change', () => {
  select('filter').value = ''
  void loadFilter()
  void load()
})
for (const id of ['filter', 'period', 'style']) select(id).addEventListener('change', load)

void loadFilter()
await load()

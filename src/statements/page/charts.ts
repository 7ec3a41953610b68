// Draws charts in Nivra's colours.
import {
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  type ChartConfiguration,
  type ChartType,
  DoughnutController,
  Filler,
  LinearScale,
  LineController,
  LineElement,
  PieController,
  type Plugin,
  PointElement,
  Tooltip,
} from 'chart.js'

Chart.register(
  ArcElement,
  BarElement,
  LineElement,
  PointElement,
  Filler,
  Tooltip,
  CategoryScale,
  LinearScale,
  BarController,
  DoughnutController,
  LineController,
  PieController,
)

const own = getComputedStyle(document.documentElement)
/** Returns a colour of the style sheet by its name, as "#1f6f8b". */
export const colour = (name: 'ink' | 'ink-2' | 'ink-3' | 'line' | 'accent' | 'accent-soft' | 'good' | 'warn' | 'bad' | 'sheet') =>
  own.getPropertyValue(`--${name}`).trim()
Chart.defaults.font.family = own.getPropertyValue('--bs-body-font-family')
Chart.defaults.color = colour('ink-2')
Chart.defaults.borderColor = colour('line')
Chart.defaults.maintainAspectRatio = false
Chart.defaults.animation = false

/** Draws a chart on a canvas, in place of the chart that is there. */
export function drawChart<Type extends ChartType>(canvas: HTMLCanvasElement, config: ChartConfiguration<Type>) {
  Chart.getChart(canvas)?.destroy()
  new Chart(canvas, config)
}

/**
 * Returns a plugin for charts that writes each value above its bar, or into its slice. Where two bars are too close for their values, one value is above the
 * other. A slice stays without its value when it is too thin, or when this would cover the value of another. `text` returns the words for a value.
 */
export const valueLabels = (text: (value: number) => string): Plugin => ({
  id: 'valueLabels',
  afterDatasetsDraw(chart) {
    const { ctx } = chart
    ctx.save()
    const [first] = chart.getDatasetMeta(0).data
    const isThinRing = first instanceof ArcElement && first.outerRadius - first.innerRadius < 30
    const isTight = isThinRing || chart.width < 40 * (chart.data.labels?.length ?? 0) // the values of neighbouring bars would touch
    const size = isTight ? 9 : 11
    ctx.font = `600 ${size}px ${Chart.defaults.font.family}`
    ctx.textAlign = 'center'
    ctx.lineJoin = 'round'
    ctx.lineWidth = isTight ? 2 : 4 // a broad edge would stand out from the thin ring of a small chart
    const written: { x: number; y: number; width: number }[] = []
    for (const [place, { data }] of chart.data.datasets.entries())
      for (const [index, element] of chart.getDatasetMeta(place).data.entries()) {
        const isSlice = element instanceof ArcElement
        const middle = element.tooltipPosition(true)
        const further = isSlice && element.innerRadius === 0 ? 1.3 : 1 // a pie's slices are wider there
        const words = text(Number(data[index]))
        const { width } = ctx.measureText(words)
        const x = isSlice ? element.x + (middle.x! - element.x) * further : Math.min(element.x, chart.width - width / 2)
        let y = isSlice ? element.y + (middle.y! - element.y) * further : element.y - 3
        const room = isSlice ? element.circumference * (element.innerRadius + element.outerRadius) : Infinity
        const covered = written.find(other => Math.abs(other.x - x) < (other.width + width) / 2 && Math.abs(other.y - y) < size * 0.8)
        if (width > room || (isSlice && covered)) continue
        if (covered && width > 0) y = covered.y - size - 1
        written.push({ x, y, width })
        ctx.fillStyle = isSlice ? '#fff' : colour('ink')
        ctx.textBaseline = isSlice ? 'middle' : 'bottom'
        ctx.strokeStyle = isSlice ? element.options.backgroundColor : colour('sheet') // a long value can reach over the next bar
        ctx.strokeText(words, x, y)
        ctx.fillText(words, x, y)
      }
    ctx.restore()
  },
})

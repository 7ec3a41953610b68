// Ratios side by side, each on a dial with a needle.
import type { Plugin } from 'chart.js'
import { Unanswered } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { colour, drawChart } from './charts.ts'
import './charts.css'

/** What one dial shows. */
export interface Face {
  title: string
  about?: string
  text: string
  /** The colours of the dial's parts, from left to right. All parts have the same size. */
  colours: string[]
  /** Where the needle points: 0 is the left end, 1 the right one. Beyond 1 it goes on turning. */
  at: number
  verdict?: { text: string; look: string }
}

/** Draws the needle, which turns from the left end over the top to the right end. `hub`: the radius of the dot in its centre. */
const needle = ({ at }: Face, hub: number): Plugin => ({
  id: 'needle',
  afterDatasetDraw(chart) {
    const { ctx } = chart
    const { x, y, outerRadius } = chart.getDatasetMeta(0).data[0] as unknown as { x: number; y: number; outerRadius: number }
    ctx.save()
    ctx.translate(x, y)
    ctx.rotate(Math.PI * (at - 1))
    ctx.fillStyle = colour('ink')
    ctx.beginPath()
    ctx.moveTo(0, -2)
    ctx.lineTo(outerRadius - 10, 0)
    ctx.lineTo(0, 2)
    ctx.arc(0, 0, hub, 0, 2 * Math.PI)
    ctx.fill()
    ctx.restore()
  },
})

function place(tile: Element, face: Face) {
  const dial = the('.dial', tile)
  const isRound = dial.matches('.round')
  const { title, about = '', text, colours, verdict } = face
  the('h2', tile).textContent = title
  the('p', tile).textContent = about
  the('b', tile).textContent = text
  if (verdict) {
    the('.verdict', tile).textContent = verdict.text
    the('.verdict', tile).classList.add(verdict.look)
  }
  drawChart(the<HTMLCanvasElement>('canvas', tile), {
    type: 'doughnut',
    data: { datasets: [{ data: colours.map(() => 1), backgroundColor: colours, borderWidth: 0 }] },
    options: {
      layout: { padding: { bottom: isRound ? dial.clientHeight / 2 : 4 } },
      rotation: -90,
      circumference: 180,
      cutout: isRound ? '70%' : '75%',
      events: [],
      plugins: { tooltip: { enabled: false } },
    },
    plugins: [needle(face, isRound ? 5 : 4)],
  })
}

/**
 * Shows a page of dials. Each dial appears when its figures have been read. `id`: the beginning of the ids of a dial's parts, for scripts. `isRound`: draws
 * the older dials, with room below the half-circles, because a needle can turn past the end of its scale.
 */
export function showGauges(gauges: readonly (readonly [name: string, face: Promise<Face>, id?: string])[], isRound = false) {
  show(html`<div class="page-head"><h1>Ratios</h1></div>
  <div class="gauges">${gauges.map(([name, , id]) => {
    const named = (part: string) => id && html` id="${id}${part}"`
    return html`<section class="sheet gauge"><h2${named('Title')}>${name}</h2><p class="muted"></p><div class="dial ${isRound && 'round'}"><canvas${named('Gauge')}></canvas></div><b${named('Value')}>…</b><span class="verdict"></span></section>`
  })}</div>`)
  const tiles = document.querySelectorAll('.gauge')
  for (const [at, [, face]] of gauges.entries())
    face.then(
      face => place(tiles[at]!, face),
      error => {
        if (!(error instanceof Unanswered)) throw error
        the('b', tiles[at]!).textContent = '–'
        the('.verdict', tiles[at]!).textContent = `Could not be read. ${error.message}`
      },
    )
}

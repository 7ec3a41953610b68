// A map of India on which each state glows, the more the larger its total is.

import { L, mapView } from '../../toolkit/page/map-view.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { glows, isState, type Outline, type Outlines, type StateRow, stateName } from '../rules/analytics.ts'
import { colour } from './charts.ts'

const RADIUS = 55

/** Draws a map of India into an element. Returns a function that takes the totals of states, and lets these states glow. A larger total glows more. */
export function stateMap(into: HTMLElement, outlines: Outlines) {
  const view = mapView(into, { minZoom: 4, maxZoom: 7, zoomSnap: 0.25, scrollWheelZoom: false })
  const rest = { color: '#cfd8d5', weight: 1.2, fillColor: colour('ink-2'), fillOpacity: 1 }
  let rows: readonly StateRow[] = []

  const states = L.geoJSON(outlines as unknown as Parameters<typeof L.geoJSON>[0], {
    style: rest,
    onEachFeature(outline: Outline, layer) {
      const total = () => rows.find(({ state_name }) => isState(outline, state_name))?.total ?? 0
      layer.on('mouseover', () => (layer as L.Path).setStyle({ color: '#37b38a', weight: 2 }).bringToFront())
      layer.on('mouseout', () => (layer as L.Path).setStyle(rest))
      layer.bindTooltip(() => html`${stateName(outline)}<br><b>₹ ${money(total())}</b>`.text, { sticky: true })
    },
  }).addTo(view.map)
  view.fit(states.getBounds(), 10)
  const glow = view.addLayer()

  return (found: readonly StateRow[]) => {
    rows = found
    glow.clearLayers()
    for (const { at, opacity } of glows(rows, outlines)) {
      const icon = L.divIcon({ className: 'glow', iconSize: [2 * RADIUS, 2 * RADIUS], html: html`<i style="opacity: ${opacity}"></i>`.text })
      L.marker(at, { icon, interactive: false, keyboard: false }).addTo(glow)
    }
  }
}

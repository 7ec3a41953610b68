// A map. It shows its attribution and zoom buttons only where a screen wants them.
//
//   const view = mapView(the('#map'), { minZoom: 4, maxZoom: 7 })
//   const places = view.addLayer()           holds what is drawn on the map, and can be cleared
//   L.marker(at).addTo(places)
//   view.fit(places.getBounds(), 10)
import L from 'leaflet'
import 'leaflet/dist/leaflet.css'
import './map-view.css'

export { L }

/** Public maps of the world, from servers elsewhere. The second is used where the first doesn't answer. */
const worlds = [
  { path: 'ArcGIS/rest/services/World_Street_Map/MapServer/tile/{z}/{y}/{x}', attribution: 'Tiles © Esri — Esri, HERE, Garmin, OpenStreetMap contributors' },
  { path: '{z}/{x}/{y}.png', attribution: '© OpenStreetMap contributors' },
]
/** When so many tiles have failed and none has come, the map can't be loaded. */
const enough = 4

/** Makes an empty map in an element. Draw on the layers that `addLayer` returns. Call `loadWorld` for the map of the world. */
export function mapView(into: HTMLElement, options: L.MapOptions = {}) {
  const map = L.map(into, { zoomControl: false, attributionControl: false, ...options })
  const lost = Object.assign(document.createElement('p'), { className: 'map-lost' })
  const note = (textContent: string) => into.append(Object.assign(lost, { textContent }))
  return {
    map,
    /** Shows a text on the map, such as why it is empty. */
    note,
    /** Adds a layer to draw on. */
    addLayer: () => L.featureGroup().addTo(map),
    /** Loads the map of the world from the first of these servers that has it. If none has, the map says so, and works without. */
    loadWorld(servers: readonly string[], place = 0) {
      const { path, attribution } = worlds[place]!
      let [come, failed] = [0, 0]
      const tiles = L.tileLayer(new URL('.', servers[place]).href + path, { maxZoom: 19, attribution }).addTo(map)
      tiles.on('tileload', () => {
        come++
        lost.remove()
      })
      tiles.on('tileerror', () => {
        if (++failed !== enough || come > 0) return
        if (!servers[place + 1] || !worlds[place + 1]) return note('Map could not load — check the internet connection.')
        tiles.remove()
        this.loadWorld(servers, place + 1)
      })
    },
    /** Moves the map so that these bounds are visible, with a margin in pixels. */
    fit(bounds: L.LatLngBounds, margin: number) {
      map.fitBounds(bounds, { padding: [margin, margin] })
    },
  }
}

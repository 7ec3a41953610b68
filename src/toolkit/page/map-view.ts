// A map. Its own attribution and zoom buttons stay away unless a screen wants them.
//
//   const view = mapView(the('#map'), { minZoom: 4, maxZoom: 7 })
//   const places = view.layer()              what is drawn on it, and cleared
//   L.marker(at).addTo(places)
//   view.fit(places.getBounds(), 10)
import L from 'leaflet'
import 'leaflet/dist/leaflet.css'

export { L }

/** Public maps of the world, whose servers stand elsewhere. The second serves where the first doesn't answer. */
const worlds = [
  { path: 'ArcGIS/rest/services/World_Street_Map/MapServer/tile/{z}/{y}/{x}', attribution: 'Tiles © Esri — Esri, HERE, Garmin, OpenStreetMap contributors' },
  { path: '{z}/{x}/{y}.png', attribution: '© OpenStreetMap contributors' },
]
/** So many tiles may fail before any has come. */
const enough = 4

export function mapView(into: HTMLElement, options: L.MapOptions = {}) {
  const map = L.map(into, { zoomControl: false, attributionControl: false, ...options })
  return {
    map,
    layer: () => L.featureGroup().addTo(map),
    /** Lays the world below, from the first of these servers that has it. */
    world(servers: readonly string[], place = 0) {
      const { path, attribution } = worlds[place]!
      let [come, failed] = [0, 0]
      const tiles = L.tileLayer(new URL('.', servers[place]).href + path, { maxZoom: 19, attribution }).addTo(map)
      tiles.on('tileload', () => void come++)
      tiles.on('tileerror', () => {
        if (++failed !== enough || come > 0 || !servers[place + 1] || !worlds[place + 1]) return
        tiles.remove()
        this.world(servers, place + 1)
      })
    },
    /** Shows all of it, with a margin in pixels. */
    fit(bounds: L.LatLngBounds, margin: number) {
      map.fitBounds(bounds, { padding: [margin, margin] })
    },
  }
}

// A map. Its own attribution and zoom buttons stay away unless a screen wants them.
//
//   const view = mapView(the('#map'), { minZoom: 4, maxZoom: 7 })
//   const places = view.layer()              what is drawn on it, and cleared
//   L.marker(at).addTo(places)
//   view.fit(places.getBounds(), 10)
import L from 'leaflet'
import 'leaflet/dist/leaflet.css'

export { L }

export function mapView(into: HTMLElement, options: L.MapOptions = {}) {
  const map = L.map(into, { zoomControl: false, attributionControl: false, ...options })
  return {
    map,
    layer: () => L.featureGroup().addTo(map),
    /** Shows all of it, with a margin in pixels. */
    fit(bounds: L.LatLngBounds, margin: number) {
      map.fitBounds(bounds, { padding: [margin, margin] })
    },
  }
}

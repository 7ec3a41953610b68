// A delivery route while it is edited. Its coordinates are texts, as typed, and become numbers when the route is drawn or saved.
import type { RouteToSave } from '../operations.ts'

export interface Place {
  lat: string
  lng: string
}
export interface EditedLocation extends Place {
  id: number | null
  loc_name: string
  open_orders: number
}
export interface EditedRoute extends Place {
  id: number | null
  route_name: string
  route_desc: string
  open_orders: number
  locations: EditedLocation[]
}

export const noLocation: EditedLocation = { id: null, loc_name: '', lat: '', lng: '', open_orders: 0 }
export const noRoute: EditedRoute = { id: null, route_name: '', route_desc: '', lat: '', lng: '', open_orders: 0, locations: [noLocation] }

/** A stop of the route: its start, or the place of a location in the list. */
export type Stop = 'start' | number

const bounds = { lat: 90, lng: 180 }
/** The typed latitude or longitude in decimal degrees; null when the text is none. */
export function coord(text: string, side: keyof typeof bounds) {
  const value = text.trim() === '' ? Number.NaN : Number(text)
  return Math.abs(value) <= bounds[side] ? Number(value.toFixed(7)) : null
}
const coords = ({ lat, lng }: Place) => ({ lat: coord(lat, 'lat'), lng: coord(lng, 'lng') })
const isPoint = (at: ReturnType<typeof coords>): at is { lat: number; lng: number } => at.lat !== null && at.lng !== null
const hasPoint = (place: Place) => isPoint(coords(place))

export interface RoutePoint {
  stop: Stop
  at: { lat: number; lng: number }
  label: string
  name: string
}

/** The stops that have a point on the map, in the order of travel. */
export function pointsOf(route: EditedRoute): RoutePoint[] {
  const stops = [
    { stop: 'start' as const, at: coords(route), label: 'S', name: 'Start point' },
    ...route.locations.map((place, stop) => ({ stop, at: coords(place), label: String(stop + 1), name: place.loc_name.trim() || `Location ${stop + 1}` })),
  ]
  return stops.filter((point): point is RoutePoint => isPoint(point.at))
}

/** The stop to place on the map after this one: the next location with a name but without a point. */
export function nextToPlace({ locations }: EditedRoute, after: Stop): Stop | undefined {
  const next = locations.findIndex((place, index) => (after === 'start' || index > after) && place.loc_name.trim() !== '' && !hasPoint(place))
  return next < 0 ? undefined : next
}

/** The request that saves the route, or the fault that the user must correct first. */
export function routeToSave(route: EditedRoute): { route: RouteToSave } | { fault: { title: string; text: string } } {
  const route_name = route.route_name.trim()
  if (!route_name) return { fault: { title: 'Route name', text: 'Enter the main route name.' } }
  const named = route.locations.map(place => ({ ...place, loc_name: place.loc_name.trim() })).filter(({ loc_name }) => loc_name)
  const names = named.map(({ loc_name }) => loc_name.toLowerCase())
  const twice = names.find((name, place) => names.indexOf(name) < place)
  if (twice) return { fault: { title: 'Duplicate location', text: `"${twice}" is added twice on this route.` } }
  const wrong = named.find(place => (['lat', 'lng'] as const).some(side => place[side].trim() !== '' && coord(place[side], side) === null))
  if (wrong) return { fault: { title: 'Check location', text: `Latitude / longitude of "${wrong.loc_name}" is not valid.` } }
  const locations = named.map(({ id, loc_name, ...place }) => ({ id, loc_name, ...coords(place) }))
  return { route: { id: route.id, route_name, route_desc: route.route_desc.trim(), ...coords(route), locations } }
}

/** The valid points as "latitude,longitude" for a public map. Others are left out. */
const onMap = (points: unknown) =>
  (Array.isArray(points) ? points : [])
    .map(point => [Number(point?.lat), Number(point?.lng)] as const)
    .filter(([lat, lng]) => Math.abs(lat) <= 90 && Math.abs(lng) <= 180 && (lat !== 0 || lng !== 0))
    .map(point => point.map(value => value.toFixed(7)).join(','))

const publicMap = 'https://www.google.com/maps/'
/** The address of a public map with the way through these points. It takes ten of them; undefined when none is valid. */
export function directions(stops: unknown) {
  const points = onMap(stops).slice(0, 10)
  if (points.length === 0) return
  return `${publicMap}dir/${points.length === 1 ? `?api=1&destination=${points[0]}` : points.join('/')}`
}
/** The address of a public map that shows this point; undefined when the point isn't valid. */
export function pinned(point: unknown) {
  const [at] = onMap([point])
  return at && `${publicMap}search/?api=1&query=${at}`
}

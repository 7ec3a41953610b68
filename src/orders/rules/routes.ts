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
/** Returns a typed latitude or longitude as a number in degrees; null when the text is empty or not a valid number. `side`: "lat" or "lng". */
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

/** Returns the stops of the route that have a point on the map, in the order of travel. */
export function pointsOf(route: EditedRoute): RoutePoint[] {
  const stops = [
    { stop: 'start' as const, at: coords(route), label: 'S', name: 'Start point' },
    ...route.locations.map((place, stop) => ({ stop, at: coords(place), label: String(stop + 1), name: place.loc_name.trim() || `Location ${stop + 1}` })),
  ]
  return stops.filter((point): point is RoutePoint => isPoint(point.at))
}

/**
 * Returns the stop that the user should place on the map next: the first location after the stop `after` that has a name but no point. Undefined when there is
 * none.
 */
export function nextToPlace({ locations }: EditedRoute, after: Stop): Stop | undefined {
  const next = locations.findIndex((place, index) => (after === 'start' || index > after) && place.loc_name.trim() !== '' && !hasPoint(place))
  return next < 0 ? undefined : next
}

/** What the user must correct first: the `box` of the location at the place `row`, or the route's name when there is no `row`. */
interface RouteFault {
  title: string
  text: string
  row?: number
  box?: 'loc_name' | 'lat' | 'lng'
}

/**
 * Returns the first name that a location shares with one before it: its place in the list, and the error. Capitals and spaces around a name make no difference.
 */
export function repeatedName(locations: readonly { loc_name: string }[]) {
  const names = locations.map(({ loc_name }) => loc_name.trim().toLowerCase())
  const place = names.findIndex((name, place) => names.indexOf(name) < place)
  return place < 0 ? undefined : { place, text: `"${names[place]}" is added twice on this route.` }
}

/** Returns the `route` as it is sent to be saved, or its first `fault`. */
export function routeToSave(route: EditedRoute): { route: RouteToSave } | { fault: RouteFault } {
  const route_name = route.route_name.trim()
  if (!route_name) return { fault: { title: 'Route name', text: 'Enter the main route name.' } }
  const named = route.locations.map((place, row) => ({ ...place, loc_name: place.loc_name.trim(), row })).filter(({ loc_name }) => loc_name)
  const twice = repeatedName(named)
  if (twice) return { fault: { title: 'Duplicate location', text: twice.text, row: named[twice.place]!.row, box: 'loc_name' } }
  for (const place of named) {
    const box = (['lat', 'lng'] as const).find(side => place[side].trim() !== '' && coord(place[side], side) === null)
    if (box) return { fault: { title: 'Check location', text: `Latitude / longitude of "${place.loc_name}" is not valid.`, row: place.row, box } }
  }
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
/** Returns the address of a public map with the way through the first ten valid `stops`; undefined when none is valid. */
export function directions(stops: unknown) {
  const points = onMap(stops).slice(0, 10)
  if (points.length === 0) return
  return `${publicMap}dir/${points.length === 1 ? `?api=1&destination=${points[0]}` : points.join('/')}`
}
/** Returns the address of a public map that shows a point; undefined when the point isn't valid. */
export function pinned(point: unknown) {
  const [at] = onMap([point])
  return at && `${publicMap}search/?api=1&query=${at}`
}

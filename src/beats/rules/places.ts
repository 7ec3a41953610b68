// Tells whether a salesman was at the shop.
import type { Point, VisitPlace } from '../operations.ts'

const EARTH_M = 6_371_000
const SHOP_M = 200

/** Returns the distance between two positions in whole metres, as the crow flies. */
export function metresBetween(one: Point, other: Point) {
  const [lat, to] = [one.lat, other.lat].map(degrees => (degrees * Math.PI) / 180) as [number, number]
  const across = ((other.lng - one.lng) * Math.PI) / 180
  const half = Math.sin((to - lat) / 2) ** 2 + Math.cos(lat) * Math.cos(to) * Math.sin(across / 2) ** 2
  return Math.round(2 * EARTH_M * Math.asin(Math.min(Math.sqrt(half), 1)))
}

/**
 * Returns the position `found` with two more fields. `dist_m`: its distance from the shop in metres. `at_shop`: true when the salesman may have been within 200
 * m of the shop. For a shop without a position, both fields are null.
 */
export function seenFrom(shop: Point | null | undefined, found: Point & { acc: number | null }): VisitPlace {
  const dist_m = shop ? metresBetween(shop, found) : null
  return { lat: found.lat, lng: found.lng, acc: found.acc, at_shop: dist_m === null ? null : dist_m - (found.acc ?? 0) <= SHOP_M, dist_m }
}

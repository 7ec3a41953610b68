// The names of places where stock is kept, each with a sign for the main outlet or a godown.
import type { StockLocation } from '../operations.ts'

/** Returns the name of a place with a sign for its kind: "🏢 Main Road" for the main outlet, "🏬 Godown 1" for a godown. */
export const placeName = ({ name, loc_type }: StockLocation) => `${loc_type === 'org' ? '🏢' : '🏬'} ${name}`

/**
 * Returns the name of a place in lists of moved stock, where the main outlet (`loc_id` 0) has the same name in every company. `godown`: the name of any other
 * place.
 */
export const placeNamed = (loc_id: number, godown: string | null) => (loc_id === 0 ? '🏢 Main Organisation' : `🏬 ${godown || '-'}`)

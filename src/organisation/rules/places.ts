// The names of places where stock is kept, each with a sign for the main outlet or a godown.
import type { StockLocation } from '../operations.ts'

export const placeName = ({ name, loc_type }: StockLocation) => `${loc_type === 'org' ? '🏢' : '🏬'} ${name}`

/** Returns the name of a place in lists of moved stock. There the main outlet (0) has the same name in every company. */
export const placeNamed = (loc_id: number, godown: string | null) => (loc_id === 0 ? '🏢 Main Organisation' : `🏬 ${godown || '-'}`)

// How places are named: the main outlet and the godowns have signs of their own.
import type { StockLocation } from '../operations.ts'

export const placeName = ({ name, loc_type }: StockLocation) => `${loc_type === 'org' ? '🏢' : '🏬'} ${name}`

/** In lists of what was moved the main outlet goes by one name, whatever the company calls it. */
export const placeNamed = (loc_id: number, godown: string | null) => (loc_id === 0 ? '🏢 Main Organisation' : `🏬 ${godown || '-'}`)

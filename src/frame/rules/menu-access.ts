// Which entries of the menu a user type may use.
import type { MenuAccessRow } from '../../core/operations.ts'
import type { WidgetAccessRow } from '../operations.ts'

/** The entries of the first releases stay locked until a row allows them; later ones were shown before rights covered them. */
const lockedAtFirst = (id: number) => id <= 27 || id === 30

/** Entries that were split off an older one follow it while they have no row of their own. */
const follows: Record<number, number> = { 63: 23, 53: 14 }

/** In place of an entry: a user type that has this row sees nothing that no row of its own opens, whatever later versions bring. The same holds for tiles. */
export const EVERYTHING = 0
export const isClosed = (rows: readonly { stat: number }[], key: 'menu_id' | 'widg_id') =>
  rows.some(row => Number((row as Record<string, unknown>)[key]) === EVERYTHING && row.stat !== 1)

/** A locked entry is shown, but doesn't open. */
export function menuAccess(id: number, rows: MenuAccessRow[]): 'open' | 'locked' | 'hidden' {
  const row = rows.findLast(row => row.menu_id === id) ?? rows.find(row => row.menu_id === follows[id])
  if (row) return row.stat === 1 ? 'open' : 'hidden'
  if (isClosed(rows, 'menu_id')) return 'hidden'
  return lockedAtFirst(id) ? 'locked' : 'open'
}

export function isAllowedTile(widget: number, rights: WidgetAccessRow[]) {
  const rows = rights.filter(row => row.widg_id === widget)
  return rows.length > 0 ? rows.some(row => row.stat === 1) : !isClosed(rights, 'widg_id')
}

// Decides which entries of the menu and which tiles of Home a user type may use.
import type { MenuAccessRow } from '../../core/operations.ts'
import type { WidgetAccessRow } from '../operations.ts'

/** True for entries of the first releases: they are locked until a row allows them. Later entries are open until a row forbids them. */
const lockedAtFirst = (id: number) => id <= 27 || id === 30

/** Entries that were split off an older one: while they have no row, the older one's row counts. */
const follows: Record<number, number> = { 63: 23, 53: 14 }

/** Stands in a row in place of an entry's or a tile's id: with `stat` other than 1, a user type sees only what another row allows, also in later versions. */
export const EVERYTHING = 0
/** True when a user type sees only what its `rows` allow. `key` says whether they are rows about the menu or about Home's tiles. */
export const isClosed = (rows: readonly { stat: number }[], key: 'menu_id' | 'widg_id') =>
  rows.some(row => Number((row as Record<string, unknown>)[key]) === EVERYTHING && row.stat !== 1)

/**
 * Returns whether a menu entry is open, locked or hidden for a user type. A locked entry is shown, but can't be clicked. `id`: the number of the entry. `rows`:
 * the rights of the user type.
 */
export function menuAccess(id: number, rows: MenuAccessRow[]): 'open' | 'locked' | 'hidden' {
  const row = rows.findLast(row => row.menu_id === id) ?? rows.find(row => row.menu_id === follows[id])
  if (row) return row.stat === 1 ? 'open' : 'hidden'
  if (isClosed(rows, 'menu_id')) return 'hidden'
  return lockedAtFirst(id) ? 'locked' : 'open'
}

/**
 * Returns whether a user type may see a tile of Home. `rights`: the rows of the user type. A tile without a row is allowed, except for user types that need a
 * row for every tile.
 */
export function isAllowedTile(widget: number, rights: WidgetAccessRow[]) {
  const rows = rights.filter(row => row.widg_id === widget)
  return rows.length > 0 ? rows.some(row => row.stat === 1) : !isClosed(rights, 'widg_id')
}

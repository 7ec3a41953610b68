// Lets the arrow keys walk over rooms that are shown as tiles: on the board, and in Room Master.
import { addKeys } from '../../toolkit/page/keys.ts'

/** By how many tiles an arrow key moves the cursor. */
const ways: Record<string, (columns: number) => number> = {
  ArrowLeft: () => -1,
  ArrowRight: () => 1,
  ArrowUp: columns => -columns,
  ArrowDown: columns => columns,
}
/** Lets the arrow keys walk over the tiles, and lead to them from the search, if there is one. `isHere` is true while the tiles can be used. */
export function walkTiles(tiles: () => HTMLElement[], search: HTMLElement | undefined, isHere: () => boolean) {
  function walk(by: (columns: number) => number) {
    const all = tiles()
    const place = all.indexOf(document.activeElement as HTMLElement)
    const grid = document.activeElement?.closest('.rooms, .cards')
    const columns = grid ? getComputedStyle(grid).gridTemplateColumns.split(' ').length : 1
    const next = all[Math.min(Math.max(place + by(columns), 0), all.length - 1)]
    next?.focus()
    next?.scrollIntoView({ block: 'nearest' })
  }
  const isOnTile = () => isHere() && tiles().includes(document.activeElement as HTMLElement)
  addKeys([
    ...Object.entries(ways).map(([key, by]) => ({ key, when: isOnTile, act: () => walk(by) })),
    // These keys lead to the first tile from the search, ↓ also from the buttons above the tiles and when nothing has the cursor.
    ...['ArrowDown', 'Enter'].map(key => ({
      key,
      when: () =>
        isHere() && (document.activeElement === search || (key === 'ArrowDown' && document.activeElement!.matches('body, .day button, .tabs button'))),
      act: () => tiles()[0]?.focus(),
    })),
  ])
}

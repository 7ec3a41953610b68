// The tiles of the companies on a console: a search leaves some of them, and the arrow keys move between them.
import { type Arrow, tileBeside } from '../../frame/rules/tiles.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { type Client, initials, nameOf, placeOf, searchText } from '../rules/clients.ts'

/** So many tiles are drawn at once. The largest window shows fewer. */
const IN_SIGHT = 80

/** How the tiles of one console differ from those of the others. */
export interface TileParts {
  /** Below the name of a company, on its tile. */
  extras?: (client: Client) => Markup
  /** Classes of the tile. */
  look?: (client: Client) => string
  /** What the tile says under the mouse. */
  help?: (client: Client) => string
}

/**
 * Shows companies as tiles in `grid`. Call `draw` with the companies. `find('tea')` shows only the tiles with this text, which must be in small letters.
 * `clientAt` returns the company whose tile an element is in.
 */
export function clientTiles(grid: HTMLElement, { extras, look = () => '', help = () => '' }: TileParts) {
  let clients: readonly Client[] = []
  let texts: string[] = []
  const tiles = () => grid.children as HTMLCollectionOf<HTMLElement>
  /** The buttons of the tiles on show. */
  const shownButtons = () => [...grid.querySelectorAll<HTMLElement>('.client:not([hidden]) .client-open')]

  const tile = (
    client: Client,
  ) => html`<li class="client ${look(client)}" title="${help(client)}"><button type="button" class="client-open"><i>${initials(nameOf(client))}</i>
<b>${nameOf(client)}</b><span>${placeOf(client)}</span><code>${client.secure_code}</code></button>${extras?.(client)}</li>`

  /** Draws the tiles after the first `IN_SIGHT`, unless they are drawn. */
  let drawOthers = () => {}
  return {
    /** The companies, in the order of `tiles`. */
    clients: () => clients,
    tiles,
    shownButtons,
    /** The company on whose tile this element is. */
    clientAt: (element: Element | null) => clients[[...tiles()].indexOf(element?.closest('.client') as HTMLElement)],
    draw(now: readonly Client[]) {
      clients = now
      texts = clients.map(searchText)
      grid.innerHTML = html`${clients.slice(0, IN_SIGHT).map(tile)}`.text
      drawOthers = () => {
        drawOthers = () => {}
        grid.insertAdjacentHTML('beforeend', html`${clients.slice(IN_SIGHT).map(tile)}`.text)
      }
      requestAnimationFrame(() => setTimeout(() => drawOthers()))
    },
    /** Leaves only the tiles that the text finds, and returns how many. The text must be in small letters. */
    find(wanted: string) {
      if (wanted) drawOthers()
      let shown = 0
      const all = tiles()
      for (const [place, text] of texts.entries()) {
        const isFound = text.includes(wanted)
        if (isFound) shown++
        if (all[place]?.hidden === isFound) all[place].hidden = !isFound
      }
      return shown
    },
    /** Moves the cursor to the next tile. */
    move(arrow: Arrow) {
      const all = shownButtons()
      const places = all.map(tile => {
        const { left, top, width, height } = tile.parentElement!.getBoundingClientRect()
        return { x: left + width / 2, y: top + height / 2, width, height }
      })
      all[tileBeside(arrow, all.indexOf(document.activeElement as HTMLElement), places)]!.focus()
    },
  }
}

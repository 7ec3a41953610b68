// The Owner Login: every company of one owner, each with its cash, bank balance, dues and the result of its year.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Client } from '../rules/clients.ts'
import { type Cell, cellsOf, type Known, resultOf } from '../rules/summary.ts'
import { accessButton, installAccess } from './access.ts'
import { openConsole } from './console.ts'
import { owner } from './profiles.ts'

const AT_ONCE = 4

const figure = ({ text }: Cell) => (text === undefined ? html`<em class="skeleton">—</em>` : html`<em>${text}</em>`)

function block(known: Known) {
  const result = resultOf(known)
  const side = result.isLoss === undefined ? '' : result.isLoss ? 'bad' : 'good'
  const arrow = side && html`<i class="bi ${result.isLoss ? 'bi-arrow-down-right' : 'bi-arrow-up-right'}"></i> `
  return html`<div class="sums">${cellsOf(known).map(cell => html`<div title="${cell.help}"><span>${cell.label}</span>${figure(cell)}<small>${cell.below}</small></div>`)}
<p title="${result.help}" class="${side}"><span>${arrow}${result.label} ${result.year}</span>${figure(result)}</p></div>`
}

const known = new Map<string, Known>()
/** Counts how often the list was read. Figures that were asked for with an older list are dropped. */
let run = 0

function draw(client: Client) {
  const place = console.clients().indexOf(client)
  const tile = console.tiles()[place]
  if (tile) the('.sums', tile).outerHTML = block(known.get(client.secure_code)).text
}

/** Reads the figures of all companies, a few at once, and first of those in sight. */
async function readAll(clients: readonly Client[]) {
  const now = ++run
  known.clear()
  for (const client of clients) draw(client)
  const isShown = (client: Client) => console.tiles()[clients.indexOf(client)]?.hidden === false
  const queue = [...clients.filter(isShown), ...clients.filter(client => !isShown(client))]
  async function work() {
    for (let client = queue.shift(); client; client = queue.shift()) {
      const reply = await ask('ownerClientSummary', client.secure_code).catch(() => undefined)
      if (now !== run || reply?.status === 401) return
      known.set(client.secure_code, (reply?.status === 200 && reply.data) || 'failed')
      draw(client)
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work))
}

const console = openConsole(owner, {
  extras: ({ secure_code }) => html`${block(known.get(secure_code))}${accessButton}`,
  listed: clients => void readAll(clients),
})
installAccess(console, 'owner', 'Permissions', 'which menus and Home widgets each user type can see')
await console.open()

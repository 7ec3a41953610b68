// The QR posters of tables: shows one of them, or saves all of them in a folder.
import { ask } from '../../toolkit/page/ask.ts'
import { known } from '../../toolkit/page/known.ts'
import { once, onceForEach } from '../../toolkit/page/once.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { OrderQr } from '../operations.ts'
import { tablePosterName, tablePosterNames } from '../rules/qr-poster.ts'
import type { DiningTable } from '../rules/tables.ts'
import { copyLink, download } from './poster-file.ts'
import { renderPoster } from './qr-poster.ts'

type Named = Pick<DiningTable, 'id' | 'area' | 'table_name'>

/** Returns the table's poster; undefined when it can't be drawn. */
const posterOf = (qr: OrderQr, { area, table_name }: Named) =>
  renderPoster({ ...qr, tagline: `${area} · ${table_name}`, pillText: `${table_name} — SCAN QR CODE TO ORDER` }).catch(error => void console.error(error))

const AGREED = 'guestPage'
/** True when the address in the code is a guess that the user hasn't confirmed yet. */
const isUnsure = ({ isGuess }: OrderQr) => isGuess === true && known.read(AGREED) === null

/** Asks whether the address opens the menu. True when the user confirms it; then it isn't asked again. */
async function agreesTo({ url }: OrderQr) {
  const isMeant = await ui.ask({
    title: 'Does the code open your menu?',
    text: html`It leads to <a href="${url}" target="_blank" rel="noreferrer">${url}</a>. Open that first.<br>If your menu isn’t there, whoever has set up Nivra enters the right address as TABLE_ORDER_URL.`,
    yes: 'Make the Poster',
    no: 'Not Now',
  })
  if (isMeant) known.keep(AGREED, 'yes')
  return isMeant
}

const show = onceForEach(JSON.stringify, async ([table, canManage]: [Named, boolean]) => {
  const { qr, poster } = await ui.busy('Preparing QR…', async () => {
    const qr = await ask('fetchTableQr', { table_id: table.id, generate: canManage })
    return { qr, poster: qr.token && (await posterOf(qr, table)) }
  })
  if (qr.success && !qr.token) return ui.alert('No QR yet', "Ask your Admin or Owner to generate this table's QR code.", 'info')
  if (!poster) return ui.alert('Could not load the QR', qr.message || 'Please try again.', 'error')
  if (isUnsure(qr) && !(await agreesTo(qr))) return
  await ui.form({
    title: `${table.table_name} QR`,
    content: html`<div class="table-poster"><img src="${poster}" alt="QR code of ${table.table_name}">
      <p class="muted">This QR never changes. Guests also need the PIN the waiter gives them to order.</p>
      <div><button type="button" class="btn btn-quiet" value="download"><i class="bi bi-download"></i> Download</button>
      <button type="button" class="btn btn-quiet" value="link"><i class="bi bi-link-45deg"></i> <span>Copy Link</span></button></div></div>`,
    async read(_popup, pressed) {
      if (pressed?.value === 'download') download(poster, tablePosterName(table))
      else if (pressed && (await copyLink(qr.url ?? ''))) pressed.querySelector('span')!.textContent = 'Copied'
      return false
    },
  })
})
/** Shows the poster of a table, in place of another one. `canManage`: the user may make a code if there is none yet. */
export const openTableQr = (table: Named, canManage: boolean) => show([table, canManage])

/** Asks for a folder and saves the posters of all active tables there. */
export const saveAllTableQrs = once(async (tables: readonly DiningTable[]) => {
  const active = tables.filter(({ stat }) => Number(stat) === 1) // add-ons may have it as a text
  if (active.length === 0) return ui.toast('No active tables', 'info', '', 1800)
  const dir = await ask('pickTableQrFolder')
  if (!dir) return
  const names = tablePosterNames(active)
  const missing: string[] = []
  let place = 0
  /** Saves the posters that are left. Returns the code whose address the user must confirm first; undefined when all are done. */
  const run = () =>
    ui.busy('Saving QR posters…', async tell => {
      for (; place < active.length; place++) {
        const table = active[place]!
        tell(`${place} of ${active.length}`)
        const qr = await ask('fetchTableQr', { table_id: table.id, generate: true })
        if (isUnsure(qr)) return qr
        if (!(await save(qr, table, dir, names[place]!))) missing.push(table.table_name)
      }
    })
  for (let unsure = await run(); unsure; unsure = await run()) if (!(await agreesTo(unsure))) return
  const saved = active.length - missing.length
  const says = `${saved} QR poster${saved === 1 ? '' : 's'} saved`
  await ui.alert(says, missing.length > 0 ? `Not saved: ${missing.join(', ')}` : '', missing.length > 0 ? 'warning' : 'success')
})

async function save(qr: OrderQr, table: DiningTable, dir: string, fileName: string) {
  if (!qr.success || !qr.token) return false
  const dataUrl = await posterOf(qr, table)
  return dataUrl ? (await ask('writeTableQrPoster', { dir, fileName, dataUrl })).success : false
}

publish({ TableQrMaster: { open: openTableQr, downloadAll: saveAllTableQrs } })

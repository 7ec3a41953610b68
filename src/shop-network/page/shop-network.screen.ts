// Shows this PC's part in its shop's network, in one of four views. The host says which.
import { ask } from '../../toolkit/page/ask.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { keepLeastSize } from '../../toolkit/page/least-size.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ShopInfo } from '../operations.ts'
import type { OpenView } from './parts.ts'
import { openServer } from './server-view.ts'
import { openSetup } from './setup-view.ts'
import { openStandalone } from './standalone-view.ts'
import { openSub } from './sub-view.ts'
import './shop-network.css'

const modes = { standalone: 'Normal (cloud)', server: 'Shop Server', sub: 'Connected to Shop Server' }
const views = { viewStandalone: openStandalone, viewSetup: openSetup, viewServer: openServer, viewSub: openSub } satisfies Record<string, OpenView>
const viewOf = { standalone: 'viewStandalone', server: 'viewServer', sub: 'viewSub' } as const

document.title = 'Shop Network'
show(html`<header class="page-head"><h1>Shop Network</h1><span class="badge-soft" id="modeBadge">Loading…</span></header>
<p class="bad" id="globalMsg" role="alert" hidden></p>
${Object.keys(views).map(id => html`<div id="${id}" hidden></div>`)}`)

keepLeastSize(760, 560)

let timer: ReturnType<typeof setTimeout> | undefined
let turn = 0

async function load(isBack?: true) {
  const mine = ++turn
  clearTimeout(timer)
  const [info, { data: setup }] = await Promise.all([ask('info'), ask('setupProgress')])
  if (mine !== turn) return
  const told = the('#globalMsg')
  told.hidden = info.success
  told.textContent = info.message ?? ''
  the('#modeBadge').textContent = info.success ? modes[(info as ShopInfo).mode] : ''
  if (!info.success) return
  const known = info as ShopInfo
  const showsFailed = setup?.error && known.mode === 'standalone' && known.canBeServer && !isBack
  const shown = setup?.running || showsFailed ? 'viewSetup' : viewOf[known.mode]
  const { refresh, every } = views[shown](known, load)
  async function again() {
    await refresh().catch(console.error)
    if (mine === turn && every) timer = setTimeout(again, every)
  }
  await again()
  if (mine !== turn) return
  for (const id of Object.keys(views)) {
    const view = the(`#${id}`)
    view.hidden = id !== shown
    if (view.hidden) view.replaceChildren()
  }
}
await load()

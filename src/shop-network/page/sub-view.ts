// The view of a shop computer: the status of its Shop Server, and the ways out when that is away.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ShopInfo } from '../operations.ts'
import { isManager } from '../rules/standing.ts'
import { canTakeOver, countOf, linkMark, takeoverText } from '../rules/window.ts'
import { mark, notice, type OpenView, takeOver } from './parts.ts'

const EVERY_MS = 5000
const sure = { title: 'Disconnect this PC?', text: 'It will work directly on the cloud again.', yes: 'Disconnect', no: 'Cancel', loses: true, startsOnNo: true }

export const openSub: OpenView = (info, load) => {
  the('#viewSub').innerHTML = html`<section class="sheet alarm" id="subTakeover" hidden><p id="subTakeoverText"></p>
<button type="button" class="btn btn-danger" id="btnTakeover2">Let the cloud take over</button></section>
<section class="sheet"><h2>This PC works through the Shop Server</h2>
<dl><dt>Shop Server</dt><dd id="uName">${info.sub?.name || '?'} (${info.sub?.ip || '?'})</dd><dt>Link</dt><dd id="uReach">—</dd>
<dt>Its internet</dt><dd id="uCloud">—</dd><dt>Not yet on the cloud</dt><dd id="uPending">—</dd></dl>
<div class="buttons"><button type="button" class="btn btn-quiet" id="btnCloudHour">Use the cloud directly for 1 hour</button>
<button type="button" class="btn btn-quiet away" id="btnLeave">Disconnect this PC</button></div></section>`.text

  let isByChoice = false
  let known = info
  /** Offers to let the cloud take over. The cloud notices a little later than this PC that the Shop Server is gone, so it is asked again. */
  async function offerTakeover(isGone: boolean) {
    if (isGone && !canTakeOver(known) && isManager(info.user)) {
      const now = await ask('info')
      if (now.success) known = now as ShopInfo
    }
    const isOffered = isGone && canTakeOver(known)
    the('#subTakeover').hidden = !isOffered
    if (isOffered) the('#subTakeoverText').textContent = takeoverText(known.cloud!)
  }
  async function refresh() {
    const now = await ask('chip')
    if (now?.mode !== 'sub') return now && load()
    const { reachable, usingCloud, status } = now
    isByChoice = usingCloud && reachable
    the('#uReach').innerHTML = mark(linkMark(now)).text
    const internet = status?.online ? mark({ tone: 'good', text: 'Online' }) : mark({ tone: 'bad', text: 'Internet down — working locally' })
    the('#uCloud').innerHTML = reachable ? internet.text : '—'
    the('#uPending').textContent = countOf(status?.pending_up)
    the('#btnCloudHour').textContent = isByChoice ? 'Use the Shop Server again' : 'Use the cloud directly for 1 hour'
    await offerTakeover(!reachable)
  }

  const choose = once(async () => {
    await ask('useCloudNow', { off: isByChoice })
    await refresh()
  })
  const leave = once(async () => {
    if (!(await ui.ask(sure))) return
    const reply = await ask('leave')
    if (!reply.success) await notice(reply)
    await load()
  })
  the('#btnCloudHour').addEventListener('click', choose)
  the('#btnLeave').addEventListener('click', leave)
  the('#btnTakeover2').addEventListener('click', () => takeOver(known, load))
  return { refresh, every: EVERY_MS }
}

// The button on Home that counts what waits from partners. What it opens loads with the first press.
import chime from '../../../assets/sounds/community.wav'
import { askLater, setBadge } from '../../frame/page/title-bar.ts'
import { openTool } from '../../frame/page/tools.ts'
import { menuAccess } from '../../frame/rules/menu-access.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { addElement } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { html } from '../../toolkit/rules/html.ts'
import { screens } from '../../toolkit/rules/screens.ts'
import { waitingCount } from '../rules/feed.ts'
import './launcher.css'

const EVERY_MS = 25_000

const open = () => void openTool(async () => (await import('./community-panel.ts')).openPanel(count))

let last = 0
/** Counts anew what waits. Where only one of the two lists can be read, the badge counts that one; without any it keeps its number. */
async function count() {
  const [inbox, partners] = await Promise.all([must('communityInbox').catch(() => undefined), must('communityPartners').catch(() => undefined)])
  if (inbox || partners) show(waitingCount(inbox, partners), Boolean(inbox && partners))
}
function show(now: number, isWhole = true) {
  setBadge('communityBadge', now)
  if (now > last) ring()
  last = isWhole ? now : Math.max(now, last) // or the same bills would ring again when they can be read
}
function ring() {
  const sound = new Audio(chime)
  sound.volume = 0.7
  sound.play().catch(() => {}) // a PC without speakers
}

/** Where there is no cloud the menu hides Community, and there is nothing to count. */
void ask('getMenuAccess').then(rights => {
  if (menuAccess(screens.community.menu!, rights) === 'hidden') return
  addElement(
    html`<button type="button" id="communityBtn" title="Community: bills of your partners (Alt+Shift+B)"><i class="bi bi-people"></i><span class="icon-badge" id="communityBadge" hidden></span></button>`,
  ).addEventListener('click', open)
  addKeys([{ key: 'Alt+Shift+B', says: 'Community: bills of your partners', layer: 'frame', act: open }])

  void Promise.all([askLater('communityInbox'), askLater('communityPartners')]).then(read => show(waitingCount(...read)))
  setInterval(count, EVERY_MS)
})

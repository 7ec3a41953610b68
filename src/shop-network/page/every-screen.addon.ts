// How this PC stands to its shop's network, on every page: only when there is something to say.
import { addTitlePill } from '../../frame/page/title-bar.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { whenTold } from '../../toolkit/page/told.ts'
import { standingView } from '../rules/standing.ts'

const isOwnWindow = document.body.dataset.screen === 'shop-network'
if (window.parent === window && !isOwnWindow) {
  const show = addTitlePill('shopStatusChip', 'Shop Network (Ctrl+Alt+N)', () => void ask('openWindow'))
  whenTold('shopNetwork', show)
  // Every window opens it by itself; here the key list learns of it, for a shop that has no Shop Server yet sees nothing else of that.
  const says = 'Shop Network: go on billing while the internet is down'
  if (!lacks('shopServer')) addKeys([{ key: 'Ctrl+Alt+N', layer: 'standard', says, act: () => void ask('openWindow') }])
  // The login and the consoles are told nothing when they open.
  if (!document.querySelector('.frame')) void ask('chip').then(now => now && show(standingView(now)))
}

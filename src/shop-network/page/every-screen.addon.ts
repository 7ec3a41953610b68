// Shows this PC's part in its shop's network on every page, when there is something to say.
import { addTitlePill } from '../../frame/page/title-bar.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { lacks } from '../../toolkit/page/lacks.ts'
import { followNotice } from '../../toolkit/page/notices.ts'
import { standingView } from '../rules/standing.ts'

const isOwnWindow = document.body.dataset.screen === 'shop-network'
if (window.parent === window && !isOwnWindow) {
  const show = addTitlePill('shopStatusChip', 'Shop Network (Ctrl+Alt+N)', () => void ask('openWindow'))
  followNotice('shopNetwork', show)
  // Every window opens Shop Network by this key anyway. Here the key gets into the key list, as a shop without a Shop Server sees nothing else of it.
  const says = 'Shop Network: go on billing while the internet is down'
  if (!lacks('shopServer')) addKeys([{ key: 'Ctrl+Alt+N', layer: 'standard', says, act: () => void ask('openWindow') }])
  // The login and the consoles get no notice when they open.
  if (!document.querySelector('.frame')) void ask('chip').then(now => now && show(standingView(now)))
}

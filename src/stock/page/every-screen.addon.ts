// Shows on every screen which products run low.

import { addTitleIcon, askLater, setBadge, showIcon } from '../../frame/page/title-bar.ts'
import { limitSaved } from '../../masters/page/low-stock-limit.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { renewed } from '../../toolkit/page/lifetime.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { LowStock } from '../operations.ts'

const card = () => import('./low-stock.ts')

function install() {
  const key = 'Alt+Shift+A'
  let low: LowStock['alerts'] = []
  const button = addTitleIcon({ id: 'lowStockBtn', icon: 'bi-exclamation-diamond', title: 'Low stock alert', key, badge: 'lowStockCount', later: true, press })

  async function press() {
    if (low.length === 0) return ui.toast('Stock is OK', 'success', 'No product is below its Low Stock Limit.', 1800)
    ;(await card()).showLowStockCard(low)
  }

  async function show({ enabled, alerts }: LowStock) {
    low = alerts
    showIcon(button, enabled)
    button.classList.toggle('active', low.length > 0)
    button.title = `${low.length === 0 ? 'Low stock alert — all stock OK' : `${low.length} product${low.length > 1 ? 's' : ''} low on stock`} (${key})`
    setBadge('lowStockCount', low.length)
    if (enabled && low.length > 0) (await card()).remindOfLowStock(low)
    else if (document.querySelector('#lowStockCard')) (await card()).remindOfLowStock([])
  }

  const look = () => void askLater('getLowStockStatus').then(show)
  look()
  renewed.on(look)
  limitSaved.on(async () => show(await ask('getLowStockStatus')))
}

/** Not on a screen within a panel, nor on the login: they have no title bar. */
if (window.parent === window && document.querySelector('.frame')) install()

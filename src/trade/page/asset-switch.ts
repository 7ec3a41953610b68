// Goods or fixed assets: a switch in the page's head. It changes what can be picked; lines that are there stay.
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { ofOtherKind } from '../rules/assets.ts'
import type { Bill } from './bill.ts'
import { NotYet } from './save-bill.ts'

interface Words {
  /** The words on the two sides of the switch. */
  goods: string
  assets: string
  /** The titles of the message about lines of the other kind. */
  ofGoods: string
  ofAssets: string
}

/**
 * Shows the switch between goods and fixed assets, which sets the bill's `salesType`. The bill can't be saved while it has lines of the other kind. A school
 * buys only fixed assets, so its switch is locked.
 */
export function showAssetSwitch(bill: Bill, words: Words) {
  the('#gstPriceModeMount').insertAdjacentHTML(
    'afterend',
    html`<label class="asset-switch form-switch"><span id="revenueLabel">${words.goods}</span
      ><input type="checkbox" role="switch" class="form-check-input" id="salesTypeToggle" aria-label="${words.ofAssets}"><span id="capitalLabel">${words.assets}</span></label>`
      .text,
  )
  const toggle = the<HTMLInputElement>('#salesTypeToggle')
  const draw = () => {
    const isAsset = bill.now.salesType === 1
    toggle.checked = isAsset
    the('#revenueLabel').classList.toggle('active', !isAsset)
    the('#capitalLabel').classList.toggle('active', isAsset)
  }
  toggle.addEventListener('change', () => bill.change({ salesType: toggle.checked ? 1 : 0 }))
  bill.whenChanged((now, before) => now.salesType !== before.salesType && draw())
  draw()

  if (bill.facts.education && !bill.side.fees) {
    toggle.disabled = true
    void bill.lookUp(() => bill.change({ salesType: 1 }))
  }

  bill.beforeSave.on(() => {
    const others = ofOtherKind(bill.now).map(({ prod_name }) => prod_name)
    if (others.length === 0) return
    const [title, are] = bill.now.salesType === 1 ? [words.ofAssets, 'no fixed assets'] : [words.ofGoods, 'fixed assets']
    throw new NotYet(title, `These lines are ${are}. Remove them, or turn the switch: ${others.join(', ')}`)
  })
}

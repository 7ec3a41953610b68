// Goods for the stock or fixed assets: a switch in the page's head. It changes what can be picked; lines that are there stay.
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { NotYet } from '../../trade/page/save-bill.ts'
import { ofOtherKind } from '../rules/assets.ts'
import type { PurchaseBill } from './purchase.ts'

export function showAssetSwitch(bill: PurchaseBill) {
  the('#gstPriceModeMount').insertAdjacentHTML(
    'afterend',
    html`<label class="asset-switch form-switch"><span id="revenueLabel">Stock</span
      ><input type="checkbox" role="switch" class="form-check-input" id="salesTypeToggle" tabindex="-1" aria-label="Asset purchase"><span id="capitalLabel">Assets</span></label>`
      .text,
  )
  const toggle = the<HTMLInputElement>('#salesTypeToggle')
  const draw = () => {
    const isAsset = bill.now.salesType === 1
    toggle.checked = isAsset
    the('#addQuickItemBtn').hidden = isAsset // it enters products
    the('#revenueLabel').classList.toggle('active', !isAsset)
    the('#capitalLabel').classList.toggle('active', isAsset)
  }
  toggle.addEventListener('change', () => bill.change({ salesType: toggle.checked ? 1 : 0 }))
  bill.whenChanged((now, before) => now.salesType !== before.salesType && draw())
  draw()

  if (bill.facts.education) {
    toggle.disabled = true
    void bill.lookUp(() => bill.change({ salesType: 1 }))
  }

  bill.beforeSave.on(() => {
    const others = ofOtherKind(bill.now).map(({ prod_name }) => prod_name)
    if (others.length === 0) return
    const [title, are] = bill.now.salesType === 1 ? ['Asset Purchase', 'no fixed assets'] : ['Stock Purchase', 'fixed assets']
    throw new NotYet(title, `These lines are ${are}. Remove them, or turn the switch: ${others.join(', ')}`)
  })
}

// Shows the page where the types of other income are kept.
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { html } from '../../toolkit/rules/html.ts'
import { mountIncomeTypes } from './income-types.ts'

show(html`<div class="page-head"><h1>Other Income Master</h1><span class="badge-soft"><span id="oiTotal">0</span> <span id="oiNoun">types</span></span><span class="muted"><span id="oiUsed">0</span> in use</span><div class="head-tools"></div></div>
  <div class="names-page" id="oiManager"></div>`)

const types = mountIncomeTypes(the('#oiManager'), {
  title: 'Other Income Master',
  tools: the('.head-tools'),
  onStats(rows) {
    the('#oiTotal').textContent = String(rows.length)
    the('#oiNoun').textContent = rows.length === 1 ? 'type' : 'types'
    the('#oiUsed').textContent = String(rows.filter(({ used }) => used > 0).length)
  },
})
addKeys([
  { key: 'Alt+N', label: 'New income type', group: 'Go to', act: types.focus },
  { key: 'Alt+F', label: 'Search', act: types.focus },
])
types.focus()

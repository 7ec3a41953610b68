import { show, the } from '../page/dom.ts'
import { followNotice } from '../page/notices.ts'
import { html } from '../rules/html.ts'

show(html`<b id="unfinished"></b>`)
followNotice('unfinished', count => {
  the('#unfinished').textContent = String(count)
})

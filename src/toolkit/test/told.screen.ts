import { show, the } from '../page/dom.ts'
import { whenTold } from '../page/told.ts'
import { html } from '../rules/html.ts'

show(html`<b id="unfinished"></b>`)
whenTold('unfinished', count => {
  the('#unfinished').textContent = String(count)
})

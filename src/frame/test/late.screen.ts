// A screen for tests whose boxes are drawn after an answer.
import { show } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'

addEventListener('answered', () => show(html`<input type="checkbox"><input readonly><input type="date" disabled data-kbd-autofocus><input id="name">`))

// A screen for tests whose boxes are drawn after an answer, and shown a moment later.
import { show } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'

addEventListener('answered', () => {
  show(html`<div hidden><input type="checkbox"><input readonly><input type="date" disabled data-kbd-autofocus><input id="name"></div>`)
  setTimeout(() => (document.querySelector<HTMLElement>('#page div')!.hidden = false), 100)
})

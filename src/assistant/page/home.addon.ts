// Adds the assistant's round button to Home. The chat itself loads with the first press, and stays until Home is left.
import { corner } from '../../frame/page/corner.ts'
import { addElement } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { html } from '../../toolkit/rules/html.ts'
import './launcher.css'

const launcher = addElement(
  html`<button type="button" class="corner-button" id="nivraChatLauncher" style="bottom: ${corner.assistant}px" title="Ask Zevra" aria-label="Ask Zevra" aria-expanded="false"><i class="bi bi-robot"></i><span id="nivraChatPing"></span></button>`,
)

let toggle: (() => void) | undefined
const press = once(async () => {
  toggle ??= (await import('./chat.ts')).openChat(launcher)
  toggle()
})
launcher.addEventListener('click', () => void press())

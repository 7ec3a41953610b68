// Adds the assistant's round button to Home. The chat itself loads once Home can be used, and stays until Home is left.
import { corner } from '../../frame/page/corner.ts'
import { usable } from '../../frame/page/title-bar.ts'
import { addElement } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import './launcher.css'

const launcher = addElement(
  html`<button type="button" class="corner-button" id="nivraChatLauncher" style="bottom: ${corner.assistant}px" title="Ask Zevra" aria-label="Ask Zevra" aria-expanded="false"><i class="bi bi-robot"></i><span id="nivraChatPing"></span></button>`,
)

let chat: Promise<() => void> | undefined
function load() {
  chat ??= import('./chat.ts').then(({ openChat }) => openChat(launcher))
  chat.catch(() => (chat = undefined)) // the next press loads it again
  return chat
}
launcher.addEventListener('click', () => void load().then(toggle => toggle()))
void usable.then(() => requestIdleCallback(() => void load().catch(console.error), { timeout: 2000 }))

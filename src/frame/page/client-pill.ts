// Shows, on every page of a client that was opened from a console, whose books these are, and a button back to the console.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { followNotice } from '../../toolkit/page/notices.ts'
import { once } from '../../toolkit/page/once.ts'
import type { ConsoleKind, OpenClient } from '../../toolkit/rules/consoles.ts'
import { html } from '../../toolkit/rules/html.ts'

/** Who works in the client's books, and the label of the way back. */
export const pills: Record<ConsoleKind, { who: string; back: string }> = {
  owner: { who: '👑 Owner', back: 'My Companies' },
  auditor: { who: '📋 Auditor', back: 'My Clients' },
  support: { who: '🛠 Nivra Support', back: 'Back to Console' },
}

const ID = '__nivraSupportBar'
const KEY = 'Alt+Shift+L'
const leave = once(() => ask('supportBackToConsole'))

function show({ mode, org_name, secure_code }: OpenClient) {
  const { who, back } = pills[mode]
  const whose = `${who} · ${org_name || 'Client'} [${secure_code}]`
  document.body.insertAdjacentHTML(
    'beforeend',
    html`<aside id="${ID}" class="${mode}" aria-label="Open client"><span title="${whose}">${whose}</span>
<button type="button" title="${KEY}">${back}</button><button type="button" title="Hide" aria-label="Hide">✕</button></aside>`.text,
  )
  const pill = the(`#${ID}`)
  const [away, hide] = pill.querySelectorAll('button')
  pill.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box
  away!.addEventListener('click', () => void leave())
  hide!.addEventListener('click', () => remove())
}
function remove() {
  document.getElementById(ID)?.remove()
  document.documentElement.classList.remove('has-client')
}

/** Shows the name of the client that a console has opened, with a button back to the console. Windows and frames that a page has opened show nothing. */
export function installClientPill() {
  if (window.parent !== window || window.opener) return
  let freeKey = () => {}
  followNotice('client', client => {
    remove()
    freeKey()
    if (!client) return
    freeKey = addKeys([{ key: KEY, says: pills[client.mode].back, layer: 'frame', act: () => void leave() }])
    document.documentElement.classList.add('has-client')
    show(client)
  })
}

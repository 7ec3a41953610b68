// The view of a PC outside of any shop's network: here it becomes the Shop Server, or joins one.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { isAddress } from '../rules/addresses.ts'
import { canTakeOver, setupOffer, takeoverText } from '../rules/window.ts'
import { notice, type OpenView, takeOver } from './parts.ts'

const EVERY_MS = 2000

focusFlow('#joinForm', [{ at: '#ipInput', Enter: '#codeInput' }]) // without its code a PC can't connect

export const openStandalone: OpenView = (info, load) => {
  const { note, isPossible } = setupOffer(info)
  const isJoining = info.cloud?.status === 2 && info.cloud.connected
  the('#viewStandalone').innerHTML = html`${
    canTakeOver(info) &&
    html`<section class="sheet alarm" id="takeoverCard"><p id="takeoverText">${takeoverText(info.cloud!)}</p>
<button type="button" class="btn btn-danger" id="btnTakeover">Let the cloud take over</button></section>`
  }
<div class="two"><section class="sheet"><h2>Make this PC the Shop Server</h2>
<p>The shop's other PCs then bill through this one, also while the internet is down. Choose the PC that is on all day.</p>
<p class="note" id="setupNote">${note}</p>
<button type="button" class="btn ${note ? 'btn-quiet' : 'btn-primary'}" id="btnSetup"${!isPossible && html` disabled`}>Make this PC the Shop Server</button></section>
<form class="sheet" id="joinForm" autocomplete="off" data-enter-saves><h2>Connect to the Shop Server</h2>
<p>The shop has a Shop Server already: this PC bills through it. Its Shop Network window (Ctrl+Alt+N there) shows address and code.</p>
<button type="button" class="btn btn-quiet" id="btnFind">Find the Shop Server</button> <span class="muted" id="findMsg" role="status"></span>
<ul id="foundList"></ul>
<div class="pair"><div><label for="ipInput">Its address</label><input class="form-control" id="ipInput" inputmode="decimal" placeholder="192.168.1.10"></div>
<div><label for="codeInput">Pairing code</label><input class="form-control" id="codeInput" inputmode="numeric" placeholder="6 digits"></div>
<button class="btn ${isJoining ? 'btn-primary' : 'btn-quiet'}" id="btnPair">Connect</button></div></form></div>`.text

  const [ip, code] = [the<HTMLInputElement>('#ipInput'), the<HTMLInputElement>('#codeInput')]
  const found = the('#foundList')

  const setUp = once(async () => {
    const sure = {
      title: 'Make THIS PC the Shop Server?',
      text: 'Keep Nivra open and the internet on until it finishes.',
      yes: 'Yes, start',
      no: 'Cancel',
      noFirst: true,
    }
    if (!(await ui.ask(sure))) return
    const reply = await ask('setupServer', {})
    if (!reply.success) return notice(reply)
    await load()
  })
  const find = once(async () => {
    the('#findMsg').textContent = 'Searching the shop network…'
    found.replaceChildren()
    const { data = [] } = await ask('find')
    the('#findMsg').textContent = data.length === 0 ? 'No Shop Server found. Type its address below.' : ''
    found.innerHTML = html`${data.map(
      ({ name, ip, secure_code }) => html`<li><button type="button" class="btn btn-quiet" data-ip="${ip}">${[name, ip, secure_code].join(' · ')}</button></li>`,
    )}`.text
    if (data.length === 0) ip.focus()
    else found.querySelector('button')!.focus()
  })
  const pair = once(async () => {
    const reply = await ui.busy('Connecting…', () => ask('pair', { ip: ip.value, code: code.value }))
    await notice(reply.success ? { success: true, message: `Connected to the Shop Server ${reply.server_name}.` } : reply)
    if (reply.success) await load()
    else (isAddress(ip.value.trim()) ? code : ip).select()
  })

  the('#btnSetup').addEventListener('click', setUp)
  the('#btnFind').addEventListener('click', find)
  document.querySelector('#btnTakeover')?.addEventListener('click', () => takeOver(info, load))
  found.addEventListener('click', ({ target }) => {
    const address = (target as Element).closest<HTMLElement>('[data-ip]')?.dataset.ip
    if (!address) return
    ip.value = address
    code.focus()
  })
  the('#joinForm').addEventListener('submit', event => {
    event.preventDefault()
    void pair()
  })
  return {
    every: EVERY_MS,
    /** Before the login the view can't tell whether this PC may become the Shop Server. */
    refresh: async () => !info.user && (await ask('getLocalUser')) && load(),
  }
}

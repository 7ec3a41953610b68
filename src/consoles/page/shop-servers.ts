// The support team sees here which clients may have a Shop Server and how each of these servers is, and lets the cloud take over from a dead one.
import { ask } from '../../toolkit/page/ask.ts'
import { nameForAddOns, the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { lastSeenText } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import type { Reply } from '../operations.ts'
import { clientCode, mayReset, mayTakeOver, onlineText, type ShopRow, statusName } from '../rules/shop-servers.ts'
import { openBox, tell } from './box.ts'
import type { Console } from './console.ts'

const heads = ['Client', 'Allowed', 'Status', 'Online', 'Shop Server PC', 'Last seen', '']
const isDone = ({ status }: Reply) => status === 200

const under = (text: string | undefined) => text && html`<small class="muted">${text}</small>`
const row = (shop: ShopRow) => {
  const { secure_code, allowed, status, takeover_by, server_name, server_ip, app_version, last_seen } = shop
  const button = (act: string, text: string, look = '') =>
    html`<button type="button" class="btn btn-quiet small${look}" data-act="${act}" data-code="${secure_code}" aria-label="${text} ${secure_code}">${text}</button>`
  return html`<tr><td>${secure_code}</td><td>${allowed ? 'Yes' : 'No'}</td><td>${statusName(status)}${under(takeover_by)}</td><td>${onlineText(shop)}</td>
<td>${server_name || '—'}${server_ip && under(`${server_ip} · v${app_version || '?'}`)}</td><td>${lastSeenText(last_seen)}</td>
<td class="acts">${button('log', 'Log')}${mayTakeOver(shop) && button('takeover', 'Takeover')}${mayReset(shop) && button('reset', 'Reset', ' away')}</td></tr>`
}

const sure = (title: string, text: string) => ui.ask({ title, text, yes: 'Yes', no: 'Cancel', loses: true, startsOnNo: true })

/** Opens the box for Shop Servers. There the support team allows clients to have one, or lets the cloud take over from a broken one. */
export function openShopServers(console: Console) {
  const { box } = openBox({
    ids: { box: 'shopSrvModal' },
    title: 'Shop Servers',
    wide: true,
    body: html`<form class="console-line" autocomplete="off"><input class="form-control" name="code" id="shopSrvCode" aria-label="Client code" placeholder="Client code" maxlength="12">
<button class="btn btn-primary" id="shopSrvAllow">Allow Shop Server</button><button type="button" class="btn btn-quiet" data-act="disallow" id="shopSrvDisallow">Take back</button>
<button type="button" class="btn btn-quiet" data-act="refresh" id="shopSrvRefresh">⟳ Refresh</button></form><p class="said" role="status" id="shopSrvMsg"></p><div class="table-box" tabindex="-1" id="shopSrvBody"></div>
<section class="shop-log" id="shopSrvLog" hidden></section>`,
  })
  nameForAddOns({ shopSrvClose: '.btn-close' }, box)
  const [table, log, code] = [the('.table-box', box), the('.shop-log', box), the<HTMLInputElement>('[name=code]', box)]
  const say = (text: string, isGood = false) => tell(the('.said', box), text, isGood)

  const read = latest(
    () => ask('supportShopList'),
    reply => {
      if (!box.isConnected || console.isEnded(reply)) return
      if (!isDone(reply)) return void (table.textContent = explained(reply.message || 'Could not load'))
      const shops = reply.data ?? []
      table.innerHTML = (
        shops.length > 0
          ? html`<table class="list"><thead><tr>${heads.map(head => html`<th>${head}</th>`)}</tr></thead><tbody>${shops.map(row)}</tbody></table>`
          : html`<p class="console-note">No client has Shop Server allowed yet. Type a client code above and press "Allow Shop Server".</p>`
      ).text
    },
  )
  function load() {
    table.textContent = 'Loading…'
    return read()
  }
  /** Shows how a request has ended, and reads the list anew, also after a refusal. */
  async function act(asked: Promise<Reply>, done: string) {
    const reply = await asked
    if (!box.isConnected || console.isEnded(reply)) return
    if (isDone(reply)) say(done, true)
    else say(explained(reply.message || 'Failed'))
    await load()
    if (document.activeElement === document.body) code.focus() // its button went with the old row
  }

  const allow = once(async (allowed: 0 | 1) => {
    const target_code = clientCode(code.value)
    if (!target_code) {
      code.focus()
      return say('Enter the 6-character client code')
    }
    await act(ask('supportShopAllow', { target_code, allowed }), `${target_code}: ${allowed ? 'Shop Server allowed.' : 'not allowed.'}`)
  })
  const showLog = latest(
    (target_code: string) => ask('supportShopLog', { target_code }).then(reply => ({ reply, target_code })),
    ({ reply, target_code }) => {
      if (!box.isConnected || console.isEnded(reply)) return
      if (!isDone(reply)) return void (log.textContent = explained(reply.message || 'Could not load the log'))
      log.innerHTML = html`<b>${target_code} — last events</b><table class="list"><tbody>${(reply.data ?? []).map(
        ({ at, kind, msg }) => html`<tr><td class="muted">${lastSeenText(at)}</td><td>${kind}</td><td>${msg}</td></tr>`,
      )}</tbody></table>`.text
      log.scrollIntoView({ block: 'nearest' })
    },
  )
  const acts: Record<string, (target_code: string) => unknown> = {
    refresh: load,
    disallow: () => allow(0),
    log(target_code) {
      log.hidden = false
      log.textContent = 'Loading log…'
      return showLog(target_code)
    },
    takeover: once(async (target_code: string) => {
      const text =
        "Only if the client's Shop Server PC is really switched OFF or broken. When it starts again it sends its changes and becomes the master again."
      if (await sure(`Let the cloud take over ${target_code}?`, text)) await act(ask('supportShopTakeover', { target_code }), 'Cloud takeover on.')
    }),
    reset: once(async (target_code: string) => {
      const text =
        'The company goes back to normal cloud mode and its Shop Server stops working. Anything the Shop Server has not sent to the cloud yet will NOT reach the cloud. Use only when the Shop Server PC is gone or must be set up from scratch.'
      if (await sure(`RESET the Shop Server of ${target_code}?`, text)) await act(ask('supportShopReset', { target_code }), 'Reset done.')
    }),
  }
  box.addEventListener('click', ({ target }) => {
    const { act, code = '' } = (target as HTMLElement).dataset
    if (act) void acts[act]!(code)
  })
  the('form', box).addEventListener('submit', event => {
    event.preventDefault()
    void allow(1)
  })
  void load()
}

// The view of the Shop Server itself: its status, the PCs that work through it, and how to end it.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { lastSeenText } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { isManager } from '../rules/standing.ts'
import { ageOf, countOf, runningMark } from '../rules/window.ts'
import { mark, notice, type OpenView } from './parts.ts'

const EVERY_MS = 4000
const MOST_FAILURES = 30

const retireText = {
  title: 'Stop being the Shop Server?',
  text: 'Everything is sent to the cloud first; then every PC works directly on the cloud again. Connected computers must be disconnected afterwards.',
  yes: 'Yes, stop',
  no: 'Cancel',
  loses: true,
  startsOnNo: true,
}
const handoverText = {
  title: 'Let the cloud take over when Nivra closes?',
  text: 'When Nivra starts again here, it needs internet once before this shop can save again (viewing works).',
  yes: 'Yes, switch on',
  no: 'Cancel',
  noFirst: true,
}
const removeText = {
  title: 'Remove this computer?',
  text: 'It will have to connect again with a new code.',
  yes: 'Remove',
  no: 'Cancel',
  loses: true,
  startsOnNo: true,
}

const table = (id: string, title: string, heads: string[]) =>
  html`<section class="sheet"><h2>${title}</h2><table class="list"><thead><tr>${heads.map(head =>
    head ? html`<th>${head}</th>` : html`<td></td>`,
  )}</tr></thead><tbody id="${id}"></tbody></table></section>`

export const openServer: OpenView = (info, load) => {
  the('#viewServer').innerHTML = html`<div class="two"><section class="sheet"><h2>This PC is the Shop Server</h2>
<dl><dt>Shop Server</dt><dd id="sRun">—</dd><dt>Cloud</dt><dd id="sCloud">—</dd><dt>Not yet on the cloud</dt><dd id="sPending">—</dd>
<dt>Last sent / fetched</dt><dd id="sLast">—</dd></dl><p class="bad" id="sErr" role="alert" hidden></p>
<label class="switch"><input type="checkbox" class="form-check-input" id="chkAutoHandover" disabled> Let the cloud take over when Nivra closes here</label>
<div class="buttons"><button type="button" class="btn btn-quiet" id="btnSync">Send now</button><button type="button" class="btn btn-quiet" id="btnBackup">Back up now</button>
<span class="muted" id="backupMsg" role="status"></span></div></section>
<section class="sheet join"><h2>Connect another PC</h2>
<p>On that PC press <b>Ctrl+Alt+N</b>, then “Find the Shop Server”, and type this code.</p>
<output id="pairCode">------</output><p class="muted">Address <b id="sIp">${info.ip}</b></p>
<button type="button" class="btn btn-quiet" id="btnNewCode">New code</button></section></div>
${table('failRows', 'Need attention', ['When', 'Where', 'Table', 'Entry', 'What went wrong'])}
<div class="two">${table('devRows', 'Connected computers', ['Computer', 'Address', 'Since', ''])}
${table('otpRows', 'One-time passwords without internet', ['For', 'Password', 'Given'])}</div>
<div class="buttons"><button type="button" class="btn btn-quiet away" id="btnRetire">Stop being the Shop Server</button></div>`.text

  const [failures, devices, codes] = [keptRows(the('#failRows')), keptRows(the('#devRows')), keptRows(the('#otpRows'))]
  const orNone = (rows: KeptRow[], none: string, columns: number): KeptRow[] =>
    rows.length > 0 ? rows : [['none', html`<tr><td class="muted" colspan="${columns}">${none}</td></tr>`]]
  const row = (...cells: (string | number | Markup)[]) => html`<tr>${cells.map(cell => html`<td>${cell}</td>`)}</tr>`
  const handover = the<HTMLInputElement>('#chkAutoHandover')
  const about = the('#backupMsg')
  let lastBackup = info.server?.last_backup_at
  const sayBackup = () => void (about.textContent = lastBackup ? `Last backup ${lastSeenText(lastBackup)}` : '')
  sayBackup()

  async function refresh() {
    const [now, given, others, auto, passwords] = await Promise.all([
      ask('chip'),
      ask('pairCode', {}),
      ask('devices'),
      ask('getAutoHandover'),
      ask('offlineCodes'),
    ])
    if (now?.mode !== 'server') return now && load()
    const { running, status } = now
    the('#sRun').innerHTML = mark(runningMark(running, status)).text
    the('#sCloud').innerHTML = mark(status?.online ? { tone: 'good', text: 'Connected' } : { tone: 'warn', text: 'Offline — working locally' }).text
    the('#sPending').textContent = countOf(status?.pending_up)
    the('#sLast').textContent = [status?.last_push_at, status?.last_pull_at].map(at => ageOf(at, Date.now())).join(' / ')
    the('#sErr').textContent = status?.last_error ?? ''
    the('#sErr').hidden = !status?.last_error
    the('#pairCode').textContent = given.data?.code ?? '------'
    const failed = (status?.failures ?? []).slice(0, MOST_FAILURES)
    failures.show(
      orNone(
        failed.map(({ at, where, table, pk = '', error }) => [
          `${at} ${table} ${pk}`,
          row(lastSeenText(at), where === 'cloud' ? 'Cloud' : 'This PC', table, pk, error),
        ]),
        'No problems',
        5,
      ),
    )
    const remove = (id: string, name: string) =>
      html`<button type="button" class="btn btn-quiet small" data-remove="${id}" aria-label="Remove ${name}">Remove</button>`
    devices.show(
      orNone(
        (others.data ?? []).map(({ id, name, ip, at }) => [id, row(name, ip, lastSeenText(at), remove(id, name))]),
        'No computers connected yet',
        4,
      ),
    )
    codes.show(
      orNone(
        passwords.map(({ to, code, at }) => [`${to} ${at}`, row(to, html`<b>${code}</b>`, ageOf(at, Date.now()))]),
        'None',
        3,
      ),
    )
    handover.checked = auto.on === true
    handover.disabled = !isManager(info.user)
  }

  const press = (id: string, act: () => Promise<unknown>) => the(id).addEventListener('click', once(act))
  press('#btnNewCode', async () => {
    await ask('pairCode', { refresh: true })
    await refresh()
  })
  press('#btnSync', async () => {
    const reply = await ask('syncNow')
    await notice(reply.success ? { success: true, message: 'Sync started.' } : reply)
  })
  press('#btnBackup', async () => {
    about.textContent = 'Backing up…'
    const { success, message = '' } = await ask('backupNow')
    if (success) lastBackup = new Date().toISOString()
    const said = success ? 'Backup saved.' : message
    about.textContent = said
    setTimeout(() => about.textContent === said && sayBackup(), EVERY_MS)
  })
  press('#btnRetire', async () => {
    if (!(await ui.ask(retireText))) return
    const { success, message, lost = 0 } = await ui.busy('Sending everything to the cloud…', () => ask('retire'))
    if (success && lost > 0) {
      const text = `${lost} change(s) made here after Nivra Support's reset could not be sent to the cloud. Please check those entries on the cloud and enter them again if needed.`
      await ui.alert('This PC is no longer the Shop Server', text)
    } else await notice({ success, message: success ? 'This PC is no longer the Shop Server.' : message })
    await load()
  })
  the('#devRows').addEventListener('click', async ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('[data-remove]')?.dataset.remove
    if (!id || !(await ui.ask(removeText))) return
    const reply = await ask('removeDevice', { id })
    if (!reply.success) await notice(reply)
    await refresh()
  })
  handover.addEventListener('change', async () => {
    const on = handover.checked
    const isWanted = !on || (await ui.ask(handoverText))
    const reply = isWanted ? await ask('setAutoHandover', { on }) : undefined
    handover.checked = reply?.success ? on : !on // while the user was asked, `refresh` has shown the former state
    if (reply && !reply.success) await notice(reply)
  })
  return { refresh, every: EVERY_MS }
}

// The view while this PC becomes the Shop Server, or when that has failed.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { notice, type OpenView } from './parts.ts'

const EVERY_MS = 1500

const sure = {
  title: 'Replace the old Shop Server?',
  text: 'Only if the old PC is no longer used. Anything it did not send to the cloud is lost.',
  yes: 'Yes, replace',
  no: 'Cancel',
  loses: true,
  startsOnNo: true,
}

export const openSetup: OpenView = (_info, load) => {
  the('#viewSetup').innerHTML = html`<section class="sheet setup"><h2>This PC becomes the Shop Server</h2>
<p class="muted">Keep Nivra open and the internet on until it finishes. You can go on billing meanwhile.</p>
<div class="progress" role="progressbar" aria-label="Setup" aria-valuemin="0" aria-valuemax="100"><div class="progress-bar" id="setupBar"></div></div>
<p id="setupMsg" role="status"></p><p class="bad" id="setupErr" role="alert" hidden></p>
<div class="buttons"><button type="button" class="btn btn-primary" id="btnRetry" hidden>Try again</button>
<button type="button" class="btn btn-danger" id="btnReplace" hidden>Replace the old Shop Server</button>
<button type="button" class="btn btn-quiet" id="btnBack" hidden>Back</button></div></section>`.text

  const start = once(async (replace: boolean) => {
    if (replace && !(await ui.ask(sure))) return
    const reply = await ask('setupServer', replace ? { replace } : {})
    if (!reply.success) return notice(reply)
    await load()
  })
  the('#btnRetry').addEventListener('click', () => start(false))
  the('#btnReplace').addEventListener('click', () => start(true))
  the('#btnBack').addEventListener('click', () => load(true))

  return {
    every: EVERY_MS,
    async refresh() {
      const { data } = await ask('setupProgress')
      if (!data) return
      const { running, pct, msg, error, needReplace } = data
      if (!running && !error) return load()
      const bar = the('#setupBar')
      bar.style.width = `${pct}%`
      bar.parentElement!.setAttribute('aria-valuenow', String(pct))
      the('#setupMsg').textContent = msg
      the('#setupErr').textContent = error
      the('#setupErr').hidden = error === ''
      the('#btnRetry').hidden = the('#btnBack').hidden = running
      the('#btnReplace').hidden = running || !needReplace
    },
  }
}

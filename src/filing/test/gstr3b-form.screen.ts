// The tables of GSTR-3B, for the month of the address.
import { show, the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { openGstr3bForm } from '../page/gstr3b-form.ts'
import { portalOf } from '../page/portal.ts'
import { daysOf, periodOf } from '../rules/portal.ts'

const gstin = '29ABCPL1234F1Z0'
show(html`<section class="sheet" id="form" style="height: 660px; display: flex; flex-direction: column"></section>
<button type="button" id="send">Send</button><pre id="sent"></pre><output id="state"></output>`)
const own = new URLSearchParams(location.search).get('month')!
const month = () => ({ period: periodOf(own), ...daysOf(own) })
const call = portalOf(gstin, 'GSTR3B')
const changed = () => void (the('#state').textContent = String(form.isPrepared))
const form = openGstr3bForm(the('#form'), { gstin, call, month, isConnected: () => true, changed, onStep: () => {} })
the('#send').addEventListener('click', async () => void (the('#sent').textContent = JSON.stringify(await form.checkedPayload())))

// The login to the GST portal as all pages but GSTR-1 have it, with the log of a month.
import { show, the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { openConnection } from '../page/connection.ts'
import { openLog } from '../page/log.ts'
import { portalOf } from '../page/portal.ts'

const gstin = '29ABCPL1234F1Z0'
show(
  html`<div class="page-head"><span id="sessPill"></span></div><section class="sheet"><div class="inner" id="connectBox"></div></section><section id="log"></section>`,
)
const log = openLog(the('#log'), { call: portalOf(gstin, 'GSTR2B'), gstin, period: () => '082026', fileStart: 'GSTR2B' })
const connection = openConnection(the('#connectBox'), { gstin, returnType: 'GSTR2B', pill: the('#sessPill'), onStep: () => void log.refresh() })
log.show((await connection.refresh('082026')).history)

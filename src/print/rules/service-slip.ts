// Papers of the service side: a box under the red banner, and a footer that says what the warranty covers.
import { formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { PrintMeta } from './document.ts'
import { banner, bannerStyle, blank, picture, printedPage } from './pieces.ts'
import { billedBy } from './print-meta.ts'

/** A repair job, as it stands on the screen. */
export interface JobSheetPaper {
  job_num: string
  /** Either day may be empty. */
  job_date: string
  finished_date: string
  customer: { cus_name: string }
  mobile_no: string
  IMEI_no: string
  mobile_name: string
  compliant: string
  naration: string
  amt: number
  created_usr: number | null
  directPrint?: boolean
}

const style = html`
@page { size: A4; margin: 6mm }
body { font: 10px Arial, Helvetica, sans-serif; color: #000 }
${bannerStyle}
h1 { font-size: 13px; letter-spacing: 0 }
.name { font-size: 12px }
.box { border: 1px solid #000 }
.box .banner { border: 0; border-bottom: 2px solid #000 }
table { width: 100% }
.details td { padding: 3px 6px; border-bottom: 1px solid #000 }
.details td:first-child { width: 60% }
.job :is(th, td) { padding: 4px 6px; border-bottom: 1px solid #000; vertical-align: top }
.job th { width: 22%; border-right: 1px solid #000 }
.job td { white-space: pre-line }
.foot { display: flex; line-height: 1.4 }
.foot > :first-child { width: 60%; padding: 4px 6px; border-right: 1px solid #000 }
.foot > :last-child { width: 40%; padding: 4px 6px; text-align: center }
.foot img { display: block; height: 30px; margin: 0 auto }
`

const orBlank = (text: string) => text || blank
const dayOrBlank = (day: string) => (day ? formatDisplayDate(day) : blank)

interface Slip {
  title: string
  /** Two cells a row. */
  details: [left: Markup, right: Markup | string][]
  body: Markup
  /** What was done with the goods: "Received". */
  done: string
  says: string
}

function slip(meta: PrintMeta, number: string, { title, details, body, done, says }: Slip) {
  const { org_name, org_signature } = meta.org
  return printedPage(
    `${title} ${number}`,
    style,
    html`<div class="box">${banner(meta, title)}
<table class="details">${details.map(([left, right]) => html`<tr><td>${left}</td><td>${right}</td></tr>`)}</table>${body}
<div class="foot"><div>${done} By: ${billedBy(meta)}<br>${says}</div>
<div>${org_name ? `For ${org_name}` : blank}<br>${picture(org_signature, 'signature') || html`<br><br>`}<br>Authorised Signature</div></div></div>`,
  )
}

export const buildJobSheetHtml = (job: JobSheetPaper, meta: PrintMeta) =>
  slip(meta, job.job_num, {
    title: 'JOB SHEET',
    details: [
      [html`Name : ${orBlank(job.customer.cus_name)}`, html`Job No: ${orBlank(job.job_num)}`],
      [html`Mobile No: ${orBlank(job.mobile_no)}`, html`Job Date: ${dayOrBlank(job.job_date)}`],
      [html`IMEI No: ${orBlank(job.IMEI_no)}`, html`Finished Date: ${dayOrBlank(job.finished_date)}`],
      [html`Mobile Name: ${orBlank(job.mobile_name)}`, blank],
    ],
    body: html`<table class="job"><tr><th>Complaint</th><td>${orBlank(job.compliant)}</td></tr><tr><th>Narration</th><td>${orBlank(job.naration)}</td></tr>
<tr><th>Amount</th><td class="amount">${money(job.amt || 0)}</td></tr></table>`,
    done: 'Received',
    says: 'Warranty covers manufacturing/service defects only — physical or liquid damage after this date is not covered.',
  })

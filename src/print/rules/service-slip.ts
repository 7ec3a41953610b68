// Draws job sheets and warranty returns: a box under the red banner, and a footer that says what the warranty covers.
import { type Day, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money, plainNumber, roundQuantity } from '../../toolkit/rules/inr.ts'
import type { PrintMeta } from './document.ts'
import { banner, bannerStyle, blank, picture, printedPage } from './pieces.ts'
import { billedBy } from './print-meta.ts'

/** A repair job, as it is on the screen. */
export interface JobSheetPaper {
  job_num: string
  /** Either day may be empty. */
  job_date: Day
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

/** Goods that went back to their supplier under warranty, as they were saved. */
export interface WarrantyPaper {
  wr_no: number
  /** The number of the purchase invoice. */
  invoiceNo: string
  /** The day of the return. */
  invoiceDate: Day
  customer: { cus_name: string; gst_num: string; tax_type: number }
  items: {
    sno: number
    brand_name: string
    model_name: string
    prod_name: string
    variant: string
    barcode: string
    qty: number
    price: number
    amount: number
  }[]
  totals: { subtotal: number; cgst: number; sgst: number; grandTotal: number; narration: string }
  created_usr?: number
}

const style = html`
@page { size: A4; margin: 6mm }
body { font: 10px Arial, Helvetica, sans-serif; color: #000 }
${bannerStyle}
.banner .top { font-size: 10px }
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
.goods :is(th, td) { padding: 4px 6px; border: solid #000; border-width: 0 1px 1px 0 }
.goods :is(th, td):last-child { border-right: 0 }
.goods :is(th, .count) { text-align: center }
:is(.sums, .foot) { break-before: avoid; break-inside: avoid }
.sums { display: flex; border-bottom: 1px solid #000; line-height: 1.4 }
.sums > :first-child { width: 60%; padding: 4px 6px; border-right: 1px solid #000 }
.sums b { white-space: pre-line }
.sums table { width: 40%; align-self: start }
.sums td { padding: 3px 6px; border-bottom: 1px solid #000 }
.sums td:first-child { font-weight: 600 }
.sums tr:last-child td { border-bottom: 0; font-weight: bold }
.foot { display: flex; line-height: 1.4 }
.foot > :first-child { width: 60%; padding: 4px 6px; border-right: 1px solid #000 }
.foot > :last-child { width: 40%; padding: 4px 6px; text-align: center }
.foot img { display: block; height: 30px; margin: 0 auto }
`

const orBlank = (text: string) => text || blank
const dayOrBlank = (day: string) => (day ? formatDisplayDate(day) : blank)

interface Slip {
  title: string
  /** The rows above the body, two cells each. */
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
<div>For ${org_name}<br><br>${picture(org_signature, 'signature') || html`<br><br>`}Authorised Signature</div></div></div>`,
  )
}

/** Returns the job sheet of a repair as a page. What an add-on leaves out prints as nothing. */
export const buildJobSheetHtml = (job: JobSheetPaper, meta: PrintMeta): Markup =>
  slip(meta, job.job_num ?? '', {
    title: 'JOB SHEET',
    details: [
      [html`Name : ${orBlank(job.customer?.cus_name)}`, html`Job No: ${orBlank(job.job_num)}`],
      [html`Mobile No: ${orBlank(job.mobile_no)}`, html`Job Date: ${dayOrBlank(job.job_date)}`],
      [html`IMEI No: ${orBlank(job.IMEI_no)}`, html`Finished Date: ${dayOrBlank(job.finished_date)}`],
      [html`Mobile Name: ${orBlank(job.mobile_name)}`, blank],
    ],
    body: html`<table class="job"><tr><th>Complaint</th><td>${orBlank(job.compliant)}</td></tr><tr><th>Narration</th><td>${orBlank(job.naration)}</td></tr>
<tr><th>Amount</th><td class="amount">${money(job.amt || 0)}</td></tr></table>`,
    done: 'Received',
    says: 'Warranty covers manufacturing/service defects only — physical or liquid damage after this date is not covered.',
  })

const sumsOf = ({ customer, totals: { subtotal, cgst, sgst, grandTotal } }: WarrantyPaper): [string, number][] => [
  ['Taxable Amt', subtotal],
  ...(customer.tax_type === 1
    ? [['IGST', cgst + sgst] as [string, number]]
    : ([
        ['CGST', cgst],
        ['SGST', sgst],
      ] as [string, number][])),
  ['Grand Total', grandTotal],
]

/** Returns a warranty return with all its parts. What an add-on leaves out prints as nothing. */
const completed = (paper: WarrantyPaper): WarrantyPaper => ({
  ...paper,
  customer: paper.customer ?? {},
  items: (paper.items ?? []).map(line => ({ ...line, qty: line.qty || 0 })),
  totals: paper.totals ?? {},
})

/** Returns the slip for goods that go back to their supplier under warranty, as a page. */
export const buildWarrantyReturnHtml = (given: WarrantyPaper, meta: PrintMeta): Markup => {
  const paper = completed(given)
  return slip(meta, String(paper.wr_no ?? ''), {
    title: 'WARRANTY RETURN',
    details: [
      [html`Supplier : ${orBlank(paper.customer.cus_name)}`, html`WR No: ${paper.wr_no}`],
      [html`GSTIN: ${hasGst(paper.customer.gst_num) ? paper.customer.gst_num : blank}`, html`Purchase Invoice No: ${orBlank(paper.invoiceNo)}`],
      [html`${blank}`, html`Return Date: ${dayOrBlank(paper.invoiceDate)}`],
    ],
    body: html`<table class="goods"><thead><tr><th style="width: 6%">S.No</th><th>Product</th><th style="width: 10%">Qty</th><th style="width: 16%">Rate</th><th style="width: 16%">Amount</th></tr></thead>
${paper.items.map(({ sno, brand_name, model_name, prod_name, variant, barcode, qty, price, amount }) => {
  const name = [brand_name, model_name, prod_name, variant].filter(Boolean).join(' - ')
  return html`<tr><td class="count">${sno}</td><td>${name}${barcode && ` (${barcode})`}</td><td class="count">${qty}</td><td class="amount">${money(price)}</td><td class="amount">${money(amount)}</td></tr>`
})}
<tr><td class="amount" colspan="2"><b>Total</b></td><td class="count"><b>${plainNumber(roundQuantity(paper.items.reduce((sum, { qty }) => sum + qty, 0)))}</b></td><td></td><td class="amount"><b>${money(paper.totals.subtotal)}</b></td></tr></table>
<div class="sums"><div>Narration:<br><b>${orBlank(paper.totals.narration)}</b></div>
<table>${sumsOf(paper).map(([label, amount]) => html`<tr><td>${label}</td><td class="amount">${money(amount)}</td></tr>`)}</table></div>`,
    done: 'Returned',
    says: 'Goods returned to the above supplier under warranty.',
  })
}

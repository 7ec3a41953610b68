// An order on paper, for whoever gives it or takes it.
import type { Organisation } from '../../organisation/operations.ts'
import { amountWords } from '../../toolkit/rules/amount-words.ts'
import { html } from '../../toolkit/rules/html.ts'
import { picture, printedPage } from './pieces.ts'
import { isOrgPrintHidden, orgAddress } from './print-meta.ts'

export interface OrderPaper {
  title: 'SALES ORDER' | 'PURCHASE ORDER'
  number: string
  org: Organisation
  party: { called: string; name: string; address: string; phone: string; gstin: string }
  /** What the box beside the party says: "SO Date:" and the day. */
  facts: [label: string, text: string][]
  /** Stamped below the title. */
  mark?: string
  lines: OrderPaperLine[]
  totals: [label: string, amount: number][]
  total: number
  /** Below the words: "Note:" and the note. */
  note?: [label: string, text: string]
}

export interface OrderPaperLine {
  prod_name: string
  hsn_code: string
  /** With its unit. */
  quantity: string
  price: number
  discount: number
  /** The tax by its name, or its rate. */
  tax: string
  taxable: number
}

const style = html`
@page { size: A4; margin: 10mm }
body { font: 12px Arial, Helvetica, sans-serif; color: #111 }
header { display: flex; justify-content: space-between; padding-bottom: 8px; border-bottom: 2px solid #111 }
header h1 { margin: 0 0 2px; font-size: 18px }
.logo { max-width: 140px; max-height: 60px }
.title { margin: 10px 0; padding: 5px; background: #eef1f0; font-size: 14px; font-weight: 700; letter-spacing: 1px; text-align: center }
.mark { margin: -4px 0 10px; color: #b42318; font-size: 15px; font-weight: 700; text-align: center }
.boxes { display: flex; gap: 10px; margin-bottom: 10px }
.boxes > div { flex: 1; padding: 7px 9px; border: 1px solid #bbb }
.lines :is(th, td) { padding: 5px 6px; border: 1px solid #bbb }
.lines th { background: #eef1f0 }
.totals { width: 260px; margin: 10px 0 10px auto }
.totals td { padding: 3px 6px }
.totals tr:last-child td { background: #eef1f0; font-weight: 700 }
.note { margin: 8px 0 }
.sign { width: 220px; margin: 26px 0 0 auto; text-align: center }
.sign p { margin: 34px 0 0; padding-top: 4px; border-top: 1px solid #111 }
`

const figure = (amount: number | string) => (Number(amount) || 0).toFixed(2)

function seller(org: Organisation) {
  const contact = [org.org_phone && `Ph: ${org.org_phone}`, org.org_email].filter(Boolean).join(' · ')
  return html`<div><h1>${org.org_name}</h1><div>${orgAddress(org)}</div><div>${contact}</div>${org.org_gst && html`<div>GSTIN: ${org.org_gst}</div>`}</div>${picture(org.org_logo, 'logo')}`
}

export function orderPage({ title, number, org, party, facts, mark, lines, totals, total, note }: OrderPaper) {
  const isHidden = isOrgPrintHidden(org)
  const heads = ['#', 'Product', 'HSN', 'Qty', 'Rate', 'Disc', 'GST', 'Taxable']
  return printedPage(
    number,
    style,
    html`<header>${!isHidden && seller(org)}</header><div class="title">${title}</div>${mark && html`<div class="mark">${mark}</div>`}
<div class="boxes"><div><b>${party.called}</b><div>${party.name}</div><div>${party.address}</div>${party.phone && html`<div>Ph: ${party.phone}</div>`}${party.gstin && html`<div>GSTIN: ${party.gstin}</div>`}</div>
<div>${facts.map(([label, text]) => html`<div><b>${label}</b> ${text}</div>`)}</div></div>
<table class="lines"><thead><tr>${heads.map((head, place) => html`<th${place > 2 && html` class="amount"`}>${head}</th>`)}</tr></thead><tbody>${lines.map(
      (
        line,
        place,
      ) => html`<tr><td>${place + 1}</td><td>${line.prod_name}</td><td>${line.hsn_code}</td><td class="amount">${line.quantity}</td><td class="amount">${figure(line.price)}</td>
<td class="amount">${figure(line.discount)}</td><td class="amount">${line.tax}</td><td class="amount">${figure(line.taxable)}</td></tr>`,
    )}</tbody></table>
<table class="totals">${totals.map(([label, amount]) => html`<tr><td>${label}</td><td class="amount">${figure(amount)}</td></tr>`)}<tr><td>Order Total</td><td class="amount">₹ ${figure(total)}</td></tr></table>
<i>Amount in words: ${amountWords(Number(total))} Only</i>${note?.[1] && html`<div class="note"><b>${note[0]}</b> ${note[1]}</div>`}
<div class="sign">${!isHidden && `For ${org.org_name}`}<p>Authorised Signatory</p></div>`,
  )
}

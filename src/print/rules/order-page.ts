// Draws a sales order for the customer, or a purchase order for the supplier.

import type { TaxName } from '../../masters/operations.ts'
import { phoneOf } from '../../masters/rules/party.ts'
import type { Organisation } from '../../organisation/operations.ts'
import { rupeesInWords } from '../../toolkit/rules/amount-words.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { plainNumber, roundQuantity } from '../../toolkit/rules/inr.ts'
import { picture, printedPage } from './pieces.ts'
import { isOrgPrintHidden, printOrgGstin } from './print-meta.ts'
import { type Hint, stampPlace } from './stamp.ts'
import { namedTax } from './taxes.ts'

export interface OrderPaper {
  title: 'SALES ORDER' | 'PURCHASE ORDER'
  id: number
  number: string
  org: Organisation
  party: { called: string; name: string; address: string; phone: string; gstin: string }
  /** The rows of the box beside the party, as "SO Date:" and the day. */
  facts: [label: string, text: string][]
  /** A mark in red below the title, as "CANCELLED". */
  mark?: string
  lines: OrderPaperLine[]
  totals: [label: string, amount: number][]
  total: number
  /** Printed below the amount in words: "Note:" and the note. */
  note?: [label: string, text: string]
}

export interface OrderPaperLine {
  prod_name: string
  hsn_code: string
  /** The quantity with its unit, and what is free: "10 Pcs + 1 free". */
  quantity: string
  price: number
  discount: number
  /** The name of the tax, or its rate. */
  tax: string
  taxable: number
}

/** An order as the server answers it. Amounts may be texts. */
export interface PrintedOrder {
  id: number
  cus_name: string
  cus_addr: string | null
  cus_city: string | null
  cus_phone: string | null
  gst_num: string | null
  /** 1: its tax is IGST. */
  tax_type: number
  tot_amt: number
  tot_cgst: number
  tot_sgst: number
  grand_tot_amt: number
  items: {
    prod_id: number
    prod_name?: string | null
    hsn_code?: string | null
    uom?: string | null
    qty: number
    free_qty?: number
    price: number
    discount_prod: number
    tax_percent?: number
    tot_price: number
    ledg_stat?: number
  }[]
}

/** Names the order for its stamp. Two orders can have the same number, for users may type it. */
export const orderHint = ({ title, id, number }: OrderPaper): Hint => ({ type: title === 'SALES ORDER' ? 'SO' : 'PO', id, num: number })

/** What sales and purchase orders say differently. `discount` is that of the whole order. */
type Own = Pick<OrderPaper, 'title' | 'number' | 'facts' | 'mark' | 'note'> & { called: string; discount: number }

/**
 * Returns a saved order in the form that is printed. `names`: the company's own names for taxes. `called`: the heading above the party. `discount`: the
 * discount on the whole order.
 */
export function paperOfOrder(order: PrintedOrder, org: Organisation, names: TaxName[], { called, discount, ...own }: Own): OrderPaper {
  const isSale = own.title === 'SALES ORDER'
  const [cgst, sgst] = [order.tot_cgst || 0, order.tot_sgst || 0]
  const halves: OrderPaper['totals'] = [
    ['CGST', cgst],
    ['SGST', sgst],
  ]
  const taxes: OrderPaper['totals'] = order.tax_type === 1 ? [['IGST', cgst + sgst]] : halves
  const off: OrderPaper['totals'] = discount > 0 ? [['Discount', -discount]] : []
  return {
    ...own,
    id: order.id,
    org,
    party: {
      called,
      name: order.cus_name,
      address: [order.cus_addr, order.cus_city].filter(Boolean).join(', '),
      phone: phoneOf(order),
      gstin: hasGst(order.gst_num) ? order.gst_num! : '',
    },
    lines: order.items.map(item => {
      const rate = item.tax_percent || 0
      const free = item.free_qty ? ` + ${plainNumber(roundQuantity(item.free_qty))} free` : ''
      return {
        prod_name: item.prod_name ?? '',
        hsn_code: item.hsn_code ?? '',
        quantity: isSale && item.ledg_stat === 1 ? '-' : `${plainNumber(roundQuantity(item.qty))} ${item.uom ?? ''}${free}`,
        price: item.price,
        discount: item.discount_prod || 0,
        tax: namedTax({ prod_id: item.prod_id, cgst: rate, sgst: 0 }, names) ?? `${Number(rate.toFixed(2))}%`,
        taxable: item.tot_price,
      }
    }),
    totals: [['Taxable Total', order.tot_amt], ...(isSale && cgst + sgst === 0 ? [] : taxes), ...off],
    total: order.grand_tot_amt,
  }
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
.lines > * > tr > * { padding: 5px 6px; border: 1px solid #bbb; overflow-wrap: normal }
.lines th { background: #eef1f0 }
.lines .name { width: 40%; overflow-wrap: anywhere }
.lines .tax { text-align: right }
.totals { width: 260px; margin: 10px 0 10px auto }
.totals td { padding: 3px 6px }
.totals tr:last-child td { background: #eef1f0; font-weight: 700 }
.note { margin: 8px 0 }
.sign { width: 220px; margin: 26px 0 0 auto; text-align: center }
.sign p { margin: 34px 0 0; padding-bottom: 4px; border-bottom: 1px solid #111 }
`

/** At least so many lines share a sheet with the totals. */
const carried = 3

const figure = (amount: number | string) => (Number(amount) || 0).toFixed(2)

function seller(org: Organisation) {
  const contact = [org.org_phone && `Ph: ${org.org_phone}`, org.org_email].filter(Boolean).join(' · ')
  const address = [org.org_addr, org.org_city, org.org_pin].filter(Boolean).join(', ') // bills leave out a town that the street names
  const gstin = printOrgGstin(org)
  return html`<div><h1>${org.org_name}</h1><div>${address}</div><div>${contact}</div>${gstin && html`<div>GSTIN: ${gstin}</div>`}</div>${picture(org.org_logo, 'logo')}`
}

/** Returns the order as a page for A4. */
export function orderPage({ title, number, org, party, facts, mark, lines, totals, total, note }: OrderPaper): Markup {
  const isHidden = isOrgPrintHidden(org)
  const heads = ['#', 'Product', 'HSN', 'Qty', 'Rate', 'Disc', 'GST', 'Taxable']
  const rows = lines.map(
    (
      line,
      place,
    ) => html`<tr><td>${place + 1}</td><td class="name">${line.prod_name}</td><td>${line.hsn_code}</td><td class="amount">${line.quantity}</td><td class="amount">${figure(line.price)}</td>
<td class="amount">${figure(line.discount)}</td><td class="tax">${line.tax}</td><td class="amount">${figure(line.taxable)}</td></tr>`,
  )
  const last = rows.splice(-carried) // with the totals, if those need another sheet
  return printedPage(
    number,
    style,
    html`<header>${!isHidden && seller(org)}</header><div class="title">${title}</div>${mark && html`<div class="mark">${mark}</div>`}
<div class="boxes"><div><b>${party.called}</b><div>${party.name}</div><div>${party.address}</div>${party.phone && html`<div>Ph: ${party.phone}</div>`}${party.gstin && html`<div>GSTIN: ${party.gstin}</div>`}</div>
<div>${facts.map(([label, text]) => html`<div><b>${label}</b> ${text}</div>`)}</div></div>
<table class="lines"><thead><tr>${heads.map((head, place) => html`<th${place > 2 && html` class="amount"`}>${head}</th>`)}</tr></thead>${rows.length > 0 && html`<tbody>${rows}</tbody>`}
<tbody class="last">${last}<tr class="end"><td colspan="${heads.length}">
<table class="totals">${totals.map(([label, amount]) => html`<tr><td>${label}</td><td class="amount">${figure(amount)}</td></tr>`)}<tr><td>Order Total</td><td class="amount">₹ ${figure(total)}</td></tr></table>
<i>Amount in words: ${rupeesInWords(Math.abs(total))} Only</i>${note?.[1] && html`<div class="note"><b>${note[0]}</b> ${note[1]}</div>`}
<div class="sign">${!isHidden && `For ${org.org_name}`}<p>Authorised Signatory</p></div>${stampPlace}</td></tr></tbody></table>`,
  )
}

// Draws vouchers: two copies on one page, with how they were paid; and journals with their lines.
import { accountName } from '../../organisation/rules/banks.ts'
import { type Day, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money, roundMoney } from '../../toolkit/rules/inr.ts'
import { isBare, picture } from './pieces.ts'

export interface Company {
  org_name?: string
  org_addr?: string
  org_city?: string
  org_phone?: string
  /** Pictures, as addresses or as bare base64. */
  org_logo?: string
  org_signature?: string
}

/** One way in which a voucher was paid. */
export interface PaymentItem {
  label: string
  amount: unknown
  /** Shown also when the amount is zero. */
  always?: true
  /** The id of the bank account that the payment went through. */
  bank?: unknown
}
export interface Bank {
  id: number
  org_bank_name: string
  org_acc_no: string
}

const figure = (amount: unknown) => Number(amount) || 0
const rupees = (amount: unknown) => `₹ ${money(figure(amount))}`

/** True when a payment went through a bank: only then must the accounts be read, for its name. */
export const namesBank = (items: readonly PaymentItem[]) => items.some(({ bank, amount }) => Boolean(bank) && figure(amount) !== 0)

/**
 * Returns a voucher's payments as table rows, two payments in each row. Payments of 0 are left out, unless they are marked `always`. `banks`: the company's
 * accounts, whose names are printed below payments by bank.
 */
export function paymentRows(items: readonly PaymentItem[], banks: readonly Bank[]): Markup {
  const cells = items
    .filter(({ always, amount }) => always || figure(amount) !== 0)
    .map(({ label, amount, bank }) => {
      const account = figure(amount) !== 0 && bank ? banks.find(({ id }) => String(id) === String(bank)) : undefined
      return html`<th>${label}</th><td class="sum"><b>${rupees(amount)}</b>${account && html`<br><small>${accountName(account)}</small>`}</td>`
    })
  return html`${cells.map((cell, at) => at % 2 === 0 && html`<tr>${cell}${cells[at + 1] ?? html`<td colspan="2"></td>`}</tr>`)}`
}

export interface VoucherPaper {
  /** The title of the page; `title` is that of the voucher on it. */
  document: string
  title: string
  company: Company
  /** The voucher's number with its label, in the first row beside the date. */
  number: readonly [label: string, number: unknown]
  day: Day
  /** Rows with one fact, or with two beside each other: a label and its text, and the same again. */
  facts: readonly (readonly string[])[]
  total: number
  payments: Markup
}

const style = html`
@page { margin: 10mm }
body { margin: 0; font: 13px Arial, Helvetica, sans-serif; color: #000 }
.page { width: 190mm; margin: 0 auto }
.page + .page { break-before: page }
.as-typed { white-space: pre-line }
.copy { position: relative; padding: 12px; border: 1px solid #000; break-inside: avoid }
.mark { position: absolute; top: 8px; right: 8px; padding: 2px 8px; border: 1px solid #000; border-radius: 8px; font-size: 10px }
header { display: flex; align-items: center; min-height: 50px; padding-bottom: 8px; border-bottom: 1px solid #000 }
header img { width: 50px; height: 50px; object-fit: contain }
header div { flex: 1; padding-inline: 70px; text-align: center }
header img + div { padding-left: 20px }
h1 { margin: 0; font-size: 18px }
h2 { margin: 8px 0; font-size: 14px; text-align: center }
table { width: 100%; border-collapse: collapse; table-layout: fixed }
th, td { padding: 6px; border: 1px solid #999; text-align: left; overflow-wrap: anywhere }
th { width: 18%; background: #f2f2f2 }
.sum { text-align: right }
.total { font-size: 17px; font-weight: 700; text-align: right }
footer { display: flex; justify-content: space-between; align-items: flex-end; margin-top: 34px }
footer div { width: 180px; text-align: center }
footer img { display: block; width: 90px; height: 40px; margin: 0 auto; object-fit: contain }
footer span { display: block; padding-top: 4px; border-top: 1px solid #000 }
.cut { margin: 14px 0; border-top: 1px dashed #000 }
`

/** Returns the company's logo or signature as an image; nothing for a text that is no picture. */
const imageOf = (given: string | undefined, kind: string) => given && (isBare(given) || /^(data:image\/|https?:\/\/)/i.test(given)) && picture(given, kind)

/** Returns a page with two copies of the voucher, with these `rows` in each table. */
const copies = ({ title, company }: Pick<VoucherPaper, 'title' | 'company'>, rows: Markup) => {
  const copy = (mark: string) => html`<section class="copy"><span class="mark">${mark}</span>
    <header>${imageOf(company.org_logo, 'logo')}<div><h1>${company.org_name}</h1><div>${company.org_addr}</div><div>${company.org_phone}</div></div></header>
    <h2>${title}</h2><table>${rows}</table>
    <footer><div><span>Receiver Signature</span></div><div>${imageOf(company.org_signature, 'signature')}<span>Authorized Signature</span></div></footer></section>`
  return html`<div class="page">${copy('ORIGINAL')}<div class="cut"></div>${copy('DUPLICATE')}</div>`
}
const paper = (document: string, pages: Markup | Markup[]) =>
  html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${document}</title><style>${style}</style></head><body>${pages}</body></html>`
const half = (label: string, text: unknown) => html`<th>${label}</th><td>${text}</td>`
const firstRow = ([label, number]: VoucherPaper['number'], day: string) =>
  html`<tr>${half(label, number)}${half('Date', day ? formatDisplayDate(day) : '')}</tr>`
const wide = (label: string, text: Markup | string) => html`<tr><th>${label}</th><td colspan="3">${text}</td></tr>`
const factRow = ([label = '', text = '', other, beside]: readonly string[]) =>
  other ? html`<tr>${half(label, text)}${half(other, beside)}</tr>` : wide(label, text)
const totalRow = (total: number) => html`<tr><th>Amount</th><td colspan="3" class="total">${rupees(total)}</td></tr>`

/** Returns a page with two copies of a voucher, original and duplicate. */
export const voucherPaper = ({ document, number, day, facts, total, payments, ...of }: VoucherPaper): Markup =>
  paper(document, copies(of, html`${firstRow(number, day)}${facts.map(factRow)}${totalRow(total)}${payments}`))

/** A receipt for one bill. */
export interface ReceiptVoucher {
  number: string
  day: Day
  from: Day
  in_cash: number
  in_bank: number
  remarks: string
}

/** Returns a document with a page for each receipt, on which the receipt is printed twice. `several`: its title speaks of receipts, even if there is only one. */
export const receiptPapers = (company: Company, receipts: readonly ReceiptVoucher[], several: boolean): Markup =>
  paper(
    several ? 'RECEIPT VOUCHERs' : 'RECEIPT VOUCHER',
    receipts.map(({ number, day, from, in_cash, in_bank, remarks }) =>
      copies(
        { title: 'RECEIPT VOUCHER', company },
        html`${firstRow(['Receipt No', number], day)}${wide('Received From', from)}
    <tr><th>Cash</th><td>₹ ${in_cash.toFixed(2)}</td><th>Bank</th><td>₹ ${in_bank.toFixed(2)}</td></tr>${totalRow(roundMoney(in_cash + in_bank))}${
      remarks.trim() && wide('Remarks', html`<span class="as-typed">${remarks.trim()}</span>`)
    }`,
      ),
    ),
  )

export interface JournalPaper {
  company: Company
  vch_no: string
  jv_date: Day
  narration: string
  tot_dr: number
  tot_cr: number
  /** The journal's lines. `dr_cr` 1 is the debit side. `note` says what the line opens or settles. */
  lines: readonly { dr_cr: number; name: string; note: string; amount: number }[]
}

const journalStyle = html`
@page { margin: 28px }
body { margin: 0 1px; font: 13px Arial, Helvetica, sans-serif; color: #000 }
h1 { margin: 0; font-size: 20px; text-align: center }
.under { text-align: center; font-size: 11px }
h2 { margin: 16px 0; font-size: 14px; letter-spacing: 2px; text-align: center; text-decoration: underline }
.line { display: flex; justify-content: space-between; margin-bottom: 8px; font-weight: 700 }
table { width: 100%; border-collapse: collapse }
th, td { padding: 6px; border: 1px solid #000; text-align: left }
th { background: #eee }
.side { width: 34px; text-align: center }
.money { width: 120px; text-align: right }
tr { break-inside: avoid }
.total, p, .signs { break-before: avoid; break-inside: avoid }
.total td { font-weight: 700; text-align: right }
.signs { margin-top: 60px }
`
const weekdays = new Intl.DateTimeFormat('en-IN', { weekday: 'long', timeZone: 'UTC' })

/** Returns a journal as a page: its lines in debit and credit, their totals, and the narration. */
export function journalPaper({ company, vch_no, jv_date, narration, tot_dr, tot_cr, lines }: JournalPaper): Markup {
  const day = jv_date.slice(0, 10)
  const sum = (isHere: boolean, amount: number) => html`<td class="money">${isHere && money(amount)}</td>`
  return html`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Journal ${vch_no}</title><style>${journalStyle}</style></head><body>
    <h1>${company.org_name}</h1><div class="under">${[company.org_addr, company.org_city].filter(Boolean).join(', ')}</div><h2>JOURNAL VOUCHER</h2>
    <div class="line"><span>No. ${vch_no}</span><span>Date: ${formatDisplayDate(day)} (${weekdays.format(new Date(day))})</span></div>
    <table><thead><tr><th class="side"></th><th>Particulars</th><th class="money">Debit</th><th class="money">Credit</th></tr></thead>
    <tbody>${lines.map(
      ({ dr_cr, name, note, amount }) =>
        html`<tr><td class="side">${dr_cr === 1 ? 'Dr' : 'Cr'}</td><td><b>${name}</b>${note && html`<br><small>${note}</small>`}</td>${sum(dr_cr === 1, amount)}${sum(dr_cr !== 1, amount)}</tr>`,
    )}<tr class="total"><td></td><td>Total</td>${sum(true, tot_dr)}${sum(true, tot_cr)}</tr></tbody></table>
    <p><b>Narration:</b> ${narration}</p><div class="line signs"><span>Prepared by</span><span>Checked by</span><span>Authorised Signatory</span></div></body></html>`
}

// Writes a bill as a receipt, for rolls of two and three inches.
import { createdText, formatDisplayDate } from '../../toolkit/rules/calendar.ts'
import { widthInCells } from '../../toolkit/rules/drawing.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { plainLines, serialNumLines } from '../../trade/rules/serial-text.ts'
import type { DocType, InvoiceData, PrintedLine, PrintMeta } from './document.ts'
import { COMPOSITION_DECLARATION_TEXT } from './pieces.ts'
import {
  billedBy,
  billQtyText,
  billsFees,
  billUomText,
  dineText,
  isCompositionOrg,
  isCompositionSaleDoc,
  isQtyDashItem,
  orgAddress,
  printOrgGstin,
  resolveWalkinAwareCustomerFields,
  shownFields,
  showsGst,
  sumOf,
  totalQty,
} from './print-meta.ts'
import { clean, cut, type Grid, label, padAfter, padBefore, type Row, sides, wrap } from './slip.ts'
import { addedUp } from './taxes.ts'
import { upiAddress } from './upi.ts'
import { wordsOf } from './words.ts'

/** Returns an amount without commas, for each letter counts on a narrow roll. */
const amount = (value: number | undefined) => (value || 0).toFixed(2)

/** How many letters serial, quantity, rate and amount take; the name gets the rest. */
const [SERIAL, QTY, RATE, AMOUNT] = [2, 4, 7, 8]

const fits = ([serial, , ...figures]: string[]) => [serial, ...figures].every((text, index) => clean(text).length <= [SERIAL, QTY, RATE, AMOUNT][index]!)

function table([serial, name, ...figures]: string[], cols: number) {
  const room = Math.max(cols - SERIAL - QTY - RATE - AMOUNT - 4, 4)
  const item = clean(name)
  let end = cut(item, room).length
  if (end < item.length) {
    const blank = item.lastIndexOf(' ', end)
    if (blank > room / 3) end = blank
  }
  const [qty, rate, sum] = figures.map(clean)
  const line = [
    padAfter(clean(serial), SERIAL),
    padAfter(item.slice(0, end), room),
    padBefore(qty!, QTY),
    padBefore(rate!, RATE),
    padBefore(sum!, AMOUNT),
  ].join(' ')
  return { line, rest: item.slice(end) }
}

function itemLines(cells: string[], { cols, isCompact }: Grid) {
  const [serial, name, qty, rate, sum] = cells
  if (isCompact || !fits(cells)) return [...wrap(`${serial}. ${name}`, cols, { splits: isCompact }), sides(`${qty} x ${rate}`, sum, cols)]
  const { line, rest } = table(cells, cols)
  return [line, ...wrap(rest, cols)]
}

function subLines(line: PrintedLine, data: InvoiceData, meta: PrintMeta) {
  const { hasMrp, hasFree, hasDisc } = shownFields(data, meta)
  const { hsn_code, mrp, free_qty, discPercentage, productDiscount } = line
  return [
    ...serialNumLines(line.serial_num),
    showsGst(data, meta) && hsn_code && `HSN ${hsn_code}${line.uom && !isQtyDashItem(line) ? ` ${billUomText(line)}` : ''}`,
    hasMrp && mrp > 0 && `MRP Rs.${amount(mrp)}`,
    hasFree && free_qty > 0 && `Free Qty ${free_qty}`,
    hasDisc && productDiscount > 0 && `Disc ${discPercentage > 0 ? `${discPercentage}%` : `Rs.${amount(productDiscount)}`}`,
  ].filter((text): text is string => !!text)
}

/** Returns a row in the printer's small letters, which are three quarters as wide. */
const small = (text: string): Row => ({
  cells: [text],
  lines: ({ cols }) => wrap(text, Math.floor((cols * 4) / 3) - 2, { splits: true }).map(line => `  ${line}`),
  small: true,
})

const numbers: Partial<Record<DocType, string>> = { PROFORMA: 'PI No.', OFFLINE_SO: 'SO No.', DC: 'DC No.' }
const long = (text: string): Row => ({ text, isLong: true })
/** Returns a row with a text of which nothing may be cut: a number of 64 letters or a mail address goes on in the next line. */
const whole = (text: string): Row => ({ cells: [text], lines: ({ paragraph }) => wrap(text, paragraph, { splits: true }) })
const rule: Row = { rule: true }

/** Returns the rows of a bill's receipt, from which printer commands and pages are made. */
export function receiptRows(data: InvoiceData, meta: PrintMeta): Row[] {
  const { org } = meta
  const { items, totals, docType, customer } = data
  const center = (text: string): Row[] => (text ? [{ ...whole(text), align: 'center' }] : [])
  const given = (name: string, value?: string | null) => (value ? `${name}: ${value}` : '')
  const name = org.org_name ?? ''
  const gstin = hasGst(org.org_gst) || isCompositionOrg(org) ? printOrgGstin(org) : ''
  const { taxes, tax } = addedUp(data, meta)
  const party = resolveWalkinAwareCustomerFields(data)
  const dine = dineText(data, meta)
  /** The restaurant's table: on a page right below the bill's number, in a printer's own commands below the date. */
  const served = (by: Row['for']): Row[] => (dine ? [{ ...long(dine), bold: true, marks: 'data-nivra-dine', for: by }] : [])
  const total = amount(totals.roundedGrandTotal)
  const saved = (totals.discount || 0) + sumOf(items, 'productDiscount')
  const created = createdText(meta.created_time ?? '')
  const pay = upiAddress(meta.bank, org.org_name, totals.roundedGrandTotal)
  const title = wordsOf(data, meta).title
  const student = billsFees(org) ? [given('Roll No', customer.roll_no), given('Father', customer.father_name), given('Class', customer.class_name)] : []
  const eInvoice = data.irn?.trim() ? [given('IRN', data.irn), given('Ack No', data.ackNo), given('Ack Date', formatDisplayDate(data.ackDate))] : []
  const number = `${numbers[docType!] ?? 'Inv No.'}: ${data.invoiceNo ?? ''}`
  const by = `By: ${billedBy(meta)}`

  return [
    { picture: 'logo' },
    {
      cells: [name],
      align: 'center',
      size: 'large',
      /** The company's name is twice as wide, except a long one on a roll of two inches. In TSPL only a long word is an exception. */
      lines: ({ cols, isCompact, isTspl }) =>
        isCompact && (isTspl ? clean(name).split(' ') : [clean(name)]).some(text => 2 * widthInCells(text) > cols)
          ? wrap(name, cols, { splits: true }).map(line => ({ line, align: 'center', size: 'tall', bold: true }))
          : wrap(name, Math.floor(cols / 2), { splits: true }),
    },
    ...(orgAddress(org) ? [{ ...long(orgAddress(org)), align: 'center' } as Row] : []),
    ...[given('Ph', org.org_phone), given('Email', org.org_email), given('GSTIN', gstin), given('PAN', org.org_pan)].flatMap(center),
    rule,
    {
      cells: [number, by],
      /** On one line only where nothing of the number is cut. */
      lines: ({ cols, isCompact }) =>
        isCompact || widthInCells(clean(`${number} ${by}`)) > cols
          ? [number, by].flatMap(text => wrap(text, cols, { splits: true }))
          : [sides(number, by, cols)],
    },
    ...served('pages'),
    { text: `Date: ${formatDisplayDate(data.invoiceDate)}` },
    ...served('printers'),
    long(`To: ${party.name}`),
    ...[given('GSTIN', customer?.gst_num), ...student].filter(Boolean).map(long),
    ...eInvoice.filter(Boolean).map(whole),
    rule,
    { text: title === 'INVOICE' ? 'SALES INVOICE' : title, align: 'center', bold: true },
    {
      cells: ['Sl', 'Item', 'Qty', 'Rate', 'Amt'],
      kind: 'item',
      bold: true,
      lines: ({ cols, isCompact }) => [isCompact ? sides('Item / Qty x Rate', 'Amt', cols) : table(['Sl', 'Item', 'Qty', 'Rate', 'Amt'], cols).line],
    },
    rule,
    ...items.flatMap((line, index): Row[] => {
      const cells = [String(index + 1), line.prod_name, billQtyText(line), amount(line.prod_price), amount(line.amount)]
      return [{ cells, kind: fits(cells) ? 'item' : 'item two', lines: (grid: Grid) => itemLines(cells, grid) }, ...subLines(line, data, meta).map(small)]
    }),
    rule,
    label(`Total Qty: ${totalQty(items)}`, amount(totals.subtotal)),
    ...(showsGst(data, meta) ? [...taxes.map(([name, sum]) => label(name, amount(sum))), label('Tax', amount(tax))] : []),
    rule,
    label('Grand Total', `Rs.${total}`, { size: 'tall', bold: true }),
    rule,
    ...(totals.amountInWords ? [long(totals.amountInWords)] : []),
    ...termsRows(data.terms_rtf),
    ...(isCompositionSaleDoc(org, data) ? [long(`Declaration:- "${COMPOSITION_DECLARATION_TEXT}"`)] : []),
    ...(totals.spec_note ? [long(`Note: ${totals.spec_note}`)] : []),
    ...(created ? stampRows(created, meta.created_by_name) : []),
    ...(pay ? [...center('Scan & Pay'), { code: pay }, ...center(`Rs.${total}`)] : []),
    ...(saved > 0 ? [savedRow(amount(saved), totals.discountReason)] : []),
    { picture: 'signature' },
    { text: 'THANK YOU, VISIT AGAIN!', align: 'center', bold: 'drawn' },
  ]
}

function termsRows(terms: string): Row[] {
  const lines = plainLines(terms || '')
  return lines.length > 0 ? [{ text: 'Terms & Conditions', align: 'center', bold: 'drawn' }, ...lines.map(long)] : []
}

/** Rows that say who made the bill, and when. Only printers get them: on a page the stamp says it. */
const stampRows = (created: string, by: string | undefined): Row[] => [
  { rule: true, for: 'printers' },
  { cells: [created], lines: () => [`Invoice Created: ${created}`], align: 'center', small: true, for: 'printers' }, // small letters fit every roll
  ...(by ? [{ text: `Created by: ${by}`, align: 'center', small: true, for: 'printers' } as Row] : []),
]

/** A long reason is cut, never the amount. */
function savedRow(sum: string, reason: string): Row {
  const [said, amount] = [`You Saved${reason ? ` - ${reason}` : ''}`, `: Rs.${sum}`]
  return { cells: [said + amount], lines: ({ cols }) => [cut(clean(said), cols - amount.length).trimEnd() + amount] }
}

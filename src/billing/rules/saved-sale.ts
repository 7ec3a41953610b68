// Turns a saved sales bill into the bill that the screen shows and paper prints.
import type { Catalogue } from '../../trade/operations.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { billFromSaved, keptGst } from '../../trade/rules/saved-bill.ts'
import type { SavedInvoice } from '../operations.ts'
import { newSale, noTransport, type Registered, type Transport } from './sales-invoice.ts'
import { quantitiesByProduct } from './stock-plan.ts'

/** Marks the lines so that their prices stay, wherever the guests of a copy sit, if the server doesn't say what the table's area has added to each price. */
function withArea<Bill extends { lines: BillingItem[] }>(bill: Bill, { dine_info, items }: SavedInvoice): Bill {
  if (!dine_info?.table || items.some(({ area_extra }) => area_extra !== undefined)) return bill
  return { ...bill, lines: bill.lines.map(line => ({ ...line, areaPrice: { base: 0, extra: 0 } })) }
}

/**
 * Returns a saved bill as fields of the Sales page. `gone`: the places of lines whose product is no longer sold. Without a catalogue, products have the saved
 * names and rates. `untaxed`: the company charges no GST.
 */
export function saleFromSaved(saved: SavedInvoice, catalogue?: Catalogue, untaxed = false) {
  const chargesGst = keptGst(saved, catalogue?.products ?? [])
  return {
    ...newSale,
    ...withArea(billFromSaved(saved, catalogue, chargesGst === null ? untaxed : !chargesGst), saved),
    chargesGst,
    held: quantitiesByProduct(saved.salesType === 1 ? [] : saved.items), // assets lie in no stock
    estimate: saved.est_stat === 1,
    contact: { name: saved.walkin_name ?? '', phone: saved.walkin_phone ?? '', address: saved.walkin_addr ?? '' },
    transport: savedTransport(saved),
    registered: registeredAs(saved),
    proformaId: saved.existingPerformaId || null,
    byTouch: saved.pos_stat === 1 && saved.salesType !== 1,
    savedTable: saved.table_id || saved.dine_info?.table || null,
  }
}

/** Returns the numbers, dates and PDF addresses of a bill's e-invoice and e-way bill; empty texts where there is none. */
export const registeredAs = (saved: SavedInvoice): Registered => ({
  irn: saved.irn ?? '',
  ackNo: saved.ack_no ?? '',
  ackDate: saved.ack_date ?? '',
  ewbNo: saved.ewb_no ?? '',
  ewbDate: saved.ewb_date ?? '',
  einvoicePdfUrl: saved.einvoice_pdf_url ?? '',
  ewbPdfUrl: saved.ewb_pdf_url ?? '',
})

/** The transport details that were saved with the bill. */
const savedTransport = (bill: SavedInvoice) =>
  Object.fromEntries(Object.entries(noTransport).map(([field, none]) => [field, bill[field as keyof Transport] || none])) as unknown as Transport

// Opens a saved bill: to correct it, or as the pattern of a new one.

import type { SavedBill } from '../../billing/operations.ts'
import { quantities } from '../../billing/rules/stock-plan.ts'
import { must } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { billFromSaved } from '../rules/saved-bill.ts'
import type { Bill } from './bill.ts'

/** The bill that the page's address names. A copy is a new bill: its own number, today's date, paid afresh. */
export async function openAddressed(bill: Bill, address: URLSearchParams) {
  const [edit, duplicate] = ['edit', 'duplicate'].map(field => Number(address.get(field)) || 0)
  const invoiceId = edit || duplicate
  if (!invoiceId) return
  const saved = await must('getInvoiceById', { invoiceId }).catch((error: Error) => error)
  if (saved instanceof Error) return ui.alert('Bill Not Opened', saved.message, 'error')
  if (!saved) return ui.alert('Bill Not Found', 'This bill no longer exists.', 'error')
  await fillBill(bill, saved, { copied: !edit })
  focusQuietly(the('#productSearch')) // what is typed now must not replace the customer
}

export async function fillBill(bill: Bill, saved: SavedBill, { copied = false } = {}) {
  const { lines, gone, party, inclusive, estimate, salesType, savedId, savedDate, number, date, ...typed } = billFromSaved(
    saved,
    bill.catalogue,
    !bill.facts.taxed,
  )
  bill.change({ inclusive, estimate, salesType, ...(!copied && { savedId, savedDate, number, date }) })
  if (party) await bill.setParty(party)
  const notSold = copied ? gone : []
  bill.change({ ...typed, lines: lines.filter((_line, place) => !notSold.includes(place)), held: copied ? new Map() : quantities(saved.items) })
  if (notSold.length > 0) {
    await ui.alert('Left Out', `These products are no longer sold: ${notSold.map(place => lines[place]!.prod_name).join(', ')}.`, 'info')
  }
}

// Opens a saved bill: to correct it, or as the pattern of a new one.

import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { SavedBill } from '../operations.ts'
import type { Bill } from './bill.ts'

/** The bill that the page's address names. A copy is a new bill: its own number, today's date, paid afresh. */
export async function openAddressed(bill: Bill, address: URLSearchParams) {
  const [edit, duplicate] = ['edit', 'duplicate'].map(field => Number(address.get(field)) || 0)
  const invoiceId = edit || duplicate
  if (!invoiceId) return
  const { document } = bill.side.words
  const saved = await bill.side.read(invoiceId).catch((error: Error) => error)
  if (saved instanceof Error) return ui.alert(`${document} Not Opened`, saved.message, 'error')
  if (!saved) return ui.alert(`${document} Not Found`, `This ${document.toLowerCase()} no longer exists.`, 'error')
  await fillBill(bill, saved, { copied: !edit })
  focusQuietly(the('#productSearch')) // what is typed now must not replace the customer
}

export async function fillBill(bill: Bill, saved: SavedBill, { copied = false } = {}) {
  const { lines, gone, party, savedId, savedDate, number, date, held, ...content } = bill.side.fromSaved(saved, bill)
  bill.change({ ...content, ...(!copied && { savedId, savedDate, number, date }) })
  if (party) await bill.setParty(party)
  const notSold = copied ? gone : []
  bill.change({ ...content, lines: lines.filter((_line, place) => !notSold.includes(place)), held: copied ? new Map() : held })
  if (notSold.length > 0) {
    await ui.alert('Left Out', `These products are no longer sold: ${notSold.map(place => lines[place]!.prod_name).join(', ')}.`, 'info')
  }
}

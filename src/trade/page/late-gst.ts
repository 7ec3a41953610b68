// A document that was saved without GST, as before the seller had a GSTIN, gets GST only when the user wants that.
import { ui } from '../../toolkit/page/ui.ts'
import { withFigures } from '../rules/line.ts'
import type { Bill } from './bill.ts'

/** Asks, when a saved bill without GST is first saved again, whether to add the GST that a new one would have. Call this once the bill is on the page. */
export function askForGst(bill: Bill) {
  if (bill.now.chargesGst !== false) return
  const isNowTaxed = () => bill.pricing().untaxed && !bill.side.pricing({ ...bill.now, chargesGst: null }, bill.facts).untaxed
  let isAsked = false
  bill.wanted.on(async isWanted => {
    if (!isWanted || isAsked || !isNowTaxed()) return
    const document = bill.side.words.document.toLowerCase()
    const text = `This ${document} was saved without GST. Today it would have GST.`
    const answer = await ui.choose({ title: 'Add GST?', text, yes: 'Keep Without GST', other: 'Add GST', no: 'Cancel' })
    isAsked = answer !== undefined
    if (answer !== 'other') return isAsked
    const rates = new Map(bill.catalogue.products.map(({ id, cgst, sgst }) => [id, { cgst, sgst }]))
    bill.change({ chargesGst: null })
    bill.change({ lines: bill.now.lines.map(line => withFigures({ ...line, ...(!line.block_id && rates.get(line.id)) }, bill.pricing())) })
  })
}

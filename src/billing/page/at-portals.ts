// The questions before a document with an e-way bill or e-invoice is deleted or corrected: the tax portals don't learn of either.
import { ui } from '../../toolkit/page/ui.ts'
import { type AtPortals, cancelsUntil, heldAtPortals } from '../rules/at-portals.ts'

/** The document that is to be deleted. */
interface Deleted {
  /** What messages call it. */
  called: 'bill' | 'purchase'
  /** The document's page has a button that cancels its e-way bill. */
  canCancelEway: boolean
  /** Opens its page. */
  open: () => unknown
}

/**
 * Returns a sentence that says what the tax portals keep of a document. Show it in the question whether to delete the document. Empty when they keep nothing.
 * If the e-way bill can still be cancelled, the user is asked about that first. Undefined when the user keeps the document for now.
 */
export async function leftAtPortals(held: AtPortals, { called, canCancelEway, open }: Deleted) {
  const until = canCancelEway && cancelsUntil(held, new Date())
  if (until) {
    const text = `The portal cancels e-way bill ${held.ewbNo} until ${until}. Do that first, on the ${called}: once the ${called} is deleted, no page leads there.`
    const way = await ui.choose({ title: 'Cancel its e-way bill first', text, yes: `Open the ${called}`, other: 'Delete it anyway', no: 'Keep it' })
    if (way === 'yes') open()
    if (way !== 'other') return
  }
  const rest = heldAtPortals(held)
  return rest ? ` The tax portal goes on holding its ${rest}.` : ''
}

/**
 * Asks whether to save a correction, because the tax portals keep the old e-way bill or e-invoice. True when the user agrees. True without a question when the
 * portals have neither.
 */
export async function savesBesidePortals(held: AtPortals) {
  const kept = heldAtPortals(held)
  const text = `The tax portal keeps its ${kept} as it is: this correction doesn’t get there.`
  return !kept || ui.ask({ title: 'Save this correction?', text, yes: 'Save', no: 'Cancel', icon: 'warning' })
}

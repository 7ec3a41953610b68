// Asked before a document is deleted or corrected that the tax portals have, too: they hear of neither.
import { ui } from '../../toolkit/page/ui.ts'
import { cancelsUntil, type Held, heldAtPortals } from '../rules/at-portals.ts'

interface Deleted {
  called: 'bill' | 'purchase'
  /** Its page shows the button that cancels an e-way bill. */
  cancels: boolean
  open: () => unknown
}

/** What the question about the deletion adds; nothing when the document stays for now. */
export async function leftAtPortals(held: Held, { called, cancels, open }: Deleted) {
  const until = cancels && cancelsUntil(held, new Date())
  if (until) {
    const text = `The portal cancels e-way bill ${held.ewbNo} until ${until}. Do that first, on the ${called}: once the ${called} is deleted, no page leads there.`
    const way = await ui.choose({ title: 'Cancel its e-way bill first', text, yes: `Open the ${called}`, other: 'Delete it anyway', no: 'Keep it' })
    if (way === 'yes') open()
    if (way !== 'other') return
  }
  const rest = heldAtPortals(held)
  return rest ? ` The tax portal goes on holding its ${rest}.` : ''
}

/** Whether a correction is saved all the same. */
export async function savesBesidePortals(held: Held) {
  const kept = heldAtPortals(held)
  const text = `The tax portal keeps its ${kept} as it is: this correction doesn’t get there.`
  return !kept || ui.ask({ title: 'Save this correction?', text, yes: 'Save', no: 'Cancel', icon: 'warning' })
}

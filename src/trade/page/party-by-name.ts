import type { Party } from '../../masters/operations.ts'
import { the } from '../../toolkit/page/dom.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import type { Bill } from './bill.ts'

/**
 * Lets an order have its party only while the search box shows the party's name: with another text there, nothing can be added or saved. The order's taxes stay
 * meanwhile.
 */
export function needPartysName(bill: Pick<Bill, 'now' | 'change' | 'partyChanged'>) {
  const box = the<HTMLInputElement>('#customerSearch')
  let chosen: Party | undefined
  /** The name as the box shows it: old databases have names with a line break, which no box keeps. */
  let shown = ''
  bill.partyChanged.on(party => {
    chosen = party
    shown = box.value
  })
  function check() {
    if (!chosen) return
    const party = box.value === shown ? chosen : { ...chosen, id: 0 }
    if (party.id !== bill.now.party?.id) bill.change({ party })
  }
  // On the way to another box, and after a scan, the name comes back.
  for (const when of ['input', 'blur', 'change']) box.addEventListener(when, check)
  atEnd(() => chosen && bill.change({ party: chosen })) // the page may be drawn anew with this order, and with the text that was typed
}

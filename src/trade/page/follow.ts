import { the } from '../../toolkit/page/dom.ts'
import { removeFault } from '../../toolkit/page/incomplete.ts'
import type { BillState } from '../rules/bill-state.ts'
import type { Bill } from './bill.ts'

interface Followed<Own> {
  /** Returns the text for the box. */
  read: (now: BillState & Own) => string
  /** What typing into the box changes; a box without it only shows. */
  type?: (typed: string) => Partial<BillState & Own>
}

/**
 * Shows a field of the bill in the box `selector`, also after it changes. `read`: turns the bill's state into the box's text. `type`: turns typed text into
 * changes of the bill. Without `type`, the user can't type there.
 */
export function follow<Own extends object>(bill: Bill<Own>, selector: string, { read, type }: Followed<Own>) {
  const box = the<HTMLInputElement>(selector)
  let typing = false
  /** The box's text as the bill or the user has last written it. The bill's own text may have line breaks, which a box leaves out. */
  let known = ''
  function show() {
    box.value = read(bill.now)
    known = box.value
  }
  show()
  bill.whenChanged((now, before) => {
    if (typing || read(now) === read(before)) return
    show()
    removeFault(box) // it was about what the user had typed
  })
  if (!type) return
  box.addEventListener('input', () => {
    known = box.value
    typing = true
    bill.change(type(box.value))
    typing = false
  })
  box.addEventListener('change', show) // shows how it was understood
  // An add-on may write into the box without an event: what it shows is saved.
  bill.late.on(() => void (box.value !== known && bill.change(type(box.value))))
}

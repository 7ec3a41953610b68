// What is known of the bill on the screen, as it changes. From the save to the end of the payment its figures are fixed: page, print and accounts show what is
// saved.
import type { BillState } from './bill-state.ts'
import type { BillingItem } from './line.ts'
import { lineTracks } from './lines.ts'

const figures = ['party', 'customerType', 'lines', 'date', 'inclusive', 'salesType', 'overallDiscount']
/** Splits changes in two: fields that the bill's amounts depend on, such as lines and date, and all others, such as the note. */
function figuresApart(changes: Partial<BillState>): [figures: Partial<BillState>, others: Partial<BillState>] {
  const pick = (isFigure: boolean) => Object.fromEntries(Object.entries(changes).filter(([field]) => figures.includes(field) === isFigure))
  return [pick(true), pick(false)]
}

/** Returns an object that holds a bill's state. `now`: the state. `change` changes fields. After `fix`, changes of the bill's figures wait until `free`. */
export function changingState<State extends BillState>(first: State, isClosed: () => boolean) {
  let now = first
  /** The changes of figures that came while they were fixed; undefined while they aren't. */
  let missed: Partial<BillState> | undefined
  const tracks = lineTracks()
  const subscribers: ((now: State, before: State) => void)[] = []
  const isFixed = () => missed !== undefined || isClosed()

  function put(changes: Partial<BillState>) {
    const before = now
    now = { ...now, ...changes }
    tracks.changed(before.lines, now.lines)
    for (const tell of subscribers) tell(now, before)
  }
  /** Changes some fields. While the figures are fixed, their changes wait for `free`; once the bill `isClosed`, they are dropped. */
  function change(changes: Partial<BillState>) {
    if (!isFixed()) return put(changes)
    const [figures, others] = figuresApart(changes)
    if (missed) Object.assign(missed, figures)
    if (Object.keys(figures).length === 0 || Object.keys(others).length > 0) put(others)
  }

  return {
    get now() {
      return now
    },
    isFixed,
    change,
    /** Changes fields at once, even while the figures are fixed. */
    put,
    whenChanged: (tell: (now: State, before: State) => void) => void subscribers.push(tell),
    /** Returns the present place of a line; -1 when it is gone. */
    placeOf: (line: BillingItem) => tracks.placeOf(now.lines, line),
    fix: () => void (missed = {}),
    /** Ends `fix`. Changes that have waited are made now, or dropped when the bill was saved. */
    free(isSaved: boolean) {
      const changes = missed ?? {}
      missed = undefined
      if (!isSaved && Object.keys(changes).length > 0) change(changes)
    },
  }
}

// What the kitchen gets: what to cook, for whom, and what changed about it.
import { clean, cut, type Grid, left, type Row, right, type Style, wrap } from './slip.ts'

export interface KotRequest {
  /** Of the ticket; "SHIFT" and "CANCEL" when a table moves or gives something back. */
  kotNo: number | string
  heading?: string
  notes?: string[]
  /** The table or the room, and who sits there. */
  customerName: string
  items: { name: string; qty: number | string }[]
  /** Where the user chose one. */
  printerName?: string
}

const QTY = 6

/** Quantities stand under each other, names go on below themselves. */
function dish(name: string, qty: unknown, { cols }: Grid) {
  const room = Math.max(8, cols - QTY - 1)
  const [first = '', ...rest] = wrap(name, room)
  return [`${left(first, room)} ${right(cut(clean(qty), QTY), QTY)}`, ...rest]
}

/** `stamp` says when it was ordered, and by whom. */
export function kotRows({ kotNo, heading, notes = [], customerName, items }: KotRequest, stamp = ''): Row[] {
  const rule: Row = { rule: true }
  const columns = (name: string, qty: unknown, style: Style & { kind: 'dish' | 'dish head' }): Row => ({
    cells: [name, String(qty)],
    ...style,
    lines: grid => dish(name, qty, grid),
  })
  return [
    { text: heading || `KOT #${kotNo}`, align: 'center', size: 'large', bold: true },
    rule,
    ...notes.map((text): Row => ({ text, bold: true })),
    { text: `Customer: ${customerName || '-'}`, bold: true },
    rule,
    columns('Item', 'Qty', { kind: 'dish head' }),
    rule,
    ...items.map(({ name, qty }) => columns(name, qty, { kind: 'dish', bold: true })),
    rule,
    ...(stamp ? [{ text: stamp, for: 'printers' } as Row] : []),
  ]
}

/** What a ticket that didn't come out is called, and what is said of it. */
export function unprinted({ kotNo, heading }: Pick<KotRequest, 'kotNo' | 'heading'>, why = '') {
  const because = why && ` (${why})`
  if (heading === 'KOT CANCEL') return { title: 'KOT Cancel not printed', text: `The KOT Cancel could not be printed${because}. Please tell the kitchen.` }
  if (heading) return { title: `${heading} not printed`, text: `The ticket could not be printed${because}. Please tell the kitchen.` }
  return { title: 'KOT not printed', text: `KOT #${kotNo} could not be printed${because}. The draft is still saved.` }
}

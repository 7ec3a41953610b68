// Writes the tickets that tell the kitchen what to cook, for whom, and what has changed.
import { clean, cut, type Grid, padAfter, padBefore, type Row, type Style, wrap } from './slip.ts'

export interface KotRequest {
  /** The ticket's number; "SHIFT" when guests change their table, "CANCEL" when they give something back. */
  kotNo: number | string
  heading?: string
  notes?: string[]
  /** The table or the room, and who sits there. */
  customerName: string
  items: { name: string; qty: number | string }[]
  /** The printer, if the user chose one. */
  printerName?: string
}

const QTY = 6

/** Returns the lines of a dish. The quantities are aligned, and a long name goes on in the next line. */
function dish(name: string, qty: unknown, { cols }: Grid) {
  const room = Math.max(8, cols - QTY - 1)
  const [first = '', ...rest] = wrap(name, room)
  return [`${padAfter(first, room)} ${padBefore(cut(clean(qty), QTY), QTY)}`, ...rest]
}

/**
 * Returns the rows of a kitchen ticket. A `heading` replaces the ticket's number. `stamp`: the last row, which says who ordered and when. Only printers get
 * this row: pages have their own stamp.
 */
export function kotRows({ kotNo, heading, notes, customerName, items }: KotRequest, stamp = ''): Row[] {
  const rule: Row = { rule: true }
  const columns = (name: string, qty: unknown, style: Style & { kind: 'dish' | 'dish head' }): Row => ({
    cells: [name, String(qty)],
    ...style,
    lines: grid => dish(name, qty, grid),
  })
  const bold = (text: string): Row => ({
    cells: [text],
    lines({ cols }) {
      const lines = wrap(text, cols)
      return lines.length > 0 ? lines : [''] // an empty note sets others apart
    },
    bold: true,
  })
  return [
    { text: heading || `KOT #${kotNo}`, align: 'center', size: 'large', bold: true },
    { ...rule, for: 'printers' },
    ...(notes ?? []).map(bold), // an add-on may send null for what it lacks
    { ...rule, for: 'pages' },
    bold(`Customer: ${customerName || '-'}`),
    rule,
    columns('Item', 'Qty', { kind: 'dish head' }),
    rule,
    ...items.map(({ name, qty }) => columns(name ?? '', qty ?? '', { kind: 'dish', bold: true })),
    rule,
    ...(stamp ? [{ text: stamp, for: 'printers' } as Row] : []),
  ]
}

/** Returns the `title` and `text` of the message that a kitchen ticket wasn't printed. `why` is the reason, if there is one to show. */
export function unprinted({ kotNo, heading }: Pick<KotRequest, 'kotNo' | 'heading'>, why = '') {
  const because = why && ` (${why})`
  if (heading === 'KOT CANCEL') return { title: 'KOT Cancel not printed', text: `The KOT Cancel could not be printed${because}. Please tell the kitchen.` }
  if (heading) return { title: `${heading} not printed`, text: `The ticket could not be printed${because}. Please tell the kitchen.` }
  return { title: 'KOT not printed', text: `KOT #${kotNo} could not be printed${because}. The draft is still saved.` }
}

// Where the lines of a document stand, and which of them a product joins.
import type { BillingItem } from './line.ts'
import { rateGroup } from './trade-math.ts'

/** As they were added, the newest on top, or also those of one GST rate together. */
export type LineOrder = 'added' | 'newest' | 'rate'

/** The lines' places in the list, in the order in which they show. */
export function shownOrder(lines: readonly BillingItem[], order: LineOrder): number[] {
  const places = [...lines.keys()]
  if (order === 'added') return places
  places.reverse()
  if (order === 'newest') return places
  const rates = new Set(places.map(place => rateGroup(lines[place]!)))
  return [...rates].flatMap(rate => places.filter(place => rateGroup(lines[place]!) === rate))
}

/**
 * What becomes of a product that stands on the document already: it joins the line of its batch, such a line only while nothing more is known of it,
 * any line of the product, or is refused.
 */
export type Joins = 'batch' | 'plain' | 'product' | 'refused'

/** Asset parts and lines with serial numbers are complete. */
const isPlain = ({ serial_num, part }: BillingItem) => !serial_num && part !== 1

/** The line that holds the product; -1 when there is none. */
export const lineOf = (lines: readonly BillingItem[], { id, batchId, block_id }: { id: number; batchId: number | null; block_id?: number }, joins: Joins) =>
  lines.findIndex(
    line =>
      line.id === id &&
      line.block_id === block_id &&
      (joins === 'product' || joins === 'refused' || line.batch_id === batchId) &&
      (joins !== 'plain' || isPlain(line)),
  )

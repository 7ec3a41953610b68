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

/** A line is another record after each change. This knows which one it has become. */
export function lineTracks() {
  const became = new WeakMap<BillingItem, BillingItem>()
  return {
    /** To be told of every change. The lines that it put in place of others are the same ones, in their order. */
    changed(before: readonly BillingItem[], now: readonly BillingItem[]) {
      if (before === now) return
      const [there, here] = [new Set(before), new Set(now)]
      const gone = before.filter(line => !here.has(line))
      const come = now.filter(line => !there.has(line))
      const isSame = gone.length === come.length && gone.every(({ id }, place) => id === come[place]!.id)
      for (const [place, line] of gone.entries()) {
        if (isSame) became.set(line, come[place]!)
        else became.delete(line)
      }
    },
    /** -1: it is gone. */
    placeOf(lines: readonly BillingItem[], line: BillingItem) {
      let same: BillingItem | undefined = line
      while (same && !lines.includes(same)) same = became.get(same)
      return same ? lines.indexOf(same) : -1
    },
  }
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

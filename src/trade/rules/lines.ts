// In which order the lines of a document show, and which of them a product joins.
import type { BillingItem } from './line.ts'
import { rateGroup } from './trade-math.ts'

/** `added`: as they were added; `newest`: the newest on top; `rate`: also those of one GST rate together. */
export type LineOrder = 'added' | 'newest' | 'rate'

/** Returns the places of the lines in the order in which the page shows them. */
export function shownOrder(lines: readonly BillingItem[], order: LineOrder): number[] {
  const places = [...lines.keys()]
  if (order === 'added') return places
  places.reverse()
  if (order === 'newest') return places
  const rates = new Set(places.map(place => rateGroup(lines[place]!)))
  return [...rates].flatMap(rate => places.filter(place => rateGroup(lines[place]!) === rate))
}

/** Remembers how lines change. `placeOf` then finds the present place of an earlier line. Call `changed` at every change. */
export function lineTracks() {
  const became = new WeakMap<BillingItem, BillingItem>()
  return {
    /** Notes which lines have become which. When as many lines of the same products have come as have gone, they are the same lines, in their order. */
    changed(before: readonly BillingItem[], now: readonly BillingItem[]) {
      if (before === now) return
      const [there, here] = [new Set(before), new Set(now)]
      const gone = before.filter(line => !here.has(line))
      const come = now.filter(line => !there.has(line))
      const isSame = gone.length === come.length && gone.every(({ id }, place) => id === come[place]!.id)
      for (const line of come) became.delete(line) // a line that was gone and is back stands for itself again
      for (const [place, line] of gone.entries()) {
        if (isSame) became.set(line, come[place]!)
        else became.delete(line)
      }
    },
    /** Returns the place of an earlier line among the present `lines`; -1 when it is gone. */
    placeOf(lines: readonly BillingItem[], line: BillingItem) {
      let same: BillingItem | undefined = line
      while (same && !lines.includes(same)) same = became.get(same)
      return same ? lines.indexOf(same) : -1
    },
  }
}

/**
 * What happens when a product is added that the document already has. `batch`: it joins the line of its batch; `plain`: that line, unless it has serial numbers
 * or is a part of an asset; `product`: any line of the product; `refused`: it isn't added.
 */
export type Joins = 'batch' | 'plain' | 'product' | 'refused'

/** Asset parts and lines with serial numbers are complete. */
const isPlain = ({ serial_num, part }: BillingItem) => !serial_num && part !== 1

/** Returns the place of the line that already has this product, or -1. `joins`: which lines count. With "batch", only a line of the same batch does. */
export const lineOf = (lines: readonly BillingItem[], { id, batchId, block_id }: { id: number; batchId: number | null; block_id?: number }, joins: Joins) =>
  lines.findIndex(
    line =>
      line.id === id &&
      line.block_id === block_id &&
      (joins === 'product' || joins === 'refused' || line.batch_id === batchId) &&
      (joins !== 'plain' || isPlain(line)),
  )

// A printer's page as texts and bars, each at its place. The hidden page draws it as dots (`page/dots.ts`).

/** A filled rectangle. */
export interface Bar {
  x: number
  y: number
  w: number
  h: number
}

/** A line of text, laid out for letters of equal width, with blanks between its columns. */
export interface TextLine {
  /** The corner of the first letter's cell. */
  x: number
  y: number
  cellW: number
  cellH: number
  text: string
  weight: number
  /** The middle of the line, when it is centred. */
  cx?: number
  /** How wide a centred line may be, where something stands beside it. */
  room?: number
}

/** A page with its sizes in dots. */
export interface Drawing {
  width: number
  height: number
  items: (Bar | TextLine)[]
  /** The left edge and the width of the printable part. */
  left: number
  usable: number
}

const foreign = /(?!\p{Script=Latin})\p{L}/u
/** True for a text with letters of another script than Latin: printers have none of these in their own fonts. */
export const isForeign = (text: string) => foreign.test(text)

/** How many dots above a Latin line the marks of other scripts need, and below it. */
const [HEADROOM, FOOTROOM] = [6, 8]
/** How many more dots a text needs above its line. None when the line `before` has the same letters: there is room below that. */
export const headroom = (text = '', before = '') => (isForeign(text) && !isForeign(before) ? HEADROOM : 0)
/** How many more dots a text needs below its line. */
export const footroom = (text: string) => (isForeign(text) ? FOOTROOM : 0)

/** Returns how many cells of equal width a text takes. A letter of another script than Latin takes two cells. Marks above or below it take none. */
export function widthInCells(text: string) {
  if (!isForeign(text)) return text.length
  let cells = 0
  for (const letter of text) cells += foreign.test(letter) ? 2 : /[\p{M}\p{Cf}]/u.test(letter) ? 0 : 1
  return cells
}

// A printer's page as texts and bars at their places, to be drawn as dots.

/** A filled rectangle. */
export interface Bar {
  x: number
  y: number
  w: number
  h: number
}

/** A line as it was laid out for letters of one width, its columns padded with blanks. */
export interface TextLine {
  /** Of its first letter's cell. */
  x: number
  y: number
  cellW: number
  cellH: number
  text: string
  weight: number
  /** What it is centred on. */
  cx?: number
}

/** In dots. */
export interface Drawing {
  width: number
  height: number
  items: (Bar | TextLine)[]
  /** Where the printable part begins, and how wide it is. */
  left: number
  usable: number
}

const foreign = /(?!\p{Script=Latin})\p{L}/u
/** Has letters of a script other than Latin: printers have none of them in their own fonts. */
export const isForeign = (text: string) => foreign.test(text)

/** Their marks stand so many dots above a line of Latin letters, and below it. */
export const HEADROOM = 6
const FOOTROOM = 8
export const footroom = (text: string) => (isForeign(text) ? FOOTROOM : 0)

/** How many letters of one width a text takes. Those of other scripts are wider, and their marks stand above or below them. */
export function cellsOf(text: string) {
  if (!isForeign(text)) return text.length
  let cells = 0
  for (const letter of text) cells += foreign.test(letter) ? 2 : /[\p{M}\p{Cf}]/u.test(letter) ? 0 : 1
  return cells
}

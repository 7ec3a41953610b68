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

// Finds where an upright page can be cut: between two rows of text, near its middle. Lines of a table may cross the cut.
import type { PdfPage } from './half-page.ts'

const [CUT_SEARCH, CUT_MARGIN, STEP] = [0.2, 1.5, 0.5]

type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number]
const identity: Matrix = [1, 0, 0, 1, 0, 0]
const times = ([a, b, c, d, e, f]: Matrix, [A, B, C, D, E, F]: Matrix): Matrix => [
  a * A + b * C,
  a * B + b * D,
  c * A + d * C,
  c * B + d * D,
  e * A + f * C + E,
  e * B + f * D + F,
]
const heightOf = (x: number, y: number, [, b, , d, , f]: Matrix) => b * x + d * y + f

/** The lower and upper edge of a text or picture. */
type Band = [low: number, high: number]

const token = /<<|>>|<[0-9A-Fa-f\s]*>|\((?:\\.|[^()\\])*\)|[[\]]|\/[^\s()<>[\]{}/%]*|%[^\r\n]*|([+-]?(?:\d+\.?\d*|\.\d+))|([A-Za-z'"*][A-Za-z0-9'"*]*)/gs

/**
 * Returns the lower and upper edge of each text and picture on a PDF's page, in points. Pictures as large as a background are left out. `content`: the page's
 * drawing commands.
 */
export function contentBands(content: string, pageHeight: number) {
  const bands: Band[] = []
  const saved: Matrix[] = []
  let page = identity
  let [text, line] = [identity, identity]
  let [size, leading, depth] = [0, 0, 0]
  let numbers: number[] = []

  const band = (points: [x: number, y: number][], matrix: Matrix) => {
    const heights = points.map(([x, y]) => heightOf(x, y, matrix))
    return [Math.min(...heights), Math.max(...heights)] as Band
  }
  function show() {
    if (size > 0)
      bands.push(
        band(
          [
            [0, -0.25 * size],
            [0, 0.95 * size],
          ],
          times(text, page),
        ),
      )
  }
  function moveBy(x: number, y: number) {
    text = line = times([1, 0, 0, 1, x, y], line)
  }
  const last = (count: number) => (numbers.length >= count ? numbers.slice(-count) : undefined)
  const operators: Record<string, () => void> = {
    q: () => saved.push(page),
    Q: () => (page = saved.pop() ?? page),
    cm() {
      const matrix = last(6)
      if (matrix) page = times(matrix as Matrix, page)
    },
    BT: () => (text = line = identity),
    Tf: () => (size = Math.abs(numbers.at(-1) ?? 0)),
    TL: () => (leading = numbers.at(-1) ?? 0),
    Tm() {
      const matrix = last(6)
      if (matrix) text = line = matrix as Matrix
    },
    Td() {
      const [x, y] = last(2) ?? []
      if (x !== undefined) moveBy(x, y!)
    },
    TD() {
      const [, y] = last(2) ?? []
      if (y !== undefined) leading = -y
      operators.Td!()
    },
    'T*': () => moveBy(0, -leading),
    "'"() {
      moveBy(0, -leading)
      show()
    },
    '"'() {
      moveBy(0, -leading)
      show()
    },
    Tj: show,
    TJ: show,
    Do() {
      const picture = band(
        [
          [0, 0],
          [0, 1],
          [1, 0],
          [1, 1],
        ],
        page,
      )
      if (picture[1] - picture[0] < 0.4 * pageHeight) bands.push(picture) // a background blocks nothing
    },
  }
  for (const [whole, number, operator] of content.matchAll(token)) {
    if (whole === '<<') depth++
    else if (whole === '>>') depth = Math.max(depth - 1, 0)
    else if (depth > 0) continue
    else if (number) numbers.push(Number(number))
    else if (operator) {
      if (Object.hasOwn(operators, operator)) operators[operator]!()
      numbers = []
    }
  }
  return bands
}

/** Returns the height at which to cut a page between two rows of text, in points. Without `content`, the page's drawing commands, the cut is in the middle. */
export function findCutY({ box: [, y0, , y1] }: PdfPage, content = '') {
  const height = y1 - y0
  const middle = y0 + height / 2
  const bands = contentBands(content, height)
  const isBlocked = (y: number) => bands.some(([low, high]) => low - CUT_MARGIN < y && y < high + CUT_MARGIN)
  const range = CUT_SEARCH * height
  for (let distance = 0; distance <= range; distance += STEP)
    for (const y of [middle - distance, middle + distance]) {
      if (isBlocked(y)) continue
      let [low, high] = [y, y]
      while (low - STEP > middle - range && !isBlocked(low - STEP)) low -= STEP
      while (high + STEP < middle + range && !isBlocked(high + STEP)) high += STEP
      return (low + high) / 2
    }
  return middle
}

/** True when all texts and pictures of a page lie above the cut. False for a page without any: its commands may not have been understood. */
export function endsAbove(cut: number, content = '') {
  const bands = contentBands(content, Number.POSITIVE_INFINITY)
  return bands.length > 0 && bands.every(([low]) => low >= cut)
}

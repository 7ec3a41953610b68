// The texts of a poster with a QR code: how they are broken into lines, and the names of the files.

/** What is drawn on a poster. Pictures are data URLs. An empty text counts as missing. */
export interface QrPosterInput {
  qrDataUrl?: string | null
  orgLogo?: string | null
  /** Nivra's logo, with a transparent background. */
  nivraLogo?: string | null
  orgName?: string | null
  tagline?: string | null
  pillText?: string | null
  /** The address in the code. */
  url?: string | null
}

/** Returns the width of a text as it will be drawn. */
type Measure = (text: string) => number

/** Breaks a text between words into lines that fit the width. Returns at most `most` lines. If text is left over, the last line ends in "…". */
export function wrapLines(text: string, width: number, most: number, measure: Measure) {
  const lines: string[] = []
  let line = ''
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const longer = line ? `${line} ${word}` : word
    if (line && measure(longer) > width) {
      lines.push(line)
      line = word
    } else line = longer
  }
  if (line) lines.push(line)
  if (lines.length <= most) return lines
  const kept = lines.slice(0, most)
  const last = [...kept.pop()!]
  while (last.length > 0 && measure(`${last.join('')}…`) > width) last.pop()
  return [...kept, `${last.join('')}…`]
}

/** Breaks an address into lines at any letter, for it has no blanks. */
function wrapChars(text: string, width: number, measure: Measure) {
  const lines: string[] = []
  let line = ''
  for (const char of text) {
    if (line && measure(line + char) > width) {
      lines.push(line)
      line = char
    } else line += char
  }
  return line ? [...lines, line] : lines
}

/**
 * Fits an address below a poster's QR code. Returns the `size` of the letters, and up to three `lines`, each with its position `y` from the top. `top`: where
 * the first line should be. `foot`: where the last line must end. `measureAt(size)`: must return the function that measures texts of this size.
 */
export function placeAddress(url: string, top: number, foot: number, width: number, measureAt: (size: number) => Measure) {
  for (let size = 22; ; size--) {
    const lines = wrapChars(url, width, measureAt(size)).slice(0, 3)
    const step = (size * 30) / 22
    const first = Math.min(top, foot - 14 - (lines.length - 1) * step)
    if (first - size >= top - 38 || size === 10) return { size, lines: lines.map((text, place) => ({ text, y: first + place * step })) }
  }
}

const plain = (text: string, otherwise: string) => text.replace(/[^a-z0-9]+/gi, '_').replace(/^_|_$/g, '') || otherwise
/** Returns the name of the poster's file: "Blue Lotus" → "Blue_Lotus_order_qr.png". */
export const storePosterName = (orgName = '') => `${plain(orgName, 'store')}_order_qr.png`

interface Placed {
  area: string
  table_name: string
}
/** Returns the name of the poster's file: "Main_Hall_T4_qr.png". */
export const tablePosterName = ({ area, table_name }: Placed) => `${plain(`${area}_${table_name}`, 'table')}_qr.png`
/** Returns a file name for each table's poster. Where two names are the same, the second gets a number: "Main_Hall_T4_2_qr.png". */
export function tablePosterNames(tables: readonly Placed[]) {
  const taken = new Set<string>()
  return tables.map(table => {
    const name = tablePosterName(table)
    let free = name
    for (let number = 2; taken.has(free.toLowerCase()); number++) free = name.replace(/_qr\.png$/, `_${number}_qr.png`)
    taken.add(free.toLowerCase())
    return free
  })
}

// Posters with the code that guests order by: what is on one, how its texts are broken into lines, and what its file is called.

/** What a poster is drawn from; pictures are data URLs. An empty text is a missing one. */
export interface QrPosterInput {
  qrDataUrl?: string | null
  orgLogo?: string | null
  /** The product's, without a ground. */
  nivraLogo?: string | null
  orgName?: string | null
  tagline?: string | null
  pillText?: string | null
  /** What the code says. */
  url?: string | null
}

/** How wide a text is as it will be drawn. */
type Measure = (text: string) => number

/** At most so many lines of whole words; the last one ends in "…" where there were more. */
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

/** An address has no blanks to break it at. */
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

/** The address below the code, in letters so small that its lines stand clear of the code and of the line at the foot. */
export function placeAddress(url: string, top: number, foot: number, width: number, measured: (size: number) => Measure) {
  for (let size = 22; ; size--) {
    const lines = wrapChars(url, width, measured(size)).slice(0, 3)
    const step = (size * 30) / 22
    const first = Math.min(top, foot - 14 - (lines.length - 1) * step)
    if (first - size >= top - 38 || size === 10) return { size, lines: lines.map((line, place) => ({ line, y: first + place * step })) }
  }
}

const plain = (text: string, otherwise: string) => text.replace(/[^a-z0-9]+/gi, '_').replace(/^_|_$/g, '') || otherwise
export const storePosterName = (orgName = '') => `${plain(orgName, 'store')}_order_qr.png`

interface Placed {
  area: string
  table_name: string
}
export const tablePosterName = ({ area, table_name }: Placed) => `${plain(`${area}_${table_name}`, 'table')}_qr.png`
/** For a folder: names that come out the same, also but for their case, are numbered. */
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

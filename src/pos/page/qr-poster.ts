// Draws the poster with the QR code that guests scan, 1080 × 1560 pixels. The place of a missing image stays empty.
import { publish } from '../../toolkit/page/publish.ts'
import { monogram } from '../../toolkit/rules/names.ts'
import { placeAddress, type QrPosterInput, wrapLines } from '../rules/qr-poster.ts'
import './online-order-qr.css'

const face = 'Poppins, "Segoe UI", Arial, sans-serif'
const [WIDTH, HEIGHT, MIDDLE] = [1080, 1560, 540]
const accent = ['#34d3b4', '#2563eb'] as const
const edge = '#e2e8f0'

/** Loads an image; undefined when there is none. `decode()` isn't used: it never ends while the window is hidden. */
const pictureOf = (source: string | null | undefined) =>
  new Promise<HTMLImageElement | undefined>(done => {
    const picture = new Image()
    picture.onload = () => done(picture)
    picture.onerror = () => done(undefined)
    if (source) picture.src = source
    else done(undefined)
  })

interface Box {
  x: number
  y: number
  width: number
  height: number
  round?: number
}
const square = (x: number, y: number, side: number, round = 0): Box => ({ x, y, width: side, height: side, round })
const inner = ({ x, y, width, height }: Box, by: number): Box => ({ x: x + by, y: y + by, width: width - 2 * by, height: height - 2 * by })

function pen() {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
  const brush = canvas.getContext('2d')!
  const trace = ({ x, y, width, height, round = 0 }: Box) => {
    brush.beginPath()
    brush.roundRect(x, y, width, height, round)
  }
  return {
    canvas,
    fill(box: Box, look: string | CanvasGradient) {
      trace(box)
      brush.fillStyle = look
      brush.fill()
    },
    outline(box: Box) {
      trace(box)
      brush.strokeStyle = edge
      brush.lineWidth = 3
      brush.stroke()
    },
    shade({ x, y }: Pick<Box, 'x' | 'y'>, to: Pick<Box, 'x' | 'y'>, [from, until]: readonly [string, string]) {
      const gradient = brush.createLinearGradient(x, y, to.x, to.y)
      gradient.addColorStop(0, from)
      gradient.addColorStop(1, until)
      return gradient
    },
    /** Everything that `draw` paints has a shadow. */
    raised(strength: number, blur: number, down: number, draw: () => void) {
      brush.save()
      Object.assign(brush, { shadowColor: `rgba(15,23,42,${strength})`, shadowBlur: blur, shadowOffsetY: down })
      draw()
      brush.restore()
    },
    within(box: Box, draw: () => void) {
      brush.save()
      trace(box)
      brush.clip()
      draw()
      brush.restore()
    },
    font(weight: number, size: number) {
      brush.font = `${weight} ${size}px ${face}`
      return (text: string) => brush.measureText(text).width
    },
    write(text: string, x: number, y: number, colour: string, align: CanvasTextAlign = 'center', baseline: CanvasTextBaseline = 'alphabetic') {
      Object.assign(brush, { fillStyle: colour, textAlign: align, textBaseline: baseline })
      brush.fillText(text, x, y)
    },
    /** Draws the image in the middle of its box, as large as possible. */
    put(picture: HTMLImageElement | undefined, { x, y, width, height }: Box) {
      if (!picture) return
      const scale = Math.min(width / picture.naturalWidth, height / picture.naturalHeight)
      const [wide, high] = [picture.naturalWidth * scale, picture.naturalHeight * scale]
      brush.drawImage(picture, x + (width - wide) / 2, y + (height - high) / 2, wide, high)
    },
  }
}

/** Draws the poster with the QR code, and returns it as a PNG in a data URL. */
export async function renderPoster({ qrDataUrl, orgLogo, nivraLogo, orgName, tagline, pillText, url }: QrPosterInput) {
  await document.fonts?.ready.catch(() => {})
  const [code, own, product] = await Promise.all([qrDataUrl, orgLogo, nivraLogo].map(pictureOf))
  const draw = pen()

  const paper = { x: 0, y: 0, width: WIDTH, height: HEIGHT }
  draw.fill(paper, draw.shade(paper, { x: WIDTH, y: HEIGHT }, ['#dff7f1', '#e4ecff']))
  const card = { x: 60, y: 60, width: 960, height: 1440, round: 48 }
  draw.raised(0.12, 40, 12, () => draw.fill(card, '#ffffff'))
  draw.within(card, () => draw.fill({ ...card, height: 14, round: 0 }, draw.shade(card, { x: 1020, y: 60 }, accent)))

  const tile = (x: number) => {
    const box = square(x, 130, 150, 30)
    draw.fill(box, '#f8fafc')
    draw.outline(box)
    return box
  }
  const left = tile(130)
  if (own) draw.put(own, inner(left, 14))
  else {
    draw.fill(left, draw.shade(left, { x: 280, y: 280 }, accent))
    draw.font(700, 64)
    draw.write(monogram(orgName ?? ''), 205, 207, '#ffffff', 'center', 'middle')
  }
  draw.put(product, inner(tile(800), 6))
  draw.font(600, 44)
  draw.write('×', MIDDLE, 221, '#cbd5e1')

  let y = 372
  for (const line of wrapLines(orgName || 'Our Store', 820, 2, draw.font(700, 60))) {
    draw.write(line, MIDDLE, y, '#0f172a')
    y += 70
  }
  draw.font(500, 32)
  draw.write(tagline || 'Order online — anytime, from your phone', MIDDLE, y + 2, '#64748b')
  y += 48

  const caption = pillText || 'SCAN QR CODE TO PLACE ORDER'
  const width = draw.font(700, 34)(caption) + 90
  const pill = { x: MIDDLE - width / 2, y, width, height: 74, round: 37 }
  draw.fill(pill, draw.shade(pill, { x: pill.x + width, y }, ['#22c3a6', '#2563eb']))
  draw.write(caption, MIDDLE, y + 49, '#ffffff')
  y += 114

  const frame = square(220, y, 640, 36)
  draw.raised(0.08, 24, 6, () => draw.fill(frame, '#ffffff'))
  draw.outline(frame)
  draw.put(code, inner(frame, 34))
  if (own ?? product) {
    const badge = square(481, y + 261, 118, 24)
    draw.fill(badge, '#ffffff')
    draw.outline(badge)
    draw.put(own ?? product, inner(badge, 12))
  }
  y += 686

  const { size, lines } = placeAddress(url ?? '', y, 1380, 800, size => draw.font(500, size))
  draw.font(500, size)
  for (const { text, y } of lines) draw.write(text, MIDDLE, y, '#94a3b8')
  draw.fill({ x: 130, y: 1379, width: 820, height: 2 }, '#eef2f7')

  const [by, name] = ['Powered by', 'Nivra']
  const [byWidth, nameWidth] = [draw.font(500, 28)(by), draw.font(700, 30)(name)]
  const icon = square(MIDDLE - (byWidth + 14 + 40 + 8 + nameWidth) / 2 + byWidth + 14, 1398, 40)
  draw.font(500, 28)
  draw.write(by, icon.x - 14 - byWidth, 1430, '#64748b', 'left')
  draw.put(product, icon)
  draw.font(700, 30)
  draw.write(name, icon.x + 48, 1430, '#0f172a', 'left')
  return draw.canvas.toDataURL('image/png')
}

// `injectStyles` does nothing: add-ons call it, but the poster needs no styles.
publish({ NivraQrPoster: { renderPoster, injectStyles() {} } })

// Draws the single pictures of a greeting's video: the frame's two still layers, the video between them, and all that moves. Works on a page and in a worker.
import type { Box, Diyas, MediaRect, Ring, Turning } from '../operations.ts'
import { look } from '../rules/look.ts'
import { angleAt, flameScale, ringLight, scaleInto, shineAt } from '../rules/motion.ts'

export type Drawn<T> = Omit<T, 'svg'> & { image: ImageBitmap }
export interface Layers {
  width: number
  height: number
  /** Where the video is shown. */
  rect: MediaRect
  back: ImageBitmap
  front: ImageBitmap
  corners: Drawn<Turning>[]
  chakra: Drawn<Turning> | null
  diyas: (Pick<Diyas, keyof Box | 'flames'> & { image: ImageBitmap; flame: ImageBitmap | undefined }) | null
  ring: Ring | null
  banner: MediaRect | null
}
export type Surface = OffscreenCanvas | HTMLCanvasElement
export type Brush = OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D
export const brushOf = (surface: Surface) => surface.getContext('2d') as Brush
export interface Picture {
  image: CanvasImageSource
  width: number
  height: number
  /** By how many degrees the file wants the picture turned. */
  rotation: number
  /** Seconds since the video began. */
  time: number
  /** What lies behind the picture can be seen through it. */
  isTransparent?: boolean
}

/** So many pixels wide the glow is blurred; then it is scaled up. Nobody sees the difference, and it costs more time than all else that is drawn. */
const SMALL = 120
const GLOWS_S = 0.095

/** Draws a picture in the middle of a box, which it fills ('cover') or fits into ('contain'). */
export function drawInto(brush: Brush, { image, width, height, rotation }: Omit<Picture, 'time'>, { x, y, w, h }: Box, mode: 'cover' | 'contain') {
  const scale = scaleInto(width, height, rotation, { w, h }, mode)
  brush.save()
  brush.translate(x + w / 2, y + h / 2)
  brush.rotate((rotation * Math.PI) / 180)
  brush.drawImage(image, (-width * scale) / 2, (-height * scale) / 2, width * scale, height * scale)
  brush.restore()
}

const rounded = ({ x, y, w, h, radius }: MediaRect, path = new Path2D()) => {
  path.roundRect(x, y, w, h, radius)
  return path
}

/**
 * Returns the function that draws one picture of a video on a canvas, in its frame. The moving parts of the frame are drawn as they are at the picture's
 * `time`. `surface` must return a new canvas of the given size.
 */
export function frameDrawer(
  { width, height, rect, back, front, corners, chakra, diyas, ring, banner }: Layers,
  surface: (width: number, height: number) => Surface = (w, h) => new OffscreenCanvas(w, h),
): (brush: Brush, picture: Picture) => void {
  const part = width / 100
  const { glow, shine } = look
  const border = Math.round(look.ring.width * part)
  const isTall = rect.w >= width * 0.97
  const around: Box = isTall
    ? { x: 0, y: rect.y - glow.tall * part, w: width, h: rect.h + 2 * glow.tall * part }
    : {
        x: rect.x - border - glow.beside * part,
        y: rect.y - border - glow.above * part,
        w: rect.w + 2 * (border + glow.beside * part),
        h: rect.h + 2 * border + (glow.above + glow.below) * part,
      }
  const scale = SMALL / around.w
  const blur = Math.max(2, glow.blur * part * scale)
  const margin = Math.ceil(blur * 2.5)
  const small = surface(SMALL, Math.max(1, Math.round(around.h * scale)))
  const blurred = surface(small.width + 2 * margin, small.height + 2 * margin)
  /** The glow at its place in the picture. Scaling it up smoothly takes long, so it is kept for the next pictures. */
  const scaled = surface(width, height)
  const [smallBrush, blurBrush, scaledBrush] = [brushOf(small), brushOf(blurred), brushOf(scaled)]
  scaledBrush.imageSmoothingQuality = 'high'
  let glowsAt = Number.NaN

  function drawGlow(brush: Brush, picture: Picture) {
    if (!(Math.abs(picture.time - glowsAt) < GLOWS_S)) {
      glowsAt = picture.time
      smallBrush.clearRect(0, 0, small.width, small.height)
      drawInto(smallBrush, picture, { x: 0, y: 0, w: small.width, h: small.height }, 'cover')
      blurBrush.clearRect(0, 0, blurred.width, blurred.height)
      blurBrush.filter = `blur(${blur.toFixed(2)}px) saturate(${glow.saturation})`
      blurBrush.drawImage(small, margin, margin)
      blurBrush.filter = 'none'
      scaledBrush.clearRect(0, 0, width, height)
      scaledBrush.drawImage(blurred, around.x - margin / scale, around.y - margin / scale, blurred.width / scale, blurred.height / scale)
    }
    brush.save()
    brush.globalAlpha = isTall ? 1 : glow.opacity
    brush.drawImage(scaled, 0, 0)
    brush.restore()
  }

  function drawTurning(brush: Brush, { image, x, y, w, h, opacity, period }: Drawn<Turning>, time: number) {
    brush.save()
    brush.globalAlpha = opacity
    brush.translate(x + w / 2, y + h / 2)
    brush.rotate(angleAt(time, period))
    brush.drawImage(image, -w / 2, -h / 2, w, h)
    brush.restore()
  }

  function drawDiyas(brush: Brush, time: number) {
    if (!diyas) return
    brush.drawImage(diyas.image, diyas.x, diyas.y, diyas.w, diyas.h)
    if (!diyas.flame) return
    for (const { x, y, w, h, delay } of diyas.flames) {
      const [across, up] = flameScale(time, delay)
      brush.drawImage(diyas.flame, x + (w - w * across) / 2, y + h - h * up, w * across, h * up)
    }
  }

  function drawRing(brush: Brush, time: number) {
    if (!ring || ring.stops.length === 0) return
    const { from, to } = ringLight(ring, time)
    const light = brush.createLinearGradient(from[0], from[1], to[0], to[1])
    for (const { color, pos } of ring.stops) {
      try {
        light.addColorStop(Math.min(1, Math.max(0, pos)), color)
      } catch {} // a colour that the canvas doesn't know is left out
    }
    const { x, y, w, h, radius, width } = ring
    brush.fillStyle = light
    const inner = { x: x + width, y: y + width, w: w - 2 * width, h: h - 2 * width, radius: Math.max(0, radius - width) }
    brush.fill(rounded(inner, rounded(ring)), 'evenodd')
  }

  function drawShine(brush: Brush, time: number) {
    const left = banner && shineAt(banner, part, time)
    if (!banner || left == null) return
    const band = shine.width * part
    brush.save()
    brush.clip(rounded(banner))
    brush.translate(left + band / 2, banner.y + banner.h / 2)
    brush.transform(1, 0, -Math.tan((shine.leans * Math.PI) / 180), 1, 0, 0)
    const light = brush.createLinearGradient(-band / 2, 0, band / 2, 0)
    for (const [colour, at] of shine.light) light.addColorStop(at, colour)
    brush.fillStyle = light
    brush.fillRect(-band / 2, -banner.h, band, 2 * banner.h)
    brush.restore()
  }

  /** The whole frame without the middle of the video. */
  const beside = new Path2D()
  beside.rect(0, 0, width, height)
  const inset = Math.ceil(rect.radius) + 1
  beside.rect(Math.ceil(rect.x) + inset, Math.ceil(rect.y) + inset, Math.floor(rect.w) - 2 * inset - 1, Math.floor(rect.h) - 2 * inset - 1)

  /** Draws what lies behind the video. What the video hides is left out: all behind it when it fills its place, unless the frame is tall. */
  function drawBehind(brush: Brush, picture: Picture) {
    const { width: w, height: h, rotation, time, isTransparent } = picture
    const scale = scaleInto(w, h, rotation, rect, 'contain')
    const isFull = Math.abs(scale / scaleInto(w, h, rotation, rect, 'cover') - 1) < 0.01
    brush.save()
    if (isFull && !isTall && !isTransparent) brush.clip(beside, 'evenodd')
    brush.drawImage(back, 0, 0, width, height)
    if (chakra) drawTurning(brush, chakra, time)
    for (const corner of corners) if (!corner.top) drawTurning(brush, corner, time)
    drawDiyas(brush, time)
    drawGlow(brush, picture)
    brush.restore()
  }

  return (brush: Brush, picture: Picture) => {
    const { time } = picture
    drawBehind(brush, picture)
    brush.save()
    brush.clip(rounded(rect))
    if (!isTall) {
      brush.fillStyle = 'rgba(0,0,0,.18)'
      brush.fillRect(rect.x, rect.y, rect.w, rect.h)
    }
    drawInto(brush, picture, rect, 'contain')
    brush.restore()
    for (const corner of corners) if (corner.top) drawTurning(brush, corner, time)
    brush.drawImage(front, 0, 0, width, height)
    drawRing(brush, time)
    drawShine(brush, time)
  }
}

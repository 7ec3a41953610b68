// How a greeting's frame moves in a video, at any time of it: the same as its style sheet moves it on the screen.
import type { Box, MediaRect, Ring } from '../operations.ts'
import { look } from './look.ts'

/** From 0 to 1, slowly at both ends. */
const eased = (progress: number) => 0.5 - 0.5 * Math.cos(Math.PI * Math.min(1, Math.max(0, progress)))
const modulo = (value: number, by: number) => ((value % by) + by) % by
/** From 0 to 1 in one period, and back in the next. */
const thereAndBack = (time: number, period: number) => {
  const at = modulo(time / period, 2)
  return at <= 1 ? at : 2 - at
}
/** The angle of an ornament that turns once in each `period`, in radians. */
export const angleAt = (time: number, period: number) => modulo(time / period, 1) * 2 * Math.PI

/** Returns how much a flame is stretched, across and upwards. `time`: the seconds since the video began. Until `delay`, in seconds too, the flame rests. */
export function flameScale(time: number, delay: number): [across: number, up: number] {
  const { points, pass } = look.flame
  if (time <= delay) return [1, 1]
  const at = thereAndBack(time - delay, pass)
  const next = points.findIndex(([place]) => at <= place) || 1
  const [from, to] = [points[next - 1]!, points[next]!]
  const part = eased((at - from[0]) / (to[0] - from[0]))
  return [from[1] + (to[1] - from[1]) * part, from[2] + (to[2] - from[2]) * part]
}

/** Returns where the light on the ring is at this time: `left` and `top` of its area, and the points `from` and `to` between which its colours run. */
export function ringLight({ x, y, w, h, angle, period }: Pick<Ring, keyof Box | 'angle' | 'period'>, time: number) {
  const part = eased(thereAndBack(time, period))
  const [width, height] = [w * look.ring.spread, h * look.ring.spread]
  const [left, top] = [x + (w - width) * part, y + (h - height) * part]
  const [across, down] = [Math.sin((angle * Math.PI) / 180), -Math.cos((angle * Math.PI) / 180)]
  const half = (width * Math.abs(across) + height * Math.abs(down)) / 2
  const [middleX, middleY] = [left + width / 2, top + height / 2]
  return { left, top, from: [middleX - across * half, middleY - down * half], to: [middleX + across * half, middleY + down * half] } as const
}

/** Returns the left edge of the light band that crosses the plaque; undefined while the band rests. `part`: a hundredth of the frame's width, in pixels. */
export function shineAt({ x }: Pick<MediaRect, 'x'>, part: number, time: number) {
  const { every, crossing, from, way } = look.shine
  const phase = modulo(time, every) / every
  return phase > crossing ? undefined : x + (from + way * eased(phase / crossing)) * part
}

/** Returns the scale at which a picture fills the box ('cover') or fits into it ('contain'). `rotation`: by how many degrees the picture is turned. */
export function scaleInto(width: number, height: number, rotation: number, box: Pick<Box, 'w' | 'h'>, mode: 'cover' | 'contain') {
  const [across, up] = rotation % 180 === 0 ? [width, height] : [height, width]
  return Math[mode === 'cover' ? 'max' : 'min'](box.w / (across || 16), box.h / (up || 9))
}

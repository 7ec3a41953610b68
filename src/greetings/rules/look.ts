// The measures and timings of a greeting's frame, once: the style sheet, the picture and the video are made from them. Sizes are hundredths of the
// frame's width, times are seconds.
export const look = {
  /** Of a saved picture, in pixels. A tall one is a phone's screen. */
  width: 1080,
  height: { normal: 1350, tall: 2340 },
  /** A photo or video that is narrower than this, for its height, makes the frame tall. */
  tall: 0.7,
  /** The border around the photo or video. Light drifts along it, there and back. */
  ring: { width: 0.75, drift: 7, spread: 2.4 },
  /** The photo or video once more, blurred, reaches so far beyond the ring; in a tall frame only above and below, and whole. */
  glow: { above: 4, beside: 9, below: 9, blur: 3.4, saturation: 1.5, opacity: 0.85, tall: 70 },
  /** What comes and goes does it as a pendulum: 0.5 − 0.5 × cos(π × x). */
  ease: 'cubic-bezier(.37,0,.63,1)',
  /** One turn. */
  mandala: 30,
  chakra: 40,
  /** A flame's scale, across and upwards, at the points of a pass; it goes there and back. */
  flame: {
    pass: 1.6,
    delay: 0.35,
    points: [
      [0, 1, 1],
      [0.4, 0.92, 1.08],
      [1, 1.05, 0.94],
    ],
  },
  /** A light band crosses the plaque in the first part of each round. It leans by so many degrees. */
  shine: {
    every: 4.5,
    crossing: 0.45,
    width: 18,
    from: -30,
    way: 140,
    leans: 12,
    light: [
      ['rgba(255,240,200,0)', 0],
      ['rgba(255,240,200,.28)', 0.45],
      ['rgba(255,255,255,.45)', 0.5],
      ['rgba(255,240,200,.28)', 0.55],
      ['rgba(255,240,200,0)', 1],
    ],
  },
} as const

/** True when a photo or video of this size is so narrow that its frame becomes as high as a phone's screen. */
export const isTall = (width: number, height: number) => width > 0 && height > 0 && width / height < look.tall
/** True when a photo or video of this width by height is so narrow that its frame becomes as high as a phone's screen. */
export const isTallRatio = (ratio: number) => isTall(ratio, 1)

export interface Size {
  width: number
  height: number
}

/**
 * Returns the CSS for the size of the box around a photo or video; '' when a size is missing. The box fits into `wrapper`, or with `hasTallFrame` into `frame`.
 * `ratio`: the width of the photo or video divided by its height. `ring`: the width of the box's border. All sizes are in pixels.
 */
export function boxCss(frame: Size, wrapper: Size, ring: number, ratio: number, hasTallFrame: boolean) {
  const part = (pixels: number) => `${((pixels * 100) / frame.width).toFixed(3)}cqw`
  if (!(ratio > 0) || !(frame.width > 0)) return ''
  if (hasTallFrame) {
    const height = Math.min(frame.height, frame.width / ratio)
    return `width: ${part(height * ratio)}; height: ${part(height)}`
  }
  const [width, height] = [wrapper.width - 2 * ring, wrapper.height - 2 * ring]
  if (width <= 0 || height <= 0) return ''
  return width / height > ratio ? `width: ${part(height * ratio + 2 * ring)}` : `flex: none; height: ${part(width / ratio + 2 * ring)}; margin-block: auto`
}

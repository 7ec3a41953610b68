// Works out how the user's background picture changes the look of Home, or of every screen.
import type { Theme, Tones } from '../../toolkit/rules/notices.ts'

/** The files that can be a background. */
export const pictureExtensions = ['jpg', 'jpeg', 'png', 'webp', 'gif', 'bmp', 'avif']

const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** Returns hue, saturation and lightness, each from 0 to 1. `rgb` has red, green and blue from 0 to 255. */
function hslOf(rgb: [number, number, number]): [number, number, number] {
  const [red, green, blue] = rgb.map(part => part / 255) as typeof rgb
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)]
  const [lightness, range] = [(most + least) / 2, most - least]
  if (range === 0) return [0, 0, lightness]
  const saturation = range / (1 - Math.abs(2 * lightness - 1))
  const sixth = most === red ? (green - blue) / range + 6 : most === green ? (blue - red) / range + 2 : (red - green) / range + 4
  return [(sixth % 6) / 6, saturation, lightness]
}

/** Returns red, green and blue, such as "247, 243, 243". */
function rgbText(hue: number, saturation: number, lightness: number) {
  const half = saturation * Math.min(lightness, 1 - lightness)
  const part = (from: number) => {
    const at = (from + hue * 12) % 12
    return Math.round(255 * within(lightness - half * Math.max(-1, Math.min(at - 3, 9 - at, 1)), 0, 1))
  }
  return [part(0), part(8), part(4)].join(', ')
}

/**
 * Returns four tones that suit a picture's average colour. Null when the whole picture is transparent. `pixels`: red, green, blue and opacity of each pixel.
 */
export function tonesOf(pixels: ArrayLike<number>): Tones | null {
  const sum: [number, number, number] = [0, 0, 0]
  let counted = 0
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3]! < 16) continue
    for (const part of [0, 1, 2] as const) sum[part] += pixels[at + part]!
    counted++
  }
  if (counted === 0) return null
  const [hue, own] = hslOf(sum.map(part => part / counted) as typeof sum)
  const saturation = within(own * 1.4, 0.18, 0.6)
  return {
    tint: rgbText(hue, Math.min(saturation, 0.45), 0.96),
    soft: rgbText(hue, Math.min(saturation, 0.45), 0.9),
    accent: rgbText(hue, Math.max(saturation, 0.5), 0.42),
    deep: rgbText(hue, Math.min(saturation, 0.5), 0.2),
  }
}

const toneNames = ['tint', 'soft', 'accent', 'deep'] as const

/**
 * Returns what a theme changes at the root element of a screen. `classes`: whether to set each class. `style`: CSS variables, where an empty text removes the
 * variable. Without a theme, or on a screen that doesn't show it, all are removed.
 */
export function themeOn(screen: string, theme: Theme | null | undefined) {
  const isHome = screen === 'home'
  const shown = theme && (isHome || (theme.everywhere && screen !== 'settings')) ? theme : undefined
  return {
    classes: { 'home-theme-image': Boolean(shown), 'app-theme-page': Boolean(shown && !isHome) },
    style: {
      '--home-theme-bg': shown ? `url("${shown.picture}")` : '',
      ...Object.fromEntries(toneNames.map(name => [`--tt-${name}`, shown?.tones?.[name] ?? ''])),
    },
  }
}

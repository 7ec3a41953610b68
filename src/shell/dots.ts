// Draws pages, pictures and texts as the black and white dots that printers get. A hidden page does it, for its canvas gives the pixels.
import type { Page as Tab } from 'puppeteer-core'
import type { Drawing } from '../toolkit/rules/drawing.ts'
import type { Ink, PackedBitmap } from '../toolkit/rules/one-bit.ts'

interface Packed extends Omit<PackedBitmap, 'packed'> {
  packed: string
}

const unpacked = (bitmap: Packed): PackedBitmap => ({ ...bitmap, packed: Buffer.from(bitmap.packed, 'base64') })

/** Denser than any slip printer, so that letters keep their shape. */
const SCALE = 4
/** The browser takes no picture of more than 16,000 pixels. */
const STRIP = 2000

/**
 * Returns functions that draw for printers, as black and white dots. `page` draws a document, `picture` a picture, `texts` lines of text. `use`: must lay out a
 * document in a hidden page, and call `work` with that page. `script`: must return the code that draws there.
 */
export function openDots(use: <T>(html: string, work: (page: Tab) => Promise<T>) => Promise<T>, script: () => string) {
  const draw = <T>(page: Tab, what: 'picture' | 'texts', how: object) => page.evaluate(`${script()};nivraDots.${what}(${JSON.stringify(how)})`) as Promise<T>

  return {
    /** Returns a document as it looks on paper of this `width` in millimetres, down to the end of its content. */
    page: (html: string, width: number, ink: Ink = {}) =>
      use(html, async page => {
        const wide = Math.round((width * 96) / 25.4)
        await page.setViewport({ width: wide, height: 10, deviceScaleFactor: SCALE })
        const tall = Math.ceil((await page.evaluate('document.body.getBoundingClientRect().bottom')) as number)
        const strips: PackedBitmap[] = []
        for (let y = 0; y < tall; y += STRIP) {
          const clip = { x: 0, y, width: wide, height: Math.min(STRIP, tall - y) }
          const shot = await page.screenshot({ clip, encoding: 'base64', optimizeForSpeed: true })
          strips.push(unpacked(await draw<Packed>(page, 'picture', { source: `data:image/png;base64,${shot}`, ...ink })))
        }
        const { rowBytes } = strips[0]!
        return { width: wide * SCALE, height: tall * SCALE, rowBytes, packed: Buffer.concat(strips.map(({ packed }) => packed)) } as PackedBitmap
      }),

    /**
     * Returns a picture scaled to a height, or lower where it would be wider than `widest`. Its width is rounded to whole steps. Fails when `source` is no
     * picture.
     */
    picture: (source: string, how: Ink & { height: number; step?: number; widest?: number }) =>
      use('', async page => unpacked(await draw<Packed>(page, 'picture', { source, ...how }))),

    texts: (drawings: Drawing[]) => use('', async page => (await draw<Packed[]>(page, 'texts', drawings)).map(unpacked)),
  }
}

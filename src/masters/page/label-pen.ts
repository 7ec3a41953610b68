// Draws the texts of labels as dots, in the letters of the page, and works out the bars of a code.
import JsBarcode from 'jsbarcode'
import { to1BitPacked } from '../../toolkit/rules/one-bit.ts'
import type { LabelLook } from '../rules/label.ts'
import { type Pen, PMM_FONT } from '../rules/label-tspl.ts'

const fontOf = (size: number, bold = false) => `${bold ? 'bold ' : ''}${size}px ${PMM_FONT}`

function surface(width: number, height: number) {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('no 2d context')
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  context.fillStyle = context.strokeStyle = '#000'
  context.textBaseline = 'top'
  return context
}

/** Returns the pen for labels of this style, which measures texts and draws them as dots. Undefined where the page can't draw. */
export function labelPen(style: LabelLook['style']): Pen | undefined {
  const failed = `build${style === 'simple' ? 'Pmm' : 'Std'}BitmapCommands error:`
  try {
    const ruler = surface(1, 1)
    return {
      measure(text, size, bold) {
        ruler.font = fontOf(size, bold)
        return ruler.measureText(text).width
      },
      draw({ width, height, texts }) {
        try {
          const context = surface(width, height)
          for (const { text, x, y, size, bold, stroke, double } of texts) {
            context.font = fontOf(size, bold)
            context.fillText(text, x, y)
            if (double) context.fillText(text, x + 1, y)
            if (stroke) {
              context.lineWidth = stroke
              context.strokeText(text, x, y)
            }
          }
          return to1BitPacked(context.getImageData(0, 0, width, height), { threshold: 140, edge: 0 })
        } catch (error) {
          console.error(failed, error)
          throw error
        }
      },
    }
  } catch (error) {
    console.error(failed, error)
  }
}

/** Returns the bars of a Code 128 barcode as ones and zeros: "1101…". Undefined when no barcode can hold the code. */
export function encode(code: string) {
  const drawn = {} as { encodings?: { data: string }[] }
  try {
    JsBarcode(drawn, code, { format: 'CODE128' })
    return drawn.encodings?.map(({ data }) => data).join('')
  } catch (error) {
    console.error('Barcode rendering error:', error)
  }
}

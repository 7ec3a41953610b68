// Writes slips in a printer's own commands. Letters that its font lacks are drawn; all are where this PC wants the modern font.
import type { Host } from '../../core/host/host.ts'
import { isForeign } from '../../toolkit/rules/drawing.ts'
import type { PackedBitmap } from '../../toolkit/rules/one-bit.ts'
import { drawingOf, escPos, type Styling } from '../rules/esc-pos.ts'
import { gridOf, type PrinterMode, type Sheet, type ThermalFont } from '../rules/roll.ts'
import { type Laid, laidOut, type Row } from '../rules/slip.ts'
import { drawingOfPage, tspl } from '../rules/tspl.ts'

export interface Slip {
  rows: Row[]
  sheet: Sheet
  styling: Styling
  /** The company's pictures, as data URLs or bare base64. */
  pictures?: { logo?: string; signature?: string }
}

/** The pictures' heights in dots. */
const heights = { logo: 80, signature: 64 }

/** Returns a function that turns a receipt or kitchen ticket into a printer's commands, as bytes. `language`: ESC/POS or TSPL. */
export function openSlipStreams({ dots }: Host['hidden']) {
  /** Pictures that were drawn before: the next receipt has the same logo. */
  const known = new Map<string, Promise<PackedBitmap | undefined>>()

  function picture(kind: keyof typeof heights, source: string | undefined, step: number, widest: number) {
    if (!source) return
    const key = `${kind} ${step} ${widest} ${source}`
    const found =
      known.get(key) ??
      dots.picture(source.startsWith('data:') ? source : `data:image;base64,${source}`, { height: heights[kind], step, widest, edge: 0 }).catch(error => {
        console.error(kind, error.message)
        known.delete(key) // the next receipt tries again
        return undefined
      })
    known.set(key, found)
    return found
  }

  /** Returns the rows with those that must be drawn as pictures, one for each run of them. */
  async function drawn(rows: Laid[], needs: (row: Laid) => boolean, area: Sheet['escPos']) {
    const runs: Laid[][] = []
    const out: (Laid | number)[] = []
    for (const row of rows) {
      if (!needs(row)) out.push(row)
      else if (typeof out.at(-1) === 'number') runs.at(-1)!.push(row)
      else out.push(runs.push([row]) - 1)
    }
    const pictures = runs.length > 0 ? await dots.texts(runs.map(run => drawingOf(run, area))) : []
    return out.map(row => (typeof row === 'number' ? { dots: pictures[row]!, isText: true } : row))
  }

  const needsDrawing = (row: Laid) => 'line' in row && isForeign(row.line)

  return async function streamOf({ rows, sheet, styling, pictures = {} }: Slip, language: Exclude<PrinterMode, 'gdi'>, font: ThermalFont) {
    const isEscPos = language === 'escpos'
    const { cols } = isEscPos ? sheet.escPos : sheet.tspl
    /** The width of a line, in dots. */
    const usable = cols * 12
    const [logo, signature] = await Promise.all([
      picture('logo', pictures.logo, isEscPos ? 8 : 1, usable),
      isEscPos ? undefined : picture('signature', pictures.signature, 1, usable), // only a page has a place for it
    ])
    const laid = (isDrawn: boolean) => laidOut(rows, gridOf(cols, isDrawn, !isEscPos), { logo, signature })

    async function modern() {
      if (isEscPos) return escPos(await drawn(laid(true), row => 'rule' in row || ('line' in row && row.line.trim() !== ''), sheet.escPos), cols, 'drawn')
      const [page] = await dots.texts([drawingOfPage(laid(true), sheet.tspl)])
      return tspl(laid(true), sheet.tspl, page)
    }
    async function classic() {
      const rows = laid(false)
      const written = await drawn(rows, needsDrawing, { cols, usable }).catch(error => {
        console.error('Lines that the printer has no letters for:', error.message)
        return rows // the printer prints the letters that it has
      })
      return isEscPos ? escPos(written, cols, styling) : tspl(written, sheet.tspl)
    }
    const stream =
      font === 'classic'
        ? await classic()
        : await modern().catch(error => {
            console.error('thermal modern font failed, printing classic font —', error.message)
            return classic()
          })
    return Buffer.from(stream, 'latin1')
  }
}

// Measures the rolls that receipts and kitchen tickets are printed on, at 8 dots a millimetre.
import type { Grid } from './slip.ts'
import type { TsplPage } from './tspl.ts'

/** The widths of paper to choose from, in millimetres. */
export const THERMAL_PAPER_SIZES = ['58', '76', '80'] as const
export type PaperSize = (typeof THERMAL_PAPER_SIZES)[number]

/** The languages that receipt printers speak. With `gdi` Nivra sends no commands: the printer's driver prints a picture. */
export const languages = { gdi: 'Through its driver', escpos: 'ESC/POS', tspl: 'TSPL' }
export type PrinterMode = keyof typeof languages
export type ThermalFont = 'classic' | 'modern'

/** How this PC prints. */
export interface PrintSettings {
  /** Bills open as a PDF instead of going to the printer. */
  preview: boolean
  printerMode: PrinterMode
  paperSize: PaperSize
  font: ThermalFont
}

export interface Roll {
  /** The width of the paper, and of the part that the printer reaches, in millimetres. */
  paper: number
  printable: number
}
/** Returns the width of this paper, and of the part that the printer reaches, in millimetres. */
export const rollOf = (size: PaperSize): Roll => ({ paper: Number(size), printable: size === '80' ? 72 : Number(size) - 10 })

/** How many letters and dots a slip has in a line, for each language. */
export interface Sheet {
  escPos: { cols: number; usable: number }
  tspl: TsplPage
}

/**
 * Returns the length of a receipt's line, apart for the printer languages ESC/POS (`escPos`) and TSPL (`tspl`). Each has it in letters (`cols`) and in dots.
 * `printable`: the width in millimetres that the printer reaches.
 */
export function receiptSheet({ printable }: Roll): Sheet {
  const usable = Math.max(10, printable - 3)
  const cols = Math.min(48, Math.max(20, Math.floor(usable / 1.5)))
  return { escPos: { cols, usable: Math.round(usable * 8) }, tspl: { cols, width: cols * 12 + 24, paper: printable } }
}

/** Returns the length of a kitchen ticket's line, in the same form as `receiptSheet`. */
export function ticketSheet({ paper, printable }: Roll): Sheet {
  const share = (cols: number) => (paper === 80 ? cols : Math.floor((cols * printable) / 72))
  const cols = share(40)
  return {
    escPos: { cols: share(42), usable: Math.round((printable - 3) * 8) },
    tspl: { cols, width: paper === 80 ? printable * 8 : cols * 12 + 24, paper: printable, weight: 500 },
  }
}

/**
 * Returns how much room a line of `cols` letters has. `isDrawn`: Nivra draws the letters, which are narrower than the printer's. Lines below 32 letters have no
 * room for a table.
 */
export const gridOf = (cols: number, isDrawn: boolean, isTspl = false): Grid => ({
  cols,
  paragraph: isDrawn ? Math.round(cols * 1.25) : cols,
  isCompact: cols < 32,
  isDrawn,
  isTspl,
})

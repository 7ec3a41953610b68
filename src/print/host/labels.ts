// Prints barcode labels. The printer's own commands go to it as they are; pages of labels become PDFs with a page for each row, or open in the print dialog.
import { join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { jsonFile } from '../../core/host/json-file.ts'
import { rowsOf } from '../../toolkit/rules/one-bit.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { LabelPages, LabelReply, LabelStream } from '../operations.ts'
import { isVirtualPrinterName } from './bill-printer.ts'
import type { Documents } from './documents.ts'
import { withFile, write } from './files.ts'
import { imagePdf } from './one-bit-files.ts'

/** The size of a label that is alone in its row, in millimetres. */
const usual = { width: 50, height: 25 }
const sizeOf = ({ pageWidthMm, pageHeightMm }: LabelPages) => ({ width: Number(pageWidthMm) || usual.width, height: Number(pageHeightMm) || usual.height })

/** Returns the labels as a web page that prints each row on a page of its size. */
function needPages(pages: LabelPages) {
  if (!pages.html) throw new Refusal('No label HTML supplied')
  const { width, height } = sizeOf(pages)
  return `${pages.html}<style>@page { size: ${width}mm ${height}mm; margin: 0 } html, body { margin: 0; padding: 0; background: #fff }
.label-row { width: ${width}mm; height: ${height}mm; overflow: hidden; break-inside: avoid } .barcode-label { height: ${height}mm; overflow: hidden }</style>`
}

/** Finds the beginning of each row of labels, which may have more classes than this one. */
const rowStart = /\bclass=["']?[^"'>]*(?<![\w-])label-row(?![\w-])/g

/** Returns functions that print barcode labels, or open or save them as a PDF. Others read and save the name of this PC's label printer. */
export function openLabels({ folder, printers, hidden, windows }: Host, documents: Documents) {
  const kept = jsonFile<{ printerName: string }>(join(folder, 'barcode-printer.json'), ({ printerName }) => typeof printerName === 'string')
  const savedPrinter = () => kept.read()?.printerName ?? ''
  /** Returns the default printer, or the first one where that is off. While it lacks paper, labels go to no other: undefined, and the user is asked. */
  async function usualPrinter() {
    const real = ((await printers.list()) ?? []).filter(({ name, isOff }) => !isOff && !isVirtualPrinterName(name))
    const printer = real.find(({ isDefault }) => isDefault) ?? real[0]
    return printer?.isReady ? printer.name : undefined
  }

  return {
    savedPrinter,
    savePrinter: (printerName: string) => kept.write({ printerName }),

    /** Sends commands to the label printer. `queued` in the answer: the labels are in the queue and may still be printed. */
    async raw({ tsplContent, printerName }: LabelStream): Promise<LabelReply> {
      if (!tsplContent) throw new Refusal('No label content supplied')
      const printer = printerName || savedPrinter() || (await usualPrinter())
      if (!printer) return { success: false, needsPrinterSelection: true, error: 'No barcode printer selected yet' }
      const sent = await withFile('BarcodeLabel', 'prn', Buffer.from(tsplContent, 'latin1'), file => printers.send(file, printer, { isLong: true }))
      if (sent.outcome === 'printed') return { success: true }
      console.error('print-barcode-labels-raw error:', sent.why)
      return { success: false, error: sent.why, queued: sent.outcome === 'waits' }
    },

    /** Opens the labels as a PDF in which bars are as sharp as the printer's dots. */
    async show(pages: LabelPages): Promise<LabelReply> {
      const html = needPages(pages)
      const size = sizeOf(pages)
      const filled = `${html}<style>body { min-height: ${size.height}mm }</style>` // a page that its labels don't fill isn't stretched
      const picture = await hidden.dots.page(filled, size.width, { threshold: 130, edge: 0 })
      const count = html.match(rowStart)?.length ?? 1
      const band = Math.round((picture.width * size.height) / size.width)
      /** Each row is cut where it begins: whole bands would drift away from the labels, row by row. */
      const begins = (row: number) => Math.floor((row * picture.height) / count)
      await documents.show('Barcode_Labels', imagePdf(Array.from({ length: count }, (_, row) => ({ picture: rowsOf(picture, begins(row), band), ...size }))))
      return { success: true }
    },

    async download(pages: LabelPages): Promise<LabelReply> {
      const html = needPages(pages)
      const { width, height } = sizeOf(pages)
      const proposal = { name: `Barcode_Labels_${new Date().toISOString().slice(0, 10)}.pdf`, kind: 'PDF Files' }
      const make = (file: string) =>
        hidden.use(html, async page =>
          write(await page.pdf({ width: `${width}mm`, height: `${height}mm`, printBackground: true, preferCSSPageSize: true }))(file),
        )
      const filePath = await documents.save(proposal, make)
      return filePath ? { success: true, filePath } : { success: false, canceled: true }
    },

    /** Opens the system's print dialog, where the user picks the printer. */
    async dialog(pages: LabelPages): Promise<LabelReply> {
      await windows.consult('openPrintDialog', { html: needPages(pages) })
      return { success: true }
    },
  }
}

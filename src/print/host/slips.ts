// Prints receipts and kitchen tickets: by the printer's own commands, else as a picture through its driver, else as a PDF. One that may still be printed is
// never sent another way too.
import type { Host } from '../../core/host/host.ts'
import type { Sent } from '../../shell/desktop/printers.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { KotReply, PrintReply } from '../operations.ts'
import type { InvoiceData, PrintMeta } from '../rules/document.ts'
import { receiptRows } from '../rules/receipt.ts'
import { type PrintSettings, receiptSheet, rollOf, ticketSheet } from '../rules/roll.ts'
import { clean } from '../rules/slip.ts'
import { slipHtml } from '../rules/slip-html.ts'
import { invoiceTemplate7 } from '../rules/template-7.ts'
import { type KotRequest, kotRows } from '../rules/ticket.ts'
import { openBillPrinter } from './bill-printer.ts'
import type { DocStamp } from './doc-stamp.ts'
import type { Documents } from './documents.ts'
import { generateUpiQrDataUrl } from './extras.ts'
import { withFile } from './files.ts'
import { type ImagePage, imagePdf, oneBitPng } from './one-bit-files.ts'
import { nothing, pictureAt } from './pictures.ts'
import { openSlipStreams, type Slip } from './slip-streams.ts'

const DRIVER_MS = 6000

interface Wanted {
  name: string
  slip: Slip
  printer: string
  settings: PrintSettings
  isTrusted?: boolean
}

/**
 * Returns functions that print receipts and kitchen tickets. A slip that can't be printed opens as a PDF. A receipt without `directPrint` always opens as a
 * PDF.
 */
export function openSlips({ hidden, ...host }: Host, documents: Documents, docStamp: DocStamp) {
  const { printers } = host
  const { pickReadyBillPrinter, resolveBillPrinter } = openBillPrinter(host)
  const streamOf = openSlipStreams(hidden)

  /**
   * Sends a slip in the printer's own commands; true when it was printed. A job that waits is taken back. If that fails, the user is told, and nothing else is
   * printed.
   */
  async function stream({ name, slip, printer, settings, isTrusted }: Wanted) {
    const { printerMode, font } = settings
    if (printerMode === 'gdi') return false
    const tellLog = (why: unknown) => console.error(`print-${name.toLowerCase()}: raw print failed, trying driver print —`, why)
    let sent: Sent
    try {
      const bytes = await streamOf(slip, printerMode, font)
      sent = await withFile(name, 'prn', bytes, file => printers.send(file, printer, { isTrusted }))
    } catch (error) {
      tellLog(error)
      return false
    }
    if (sent.outcome === 'printed') return true
    tellLog(sent.why)
    const outcome = await printers.withdraw(sent)
    if (outcome === 'waits')
      throw new Refusal(`It waits in the queue of ${printer} and comes out when the printer takes it. Don't print it again. ${sent.why}`, { mayCome: true })
    return outcome === 'printed'
  }

  /** Returns the page as a picture, with its length in millimetres. */
  async function pictured(html: Markup, paper: number): Promise<ImagePage> {
    const picture = await hidden.dots.page(await documents.whole(html), paper)
    return { picture, width: paper, height: (picture.height / picture.width) * paper }
  }
  const drive = (name: string, { picture, width, height }: ImagePage, printer: string) =>
    withFile(name, 'png', oneBitPng(picture), file => printers.print(file, printer, { width, height }))

  async function receipt(data: InvoiceData, meta: PrintMeta, settings: PrintSettings): Promise<PrintReply> {
    const roll = rollOf(settings.paperSize)
    const printer = data.directPrint ? await pickReadyBillPrinter(settings.printerMode !== 'gdi') : undefined
    if (printer) {
      const { org_logo = '', org_signature = '' } = meta.org
      const pictures = await Promise.all([org_logo, org_signature].map(pictureAt))
      const [logo, signature] = pictures.map(picture => (picture === nothing ? '' : picture)) // an empty picture would take paper
      const slip: Slip = { rows: receiptRows(data, meta), sheet: receiptSheet(roll), styling: 'each', pictures: { logo, signature } }
      if (await stream({ name: 'Invoice', slip, printer, settings, isTrusted: true })) return { success: true, direct: true }
    }
    meta.upi_qr = await generateUpiQrDataUrl(meta, data.totals.roundedGrandTotal)
    const page = await pictured(invoiceTemplate7(data, meta, settings), roll.paper)
    if (printer && (await drive('Invoice', page, printer))) return { success: true, direct: true }
    await documents.show('Invoice', imagePdf([page]))
    return { success: true }
  }

  async function ticket(given: KotRequest, settings: PrintSettings): Promise<KotReply> {
    if (!given?.items?.length) throw new Refusal('No items')
    const request = { ...given, kotNo: given.kotNo ?? '' } // an add-on may leave the number out
    docStamp.setHint({ type: 'NOW' })
    const roll = rollOf(settings.paperSize)
    const rows = kotRows(request, await docStamp.currentStampText())
    const printer = settings.preview ? undefined : request.printerName?.trim() || (await resolveBillPrinter(settings.printerMode !== 'gdi'))
    const html = slipHtml(rows, { ...roll, font: settings.font, title: `KOT #${request.kotNo}`, size: roll.paper < 70 ? 12 : 14 })
    if (printer) {
      const slip: Slip = { rows, sheet: ticketSheet(roll), styling: 'changes' }
      if (await stream({ name: 'KOT', slip, printer, settings })) return { success: true, method: `${settings.printerMode as 'tspl'}-text`, printer }
      const page = await pictured(html, roll.paper)
      const tooLong = new Promise<false>(done => setTimeout(done, DRIVER_MS, false).unref())
      if (await Promise.race([drive('KOT', longer(page, Math.max(40, Math.ceil(page.height) + 8)), printer), tooLong]))
        return { success: true, method: 'driver', printer }
    }
    const filePath = await documents.show(`KOT_${clean(request.kotNo)}`.replace(/[<>:/\\|?*"]/g, '-').replace(/\s+/g, '_'), await pagePdf(html, roll.paper))
    return { success: true, method: 'pdf', filePath }
  }

  const pagePdf = async (html: Markup, width: number) =>
    hidden.use(await documents.whole(html), async page => {
      const height = Number(await page.evaluate('document.body.getBoundingClientRect().bottom'))
      return page.pdf({ width: `${width}mm`, height: `${Math.max(40, Math.ceil((height * 25.4) / 96) + 6)}mm`, printBackground: true })
    })

  return {
    receipt,
    ticket,
    /** Gets the bill printer ready while the bill is still being made. */
    async warm({ printerMode }: PrintSettings) {
      printers.warm() // on Windows what takes the job needs seconds to begin, and so does the question which printer it is
      printers.warm(await resolveBillPrinter(printerMode !== 'gdi'))
    },
  }
}

/** Returns the page with white paper added below, up to this height. */
function longer({ picture, width }: ImagePage, height: number): ImagePage {
  const rows = Math.round((picture.width / width) * height)
  const packed = new Uint8Array(picture.rowBytes * rows).fill(0xff)
  packed.set(picture.packed.subarray(0, packed.length))
  return { picture: { ...picture, height: rows, packed }, width, height }
}

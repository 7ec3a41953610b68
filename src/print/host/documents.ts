// Lays out every document unseen, with its stamp and pictures, and sends it to the printer, the PDF viewer or the clipboard, or saves it.
import type { Host } from '../../core/host/host.ts'
import type { Proposal } from '../../shell/desktop/desktop.ts'
import { deleteQuietly } from '../../shell/files.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import type { PrintReply, ShareReply } from '../operations.ts'
import { withoutFillerRows } from '../rules/sheets.ts'
import { addToHtml } from '../rules/stamp.ts'
import { openBillPrinter } from './bill-printer.ts'
import type { DocStamp } from './doc-stamp.ts'
import { fileName, placeInTemp, replaceFile, write, writeNew } from './files.ts'
import { openHalfPrint } from './half-print.ts'
import { withPictures } from './pictures.ts'

const isOneSheet = (pdf: Uint8Array) => /\/Type \/Pages\s+\/Count 1\b/.test(Buffer.from(pdf).toString('latin1'))

export type Documents = ReturnType<typeof openDocuments>

/** Returns functions that print, show, share and save documents. Each document gets its pictures and its stamp. */
export function openDocuments({ hidden, desktop, ...host }: Host, docStamp: DocStamp) {
  const billPrinter = openBillPrinter(host)
  const printHalfPageDirect = openHalfPrint(host, billPrinter)
  /** The files that pages may ask to show in their folder, and no others. */
  const shared = new Set<string>()

  /** Returns the document's HTML with its pictures, its stamp and the restaurant's table. */
  async function whole(document: Markup) {
    const [html, stamp] = await Promise.all([withPictures(document.text), docStamp.currentStampText()])
    return addToHtml(html, stamp, docStamp.currentDineText())
  }
  async function pdf(document: Markup) {
    const html = await whole(document)
    const bytes = await hidden.pdf(html)
    const plain = withoutFillerRows(html)
    return plain === html || isOneSheet(bytes) ? bytes : hidden.pdf(plain)
  }

  async function view(file: string) {
    if (!(await desktop.open(file))) await host.windows.showPdf(file) // this PC has no program for it
    return file
  }

  /** Makes a file and copies it to the clipboard, as a file, not its content. `folder`: one of its own in the temporary folder. */
  async function shareFile(name: string, make: (file: string) => unknown, folder?: string): Promise<ShareReply> {
    const filePath = placeInTemp(fileName(name), folder)
    await replaceFile(filePath, make) // two windows may share the same list at once
    shared.add(filePath)
    return { success: true, filePath, clipboardCopied: await desktop.copyFile(filePath) }
  }

  return {
    whole,
    pdf,
    /** Opens a PDF. `name` is the beginning of its file's name. */
    show: (name: string, bytes: Uint8Array) => view(writeNew(name, 'pdf', bytes)),

    /**
     * Prints a document or opens it as a PDF. `direct`: on the bill printer without a question; if there is none, the PDF opens. `name` is the beginning of its
     * file's name.
     */
    async print(document: Markup, name: string, { direct }: { direct: boolean }): Promise<PrintReply> {
      const made = async () => {
        const bytes = await pdf(document)
        return { bytes, file: writeNew(name, 'pdf', bytes) }
      }
      const { bytes, file } = await made().catch(error => {
        console.error('Failed to generate PDF:', error)
        throw error
      })
      const whole = () => billPrinter.printDirectWithFallback(printer => host.printers.print(file, printer))
      if (direct && ((await printHalfPageDirect(bytes)) ?? (await whole()))) {
        void deleteQuietly(file) // the printer has its own copy
        return { success: true, direct: true }
      }
      await view(file)
      return { success: true }
    },

    /** Copies the document's PDF to the clipboard as a file, to be pasted into a chat or a mail. */
    share: async (document: Markup, name: string) => shareFile(`${name}.pdf`, write(await pdf(document))),
    shareFile,

    /** Saves a file where the user says, and opens it, or does what `shown` does. Returns its path; undefined when the user cancels. */
    async save(proposal: Proposal, make: (file: string) => unknown, shown = desktop.open) {
      let isAsked = true
      const filePath = await desktop.saveAs(proposal, () => (isAsked = false))
      if (!filePath) return
      await replaceFile(filePath, make)
      shared.add(filePath)
      if (!isAsked) host.windows.main.tell('saved', filePath)
      void shown(filePath)
      return filePath
    },

    /** Shows a shared or saved file in its folder. */
    reveal: async (file: string) => shared.has(file) && desktop.reveal(file),
  }
}

// How every document leaves: laid out unseen, with its stamp and pictures, and then to the printer, the PDF viewer, the mail or the clipboard.
import { rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import type { PrintReply, ShareReply } from '../operations.ts'
import { addToHtml } from '../rules/stamp.ts'
import { openBillPrinter } from './bill-printer.ts'
import type { DocStamp } from './doc-stamp.ts'
import { withPictures } from './pictures.ts'

export type Documents = ReturnType<typeof openDocuments>

export function openDocuments({ hidden, desktop, ...host }: Host, docStamp: DocStamp) {
  const { printDirectWithFallback } = openBillPrinter(host)
  /** Pages may ask to see these, and no other files. */
  const shared = new Set<string>()

  async function pdf(document: Markup) {
    const [whole, stamp] = await Promise.all([withPictures(document.text), docStamp.currentStampText()])
    return hidden.pdf(addToHtml(whole, stamp, docStamp.currentDineText()))
  }

  return {
    pdf,

    /** `direct`: to the bill printer without a question. Otherwise, and when there is none, it opens as a PDF, whose file begins with the name. */
    async print(document: Markup, name: string, { direct }: { direct: boolean }): Promise<PrintReply> {
      const file = writeNew(name, await pdf(document))
      if (direct && (await printDirectWithFallback(file))) {
        rmSync(file, { force: true }) // the printer has its own copy
        return { success: true, direct: true }
      }
      if (!(await desktop.open(file))) await host.windows.showPdf(file) // this PC has no program for it
      return { success: true }
    },

    /** Puts the PDF on the clipboard as a file, to be pasted into a chat or a mail. */
    async share(document: Markup, name: string): Promise<ShareReply> {
      const filePath = join(tmpdir(), `${fileName(name)}.pdf`)
      const bytes = await pdf(document)
      rmSync(filePath, { force: true })
      writeFileSync(filePath, bytes, own)
      shared.add(filePath)
      return { success: true, filePath, clipboardCopied: await desktop.copyFile(filePath) }
    },

    /** Shows a shared file in its folder. */
    reveal: async (file: string) => shared.has(file) && desktop.reveal(file),
  }
}

/** The temporary folder may be everybody's: a file there is this user's alone, and never one that lies there already. */
const own = { flag: 'wx', mode: 0o600 }

const fileName = (name: string) => name.replace(/[\\/:*?"<>|]/g, '_')

function writeNew(name: string, bytes: Uint8Array) {
  for (let stamp = Date.now(); ; stamp++) {
    const file = join(tmpdir(), `${fileName(name)}_${stamp}.pdf`)
    try {
      writeFileSync(file, bytes, own)
      return file
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}

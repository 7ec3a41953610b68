// How every document leaves: laid out unseen, with its stamp and pictures, and then to the printer, the PDF viewer, the mail or the clipboard.
import { existsSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import type { Proposal } from '../../shell/desktop/desktop.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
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

  /** Puts a file on the clipboard itself, not what is in it. */
  async function shareFile(name: string, make: (file: string) => unknown): Promise<ShareReply> {
    const filePath = join(tmpdir(), fileName(name))
    rmSync(filePath, { force: true })
    await make(filePath)
    shared.add(filePath)
    return { success: true, filePath, clipboardCopied: await desktop.copyFile(filePath) }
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
    share: async (document: Markup, name: string) => shareFile(`${name}.pdf`, write(await pdf(document))),
    shareFile,

    /** Saves a file where the user says, and opens it. Nothing when they thought better of it. */
    async save(proposal: Proposal, make: (file: string) => unknown) {
      const filePath = await desktop.saveAs(proposal)
      if (!filePath) return
      await replace(filePath, make)
      void desktop.open(filePath)
      return filePath
    },

    /** Shows a shared file in its folder. */
    reveal: async (file: string) => shared.has(file) && desktop.reveal(file),
  }
}

/** The temporary folder may be everybody's: a file there is this user's alone, and never one that lies there already. */
const own = { flag: 'wx', mode: 0o600 }

export const write = (content: string | Uint8Array) => (file: string) => writeFileSync(file, content, own)

/** The old file stays until the new one is whole. */
async function replace(file: string, make: (part: string) => unknown) {
  const part = `${file}.${process.pid}.part`
  try {
    await make(part)
    renameSync(part, file)
  } catch (error) {
    rmSync(part, { force: true })
    const { code = '' } = error as NodeJS.ErrnoException
    if (code === 'ENOSPC') throw new Refusal('The disk is full.')
    if (!['EBUSY', 'EPERM', 'EACCES', 'EROFS', 'ENOENT'].includes(code)) throw error
    throw new Refusal(
      existsSync(file) && code !== 'EROFS'
        ? `“${basename(file)}” can't be replaced. If it is open in another program, close it there, or choose another name.`
        : `Files can't be saved in “${dirname(file)}”. Choose another folder.`,
    )
  }
}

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

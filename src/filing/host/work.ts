import { homedir } from 'node:os'
import { join, posix } from 'node:path'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Documents } from '../../print/host/documents.ts'
import { fileName, write } from '../../print/host/files.ts'
import { unopened } from '../../shell/desktop/desktop.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { filing, type PdfReply, portalSteps } from '../operations.ts'

/** The name for the PDF, without the folders that the server's name may have. */
const nameOf = (given: string) => {
  const name = fileName(posix.basename(given.replaceAll('\\', '/')))
  return /\.pdf$/i.test(name) ? name : name ? `${name}.pdf` : 'GST_Return.pdf'
}

/** Returns the host's operations for filing returns. They pass steps on to the server, and save the PDF of a filed return. */
export const filingWork = ({ cloud }: Host, documents: Documents): WorkOf<typeof filing> => ({
  /** Passes a step on to the server. Nothing of it is stored or logged here, for it carries usernames, one-time passwords and PANs. */
  async gstFiling({ action, payload }) {
    if (!Object.hasOwn(portalSteps, action)) return { success: false, message: 'Unknown GST filing action' }
    const reply = await cloud.send<object>(portalSteps[action] as never, payload)
    return Array.isArray(reply) ? { success: false, message: 'No response from server' } : { success: false, ...reply }
  },

  gstPortalSite: () => new URL(process.env.NIVRA_GST_PORTAL ?? 'https://www.gst.gov.in').host,

  async gstFiledPdfSave({ gstin, ret_period, return_type }): Promise<PdfReply> {
    const copy = filing['gst-filed-pdf']
    const reply = await cloud.send(copy, { gstin, ret_period, return_type })
    if (!copy.done(reply)) throw new Refusal(reply.message || 'No response from server', reply)
    const { pdf_base64, file_name } = copy.answer(reply as never)
    const pdf = Buffer.from(pdf_base64, 'base64')
    if (pdf.subarray(0, 5).toString('latin1') !== '%PDF-') throw new Refusal('The server did not return a valid PDF')
    const proposal = { name: nameOf(file_name), kind: 'PDF', folder: join(homedir(), 'Downloads'), title: 'Save filed return' }
    const filePath = await documents.save(proposal, write(pdf), unopened)
    return filePath ? { success: true, filePath } : { success: false, canceled: true }
  },
})

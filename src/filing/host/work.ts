import { homedir } from 'node:os'
import { join, posix } from 'node:path'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Documents } from '../../print/host/documents.ts'
import { fileName, write } from '../../print/host/files.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { type filing, type PdfReply, portalSteps } from '../operations.ts'

const PATIENCE_MS = 60_000

/** A server's name for a file may hold folders. */
const nameOf = (given: unknown) => {
  const name = fileName(posix.basename(String(given ?? '').replaceAll('\\', '/')))
  return /\.pdf$/i.test(name) ? name : name ? `${name}.pdf` : 'GST_Return.pdf'
}

export const filingWork = ({ cloud }: Host, documents: Documents): WorkOf<typeof filing> => ({
  /** Nothing of it is kept or noted here: it carries usernames, one-time passwords and PANs. */
  async gstFiling({ action, fields }) {
    if (!Object.hasOwn(portalSteps, action)) return { success: false, message: 'Unknown GST filing action' }
    const reply = await cloud.send<object>(portalSteps[action] as never, fields)
    return Array.isArray(reply) ? { success: false, message: 'No response from server' } : { success: false, ...reply }
  },

  gstPortalSite: () => new URL(process.env.NIVRA_GST_PORTAL ?? 'https://www.gst.gov.in').host,

  async gstFiledPdfSave({ gstin, ret_period, return_type }): Promise<PdfReply> {
    const { success, message, hint, pdf_base64, file_name } = await cloud.userApi('gstFiledPdf_desk', { gstin, ret_period, return_type }, PATIENCE_MS)
    if (success !== true) return { success: false, message: message || 'No response from server', ...(hint ? { hint: String(hint) } : {}) }
    const pdf = Buffer.from(String(pdf_base64 ?? ''), 'base64')
    if (pdf.subarray(0, 5).toString('latin1') !== '%PDF-') throw new Refusal('The server did not return a valid PDF')
    const proposal = { name: nameOf(file_name), kind: 'PDF', folder: join(homedir(), 'Downloads'), title: 'Save filed return' }
    const filePath = await documents.save(proposal, write(pdf), async () => true)
    return filePath ? { success: true, filePath } : { success: false, canceled: true }
  },
})

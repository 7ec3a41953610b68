// Saves the supplier's invoice, which was uploaded with a purchase, as a file.
import { download } from '../../print/page/report-files.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { drawnAt, readPicture } from '../../toolkit/page/picture-box.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { supplierPaperName } from '../rules/supplier-paper.ts'

/** Turns a WebP into a JPEG, for few programs outside a browser open a WebP. Other files stay, also a WebP that can't be read. */
async function common(file: Blob) {
  const picture = file.type === 'image/webp' && (await readPicture(file).catch(() => undefined))
  if (!picture) return file
  const { width, height } = picture
  return new Promise<Blob>(done => drawnAt(picture, { width, height }, '#fff').toBlob(jpeg => done(jpeg ?? file), 'image/jpeg', 0.92))
}

/** Saves the supplier's invoice as a file, if one was uploaded with the purchase. Otherwise tells the user. Throws when the purchase can't be read. */
export async function downloadSupplierPaper(invoiceId: number) {
  const saved = await ui.busy('Fetching uploaded invoice...', () => must('getpurchaseInvoiceById', { invoiceId }))
  const paper = saved?.uploaded_invoice_base64 ?? ''
  if (!saved || !/^data:[^;,]+;base64,/i.test(paper)) {
    return ui.alert('No invoice uploaded', 'No supplier invoice copy was uploaded for this purchase.', 'info')
  }
  const uploaded = await fetch(paper)
    .then(read => read.blob())
    .catch(() => undefined)
  if (!uploaded) throw new Unanswered('The uploaded file is damaged')
  const file = await common(uploaded)
  download(file, supplierPaperName({ ...saved, id: invoiceId }, file.type), file.type)
}

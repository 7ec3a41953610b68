// Copies a document to the clipboard as a file, and opens the program to paste it into.
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { OutsideApp, ShareReply } from '../operations.ts'
import type { InvoiceData } from '../rules/document.ts'
import { type ReportDocument, reportPageMarkup } from '../rules/report-document.ts'

const apps: [app: OutsideApp | 'folder', name: string, icon: string][] = [
  ['whatsapp', 'WhatsApp', 'bi-whatsapp'],
  ['telegram', 'Telegram', 'bi-telegram'],
  ['outlook', 'Outlook', 'bi-microsoft'],
  ['gmail', 'Gmail', 'bi-envelope'],
  ['facebook', 'Facebook', 'bi-facebook'],
  ['instagram', 'Instagram', 'bi-instagram'],
  ['linkedin', 'LinkedIn', 'bi-linkedin'],
  ['folder', 'Folder', 'bi-folder2-open'],
]

/**
 * Tells the user that a file is on the clipboard, and opens the program that he picks from `among`. `title` and `says`: the message. If the file couldn't be
 * copied, its folder opens instead, with the message `drag`. `inRow`: the programs are in one row, and not four to a row.
 */
export async function offerToPaste(
  { filePath, clipboardCopied }: ShareReply,
  { title, says, drag, among = apps, inRow }: { title: string; says: string | Markup; drag: string; among?: typeof apps; inRow?: true },
) {
  if (!filePath) return
  if (!clipboardCopied) {
    ui.toast('Opening folder', 'info', drag, 2500)
    return void ask('open-invoice-folder', filePath)
  }
  const chosen = await ui.form({
    title,
    icon: 'success',
    content: html`${says}<br><b>Press Ctrl+V</b> to paste it, or pick an app below:
      <div class="share-apps ${inRow && 'one-row'}">${among.map(([app, name, icon]) => html`<button type="button" class="btn btn-quiet" value="${app}"><i class="bi ${icon}"></i>${name}</button>`)}</div>`,
    read: (_popup, pressed) => pressed?.value as OutsideApp | 'folder',
  })
  if (chosen === 'folder') void ask('open-invoice-folder', filePath)
  else if (chosen) void ask('open-external-app', chosen)
}

/** The programs in which the people of a company write to each other. */
export const officeApps = apps.filter(([app]) => ['whatsapp', 'telegram', 'outlook', 'gmail', 'folder'].includes(app))

/** Copies a report's own workbook to the clipboard, and offers programs to paste it into. `title`: its name, such as "Invoice Report". */
export async function shareReport(title: string, { document, name }: { document: ReportDocument; name: string }) {
  const share = async () => ask('shareExcelReport', { html: reportPageMarkup(document).text, fileName: `${name}.xls` })
  const answer = await ui.busy(`Preparing ${title}...`, share).catch(error => void console.error(error))
  if (!answer) return ui.alert('Error', `Failed to share the ${title}`, 'error')
  if (!answer.success) return ui.alert('Error', `Could not prepare the ${title} for sharing.`, 'error')
  await offerToPaste(answer, {
    title: `${title} copied!`,
    says: `The ${title} Excel file is on your clipboard.`,
    drag: "Couldn't copy to clipboard, so the file's folder is open — drag the Excel file into your chat app.",
    among: officeApps,
  })
}

/**
 * Copies the document's PDF to the clipboard, and offers programs to paste it into. When no PDF could be made, tells the user and returns false. `templateId`:
 * the print template that the company has chosen.
 */
export async function shareInvoice(templateId: string | undefined, invoiceData: InvoiceData) {
  const isFee = !invoiceData.docType && invoiceData.org_new_stat === 1
  const invoice = invoiceData.docType === 'PURCHASE' ? 'purchase invoice' : isFee ? 'receipt' : 'invoice'
  const share = () => ask('copy-invoice-pdf-clipboard', { invoiceData, templateId: templateId ?? '' })
  const answer = await ui.busy(`Preparing ${invoice}...`, share).catch(error => void console.error(error))
  if (!answer?.success || !answer.filePath) {
    await ui.alert('Error', answer ? `Could not prepare the ${invoice} for sharing.` : `Failed to share ${invoice}`, 'error')
    return false
  }
  await offerToPaste(answer, {
    title: `${invoice[0]!.toUpperCase()}${invoice.slice(1)} copied!`,
    says: `The ${invoice} PDF is on your clipboard.`,
    drag: "Couldn't copy to clipboard, so the file's folder is open — drag the PDF into your chat app.",
  })
  return true
}

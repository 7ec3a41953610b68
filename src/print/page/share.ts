// A document as a file on the clipboard, and the programs that it may be pasted into.
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { OutsideApp } from '../operations.ts'
import type { InvoiceData } from '../rules/document.ts'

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

/** Answers whether there is a file to share; the user knows why not. */
export async function shareInvoice(templateId: string | undefined, invoiceData: InvoiceData) {
  const share = () => ask('copy-invoice-pdf-clipboard', { invoiceData, templateId: templateId ?? '' })
  const { success, filePath, clipboardCopied, error } = await ui.busy('Preparing the PDF…', share)
  if (!success || !filePath) {
    await ui.alert('Error', html`Could not prepare the invoice for sharing.<br><small>${error}</small>`, 'error')
    return false
  }
  if (!clipboardCopied) {
    ui.toast('Opening folder', 'info', "Couldn't copy to clipboard, so the file's folder is open — drag the PDF into your chat app.", 6000)
    void ask('open-invoice-folder', filePath)
    return true
  }
  const chosen = await ui.form({
    title: 'Invoice copied!',
    icon: 'success',
    content: html`The invoice PDF is on your clipboard.<br><b>Press Ctrl+V</b> to paste it, or pick an app below:
      <div class="share-apps">${apps.map(([app, name, icon]) => html`<button type="button" class="btn btn-quiet" value="${app}"><i class="bi ${icon}"></i>${name}</button>`)}</div>`,
    read: (_popup, pressed) => pressed?.value as OutsideApp | 'folder',
  })
  if (chosen === 'folder') void ask('open-invoice-folder', filePath)
  else if (chosen) void ask('open-external-app', chosen)
  return true
}

// The box for the supplier's own invoice, a picture or a PDF that is saved with the entry. The user can look at it and remove it. A hidden box holds it as a
// data URL.
import { html } from '../rules/html.ts'
import { dataUrl } from './data-url.ts'
import { the } from './dom.ts'
import { closeModal, openModal } from './open-modal.ts'
import { ui } from './ui.ts'
import './file-box.css'

const holder = () => the<HTMLInputElement>('#uploadedInvoiceBase64')
const picker = () => the<HTMLInputElement>('#invoiceUpload')

const read = (file: File) => dataUrl(file).catch(() => void ui.alert('Error', 'Failed to read the invoice file.', 'error'))

function hold(value: string, name: string) {
  holder().value = value
  the('#invoicePreviewActions').hidden = value === ''
  Object.assign(the('.file-box .file-name'), { textContent: name, title: name })
}

/** The files that a page takes, when these aren't any picture or PDF. */
export interface PaperKinds {
  accept: string
  /** The type of a file, whatever the PC calls it; undefined when the page doesn't take it. */
  typeOf: (file: File) => string | undefined
  /** The message when the user chooses any other file. */
  otherwise: { title: string; text: string }
}
const anyKind: PaperKinds = {
  accept: 'image/*,application/pdf,.pdf',
  typeOf: ({ name, type }) => (/\.pdf$/i.test(name) ? 'application/pdf' : type || 'application/octet-stream'), // some PCs don't know PDFs
  otherwise: { title: '', text: '' },
}

/**
 * Shows the invoice as large as the window allows. `view`: how the browser shows a PDF. A frame may show a file of the page's own, but no data URL that came
 * from elsewhere.
 */
async function preview(view = 'toolbar=0&navpanes=0&view=FitH') {
  const value = holder().value
  if (!value) return ui.alert('Info', 'No invoice uploaded.', 'info')
  const isPdf = /^data:application\/pdf/i.test(value)
  const bytes = await (await fetch(value)).blob()
  const address = URL.createObjectURL(new Blob([bytes], { type: isPdf ? 'application/pdf' : bytes.type }))
  const name = picker().files?.[0]?.name ?? 'Uploaded Invoice'
  document.body.insertAdjacentHTML(
    'beforeend',
    html`<div class="modal file-preview ${isPdf && 'pdf'}" id="filePreview" tabindex="-1" aria-label="${name}"><div class="modal-dialog ${!isPdf && 'modal-dialog-centered'}"><div class="modal-content">
      <div class="modal-header"><h2 class="modal-title">${name}</h2><button type="button" class="btn-close" data-bs-dismiss="modal" title="Close (Esc)"></button></div>
      ${isPdf ? html`<iframe src="${address}#${view}" title="${name}"></iframe>` : html`<img src="${address}" alt="${name}">`}</div></div></div>`.text,
  )
  const modal = the('#filePreview')
  if (!isPdf) modal.addEventListener('click', () => closeModal(modal), { once: true })
  /** A click into the PDF gives its frame the keys, and Esc would no longer close the pop-up: the pop-up takes them back. */
  const takeKeys = () => setTimeout(() => modal.contains(document.activeElement) && modal.focus())
  addEventListener('blur', takeKeys)
  await openModal(modal)
  removeEventListener('blur', takeKeys)
  modal.remove()
  URL.revokeObjectURL(address)
}

async function remove() {
  const question = { title: 'Remove Invoice', text: 'Are you sure you want to remove the uploaded invoice?', yes: 'Yes, remove it!', no: 'Cancel', loses: true }
  if (!(await ui.ask(question))) return
  fileBox.put('', 'No file chosen')
  holder().dispatchEvent(Object.assign(new Event('change', { bubbles: true }), { __userPick: true }))
  the('.file-choose').focus() // the pressed button is gone
  ui.toast('Removed!', 'success', 'The invoice has been removed.', 1500)
}

export const fileBox = {
  markup: html`<div class="labelled"><label for="invoiceUpload">Invoice</label><div class="file-box"><input type="hidden" id="uploadedInvoiceBase64">
    <input type="file" id="invoiceUpload" tabindex="-1" hidden>
    <button type="button" class="file-choose" title="Upload Invoice"><i class="bi bi-paperclip"></i><span class="file-name" id="invoiceFileNameLabel">Upload Invoice</span></button>
    <span id="invoicePreviewActions" hidden><button type="button" class="icon-row given" id="previewInvoiceBtn" title="Preview"><i class="bi bi-eye"></i></button><button
      type="button" class="icon-row given remove" id="removeInvoiceBtn" title="Remove"><i class="bi bi-x-lg"></i></button></span></div></div>`,
  /** Makes the buttons work: call it once the markup is on the page. `kinds`: the files that the page takes, if not any picture or PDF. */
  placed(kinds = anyKind) {
    picker().accept = kinds.accept
    the('.file-choose').addEventListener('click', () => picker().click())
    the('#previewInvoiceBtn').addEventListener('click', () => void preview())
    the('#removeInvoiceBtn').addEventListener('click', remove)
    picker().addEventListener('change', async () => {
      const [file] = picker().files!
      if (!file) return
      const type = kinds.typeOf(file)
      if (!type) {
        picker().value = ''
        if (!holder().value) hold('', 'No file chosen') // one that is there stays, and is saved
        return ui.alert(kinds.otherwise.title, kinds.otherwise.text)
      }
      const value = await read(new File([file], file.name, { type }))
      if (picker().files![0] !== file) return
      if (!value) return void (picker().value = '') // so that the user can choose the same file again
      hold(value, file.name)
      picker().dispatchEvent(new Event('paper'))
    })
  },
  /** Calls `tell` after each invoice that the user has chosen. */
  whenChosen: (tell: () => unknown) => picker().addEventListener('paper', () => void tell()),
  /** Calls `tell` each time the user has chosen or removed an invoice. */
  whenChanged(tell: () => unknown) {
    fileBox.whenChosen(tell)
    holder().addEventListener('change', () => void tell())
  },
  choose: () => picker().click(),
  preview,
  /** The file that the user has chosen on this page; undefined for a saved one. */
  file: () => picker().files![0],
  /** Shows the invoice of a saved entry, or none. */
  put(value: string | null | undefined, name = value ? 'Invoice Attached' : 'Upload Invoice') {
    picker().value = ''
    hold(value ?? '', name)
  },
  /** The invoice as a data URL; empty without one. */
  value: () => holder().value,
}

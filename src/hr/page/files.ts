// Uploads and opens the files that are stored with employees.
import { ask } from '../../toolkit/page/ask.ts'
import { chosenDataUrl } from '../../toolkit/page/data-url.ts'
import { the } from '../../toolkit/page/dom.ts'
import { popupForm } from '../../toolkit/page/record-popup.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { DocumentToSave, FileKind } from '../operations.ts'
import { documentTypes } from '../rules/employee.ts'
import { extensionOf, uploadKinds, whyNotUploaded } from '../rules/files.ts'

export interface Picked {
  name: string
  ext: string
  b64: string
}

/**
 * Lets the user choose a file of these `kinds`, such as "pdf". Resolves to the file's name and content. Undefined when the user cancels, or when the file can't
 * be uploaded; the user is then told why.
 */
export function pickFile(kinds = uploadKinds): Promise<Picked | undefined> {
  const picker = Object.assign(document.createElement('input'), { type: 'file', accept: kinds.map(kind => `.${kind}`).join() })
  return new Promise(done => {
    picker.addEventListener('cancel', () => done(undefined))
    picker.addEventListener('change', async () => {
      const [file] = picker.files!
      if (!file) return done(undefined)
      const ext = extensionOf(file.name)
      const refused = whyNotUploaded({ size: file.size, ext }, kinds)
      if (refused) {
        ui.toast(refused, 'error')
        return done(undefined)
      }
      const url = await chosenDataUrl(file)
      done(url === undefined ? undefined : { name: file.name, ext, b64: url.split(',')[1] ?? '' })
    })
    picker.click()
  })
}

/** Saves a stored file where the user chooses, and opens it. `kind` and `id`: the record that has the file, such as the "claim" with the id 5. */
export async function openFile(kind: FileKind, id: number) {
  const { success, message, canceled } = await ui.busy('Opening…', () => ask('harloOpenFile', { kind, id }))
  if (!success && !canceled) await ui.alert('Not opened', message || 'This file no longer exists', 'error')
}

type Upload = Omit<DocumentToSave, 'emp_id' | 'file_b64' | 'file_ext'>

/** Opens the form that uploads a document for an employee. Resolves to true when it was uploaded. */
export async function uploadDocument(emp_id: number) {
  let file: Picked | undefined
  const sent = await popupForm<Upload>({
    title: 'Upload document',
    icon: 'bi-file-earmark-arrow-up',
    size: 'lg',
    fields: [
      { name: 'doc_type', label: 'Type', kind: 'choice', options: documentTypes.map(type => ({ value: type, text: type })), wide: 6 },
      { name: 'doc_name', label: 'Document name', required: true, wide: 6, longest: 100 },
      { name: 'doc_no', label: 'Document no.', wide: 4, longest: 40 },
      { name: 'issue_date', label: 'Issue date', kind: 'date', wide: 4 },
      { name: 'expiry_date', label: 'Expiry date', kind: 'date', wide: 4 },
      { name: 'remarks', label: 'Remarks', wide: 12, longest: 200 },
    ],
    note: html`File (PDF / image / Word, max 10 MB) <button type="button" class="btn btn-quiet" data-does="choose">Choose file</button> <span>No file chosen</span>`,
    placed(_form, popup) {
      const choose = the('[data-does=choose]', popup)
      choose.addEventListener('click', async () => {
        file = (await pickFile()) ?? file
        if (file) choose.nextElementSibling!.textContent = file.name
      })
    },
    touched: () => file !== undefined,
    agree: 'Upload',
    save: paper => ask('harloDocUpload', { emp_id, ...paper, file_b64: file?.b64 ?? null, file_ext: file?.ext ?? null }),
    saved: 'Document uploaded',
  })
  return sent !== undefined
}

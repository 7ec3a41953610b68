// Downloads the copy of a filed return, and remembers who signs: this PC keeps name and designation for each GSTIN.
import { ask } from '../../toolkit/page/ask.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { PdfReply, ReturnName } from '../operations.ts'
import { showError, unlessBusy } from './portal.ts'

/** Returns a button that downloads the PDF of a filed return. It needs no listener of its own. `period` is MMYYYY, `style` is CSS. */
export const pdfButton = (name: ReturnName, gstin: string, period: string, style = '') =>
  html`<button type="button" class="btn btn-row" data-own-file data-filed-pdf="${name}" data-gstin="${gstin}" data-period="${period}"${style && html` style="${style}"`}><i class="bi bi-download"></i> Download PDF</button>`

/** Puts a button that downloads the filed return's PDF at the end of `banner`. A second call replaces the button. Without a banner nothing happens. */
export function attachPdf(banner: HTMLElement | null, name: ReturnName, gstin: string, period: string) {
  if (!banner) return
  let slot = banner.querySelector('[data-filed-pdf-slot]')
  if (!slot) {
    slot = document.createElement('span')
    slot.setAttribute('data-filed-pdf-slot', '')
    banner.append(slot)
  }
  slot.innerHTML = pdfButton(name, gstin, period).text
}

async function save(return_type: ReturnName, gstin: string, ret_period: string) {
  const reply: PdfReply = await ask('gstFiledPdfSave', { return_type, gstin, ret_period }).catch((error: Error) => ({ success: false, message: error.message }))
  if (reply?.success) return ui.toast('PDF saved', 'success', reply.filePath, 2600)
  if (!reply?.canceled) await showError(reply ?? { message: 'No response' }, 'PDF not available')
}
/** Saves the PDF of a filed return where the user wants it, and tells him the file or the error. `button` is disabled meanwhile. */
export const downloadPdf = async (name: ReturnName, gstin: string, period: string, button?: HTMLButtonElement | null) =>
  button ? unlessBusy(button, 'Preparing…', () => save(name, gstin, period)) : save(name, gstin, period)

document.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLButtonElement>('[data-filed-pdf]')
  if (button) void downloadPdf(button.dataset.filedPdf as ReturnName, button.dataset.gstin!, button.dataset.period!, button)
})

const boxes = { name: 'signName', desig: 'signDesig' } as const
const boxOf = (id: string) => document.getElementById(id) as HTMLInputElement | null

/** The name under which this PC keeps the boxes' texts. It has the GSTIN that the page shows now. */
let key = ''
function remember() {
  const record = Object.fromEntries(Object.entries(boxes).map(([field, id]) => [field, boxOf(id)?.value ?? '']))
  keepText(key, JSON.stringify(record))
}
/** Fills the empty boxes for the signatory's name and designation. This PC remembers the last texts for each GSTIN. */
export function initSignatory(gstin: string) {
  key = `gstSignatory_${gstin}`
  let kept: Record<string, unknown> = {}
  try {
    kept = JSON.parse(localStorage.getItem(key) ?? '{}') ?? {}
  } catch {} // nothing is remembered
  for (const [field, id] of Object.entries(boxes)) {
    const box = boxOf(id)
    if (!box) continue
    if (!box.value && typeof kept[field] === 'string') box.value = kept[field]
    box.addEventListener('change', remember)
  }
}
/** Returns the signatory's name and designation as they are typed; empty without these boxes. */
export const signatory = () => ({ signatory_name: boxOf(boxes.name)?.value.trim() ?? '', signatory_desig: boxOf(boxes.desig)?.value.trim() ?? '' })

publish({
  GstFiledPdf: {
    attach: attachPdf,
    download: downloadPdf,
    initSignatory,
    signatory,
    buttonHtml: (...given: Parameters<typeof pdfButton>) => pdfButton(...given).text,
  },
})

// Shows a payslip or a letter as it will be printed. It can be printed or saved as a PDF.
import { printPage } from '../../print/page/print-page.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { openModal } from '../../toolkit/page/open-modal.ts'
import { richText } from '../../toolkit/page/rich-text.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { incomplete } from '../../toolkit/rules/operations.ts'
import { letterPage, payslipPage } from '../rules/papers.ts'
import './papers.css'

/** Makes a PDF of the page, and saves it where the user chooses. */
export const savePdf = once(async (page: Markup, file_name: string) => {
  const { success, message, canceled } = await ui.busy('Making the PDF…', () => ask('harloHtmlToPdf', { html: page.text, file_name }))
  if (success) ui.toast('PDF saved')
  else if (!canceled) await ui.alert('Not saved', message || 'Could not save PDF', 'error')
})

interface Shown {
  title: string
  /** The whole paper. Without it `nothing` is shown. */
  page?: Markup | undefined
  nothing?: Markup
  file: string
}

async function showPaper({ title, page, nothing, file }: Shown) {
  const popup = Object.assign(document.createElement('div'), { className: 'modal hr-paper', tabIndex: -1, ariaLabel: title })
  popup.innerHTML = html`<div class="modal-dialog modal-lg"><div class="modal-content">
    <div class="modal-header"><h2 class="modal-title">${title}</h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
    <div class="modal-body">${page ? html`<iframe title="${title}" sandbox="allow-same-origin" tabindex="-1"></iframe>` : nothing}</div>
    ${page && html`<div class="modal-footer"><button type="button" class="btn btn-primary" data-does="print">Print</button><button type="button" class="btn btn-quiet" data-does="pdf">Download PDF</button></div>`}</div></div>`.text
  document.body.append(popup)
  const isHere = () => topModal() === popup && page !== undefined
  const does = { print: once(() => printPage(page!)), pdf: () => savePdf(page!, file) }
  const freeKeys = addKeys([{ key: 'Alt+P', label: 'Print', group: 'This paper', when: isHere, act: () => void does.print() }])
  if (page) {
    const frame = the<HTMLIFrameElement>('iframe', popup)
    frame.srcdoc = page.text
    frame.addEventListener('load', () => {
      frame.style.height = `${frame.contentDocument!.documentElement.scrollHeight}px`
    })
    for (const way of ['print', 'pdf'] as const) the(`[data-does=${way}]`, popup).addEventListener('click', () => void does[way]())
  }
  const closed = openModal(popup)
  the(page ? '[data-does=print]' : '.btn-close', popup).focus()
  await closed
  freeKeys()
  popup.remove()
}

/** Reads what the paper shows. Resolves to undefined after telling the user why it can't be read. */
async function opening<Answer>(read: () => Promise<Answer>) {
  try {
    const answer = await ui.busy('Opening…', read)
    if (!answer) throw new Unanswered(incomplete)
    return answer
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Not opened', error.message, 'error')
  }
}

/** Opens a pop-up that shows an issued letter as it is printed. */
export const viewLetter = once(async (id: number) => {
  const letter = await opening(() => must('harloLetterGet', { id }))
  if (!letter) return
  const { subject, letter_type, letter_no } = letter
  await showPaper({ title: subject || 'Letter', page: letterPage(letter, await richText(letter.body)), file: `${letter_type}_${letter_no}` })
})

/** Opens a pop-up that shows an employee's payslip of the month `ym`. A double click opens it once. */
export const openPayslip = once(async (emp_id: number, ym: string) => {
  const slip = await opening(() => must('harloPayslip', { emp_id, ym }))
  if (!slip) return
  const { available, month_label, emp } = slip
  await showPaper({
    title: `Payslip — ${emp.emp_name} · ${month_label}`,
    page: available ? payslipPage(slip) : undefined,
    nothing: html`<section class="void"><i class="bi bi-receipt"></i><p>No payroll saved in NIVRA for ${month_label}.</p>
      <small class="muted">Run payroll in NIVRA (Payroll &amp; Salary → NIVRA Payroll) first.</small></section>`,
    file: `Payslip_${emp.emp_name}_${ym}`,
  })
})

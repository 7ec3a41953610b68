// What the page says to the user and asks of them. Texts are always text, never markup.
import type { SweetAlertIcon, SweetAlertOptions } from 'sweetalert2'
import { html, type Markup } from '../rules/html.ts'

/** The dialog kit loads when something is first said. */
const kit = async () => (await import('sweetalert2')).default

const said = (text: string | Markup): Pick<SweetAlertOptions, 'html'> => ({ html: (typeof text === 'string' ? html`${text}` : text).text })
const look: SweetAlertOptions = {
  buttonsStyling: false,
  returnFocus: true,
  customClass: { popup: 'say', confirmButton: 'btn btn-primary', cancelButton: 'btn btn-quiet', denyButton: 'btn btn-quiet', actions: 'say-buttons' },
}

async function alert(title: string, text: string | Markup = '', icon: SweetAlertIcon = 'warning') {
  await (await kit()).fire({ ...look, title, icon, ...said(text), confirmButtonText: 'OK' })
}

export interface Question {
  title: string
  text?: string | Markup
  yes?: string
  no?: string
  icon?: SweetAlertIcon
}

/** True when the user agreed. The Y and N keys answer too. */
async function ask({ title, text = '', yes = 'Yes', no = 'No', icon = 'question' }: Question) {
  const swal = await kit()
  const byLetter = (event: KeyboardEvent) => {
    const letter = event.ctrlKey || event.altKey || event.metaKey ? '' : event.key.toLowerCase()
    if (letter !== 'y' && letter !== 'n') return
    event.preventDefault()
    letter === 'y' ? swal.clickConfirm() : swal.clickCancel()
  }
  const { isConfirmed } = await swal.fire({
    ...look,
    title,
    icon,
    ...said(text),
    showCancelButton: true,
    confirmButtonText: yes,
    cancelButtonText: no,
    didOpen: () => document.addEventListener('keydown', byLetter),
    willClose: () => document.removeEventListener('keydown', byLetter),
  })
  return isConfirmed
}

/** Asks for a password; nothing when the user left. */
async function secret({ title, text = '', yes = 'Confirm', missing }: { title: string; text?: string; yes?: string; missing: string }) {
  const { value } = await (await kit()).fire<string>({
    ...look,
    title,
    ...said(text),
    input: 'password',
    inputPlaceholder: 'Password',
    inputAttributes: { autocapitalize: 'off', autocomplete: 'off' },
    inputValidator: typed => (typed ? null : missing),
    allowOutsideClick: false,
    showCancelButton: true,
    confirmButtonText: yes,
  })
  return value
}

const signs = { success: 'bi-check-circle-fill', info: 'bi-info-circle-fill', warning: 'bi-exclamation-triangle-fill', error: 'bi-exclamation-circle-fill' }

/** A short word in the corner that goes by itself. It is no dialog: one that is open stays, and so does the cursor. */
function toast(title: string, icon: keyof typeof signs = 'success', text = '', lasts = 2200) {
  const corner = document.querySelector('.toasts') ?? document.body.appendChild(Object.assign(document.createElement('div'), { className: 'toasts' }))
  const word = Object.assign(document.createElement('div'), { className: `say-toast ${icon}`, role: 'status' })
  word.innerHTML = html`<i class="bi ${signs[icon]}"></i><b>${title}</b>${text && html`<span>${text}</span>`}`.text
  corner.append(word)
  setTimeout(() => word.remove(), lasts)
}

/** Covers the page while something runs that must not be interrupted. */
async function busy<T>(title: string, work: () => Promise<T>): Promise<T> {
  const swal = await kit()
  void swal.fire({ ...look, title, allowOutsideClick: false, allowEscapeKey: false, showConfirmButton: false, didOpen: () => swal.showLoading() })
  try {
    return await work()
  } finally {
    swal.close()
  }
}

export const ui = { alert, ask, secret, toast, busy }

// Lets the user change the company's template where a bill is about to be printed.
import { settingsOf } from '../../core/rules/settings.ts'
import { ask, must, unlessRefused } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { templateOf } from '../rules/templates.ts'
import { templateCards } from './template-cards.ts'

/** Lets the user pick a template, and saves it for the whole company. */
export async function chooseInvoiceTemplate(): Promise<void> {
  /** The company's template: the first one where the server says no. Without an answer no card is marked, but one can be chosen. */
  let current: string | undefined
  async function cards() {
    const settings = unlessRefused(must('getSettings'))
    current = await settings.then(known => settingsOf(known ?? {}).template_id).catch(() => undefined)
    return templateCards('template', current)
  }
  await ui.form({
    title: 'Invoice Template',
    yes: 'Save',
    no: 'Cancel',
    noFirst: true,
    hasClose: true,
    content: html`— used for Print, Share &amp; Download<div class="template-cards">Loading…</div>`,
    opened(popup) {
      the('.swal2-close', popup).title = 'Close (Esc)'
      void cards().then(({ text }) => {
        if (!popup.isConnected) return // closed meanwhile
        the('.template-cards', popup).outerHTML = text
        const first = popup.querySelector<HTMLInputElement>(':checked') ?? the<HTMLInputElement>('[name=template]', popup)
        first.focus()
        first.dispatchEvent(new Event('change', { bubbles: true }))
      })
      popup.addEventListener('keydown', event => {
        const cards = [...popup.querySelectorAll<HTMLInputElement>('[name=template]')]
        const end = { ArrowLeft: 0, ArrowUp: 0, ArrowRight: -1, ArrowDown: -1 }[event.key]
        if (end !== undefined && event.target === cards.at(end)) event.preventDefault() // the browser would go round to the other end
        if (event.key === 'Enter' && cards.some(card => card === event.target && !card.checked)) (event.target as HTMLInputElement).click()
      })
    },
    isReady: popup => ![undefined, current].includes(picked(popup)),
    async read(popup) {
      const chosen = picked(popup)!
      const save = the('.swal2-confirm', popup)
      save.textContent = 'Saving…'
      the<HTMLButtonElement>('.swal2-cancel', popup).disabled = false // the user may go on meanwhile
      const { success } = await ask('saveTemplateSetting', chosen)
      save.textContent = 'Save'
      if (success) ui.toast(`Invoice template changed to ${templateOf(chosen).name}`)
      else ui.toast('Could not save the template. Please try again.', 'error')
      return success
    },
  })
}

const picked = (popup: HTMLElement) => popup.querySelector<HTMLInputElement>('[name=template]:checked')?.value

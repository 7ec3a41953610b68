// Lets the user change the company's template where a bill is about to be printed.
import { settingsOf } from '../../core/rules/settings.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { templateOf } from '../rules/templates.ts'
import { templateCards } from './template-cards.ts'

/** Lets the user pick a template, and saves it for the whole company. */
export async function chooseInvoiceTemplate(): Promise<void> {
  const settings = await must('getSettings').catch(() => null)
  const current = settings ? settingsOf(settings).template_id : undefined // unread: no card is marked, but one can be chosen
  await ui.form({
    title: 'Invoice Template',
    yes: 'Save',
    no: 'Cancel',
    hasClose: true,
    content: html`— used for Print, Share &amp; Download${await templateCards('template', current)}`,
    opened(popup) {
      the('.swal2-close', popup).title = 'Close (Esc)'
      const cards = [...popup.querySelectorAll<HTMLInputElement>('[name=template]')]
      popup.addEventListener('keydown', event => {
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
      const { success } = await ask('saveTemplateSetting', chosen)
      save.textContent = 'Save'
      if (success) ui.toast(`Invoice template changed to ${templateOf(chosen).name}`)
      else ui.toast('Could not save the template. Please try again.', 'error')
      return success
    },
  })
}

const picked = (popup: HTMLElement) => popup.querySelector<HTMLInputElement>('[name=template]:checked')?.value

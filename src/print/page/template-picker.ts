// Lets the user change the company's template where a bill is about to be printed.
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { templateOf } from '../rules/templates.ts'
import { readSettings } from './bill-settings.ts'
import { templateCards } from './template-cards.ts'

/** Lets the user pick a template, and saves it for the whole company. */
export async function chooseInvoiceTemplate(): Promise<void> {
  const settings = await readSettings()
  if (!settings) return
  const { template_id: current } = settings
  const chosen = await ui.form({
    title: 'Invoice Template',
    yes: 'Save',
    no: 'Cancel',
    content: html`— used for Print, Share &amp; Download${await templateCards('template', current)}`,
    isReady: popup => ![undefined, current].includes(picked(popup)),
    async read(popup) {
      const { success } = await ask('saveTemplateSetting', picked(popup)!)
      if (!success) ui.toast('Could not save the template. Please try again.', 'error')
      return success && picked(popup)
    },
  })
  if (chosen) ui.toast(`Invoice template changed to ${templateOf(chosen).name}`)
}

const picked = (popup: HTMLElement) => popup.querySelector<HTMLInputElement>('[name=template]:checked')?.value

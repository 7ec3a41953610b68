// What printing adds to Settings: the template with a look at each, and how this PC prints.
import { settingsPage } from '../../organisation/page/settings-page.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { asMarkup, html } from '../../toolkit/rules/html.ts'
import { templateCards } from './template-cards.ts'

settingsPage.on(async ({ choices, preferences }) => {
  const [cards, { preview }] = await Promise.all([templateCards('template_id'), ask('get-invoice-print-preview')])
  choices.template_id = cards
  preferences.push({
    id: 'printPreview',
    section: 'template',
    label: 'Show Invoice Print Preview',
    about: 'bills open as a PDF instead of going to the printer.',
    on: preview,
    async save(on) {
      const { success, preview = on, error } = await ask('set-invoice-print-preview', on)
      if (!success) throw new Error(error)
      return preview
    },
  })
})

/** The whole sheet, to be read before it is chosen. */
document.addEventListener('click', ({ target }) => {
  const card = (target as Element).closest('.settings .template-sheet')?.parentElement
  if (!card) return
  const sheet = asMarkup(the('.template-sheet', card).outerHTML)
  void ui.form({ title: the('b', card).textContent, content: html`<div class="template-look">${sheet}</div>`, read: () => false })
})

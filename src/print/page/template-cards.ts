// Shows the templates to choose from, each as a sheet that is really printed so.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { asMarkup, html } from '../../toolkit/rules/html.ts'
import { layouts } from '../rules/layouts.ts'
import { sampleBill, sampleMeta } from '../rules/sample.ts'
import { templates } from '../rules/templates.ts'

/** Returns a card with a radio button for each template. `name` is that of the radio buttons, `current` the template now. */
export async function templateCards(name: string, current?: string) {
  const meta = sampleMeta(await ask('getOrganisation'))
  const sheet = (id: (typeof templates)[number]['id']) => {
    const { text: page } = layouts[id](sampleBill, meta)
    const paper = /@page \{ size: [^;]*?(landscape|A5|auto)/.exec(page)?.[1]
    return html`<span class="template-sheet ${paper}"><iframe sandbox tabindex="-1" aria-hidden="true" srcdoc="${page}"></iframe></span>`
  }
  return html`<div class="template-cards">${templates.map(
    ({
      id,
      name: title,
      note,
    }) => html`<label class="template-card">${sheet(id)}<input type="radio" name="${name}" value="${id}"${id === current && html` checked`}>
        <b>${title}</b> ${id === current && html`<span class="badge-soft">CURRENT</span>`}<small>${note}</small></label>`,
  )}</div>`
}

/** Shows a template's sheet large, to be read before it is chosen. */
export function lookAt(sheet: HTMLElement) {
  const title = the('b', sheet.parentElement!).textContent
  void ui.form({ title, content: html`<div class="template-look">${asMarkup(sheet.outerHTML)}</div>`, read: () => false })
}

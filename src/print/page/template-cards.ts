// Shows the templates to choose from, each as a sheet that is really printed so.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { asMarkup, html } from '../../toolkit/rules/html.ts'
import { layouts } from '../rules/layouts.ts'
import { sampleBill, sampleMeta } from '../rules/sample.ts'
import { templates } from '../rules/templates.ts'

/**
 * Returns the markup of a card for each template, with a sample bill and a radio button. `name`: the name of the radio buttons. `current`: the id of the
 * template in use.
 */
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

/** Shows a template's sample bill large, in a pop-up. `sheet`: the small sample on the template's card. */
export function showSample(sheet: HTMLElement) {
  const title = the('b', sheet.parentElement!).textContent
  void ui.form({ title, content: html`<div class="template-look">${asMarkup(sheet.outerHTML)}</div>`, read: () => false })
}

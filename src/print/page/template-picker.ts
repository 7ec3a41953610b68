// Changes the company's template right where a bill is about to be printed.
import { settingsOf } from '../../core/rules/settings.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { layouts } from '../rules/layouts.ts'
import { sampleBill, sampleMeta } from '../rules/sample.ts'
import { templateOf, templates } from '../rules/templates.ts'

/** What the template really prints, seen from afar. */
function sheet(id: (typeof templates)[number]['id'], meta: ReturnType<typeof sampleMeta>) {
  const { html: page } = layouts[id](sampleBill, meta)
  const isWide = /@page[^}]*landscape/.test(page)
  return html`<span class="template-sheet${isWide && ' wide'}"><iframe sandbox tabindex="-1" aria-hidden="true" srcdoc="${page}"></iframe></span>`
}

export async function pickTemplate() {
  const [{ template_id: current }, org] = await Promise.all([ask('getSettings').then(settingsOf), ask('getOrganisation')])
  const meta = sampleMeta(org)
  const chosen = await ui.form({
    title: 'Invoice Template',
    yes: 'Save',
    no: 'Cancel',
    content: html`— used for Print, Share &amp; Download<div class="template-cards">${templates.map(
      ({
        id,
        name,
        note,
      }) => html`<label class="template-card">${sheet(id, meta)}<input type="radio" name="template" value="${id}"${id === current && html` checked`}>
        <b>${name}</b> ${id === current && html`<span class="badge-soft">CURRENT</span>`}<small>${note}</small></label>`,
    )}</div>`,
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

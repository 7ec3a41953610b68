// Adds two choices to Settings: the unit that new products start with, and how many labels lie side by side on a roll.
import { settingsPage } from '../../organisation/page/settings-page.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { html } from '../../toolkit/rules/html.ts'

settingsPage.on(async ({ choices }) => {
  const units = await ask('getUoms')
  choices.default_uom_id = html`<select class="form-select" name="default_uom_id" id="default_uom_id"><option value="">None</option>${units.map(
    ({ id, uom_name }) => html`<option value="${id}">${uom_name}</option>`,
  )}</select>`
  choices.barcode_labels_per_row = html`<select class="form-select" name="barcode_labels_per_row" id="barcode_labels_per_row"><option>1</option><option>2</option><option>3</option></select>`
})

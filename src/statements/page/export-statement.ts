// Saves a statement as Excel or PDF, or shares it.
import { exportModel, type Way } from '../../print/page/export-model.ts'
import type { StatementModel } from '../../print/rules/statement-model.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'

const making = { xlsx: 'Generating Excel...', pdf: 'Generating PDF...', share: 'Preparing to share...' }

/**
 * Saves a statement as Excel or PDF, or copies it to the clipboard. When a list on the screen is filtered, that list is exported instead. `model`: undefined
 * when nothing was posted; then the user is told so.
 */
export async function exportStatement(model: StatementModel | undefined, way: Way) {
  if (model) return exportModel(model, way, { making: making[way], company: ask('getOrgName') })
  await ui.alert(way === 'share' ? 'Nothing to share' : 'Nothing to export', 'There is no data for the selected period.', 'info')
}

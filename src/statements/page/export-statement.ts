// Saves a statement as Excel or PDF, or shares it.
import { exportModel, type Way } from '../../print/page/export-model.ts'
import type { StatementModel } from '../../print/rules/statement-model.ts'

const making = { xlsx: 'Generating Excel...', pdf: 'Generating PDF...', share: 'Preparing to share...' }

/** Saves a statement as Excel or PDF, or copies it to the clipboard. When a list on the screen is filtered, that list is exported instead. */
export const exportStatement = (model: StatementModel, way: Way) => exportModel(model, way, { making: making[way] })

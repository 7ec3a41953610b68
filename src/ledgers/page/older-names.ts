// Publishes the names by which scripts ask for the older files of ledgers.
import { the } from '../../toolkit/page/dom.ts'
import { publish } from '../../toolkit/page/publish.ts'
import type { Period } from '../operations.ts'

const files = () => import('./older-exports.ts')

/** Returns the period in the boxes From and To, also while the list still shows another one. */
const inBoxes = (): Period => ({ from: the<HTMLInputElement>('#txFrom').value, to: the<HTMLInputElement>('#txTo').value })

/**
 * Publishes functions with which scripts save the ledger in the pop-up as a file for Excel, or print it. `period` returns the period to write into the file;
 * without it, that is the one in the boxes.
 */
export const publishBookFiles = (period = inBoxes) =>
  publish({
    exportLedgerExcelLegacy: async () => (await files()).exportBook('xls', period()),
    exportLedgerPDFLegacy: async () => (await files()).exportBook('pdf', period()),
  })

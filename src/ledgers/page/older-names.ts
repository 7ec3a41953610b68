// Publishes the names by which scripts ask for the older files of ledgers.
import { publish } from '../../toolkit/page/publish.ts'
import type { Period } from '../operations.ts'

const files = () => import('./older-exports.ts')

/**
 * Publishes functions with which scripts save the ledger in the pop-up as a file for Excel, or print it. `period` returns the period to write into the file.
 */
export const publishBookFiles = (period: () => Period) =>
  publish({
    exportLedgerExcelLegacy: async () => (await files()).exportBook('xls', period()),
    exportLedgerPDFLegacy: async () => (await files()).exportBook('pdf', period()),
  })

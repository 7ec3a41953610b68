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

type Ids = [sectionId: string, titleId: string, periodId: string]
/** Publishes functions with which scripts save the table of a ledger page as a file for Excel, or print it. */
export const publishSectionFiles = () =>
  publish({
    exportLedgerSectionExcelLegacy: async (...ids: Ids) => (await files()).exportSection('xls', ...ids),
    exportLedgerSectionPdfLegacy: async (...ids: Ids) => (await files()).exportSection('pdf', ...ids),
  })

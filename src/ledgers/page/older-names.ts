// Publishes the names by which scripts ask for the older files of ledgers.
import { publish } from '../../toolkit/page/publish.ts'
import type { Period } from '../operations.ts'
import type { Ids } from './older-exports.ts'

const files = () => import('./older-exports.ts')

/**
 * Publishes functions with which scripts save the ledger in the pop-up as a file for Excel, or print it. `period` returns the period to write into the file.
 */
export const publishBookFiles = (period: () => Period) =>
  publish({
    exportLedgerExcelLegacy: async () => (await files()).exportBook('xls', period()),
    exportLedgerPDFLegacy: async () => (await files()).exportBook('pdf', period()),
  })

/** Publishes functions with which scripts save the table of a ledger page as a file for Excel, print it, or take its parts. */
export const publishSectionFiles = () =>
  publish({
    exportLedgerSectionExcelLegacy: async (...ids: Ids) => (await files()).exportSection('xls', ...ids),
    exportLedgerSectionPdfLegacy: async (...ids: Ids) => (await files()).exportSection('pdf', ...ids),
    getLedgerSectionExportPieces: async (...ids: Ids) => (await files()).getLedgerSectionExportPieces(...ids),
    buildLedgerExportHtml: async (title: string, period: string, table: string) => (await files()).buildLedgerExportHtml(title, period, table),
  })

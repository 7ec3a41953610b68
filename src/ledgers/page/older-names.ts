// The names by which scripts ask a page for the files of earlier versions.
import { publish } from '../../toolkit/page/publish.ts'
import type { Period } from '../operations.ts'

const files = () => import('./older-exports.ts')

/** `period`: what the files say of theirs. */
export const publishBookFiles = (period: () => Period) =>
  publish({
    exportLedgerExcelLegacy: async () => (await files()).exportBook('xls', period()),
    exportLedgerPDFLegacy: async () => (await files()).exportBook('pdf', period()),
  })

type Ids = [sectionId: string, titleId: string, periodId: string]
export const publishSectionFiles = () =>
  publish({
    exportLedgerSectionExcelLegacy: async (...ids: Ids) => (await files()).exportSection('xls', ...ids),
    exportLedgerSectionPdfLegacy: async (...ids: Ids) => (await files()).exportSection('pdf', ...ids),
  })

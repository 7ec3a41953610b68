import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { payrollSheet } from '../../payroll/rules/payroll-sheet.ts'
import type { Documents } from '../../print/host/documents.ts'
import { write } from '../../print/host/files.ts'
import { unopened } from '../../shell/desktop/desktop.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { writeTemplate } from '../../toolkit/host/workbooks.ts'
import { asMarkup } from '../../toolkit/rules/html.ts'
import { templateOf } from '../../toolkit/rules/sheet-import.ts'
import { hr } from '../operations.ts'
import { cleanName, extensionOf, uploadKinds } from '../rules/files.ts'
import { claimWork } from './claims.ts'
import { issueLetter } from './letters.ts'

/** Returns the functions that answer HR's operations on this PC, such as opening a file, making a PDF or issuing a letter. */
export const hrWork = (
  { cloud, desktop }: Host,
  documents: Documents,
  unfinished: Unfinished,
): WorkOf<typeof hr> & ReturnType<typeof claimWork> & { harloLetterIssue: ReturnType<typeof issueLetter> } => ({
  hrAnew: () => true, // the operation's row ends the kept answer
  async harloOpenFile(asked) {
    const file = await cloud.asNow().must(hr.harloFile, asked)
    if (!file) return { success: false, message: 'This file no longer exists' }
    const name = cleanName(file.file_name)
    const ext = extensionOf(name)
    const opens = uploadKinds.includes(ext) ? desktop.open : unopened
    const saved = await documents.save({ name, kind: ext.toUpperCase() }, write(Buffer.from(file.b64, 'base64')), opens)
    return saved ? { success: true } : { success: false, canceled: true }
  },
  async harloHtmlToPdf({ html, file_name = '', landscape }) {
    const paper = landscape ? html.replace(/^(\s*<!doctype[^>]*>)?/i, '$1<style>@page { size: A4 landscape }</style>') : html // a size of the document's own counts
    const saved = await documents.save({ name: cleanName(file_name, 'pdf'), kind: 'PDF' }, async file => write(await documents.pdf(asMarkup(paper)))(file))
    return saved ? { success: true, path: saved } : { success: false, canceled: true }
  },
  async harloSalarySheetXlsx({ ym, rows, file_name }) {
    const sheet = templateOf(
      {
        ...payrollSheet,
        notes: [
          `Harlo salary sheet ${ym} — import in NIVRA → Payroll → Import Excel`,
          'Attendance-based suggestion. Check the figures in the Payroll import preview before saving.',
        ],
      },
      (rows ?? []).map(({ date, emp_name: name, gross, pf, esi, rfd, lwf, pt: pf2, net }) => ({ date, name, gross, pf, esi, rfd, lwf, pf2, net })),
    )
    const proposal = { name: cleanName(file_name || `Harlo_Salary_Sheet_${ym}`, 'xlsx'), kind: 'Excel Files' }
    const saved = await documents.save(proposal, file => writeTemplate(file, sheet, 3), unopened) // the sheet isn't opened here, it is imported in Payroll
    return saved ? { success: true, path: saved } : { success: false, canceled: true }
  },
  ...claimWork(unfinished),
  harloLetterIssue: issueLetter(unfinished),
})

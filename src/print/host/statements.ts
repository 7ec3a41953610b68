// Saves lists and statements as files: the page says what they contain, the host lays them out.

import type { Page } from '../../shell/windows.ts'
import { unhurried } from '../../toolkit/host/unhurried.ts'
import { asMarkup } from '../../toolkit/rules/html.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { ExportReply, StatementToExport } from '../operations.ts'
import { addToHtml } from '../rules/stamp.ts'
import type { StatementModel, TableModel } from '../rules/statement-model.ts'
import { statementPage } from '../rules/statement-page.ts'
import { generatedOn } from '../rules/statement-sheet.ts'
import type { TableRow } from '../rules/table-row.ts'
import type { DocStamp } from './doc-stamp.ts'
import type { Documents } from './documents.ts'
import { write } from './files.ts'
import { statementWorkbook } from './statement-workbook.ts'

/** Add-ons may send null for what a statement doesn't have. In a list it becomes an empty text, such as an empty cell: without it, all after it would move up. */
const withoutNulls = <Model>(model: Model): Model =>
  JSON.parse(JSON.stringify(model), function (this: unknown, _, value) {
    return value ?? (Array.isArray(this) ? '' : undefined)
  })

/** Returns the list with its rows, which may have been sent `ahead`. An add-on may leave out the columns: each cell of the longest row then has one. */
function wholeTable(given: Partial<TableModel> & { type: 'table' }, ahead: TableRow[] = []): TableModel {
  const { rows = ahead } = given
  const made = () => Array.from({ length: rows.reduce((most, { cells = [] }) => Math.max(most, cells.length), 1) }, () => ({}))
  return { ...given, rows, columns: given.columns?.length ? given.columns : made() }
}

async function pageOf(model: StatementModel, stamp: string) {
  const parts: string[] = []
  for await (const { text } of unhurried(statementPage(model, stamp))) parts.push(text)
  return asMarkup(parts.join(''))
}

/** Fails with words for the user when the list was too long: browsers need minutes for tens of thousands of rows, and give up. */
function tooLong(error: Error): never {
  throw /time(d )?out/i.test(error.message) ? new Refusal('This is too long for a PDF. Choose fewer days, or Excel.') : error
}

const kinds = { pdf: 'PDF Files', xlsx: 'Excel Files' }

/**
 * Returns functions that save lists and statements as Excel or PDF, or copy them to the clipboard. For a long list, a page first sends the rows in parts to
 * `takeRows`, and then calls `exportStatement`.
 */
export function openStatements(documents: Documents, docStamp: DocStamp) {
  /** The rows that pages have sent ahead. */
  const sent = new WeakMap<Page, TableRow[]>()
  return {
    takeRows({ rows, first }: { rows: TableRow[]; first: boolean }, page: Page) {
      const all = first ? [] : (sent.get(page) ?? [])
      for (const row of rows) all.push(row)
      sent.set(page, all)
      return true
    },

    async exportStatement({ format, model: sentModel, share = false }: StatementToExport, page: Page): Promise<ExportReply> {
      const given = withoutNulls(sentModel)
      const model = given.type === 'table' ? wholeTable(given, sent.get(page)) : (given as StatementModel)
      sent.delete(page)
      const extension = format === 'pdf' ? 'pdf' : 'xlsx'
      const base = model.fileName?.replace(/[\\/:*?"<>|]+/g, '_') ?? (model.fileBase || 'Statement').replace(/[^A-Za-z0-9_-]+/g, '_')
      const name = `${base}.${extension}`
      const make = async (file: string) => {
        const stamp = (await docStamp.currentStampText()) || generatedOn(new Date())
        if (extension === 'pdf') write(await documents.pdf(await pageOf(model, stamp)).catch(tooLong))(file)
        else await statementWorkbook(file, model, stamp)
      }
      if (share) return documents.shareFile(name, make)
      const filePath = await documents.save({ name, kind: kinds[extension] }, make)
      return filePath ? { success: true, filePath } : { success: false, canceled: true }
    },

    /** Copies a report that the page has written itself to the clipboard, as a file for spreadsheet programs. */
    async shareReport({ html, fileName }: { html: string; fileName?: string }) {
      return documents.shareFile(fileName || 'Report.xls', write(addToHtml(html, await docStamp.stampTextFor())))
    },
  }
}

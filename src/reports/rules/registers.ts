// The registers that an accountant reads: vouchers with their ledgers, in debit and credit.
import type { DrawnReport } from '../../print/rules/report-document.ts'
import type { TableRow } from '../../print/rules/table-row.ts'
import { dashedDay, dateTimeText } from '../../toolkit/rules/calendar.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { AuditorReportRow, RegisterOrg, TallyExportAnswer, TallyExportRow } from '../operations.ts'

const gstLedger = /^\s*[CSI]GST (Out|In)put/i
/** Returns the rows of a register, without the ledgers of GST when the company has no GSTIN. */
export const registerRows = (rows: readonly AuditorReportRow[], org: RegisterOrg | null) =>
  hasGst(org?.org_gst) ? rows : rows.filter(({ particulars }) => !gstLedger.test(particulars))

/** True for a ledger against the voucher's party. It is shown, but not summed. */
export const isLedgerLine = ({ tot_stat }: AuditorReportRow) => tot_stat === 0

export interface SalesLine extends TallyExportRow {
  /** True for every second bill, which has another background. */
  isOdd: boolean
}

/** Returns the rows of the sales report. A row without a date or number gets that of the last bill that has one. */
export function salesLines(rows: readonly TallyExportRow[]): SalesLine[] {
  let bill = -1
  let current: Pick<TallyExportRow, 'date' | 'refNo'> = {}
  return rows.map(row => {
    if (row.rowType === 'dr') {
      bill++
      current = { date: row.date || current.date, refNo: row.refNo || current.refNo }
    }
    return { ...row, date: row.date || current.date, refNo: row.refNo || current.refNo, isOdd: bill % 2 !== 0 }
  })
}

/** Returns the lines below the company's name: its address, GSTIN, phone and mail, as far as it has them. */
export function companyLines(org: RegisterOrg) {
  const reached = [org.org_phone, org.org_email].filter(Boolean).join('\u00a0\u00a0')
  return [org.org_addr, hasGst(org.org_gst) && `GSTIN - ${org.org_gst}`, reached].flatMap(line => line || [])
}

/**
 * Returns the sales report as a `document` for Excel or, with `onPaper`, for paper, and its file's `name`. In Excel the company has one row, the columns stand
 * below an empty one, and round-offs look like other lines.
 */
export function salesDocument(lines: readonly SalesLine[], answer: TallyExportAnswer, now: Date, onPaper: boolean): { document: DrawnReport; name: string } {
  const { fromDate, toDate } = answer
  const org = answer.org ?? {}
  const company = companyLines(org)
  const period = html`Sales Report | From: <b>${dashedDay(fromDate)}</b> To: <b>${dashedDay(toDate)}</b>`
  const amount = (value: number | undefined) => (Number(value) > 0 ? { text: Number(value), format: 'lakhs' as const } : '-')
  const total = (side: 'dr' | 'cr') => ({ text: roundMoney(lines.reduce((sum, line) => sum + (line[side] || 0), 0)), format: 'lakhs' as const })
  return {
    name: `Sales_Report_${fromDate}_to_${toDate}`,
    document: {
      title: org.org_name || 'SALES REPORT',
      below: onPaper
        ? [...company, html`<div style="padding: 5px; background: #f2f2f2">${period}</div>`]
        : [...(company.length > 0 ? [company.join('\u00a0\u00a0')] : []), period, '\u00a0'],
      sheet: 'Sales Report',
      columns: [
        { head: 'Sl No', align: 'center', width: 52.5 },
        { head: 'Date', width: 112.5 },
        { head: 'Invoice Number', width: 135 },
        { head: 'Ledger Dr', width: 420 },
        { head: 'Ledger Cr', width: 225 },
        { head: 'Dr (₹)', align: 'right', width: 127.5 },
        { head: 'Cr (₹)', align: 'right', width: 127.5 },
      ],
      rows: [
        ...lines.map(
          (line): TableRow => ({
            kind: line.rowType === 'dr' ? 'subtotal' : 'normal',
            italic: line.rowType === 'dr' || (onPaper && line.rowType === 'roundoff'),
            banded: line.isOdd,
            cells: [line.slNo ?? '', dashedDay(line.date), line.refNo ?? '', line.ledgerDr ?? '', line.creditLedger ?? '', amount(line.dr), amount(line.cr)],
          }),
        ),
        { kind: 'total', cells: [{ text: 'GRAND TOTAL', span: 5, align: 'right' }, total('dr'), total('cr')] },
        { cells: [{ text: `Generated On: ${dateTimeText(now)}`, span: 7, align: 'right' }] },
      ],
    },
  }
}

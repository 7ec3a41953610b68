// Reads what the books and a GSTR-2B have for a month. What can't be read is answered with the reason (`why`): that isn't the same as nothing.
import { readReturn } from '../../gst/page/return-file.ts'
import type { GstInputRow } from '../../gst/rules/excel-report.ts'
import { must } from '../../toolkit/page/ask.ts'
import type { Gstr2bJson } from '../rules/gstr2b.ts'
import { creditOf, reportedDocuments } from '../rules/gstr2b.ts'
import { boughtIn, soldIn } from '../rules/gstr3b-fill.ts'
import type { Portal } from './portal.ts'

/** `period`: MMYYYY; its first and last day. */
export type MonthOf = () => { period: string; from: string; to: string }

const tried = <T extends object>(what: string, reading: Promise<T>) =>
  reading.catch((error: unknown) => ({ what, why: error instanceof Error ? error.message : String(error) }))

/**
 * Returns functions that read a period's sales, purchases and credit. They never throw. After a failure the answer has only the name of these figures (`what`)
 * and the reason (`why`).
 */
export function monthReader({ call, month }: { call: Portal; month: MonthOf }) {
  const sales = () => tried('Sales', readReturn(month().from, month().to).then(soldIn))
  const statement = () =>
    tried(
      'GSTR-2B',
      call('gstr2bSaved', { ret_period: month().period, with_data: true }).then(({ success, message, data }) => {
        if (!success) throw new Error(message || 'No answer')
        return data && !Array.isArray(data) ? creditOf(reportedDocuments(data as Gstr2bJson)) : { none: true as const }
      }),
    )
  const purchases = () =>
    tried(
      'Purchases',
      must('excelReport', { fromDate: month().from, toDate: month().to, mode: 'gstInput' }).then(rows => {
        if (!Array.isArray(rows)) throw new Error('GST Input data not available')
        return boughtIn(rows as GstInputRow[])
      }),
    )
  return {
    sales,
    /** Reads the credit from the GSTR-2B; `none` when that wasn't downloaded. */
    statement,
    purchases,
    /** Reads the credit from the GSTR-2B, or else from the purchases. `unread`: why the GSTR-2B can't be read; empty when none was downloaded. */
    async credit() {
      const reported = await statement()
      return 'itc' in reported ? reported : { ...(await purchases()), unread: 'why' in reported ? reported.why : '' }
    },
  }
}

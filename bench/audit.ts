// Measures what accountants and auditors open: the audit trail of years, a month's sales by user and day, and a month as a file for Tally.
import { buildEnvelope } from '../src/gst/rules/tally.ts'
import { addDays, monthStart, today } from '../src/toolkit/rules/calendar.ts'
import type { Measure, Row } from './bench.ts'
import { atCloud } from './road.ts'
import type { Trial } from './trial.ts'

/**
 * Must stay a multiple of 100, for each of the hundred inserts counts i from 1 to ENTRIES / 100,
 * here 5,000. A fraction would add a row: 5,000.5 gives 5,001 a day.
 */
const ENTRIES = 500_000
/**
 * Taken once when the module loads, so that the filling and the requests mean the same day even if
 * the measuring runs past midnight.
 */
const now = today(new Date())

/** Adds 500,000 entries to the audit trail, spread over the last hundred days. */
async function fill({ cloud }: Trial) {
  // Goes from the oldest day to the newest: day 0 is 99 days ago, and day 99 is today, the day for
  // which `getAuditTrail_desk` is asked below.
  for (let day = 0; day < 100; day++)
    await cloud.books().query(
      `INSERT INTO audit (day, time, usr_id, usr, src, module, act, msg, info, chg, kind, row_id, life, v, lvl)
       WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${ENTRIES / 100})
       SELECT ?, '10:30:00', 1, 'Asha Rao', 'Desktop', 'Sales', 'Updated', 'Sales B/' || i, '["Amount: 500"]', '["Discount: 5 → 10"]', 'sales', i, 1, 2, '' FROM n
       RETURNING NULL AS made`,
      addDays(now, day - 99),
    )
}

export function forTheAuditor(large: Trial, blank: Measure): Row[] {
  const month = { fromDate: monthStart(now), toDate: now }
  // Adds two times that are measured one after the other: 40 ms and 60 ms make 100 ms.
  const answer = (endpoint: string, fields: object) => async () => (await blank.go()) + (await atCloud(large, endpoint, fields)).took
  // Holds the promise, so the entries are added once however often the row goes. A failed filling
  // fails the later goes too.
  let filled: Promise<void> | undefined
  let documents: Promise<string> | undefined
  return [
    {
      what: 'Opening audit_trail until its first entry, 500,000 entries',
      async go() {
        await (filled ??= fill(large))
        return large.opens('audit_trail', '#auditList tr[data-place]')
      },
      against: {
        what: "a blank page and the cloud's answer",
        go: answer('getAuditTrail_desk', { fromDate: now, toDate: now, page: 1, pageSize: 100 }),
      },
      limit: 3,
      goes: 5,
    },
    {
      what: 'Opening daily_sales_report until the month is drawn',
      go: () => large.opens('daily_sales_report', '.report-list tr[data-place]'),
      against: { what: "a blank page and the cloud's answer", go: answer('getDailySalesStaffWise_desk', { ...month, locId: 'all', prodId: 'all' }) },
      limit: 3,
      goes: 5,
    },
    {
      what: "Tally's file of a month, from the answer on",
      async go() {
        // The first go fetches the answer, and it is kept as text. Each go parses it anew within
        // the measured time, so `buildEnvelope` gets fresh objects.
        const text = await (documents ??= atCloud(large, 'getTallyXmlData_desk', { ...month, sales: 'all', returns: 'all', purchases: true }).then(
          ({ text }) => text,
        ))
        const from = performance.now()
        buildEnvelope(JSON.parse(text).data)
        return performance.now() - from
      },
      against: {
        what: 'that answer',
        go: async () => (await atCloud(large, 'getTallyXmlData_desk', { ...month, sales: 'all', returns: 'all', purchases: true })).took,
      },
      limit: 1,
      goes: 5,
    },
  ]
}

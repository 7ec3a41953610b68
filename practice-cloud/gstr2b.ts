// GSTR-2B: what suppliers have reported for a company. Here it is made of the company's own purchases, with the usual faults.

import type { Database } from '../src/books/database.ts'
import { type InputDocument, inputDocuments } from '../src/books/gst.ts'
import type { SavedStatement } from '../src/filing/operations.ts'
import { creditOf, type Gstr2bJson, reportedDocuments } from '../src/filing/rules/gstr2b.ts'
import { soldIn } from '../src/filing/rules/gstr3b-fill.ts'
import type { Gstr1Return } from '../src/gst/rules/return-json.ts'
import { done, type Request, refuse } from '../src/server/answers.ts'
import { columns } from '../src/server/tables.ts'
import { addMonths, type Day, financialYear, monthEnd, slashedDay, startYear, storedTime, today } from '../src/toolkit/rules/calendar.ts'
import { groupsOf } from '../src/toolkit/rules/groups.ts'
import { roundMoney } from '../src/toolkit/rules/inr.ts'
import { filedOf, gstinOf, latest, logOf, payloadOf, periodOf, portalRefuses, portalStep } from './filing.ts'
import { gstin } from './gstin.ts'
import type { CloudSubsystem } from './shared.ts'

/**
 * The form in which the statement and the messages write days.
 */
const dashed = (day: Day) => slashedDay(day).replaceAll('/', '-')
/**
 * Turns 062025 into 2025-06-01; madeOn then gives 2025-07-14.
 */
const firstDay = (period: string): Day => `${period.slice(2)}-${period.slice(0, 2)}-01`
/** The day on which the portal makes a month's statement. */
const madeOn = (period: string): Day => `${addMonths(firstDay(period), 1).slice(0, 8)}14`

/** The usual faults: the first purchase was never reported, the next has another amount, the next another form of its number, and the last another number. */
const slips: ((own: InputDocument) => InputDocument | undefined)[] = [
  () => undefined,
  ({ taxable, ...own }) => ({ ...own, taxable: roundMoney(taxable + 150) }),
  own => ({ ...own, inv_num: `GST/00${own.inv_num.replace(/\D/g, '')}` }),
  own => ({ ...own, inv_num: own.inv_num.replace(/\d/g, digit => 'JABCDEFGHI'[Number(digit)]!) }),
]

/**
 * True when the company files by the quarter, since it has uploaded the sales of three months as one. It gets one statement for the quarter, that of its last
 * month.
 */
async function isByQuarter(db: Database, asked: Request) {
  // The request is for another return, so its type is replaced to reach the log of GSTR-1.
  const sent = latest(await logOf(db, { ...asked, return_type: 'GSTR1' }), 'SAVE')
  const invoices = (sent && payloadOf<Gstr1Return>(sent).b2b?.flatMap(({ inv }) => inv)) ?? []
  // Characters 3 and 4 of a date such as 15-04-2025 are its month. One invoice of 04 in an upload
  // for 062025 is enough; without an upload the company counts as monthly.
  return invoices.some(({ idt }) => idt.slice(3, 5) !== periodOf(asked).slice(0, 2))
}

/** The statement of a month, or of the quarter that ends with it. Without purchases it is empty. */
async function statementOf(db: Database, period: string, isQuarter: boolean): Promise<Gstr2bJson> {
  const month = firstDay(period)
  const from = isQuarter ? addMonths(month, -2) : month
  // Reads from the start of the financial year and not of the period, so that older purchases are
  // at hand to be reported late.
  const inputs = await inputDocuments(db, { from: financialYear(startYear(from)).from, to: monthEnd(month) })
  const reported = inputs.filter(({ gst_num }) => gst_num)
  // Days written as year, month, day compare rightly as plain strings.
  const isNew = ({ inv_date }: InputDocument) => inv_date >= from
  const bought = reported.filter(({ type }) => type === 'Purchase' || type === 'Expense')
  const own = bought.filter(isNew)
  // In a month with few purchases suppliers report older ones late.
  const lacking = Math.max(0, slips.length + 1 - own.length)
  // Takes the missing number from the end of the older purchases. With 2 new ones 3 are lacking,
  // and of 7 older ones the slice starts at 4 and keeps the last 3. With 5 or more new ones
  // nothing is taken.
  const late = bought.filter(row => !isNew(row)).slice(bought.length - own.length - lacking)
  // Has to come before own[0] is used below. Older purchases or returns alone make no statement.
  if (own.length === 0) return { gendt: dashed(madeOn(period)), docdata: {} }

  // The marks of an ordinary document. The two extra invoices below override some of them.
  const said = { pos: '29', rev: 'N', itcavl: 'Y', rsn: '' }
  const taxes = ({ taxable: txval, igst, cgst, sgst }: Pick<InputDocument, 'taxable' | 'igst' | 'cgst' | 'sgst'>) => ({ txval, igst, cgst, sgst, cess: 0 })
  const supplier = ({ gst_num: ctin, cus_name: trdnm }: Pick<InputDocument, 'gst_num' | 'cus_name'>) => ({
    ctin,
    trdnm,
    supprd: period,
    supfildt: dashed(madeOn(period)).replace(/^14/, '11'),
  })
  // The place in the list decides the slip. The first purchase drops out, as undefined becomes an
  // empty list that flatMap removes. INV-12 would be GST/0012 in third place and INV-AB in fourth.
  // From the fifth on, rows stay as they are.
  const invoices = [...own, ...late].flatMap((row, place) => (slips[place] ? (slips[place](row) ?? []) : row))
  const first = own[0]!
  // An invoice that the books don't have, under the first purchase's supplier: 1000 and twice 25
  // make 1050. It is marked below as giving no credit.
  const unknown = { ...first, inv_num: `S-${period}`, taxable: 1000, igst: 0, cgst: 25, sgst: 25, invoice_value: 1050 }
  const carrier = { gst_num: gstin('29', 'AAJFS4417P'), cus_name: 'Sahyadri Goods Carriers', inv_num: `LR-${period}`, inv_date: monthEnd(month) }
  // Freight under reverse charge, 2400 and twice 60 making 2520, so that this kind is there in
  // each statement with purchases.
  const freight = { ...carrier, taxable: 2400, igst: 0, cgst: 60, sgst: 60, invoice_value: 2520 }
  const all = [
    ...invoices.map(row => ({ row, own: said })),
    { row: unknown, own: { ...said, itcavl: 'N', rsn: 'P' } },
    { row: freight, own: { ...said, rev: 'Y' } },
  ]
  const back = reported.filter(row => row.type === 'Purchase Return' && isNew(row))
  // Stands in when the period has no purchase return, so that there is still a credit note. Its
  // amounts are below zero like those of a return, because plus turns the sign of both.
  const lowered = { ...first, inv_num: `CN-${period}`, taxable: -100, igst: 0, cgst: -2.5, sgst: -2.5, invoice_value: -105 }
  const plus = (row: InputDocument) => ({ ...row, taxable: -row.taxable, igst: -row.igst, cgst: -row.cgst, sgst: -row.sgst })
  // Documents are grouped by GSTIN, so a supplier comes once with all its papers. The extra
  // invoice thus joins the first supplier's own, if others of it are left.
  return {
    gendt: dashed(madeOn(period)),
    docdata: {
      b2b: [...groupsOf(all, ({ row }) => row.gst_num).values()].map(rows => ({
        ...supplier(rows[0].row),
        inv: rows.map(({ row, own }) => ({ inum: row.inv_num, dt: dashed(row.inv_date), typ: 'R', val: row.invoice_value, ...own, ...taxes(row) })),
      })),
      cdnr: [...groupsOf(back.length > 0 ? back : [lowered], ({ gst_num }) => gst_num).values()].map(rows => ({
        ...supplier(rows[0]),
        nt: rows.map(row => ({ ntnum: row.inv_num, dt: dashed(row.inv_date), typ: 'C', val: -row.invoice_value, ...said, ...taxes(plus(row)) })),
      })),
    },
  }
}

async function savedOf(db: Database, asked: Request) {
  // The added Z marks the stored time as UTC. The left join keeps the statement even if its user
  // is no longer found.
  const [row] = await db.query<SavedStatement & { data: string }>(
    `SELECT s.downloaded_at || 'Z' AS downloaded_at, s.doc_count, s.gendt, s.data, u.username, TRIM(u.f_name || ' ' || u.l_name) AS user_name
     FROM gst_statement s LEFT JOIN user_mas u ON u.id = s.user_id WHERE s.gstin = ? AND s.ret_period = ?`,
    gstinOf(asked),
    periodOf(asked),
  )
  if (!row) return { saved: null, data: null }
  // The statement's text is split off, so that the details can be sent without it.
  const { data, ...saved } = row
  return { saved, data: JSON.parse(data) as Gstr2bJson }
}

/** The GSTR-1 that was filed for the month. Undefined: it isn't filed yet. */
async function filedSales(db: Database, asked: Request) {
  const log = await logOf(db, { ...asked, return_type: 'GSTR1' })
  // An upload alone isn't enough: the return must be filed as well.
  const sent = filedOf(log) && log.find(({ step, ok }) => step === 'SAVE' && ok === 1)
  return sent ? (JSON.parse(sent.detail).payload as Gstr1Return) : undefined
}

/**
 * Download makes a statement and stores it; the other two answers read the stored one. The GSTR-3B
 * figures join it with the filed GSTR-1, so they have no credit before a download.
 */
export const gstr2b: CloudSubsystem = {
  tables: { gst_statement: columns({ whole: 'user_id doc_count', text: 'gstin ret_period downloaded_at gendt data' }) },
  answers: {
    gstr2bDownload_desk: portalStep('GSTR2B', async (asked, { db, user }) => {
      const [gstin, ret_period] = [gstinOf(asked), periodOf(asked)]
      const made = madeOn(ret_period)
      // For 062025 the request is refused up to 2025-07-13 and accepted from the 14th.
      if (today(new Date()) < made)
        return portalRefuses('GSTR-2B of this month is not generated yet.', 'RET2B1023', `The GST portal generates it on ${dashed(made)}.`)
      const data = await statementOf(db, ret_period, await isByQuarter(db, asked))
      const doc_count = creditOf(reportedDocuments(data)).count
      // A new download replaces the old row, which keeps one for a GSTIN and period. The new
      // statement is complete before this, so a failure in making it leaves the old one in place.
      await db.remove('gst_statement', { gstin, ret_period })
      const kept = { gstin, ret_period, downloaded_at: storedTime(new Date()), user_id: user.id, doc_count, gendt: data.gendt!, data: JSON.stringify(data) }
      await db.insert('gst_statement', kept)
      // Reads the row back, so that the details have the same form as in gstr2bSaved_desk.
      return { ...done(data, { saved: (await savedOf(db, asked)).saved }), message: `${doc_count} document(s)` }
    }),
    gstr2bSaved_desk: async (asked, { db }) => {
      const { saved, data } = await savedOf(db, asked)
      // The whole statement is sent on request only; without one, saved is null.
      return done(asked.with_data ? data : undefined, { saved })
    },

    gstr3bAutoLiab_desk: portalStep('AUTOLIAB', async (asked, { db }) => {
      const [sales, { data }] = [await filedSales(db, asked), await savedOf(db, asked)]
      // One source is enough. The part that rests on the other is then left out of the answer and
      // not filled with zeros.
      if (!sales && !data) return refuse('Nothing is known of this month yet: file GSTR-1 first.', 400, { code: 'RT-3BAG1009' })
      const subtotal = (values: object) => ({ subtotal: values })
      const sold = sales && soldIn(sales)
      const credit = data && creditOf(reportedDocuments(data))
      return done({
        r3bautopop: {
          liabitc: {
            sup_details: {
              ...(sold && { osup_3_1a: subtotal(sold.taxed), osup_3_1c: subtotal({ txval: sold.free }) }),
              ...(credit && { isup_3_1d: subtotal(credit.reverse) }),
            },
            inter_sup: { unreg_details: sold?.places ?? [] },
            ...(credit && {
              elgitc: {
                itc4a1: subtotal(credit.itc.IMPG),
                itc4a3: subtotal(credit.itc.ISRC),
                itc4a4: subtotal(credit.itc.ISD),
                itc4a5: subtotal(credit.itc.OTH),
              },
            }),
          },
        },
      })
    }),
  },
}

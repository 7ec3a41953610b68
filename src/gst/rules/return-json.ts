// Builds the GSTR-1 return as the file that the GST portal takes (Returns → GSTR-1 → Prepare Offline → Upload), from the rows that the pages of its sections
// show.
import { isService, portalUnit } from '../../books/portal-units.ts'
import { shortNumber } from '../../organisation/rules/numbering.ts'
import { type Day, indiaDay, looksLikeDay } from '../../toolkit/rules/calendar.ts'
import type { ConsumerRow, HsnRow, InvoiceRow, NoteRow, SectionReply, SeriesRow } from '../operations.ts'

/**
 * Fields may be missing, and figures may be texts: scripts build returns, too. `org_gst_display`: the GSTIN of a company under the composition scheme, whose
 * `org_gst` is empty.
 */
type Reply<Row> = Partial<SectionReply<Partial<Row>>> & { org?: { org_gst_display?: string } }
export interface ReturnData {
  b2b: Reply<InvoiceRow>
  b2cs: Reply<ConsumerRow>
  hsn: Reply<HsnRow>
  hsnB2c: Reply<HsnRow>
  docs: Reply<SeriesRow>
  cdnr: Reply<NoteRow>
  fromDate: Day
  toDate: Day
}

interface Tax {
  iamt?: number
  camt?: number
  samt?: number
  csamt: number
}
interface Item {
  num: number
  itm_det: { txval: number; rt: number } & Tax
}
interface Paper {
  val: number
  pos: string
  rchrg: 'Y' | 'N'
  inv_typ: 'R'
  itms: Item[]
}
export type ReturnInvoice = { inum: string; idt: string } & Paper
export type ReturnNote = { ntty: string; nt_num: string; nt_dt: string } & Paper
export type ReturnConsumers = { sply_ty: 'INTER' | 'INTRA'; pos: string; typ: 'OE'; rt: number; txval: number } & Tax
type ReturnHsn = { num: number; hsn_sc: string; desc: string; uqc: string; qty: number; rt: number; txval: number } & Required<Tax>
interface ReturnSeries {
  num: number
  from: string
  to: string
  totnum: number
  cancel: number
  net_issue: number
}

export interface Gstr1Return {
  gstin: string
  /** MMYYYY */
  fp: string
  version: string
  hash: string
  b2b?: { ctin: string; inv: ReturnInvoice[] }[]
  b2cs?: ReturnConsumers[]
  cdnr?: { ctin: string; nt: ReturnNote[] }[]
  hsn?: { hsn_b2b: ReturnHsn[]; hsn_b2c: ReturnHsn[] }
  doc_issue?: { doc_det: { doc_num: 1 | 5; docs: ReturnSeries[] }[] }
}

const text = (value: unknown) => String(value ?? '')
/** Reads a number, or a text that is a decimal number as a whole. Anything else counts as 0, such as "0x10" or true. */
const number = (value: unknown) => (typeof value === 'number' || (typeof value === 'string' && /^[\s\d.e+-]*$/i.test(value)) ? Number(value) || 0 : 0)
/** Rounds to the paisa as the portal does: halves go up. */
const r2 = (value: unknown) => {
  const read = number(value)
  return Number.isFinite(read) ? Math.round((read + Number.EPSILON) * 100) / 100 : 0
}
/** "2026-08-31" and "31/08/2026" → "31-08-2026". A time becomes its day in India. What can't be read as a date stays as it is. */
function gstDate(value: unknown) {
  const [, first, month, year] = /^(\d\d)[-/](0\d|1[0-2])[-/](\d{4})\b/.exec(text(value)) ?? []
  if (year) return `${first}-${month}-${year}` // JavaScript would take the month for the day
  const day = looksLikeDay(value) ? value : indiaDay(value instanceof Date ? value.toJSON() : value)
  return looksLikeDay(day) ? day.split('-').reverse().join('-') : text(value)
}
const stateCode = (pos: unknown, otherwise: string) => /^\d\d?/.exec(text(pos).trim())?.[0].padStart(2, '0') ?? otherwise

/** Returns the month and year of a day as the GST portal writes them: "2026-06-30" → "062026". Empty for a text that is no date. */
export const returnPeriod = (toDate: string) => {
  const parts = toDate.split('-')
  return parts.length === 3 ? parts[1]! + parts[0]! : ''
}

function taxSplit(taxable: unknown, rate: unknown, isInter: boolean): Tax {
  const tax = (number(taxable) * number(rate)) / 100
  return isInter ? { iamt: r2(tax), csamt: 0 } : { camt: r2(tax / 2), samt: r2(tax / 2), csamt: 0 }
}

type Taxed = Partial<Pick<InvoiceRow, 'gstin' | 'pos' | 'reverseCharge' | 'rate' | 'taxableValue'>>

/** Groups rows by buyer and by document. A document has a row for each rate, which becomes one of its items. `id` tells documents apart. */
function byRecipient<Row extends Taxed, Own extends object>(
  rows: readonly Row[],
  ownState: string,
  { id, value, own }: { id: (row: Row) => unknown; value: (row: Row) => unknown; own: (row: Row) => Own },
) {
  const recipients = new Map<string, Map<string, Own & Paper>>()
  for (const row of rows) {
    const ctin = text(row.gstin).trim().toUpperCase()
    if (!ctin) continue
    const pos = stateCode(row.pos, ctin.slice(0, 2))
    const papers = recipients.get(ctin) ?? new Map<string, Own & Paper>()
    recipients.set(ctin, papers)
    const key = text(id(row))
    const paper = papers.get(key) ?? {
      ...own(row),
      ...({ val: r2(value(row)), pos, rchrg: row.reverseCharge === 'Y' ? 'Y' : 'N', inv_typ: 'R', itms: [] } satisfies Paper),
    }
    papers.set(key, paper)
    const itm_det = { txval: r2(row.taxableValue), rt: number(row.rate), ...taxSplit(row.taxableValue, row.rate, pos !== ownState) }
    paper.itms.push({ num: paper.itms.length + 1, itm_det })
  }
  return [...recipients].map(([ctin, papers]) => ({ ctin, papers: [...papers.values()] }))
}

/** Returns the rows of a section. A reply without a list has none. */
const rowsOf = <Row>(reply: Reply<Row> | null | undefined): Partial<Row>[] => (Array.isArray(reply?.rows) ? reply.rows.filter(Boolean) : [])

const hsnEntries = (reply: Reply<HsnRow> | undefined) =>
  rowsOf(reply)
    .filter(({ hsn }) => text(hsn).trim())
    .map((row, place): ReturnHsn => {
      const hsn_sc = text(row.hsn).trim()
      return {
        num: place + 1,
        hsn_sc,
        desc: [...text(row.description)].slice(0, 30).join(''),
        uqc: portalUnit(hsn_sc, row.uqc),
        qty: isService(hsn_sc) ? 0 : r2(row.totalQty),
        rt: number(row.rate),
        txval: r2(row.taxableValue),
        iamt: r2(row.igst),
        camt: r2(row.cgst),
        samt: r2(row.sgst),
        csamt: r2(row.cess),
      }
    })

function documentKinds(rows: readonly Partial<SeriesRow>[]) {
  const isCredit = ({ natureOfDocument }: Partial<SeriesRow>) => /credit/i.test(text(natureOfDocument))
  const series = (own: readonly Partial<SeriesRow>[]) =>
    own.map(({ srNoFrom, srNoTo, totalNumber, cancelled }, place): ReturnSeries => {
      const [totnum, cancel] = [number(totalNumber), number(cancelled)]
      return { num: place + 1, from: text(srNoFrom), to: text(srNoTo), totnum, cancel, net_issue: totnum - cancel }
    })
  return [
    { doc_num: 1 as const, docs: series(rows.filter(row => !isCredit(row))) },
    { doc_num: 5 as const, docs: series(rows.filter(isCredit)) },
  ].filter(({ docs }) => docs.length > 0)
}

/**
 * Returns the GSTR-1 return as the GST portal takes it, from the rows of its six sections. Sections without rows are left out. The return's month is the month
 * of `toDate`.
 */
export function buildReturn(given?: Partial<ReturnData> | null): Gstr1Return {
  const { b2b, b2cs, hsn, hsnB2c, docs, cdnr, toDate } = given ?? {}
  const org = b2b?.org ?? b2cs?.org ?? docs?.org
  const gstin = text(org?.org_gst || org?.org_gst_display) // the return may be that of a month before the composition scheme
    .trim()
    .toUpperCase()
  const ownState = gstin.slice(0, 2)
  const invoices = byRecipient(rowsOf(b2b), ownState, {
    id: ({ invId, invNum }) => text(invId) || invNum,
    value: ({ invValue }) => invValue,
    own: ({ invNum, invDate }) => ({ inum: text(invNum), idt: gstDate(invDate) }),
  })
  const notes = byRecipient(rowsOf(cdnr), ownState, {
    id: ({ noteId, noteNumber }) => text(noteId) || noteNumber,
    value: ({ noteValue }) => noteValue,
    own: ({ noteType, noteNumber, noteDate }) => ({ ntty: noteType || 'C', nt_num: text(noteNumber), nt_dt: gstDate(noteDate) }),
  })
  const consumers = rowsOf(b2cs).map((row): ReturnConsumers => {
    const pos = stateCode(row.pos, ownState)
    const isInter = pos !== ownState
    return {
      sply_ty: isInter ? 'INTER' : 'INTRA',
      pos,
      typ: 'OE',
      rt: number(row.rate),
      txval: r2(row.taxableValue),
      ...taxSplit(row.taxableValue, row.rate, isInter),
    }
  })
  const [hsn_b2b, hsn_b2c, doc_det] = [hsnEntries(hsn), hsnEntries(hsnB2c), documentKinds(rowsOf(docs))]
  return {
    gstin,
    fp: returnPeriod(text(toDate)),
    version: 'GST3.2.2',
    hash: 'hash',
    ...(invoices.length > 0 && { b2b: invoices.map(({ ctin, papers: inv }) => ({ ctin, inv })) }),
    ...(consumers.length > 0 && { b2cs: consumers }),
    ...(notes.length > 0 && { cdnr: notes.map(({ ctin, papers: nt }) => ({ ctin, nt })) }),
    ...(hsn_b2b.length + hsn_b2c.length > 0 && { hsn: { hsn_b2b, hsn_b2c } }),
    ...(doc_det.length > 0 && { doc_issue: { doc_det } }),
  }
}

/** Returns a copy of the return with short document numbers. The portal takes at most 16 characters. */
export const withShortNumbers = (file: Gstr1Return): Gstr1Return => ({
  ...file,
  ...(file.b2b && { b2b: file.b2b.map(({ ctin, inv }) => ({ ctin, inv: inv.map(own => ({ ...own, inum: shortNumber(own.inum) })) })) }),
  ...(file.cdnr && { cdnr: file.cdnr.map(({ ctin, nt }) => ({ ctin, nt: nt.map(own => ({ ...own, nt_num: shortNumber(own.nt_num) })) })) }),
  ...(file.doc_issue && {
    doc_issue: {
      doc_det: file.doc_issue.doc_det.map(({ doc_num, docs }) => ({
        doc_num,
        docs: docs.map(own => ({ ...own, from: shortNumber(own.from), to: shortNumber(own.to) })),
      })),
    },
  }),
})

const countIn = <Part>(parts: readonly Part[] = [], own: (part: Part) => readonly unknown[]) => parts.reduce((sum, part) => sum + own(part).length, 0)

/** Returns how many `invoices`, `notes` and number `series` a return has, and how many rows for `consumers` and `hsn` codes. */
export const countsOf = ({ b2b, b2cs = [], cdnr, hsn, doc_issue }: Gstr1Return) => ({
  invoices: countIn(b2b, ({ inv }) => inv),
  consumers: b2cs.length,
  notes: countIn(cdnr, ({ nt }) => nt),
  hsn: (hsn?.hsn_b2b.length ?? 0) + (hsn?.hsn_b2c.length ?? 0),
  series: countIn(doc_issue?.doc_det, ({ docs }) => docs),
})

/**
 * Returns the items of a return's invoices and notes, and its rows for consumers, each with taxable value, rate and taxes. `sign` is -1 for items of credit
 * notes, else 1.
 */
export function suppliesIn({ b2b = [], b2cs = [], cdnr = [] }: Gstr1Return) {
  const items = (papers: readonly Paper[], sign: 1 | -1) => papers.flatMap(({ itms }) => itms.map(({ itm_det }) => ({ ...itm_det, sign })))
  return [
    ...b2b.flatMap(({ inv }) => items(inv, 1)),
    ...b2cs.map(row => ({ ...row, sign: 1 as const })),
    ...cdnr.flatMap(({ nt }) => nt.flatMap(note => items([note], note.ntty === 'D' ? 1 : -1))),
  ]
}

/** Returns the sums of taxable value and of each tax over all `supplies`. Credit notes are deducted. */
export function suppliesTotal(supplies: ReturnType<typeof suppliesIn>) {
  const sum = (name: 'txval' | keyof Tax) => r2(supplies.reduce((total, row) => total + row.sign * (row[name] ?? 0), 0))
  return { txval: sum('txval'), iamt: sum('iamt'), camt: sum('camt'), samt: sum('samt'), csamt: sum('csamt') }
}

/** Returns the sums of taxable value and of each tax in a whole return, credit notes deducted. */
export const returnTotals = (file: Gstr1Return) => suppliesTotal(suppliesIn(file))

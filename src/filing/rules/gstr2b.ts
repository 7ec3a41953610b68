// Turns a GSTR-2B into rows: the documents that suppliers, customs and distributors have reported for the company. Its screen, the match with the books and the
// credit of GSTR-3B read them.
import { roundMoney } from '../../toolkit/rules/inr.ts'

interface Taxed {
  txval?: number
  igst?: number
  cgst?: number
  sgst?: number
  cess?: number
}
interface Supplier {
  ctin?: string
  trdnm?: string
  supprd?: string
  supfildt?: string
}
interface Invoice extends Taxed {
  inum?: string
  dt?: string
  typ?: string
  oinum?: string
  oidt?: string
  val?: number
  pos?: string
  rev?: string
  itcavl?: string
  rsn?: string
  irn?: string
}
interface Note extends Omit<Invoice, 'inum' | 'oinum' | 'oidt'> {
  ntnum?: string
  /** The same field in older statements. */
  nt_num?: string
  ontnum?: string
  ontdt?: string
}
interface Entry extends Taxed {
  boenum?: string
  boedt?: string
  portcode?: string
  refdt?: string
  isamd?: string
}
interface Distributed extends Taxed {
  doctyp?: string
  docnum?: string
  docdt?: string
  oinvnum?: string
  oinvdt?: string
  itcelg?: string
}

/** The statement as the GST portal publishes it; a section without documents may be missing, or null. */
export interface Gstr2bJson {
  gendt?: string
  docdata?: {
    b2b?: (Supplier & { inv?: Invoice[] })[]
    b2ba?: (Supplier & { inv?: Invoice[] })[]
    cdnr?: (Supplier & { nt?: Note[] })[]
    cdnra?: (Supplier & { nt?: Note[] })[]
    isd?: (Supplier & Distributed & { doclist?: Distributed[] })[]
    impg?: Entry[]
    impgsez?: (Supplier & Entry & { boe?: Entry[] })[]
  }
}

export interface Gstr2bDocRow {
  sec: 'B2B' | 'CDNR' | 'B2BA' | 'CDNRA' | 'IMPG' | 'IMPGSEZ' | 'ISD'
  gstin: string
  name: string
  supprd: string
  supfildt: string
  docNo: string
  /** "24-08-2026", as the portal gives it. */
  docDate: string
  docType: string
  /** The document that an amendment or a distributor's document is about. */
  origNo: string
  origDate: string
  val: number
  pos: string
  /** Y: the company owes the tax itself. */
  rev: string
  /** N: no credit is given. */
  itc: string
  rsn: string
  irn: string
  port: string
  refdt: string
  amended: string
  /** -1 for a credit note, which every total deducts. */
  sign: 1 | -1
  txval: number
  igst: number
  cgst: number
  sgst: number
  cess: number
}

export type Section = 'b2b' | 'notes' | 'amended' | 'imports' | 'isd'
export type Statement = Record<Section, Gstr2bDocRow[]>

const nothing = {
  docNo: '',
  docDate: '',
  docType: '',
  origNo: '',
  origDate: '',
  val: 0,
  pos: '',
  rev: '',
  itc: '',
  rsn: '',
  irn: '',
  port: '',
  refdt: '',
  amended: '',
  sign: 1 as const,
}
const text = (value: unknown) => String(value ?? '')
const number = (value: unknown) => Number(value) || 0
const supplierOf = ({ ctin, trdnm, supprd, supfildt }: Supplier) => ({
  gstin: text(ctin),
  name: text(trdnm),
  supprd: text(supprd),
  supfildt: text(supfildt),
})
const taxesOf = ({ txval, igst, cgst, sgst, cess }: Taxed) => ({
  txval: number(txval),
  igst: number(igst),
  cgst: number(cgst),
  sgst: number(sgst),
  cess: number(cess),
})
const saidOf = ({ dt, val, pos, rev, itcavl, rsn }: Invoice | Note) => ({
  docDate: text(dt),
  val: number(val),
  pos: text(pos),
  rev: text(rev),
  itc: text(itcavl),
  rsn: text(rsn),
})

const invoice = (sec: 'B2B' | 'B2BA', supplier: Supplier, own: Invoice): Gstr2bDocRow => ({
  ...nothing,
  sec,
  ...supplierOf(supplier),
  ...saidOf(own),
  ...taxesOf(own),
  docNo: text(own.inum),
  irn: text(own.irn),
  ...(sec === 'B2B' ? { docType: own.typ ?? 'R' } : { docType: 'Invoice (amended)', origNo: text(own.oinum), origDate: text(own.oidt) }),
})
const note = (sec: 'CDNR' | 'CDNRA', supplier: Supplier, own: Note): Gstr2bDocRow => ({
  ...nothing,
  sec,
  ...supplierOf(supplier),
  ...saidOf(own),
  ...taxesOf(own),
  docNo: text(own.ntnum ?? own.nt_num),
  docType: `${own.typ === 'D' ? 'Debit' : 'Credit'} note${sec === 'CDNRA' ? ' (amended)' : ''}`,
  sign: own.typ === 'D' ? 1 : -1,
  origNo: text(own.ontnum),
  origDate: text(own.ontdt),
})
const entry = (sec: 'IMPG' | 'IMPGSEZ', supplier: Supplier, own: Entry): Gstr2bDocRow => ({
  ...nothing,
  sec,
  ...supplierOf(supplier),
  ...taxesOf(own),
  docNo: text(own.boenum),
  docDate: text(own.boedt),
  itc: 'Y',
  docType: sec === 'IMPG' ? 'Bill of entry' : 'Bill of entry (SEZ)',
  port: text(own.portcode),
  refdt: text(own.refdt),
  amended: text(own.isamd),
})
const distributed = (supplier: Supplier, own: Distributed): Gstr2bDocRow => ({
  ...nothing,
  sec: 'ISD',
  ...supplierOf(supplier),
  ...taxesOf(own),
  docNo: text(own.docnum),
  docDate: text(own.docdt),
  itc: text(own.itcelg),
  docType: own.doctyp === 'C' ? 'ISD credit note' : 'ISD invoice',
  sign: own.doctyp === 'C' ? -1 : 1,
  origNo: text(own.oinvnum),
  origDate: text(own.oinvdt),
})

/**
 * Returns the documents of a GSTR-2B in lists: `b2b` has the invoices, `isd` the documents of input service distributors. A list is empty when the portal has
 * none.
 */
export function reportedDocuments({ docdata }: Gstr2bJson): Statement {
  const { b2b, b2ba, cdnr, cdnra, isd, impg, impgsez } = docdata ?? {}
  const each = <Own>(section: Own[] | null | undefined, rows: (own: Own) => Gstr2bDocRow | Gstr2bDocRow[]) =>
    Array.isArray(section) ? section.flatMap(rows) : []
  return {
    b2b: each(b2b, supplier => each(supplier.inv, own => invoice('B2B', supplier, own))),
    notes: each(cdnr, supplier => each(supplier.nt, own => note('CDNR', supplier, own))),
    amended: [
      ...each(b2ba, supplier => each(supplier.inv, own => invoice('B2BA', supplier, own))),
      ...each(cdnra, supplier => each(supplier.nt, own => note('CDNRA', supplier, own))),
    ],
    imports: [
      ...each(impg, own => entry('IMPG', { trdnm: 'Imports from overseas' }, own)),
      ...each(impgsez, supplier => (supplier.boe ?? [supplier]).map(own => entry('IMPGSEZ', { ...supplier, trdnm: supplier.trdnm || 'SEZ supplier' }, own))),
    ],
    isd: each(isd, supplier => (supplier.doclist ?? [supplier]).map(own => distributed(supplier, own))),
  }
}

const isYes = (flag: string) => flag.toUpperCase() === 'Y'
/** True unless the portal says that the document gives no credit. */
const givesCredit = ({ itc }: Gstr2bDocRow) => itc.toUpperCase() !== 'N'
const isReverse = ({ rev }: Gstr2bDocRow) => isYes(rev)
const allOf = (statement: Statement) => Object.values(statement).flat()
const sumOf = (rows: readonly Gstr2bDocRow[], figure: (row: Gstr2bDocRow) => number) => roundMoney(rows.reduce((sum, row) => sum + row.sign * figure(row), 0))
const taxOf = ({ igst, cgst, sgst, cess }: Gstr2bDocRow) => igst + cgst + sgst + cess

const amountsOf = (rows: readonly Gstr2bDocRow[]) => ({
  iamt: sumOf(rows, ({ igst }) => igst),
  camt: sumOf(rows, ({ cgst }) => cgst),
  samt: sumOf(rows, ({ sgst }) => sgst),
  csamt: sumOf(rows, ({ cess }) => cess),
})

/** Returns the credit of a GSTR-2B (`itc`), and its purchases with reverse charge (`reverse`), as GSTR-3B needs them. */
export function creditOf(statement: Statement) {
  const rows = allOf(statement)
  const typeOf = (row: Gstr2bDocRow) => (row.sec.startsWith('IMPG') ? 'IMPG' : row.sec === 'ISD' ? 'ISD' : isReverse(row) ? 'ISRC' : 'OTH')
  const of = (type: ReturnType<typeof typeOf>) => amountsOf(rows.filter(row => givesCredit(row) && typeOf(row) === type))
  const reverse = rows.filter(isReverse)
  return {
    /** The credit for each row of Table 4(A). */
    itc: { IMPG: of('IMPG'), ISRC: of('ISRC'), ISD: of('ISD'), OTH: of('OTH') },
    /** Purchases with reverse charge. */
    reverse: { txval: sumOf(reverse, ({ txval }) => txval), ...amountsOf(reverse) },
    /** The number of documents. */
    count: rows.length,
    /** The number of documents that amend earlier ones. */
    amended: statement.amended.length,
  }
}

/** Returns the totals of a GSTR-2B, such as the credit (`available.tax`) and the number of invoices (`b2b.count`). */
export function statementTotals(statement: Statement) {
  const all = allOf(statement)
  const { b2b, notes, imports } = statement
  const [available, blocked, reverse] = [all.filter(givesCredit), all.filter(row => !givesCredit(row)), all.filter(isReverse)]
  return {
    /** Documents that give credit. */
    available: { tax: sumOf(available, taxOf), ...amountsOf(available) },
    /** Documents that give none. */
    blocked: { tax: sumOf(blocked, taxOf), count: blocked.length },
    suppliers: new Set([...b2b, ...notes].map(({ gstin }) => gstin).filter(Boolean)).size,
    /** Invoices. */
    b2b: { count: b2b.length, txval: sumOf(b2b, ({ txval }) => txval) },
    notes: { count: notes.length, tax: sumOf(notes, taxOf) },
    imports: { count: imports.length, igst: sumOf(imports, ({ igst }) => igst) },
    /** Purchases with reverse charge. */
    reverse: { tax: sumOf(reverse, taxOf), count: reverse.length },
  }
}

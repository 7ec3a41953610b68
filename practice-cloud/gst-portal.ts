// What the GST portal does with a GSTR-1 file: which faults it finds, and what it adds up.
import { createHash } from 'node:crypto'
import type { Gstr1Summary, SummarySection } from '../src/filing/operations.ts'
import type { Gstr1Return } from '../src/gst/rules/return-json.ts'
import { roundMoney } from '../src/toolkit/rules/inr.ts'
import { gstin } from './gstin.ts'

// biome-ignore lint/suspicious/noExplicitAny: a file from outside, of which everything is in question
type Part = Record<string, any>

/**
 * Whatever is no array counts as an empty list, so a section that is absent or has another shape
 * is passed over and adds no fault.
 */
const list = (value: unknown): Part[] => (Array.isArray(value) ? value : [])
/**
 * Builds the number again from its state code, PAN and registration character and compares the
 * whole, which tests the "Z" and the check character in one go.
 */
const isGstin = (number: string) => number.length === 15 && gstin(number.slice(0, 2), number.slice(2, 12), number[12]) === number

/**
 * What faultsOf collects. portalErrors keeps just the sentence; errorReport groups by section and
 * spreads the item's fields beside code and sentence.
 */
interface Fault {
  code: string
  error: string
  section: string
  /** The faulty document or row, by the portal's own names. */
  item: Part
}
/**
 * Several checks share a kind: "day" stands for a malformed return period as well as for a
 * document dated outside it.
 */
const codes = { gstin: 'RET191113', number: 'RET191106', day: 'RET191115', twice: 'RET191206', tax: 'RET191150', unit: 'RET191301', sum: 'RET191310' }

/**
 * Gathers all faults instead of stopping at the first. The section and item variables are shared
 * state: refuse reads them at the moment it is called, so a loop has to set them before it runs
 * its checks.
 */
function faultsOf(file: Part): Fault[] {
  const faults: Fault[] = []
  let [section, item]: [string, Part] = ['', {}]
  // Keeps the current item by reference. That works because the loops assign a new object for the
  // next item and don't change the old one.
  const refuse = (isWrong: boolean, kind: keyof typeof codes, error: string) => void (isWrong && faults.push({ code: codes[kind], error, section, item }))
  // Each call starts its own set, so the place of the call decides how far a value must be unique:
  // a document number within its section, a rate within one document. A third occurrence is
  // reported again.
  const once = (what: string) => {
    const seen = new Set<unknown>()
    return (value: unknown) => {
      refuse(seen.has(value), 'twice', `${what} ${value} comes twice`)
      seen.add(value)
    }
  }
  const period = String(file.fp)
  refuse(!isGstin(String(file.gstin)), 'gstin', `${file.gstin} is no GSTIN`)
  // Month and year without a separator: 042025 passes, 132025 doesn't.
  refuse(!/^(0[1-9]|1[0-2])20\d\d$/.test(period), 'day', `${period} is no return period`)
  /** The months of the return. That of a quarter is filed for its last month. */
  const months = [0, 1, 2].slice(0, Number(period.slice(0, 2)) % 3 === 0 ? 3 : 1).map(back => String(Number(period.slice(0, 2)) - back).padStart(2, '0'))
  const number = (text: string) =>
    refuse(!/^[A-Za-z0-9/-]{1,16}$/.test(text), 'number', `Document number ${text} has more than 16 characters, or others than letters, digits, - and /`)

  /** Refuses IGST within the state, and CGST and SGST beyond it. */
  function tax(what: string, isWithin: boolean, { iamt, camt, samt }: Part) {
    // Presence is tested, not size: an IGST of 0 within the state is still refused. There CGST and
    // SGST must both be given and be equal.
    const isWrong = isWithin ? iamt !== undefined || camt === undefined || camt !== samt : iamt === undefined || camt !== undefined
    refuse(isWrong, 'tax', `${what} has the wrong taxes for its place`)
  }

  // Invoices and notes have the same structure under other names, so the caller passes the fields
  // that hold the documents, their number and their date.
  function papers(name: string, { within, no, day }: { within: 'inv' | 'nt'; no: string; day: string }) {
    const newBuyer = once('GSTIN')
    // Made outside the loop over buyers, so two buyers can't share a document number either.
    const newNumber = once('Document number')
    for (const { ctin, ...own } of list(file[name])) {
      ;[section, item] = [name, { ctin }]
      newBuyer(ctin)
      refuse(!isGstin(String(ctin)), 'gstin', `${ctin} is no GSTIN`)
      for (const paper of list(own[within])) {
        const shown = String(paper[no])
        // From here on faults name the document; those of the buyer's GSTIN above still name the
        // buyer.
        item = { [no]: shown }
        number(shown)
        newNumber(shown)
        const [, month = '', year] = String(paper[day]).split('-')
        // For 062025 the months are 06, 05 and 04: a document of 15-04-2025 passes, one of
        // 15-03-2025 doesn't.
        refuse(!months.includes(month) || year !== period.slice(2), 'day', `${shown} of ${paper[day]} doesn't belong to ${period}`)
        const newRate = once(`${shown}: rate`)
        for (const { itm_det } of list(paper.itms)) {
          newRate(itm_det.rt)
          tax(shown, paper.pos === String(file.gstin).slice(0, 2), itm_det)
        }
      }
    }
  }
  papers('b2b', { within: 'inv', no: 'inum', day: 'idt' })
  papers('cdnr', { within: 'nt', no: 'nt_num', day: 'nt_dt' })

  const newPlace = once('B2C supply')
  for (const row of list(file.b2cs)) {
    ;[section, item] = ['b2cs', { pos: row.pos }]
    // Place and rate make the key together: 29 at 5% and 29 at 18% may both be there, but neither
    // of them twice.
    newPlace(`${row.pos} at ${row.rt}%`)
    tax(`B2C supply ${row.pos}`, row.sply_ty === 'INTRA', row)
  }
  for (const rows of [list(file.hsn?.hsn_b2b), list(file.hsn?.hsn_b2c)]) {
    // The two tables have a set each, so one code may stand in both.
    const newCode = once('HSN code')
    for (const { hsn_sc, uqc, rt, qty } of rows) {
      ;[section, item] = ['hsn', { hsn_sc }]
      newCode(`${hsn_sc} in ${uqc} at ${rt}%`)
      // The comparison is strict: a service with its quantity left out is refused too, since only
      // the number 0 will do.
      refuse(String(hsn_sc).startsWith('99') && (uqc !== 'NA' || qty !== 0), 'unit', `${hsn_sc} is a service and has no unit`)
    }
  }
  for (const { docs } of list(file.doc_issue?.doc_det))
    for (const { from, to, totnum, cancel, net_issue } of list(docs)) {
      ;[section, item] = ['doc_issue', { inum: `${from} to ${to}` }]
      number(from)
      number(to)
      // Of 10 documents with 2 cancelled, net_issue must be 8.
      refuse(totnum - cancel !== net_issue, 'sum', `The documents from ${from} to ${to} don't add up`)
    }
  return faults
}

/** A sentence for each thing that is wrong with the file; none when the portal takes it. */
export const portalErrors = (file: Part) => faultsOf(file).map(({ error }) => error)

/** The faults as the portal reports them, by section and document. Undefined: it takes the file. */
export function errorReport(file: Part) {
  const report: Record<string, Part[]> = {}
  for (const { section, item, code, error } of faultsOf(file)) (report[section || 'file'] ??= []).push({ ...item, error_cd: code, error_msg: error })
  return Object.keys(report).length > 0 ? report : undefined
}

/** The checksum of what is filed: after another upload it is another one. */
export const checksum = (...what: unknown[]) => createHash('sha256').update(JSON.stringify(what)).digest('hex')

/** The portal's summary of a return, by section. */
export function summaryOf({ gstin, fp, b2b = [], b2cs = [], cdnr = [], hsn, doc_issue }: Gstr1Return, reference: string): Gstr1Summary {
  type Figures = { txval?: number; iamt?: number; camt?: number; samt?: number; csamt?: number }
  const section = (sec_nm: string, ttl_rec: number, items: Figures[], ttl_val?: number): SummarySection => {
    // Taxes that a row lacks count as 0, and rounding comes once, after the adding.
    const sum = (name: keyof Figures) => roundMoney(items.reduce((all, item) => all + (item[name] ?? 0), 0))
    return { sec_nm, ttl_rec, ttl_val: ttl_val ?? sum('txval'), ttl_igst: sum('iamt'), ttl_cgst: sum('camt'), ttl_sgst: sum('samt'), ttl_cess: sum('csamt') }
  }
  // Counts documents, but adds up the taxes of their rate lines. The total value is that of the
  // documents; sections built without it fall back on the taxable value.
  const papers = (sec_nm: string, own: { val: number; itms: { itm_det: Figures }[] }[]) => {
    const items = own.flatMap(({ itms }) => itms.map(({ itm_det }) => itm_det))
    return section(sec_nm, own.length, items, roundMoney(own.reduce((all, { val }) => all + val, 0)))
  }
  const goods = [...(hsn?.hsn_b2b ?? []), ...(hsn?.hsn_b2c ?? [])]
  const series = (doc_issue?.doc_det ?? []).flatMap(({ docs }) => docs)
  // Credit notes lower the totals and debit notes raise them: a credit of 1180 and a debit of 590
  // make -590.
  const notes = cdnr.flatMap(({ nt }) => nt).map(note => (note.ntty === 'D' ? note : withSign(note)))
  const sec_sum = [
    papers(
      'B2B',
      b2b.flatMap(({ inv }) => inv),
    ),
    section('B2CL', 0, []),
    section('B2CS', b2cs.length, b2cs),
    papers('CDNR', notes),
    section('CDNUR', 0, []),
    section('EXP', 0, []),
    section('NIL', 0, []),
    section('HSN', goods.length, goods),
    section('DOC_ISSUE', series.length, []),
  ]
  // The upload's reference goes into the checksum, so equal figures from a new upload still give
  // another one.
  return { gstin, ret_period: fp, chksum: checksum(reference, sec_sum), sec_sum }
}
/** A credit note with its amounts below zero. */
const withSign = <Note extends { val: number; itms: { itm_det: object }[] }>({ val, itms }: Note) => ({
  val: -val,
  itms: itms.map(({ itm_det }) => ({ itm_det: Object.fromEntries(Object.entries(itm_det).map(([name, amount]) => [name, -Number(amount)])) })),
})

// Reads a GSTR-1 file as the GST portal does, and says what it would refuse.
import { gstin } from './gstin.ts'

// biome-ignore lint/suspicious/noExplicitAny: a file from outside, of which everything is in question
type Part = Record<string, any>

const list = (value: unknown): Part[] => (Array.isArray(value) ? value : [])
const isGstin = (number: string) => number.length === 15 && gstin(number.slice(0, 2), number.slice(2, 12), number[12]) === number

/** A sentence for each thing that is wrong with the file; none when the portal takes it. */
export function portalErrors(file: Part): string[] {
  const errors: string[] = []
  const refuse = (isWrong: boolean, error: string) => void (isWrong && errors.push(error))
  const once = (what: string) => {
    const seen = new Set<unknown>()
    return (value: unknown) => {
      refuse(seen.has(value), `${what} ${value} comes twice`)
      seen.add(value)
    }
  }
  const period = String(file.fp)
  refuse(!isGstin(String(file.gstin)), `${file.gstin} is no GSTIN`)
  refuse(!/^(0[1-9]|1[0-2])20\d\d$/.test(period), `${period} is no return period`)
  const number = (text: string) =>
    refuse(!/^[A-Za-z0-9/-]{1,16}$/.test(text), `Document number ${text} has more than 16 characters, or others than letters, digits, - and /`)

  /** Tax of both kinds, or none where it belongs. */
  function tax(what: string, isWithin: boolean, { iamt, camt, samt }: Part) {
    refuse(
      isWithin ? iamt !== undefined || camt === undefined || camt !== samt : iamt === undefined || camt !== undefined,
      `${what} has the wrong taxes for its place`,
    )
  }

  function papers(buyers: Part[], { within, no, day }: { within: 'inv' | 'nt'; no: string; day: string }) {
    const newBuyer = once('GSTIN')
    const newNumber = once('Document number')
    for (const { ctin, ...own } of buyers) {
      newBuyer(ctin)
      refuse(!isGstin(String(ctin)), `${ctin} is no GSTIN`)
      for (const paper of list(own[within])) {
        const name = String(paper[no])
        number(name)
        newNumber(name)
        const [, month, year] = String(paper[day]).split('-')
        refuse(`${month}${year}` !== period, `${name} of ${paper[day]} doesn't belong to ${period}`)
        const newRate = once(`${name}: rate`)
        for (const { itm_det } of list(paper.itms)) {
          newRate(itm_det.rt)
          tax(name, paper.pos === String(file.gstin).slice(0, 2), itm_det)
        }
      }
    }
  }
  papers(list(file.b2b), { within: 'inv', no: 'inum', day: 'idt' })
  papers(list(file.cdnr), { within: 'nt', no: 'nt_num', day: 'nt_dt' })

  const newPlace = once('B2C supply')
  for (const row of list(file.b2cs)) {
    newPlace(`${row.pos} at ${row.rt}%`)
    tax(`B2C supply ${row.pos}`, row.sply_ty === 'INTRA', row)
  }
  for (const rows of [list(file.hsn?.hsn_b2b), list(file.hsn?.hsn_b2c)]) {
    const newCode = once('HSN code')
    for (const { hsn_sc, uqc, rt, qty } of rows) {
      newCode(`${hsn_sc} in ${uqc} at ${rt}%`)
      refuse(String(hsn_sc).startsWith('99') && (uqc !== 'NA' || qty !== 0), `${hsn_sc} is a service and has no unit`)
    }
  }
  for (const { docs } of list(file.doc_issue?.doc_det))
    for (const { from, to, totnum, cancel, net_issue } of list(docs)) {
      number(from)
      number(to)
      refuse(totnum - cancel !== net_issue, `The documents from ${from} to ${to} don't add up`)
    }
  return errors
}

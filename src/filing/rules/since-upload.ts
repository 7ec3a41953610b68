// Finds what has changed in the books since a GSTR-1 was uploaded: bills may have been corrected, made or deleted.
import type { Gstr1Return } from '../../gst/rules/return-json.ts'

/** Returns the same text for the same figures: a server may change the order of fields, and a product may have a new name. */
const asText = (part: unknown = []) =>
  JSON.stringify(part, (name, value) => {
    if (name === 'desc') return
    return typeof value === 'object' && !Array.isArray(value) && value ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value
  })

const invoices = ({ b2b = [] }: Gstr1Return) => new Map(b2b.flatMap(({ ctin, inv }) => inv.map(own => [own.inum, asText([ctin, own])])))
const notes = ({ cdnr = [] }: Gstr1Return) => new Map(cdnr.flatMap(({ ctin, nt }) => nt.map(own => [own.nt_num, asText([ctin, own])])))

/**
 * Returns what has changed in the books since a GSTR-1 was uploaded: the numbers of invoices and notes, and "sales to consumers". The HSN summary and the
 * documents issued are compared only when all of these are equal.
 */
export function changedSince(uploaded: Gstr1Return, now: Gstr1Return): string[] {
  const papers = [invoices, notes].flatMap(of => {
    const [before, after] = [of(uploaded), of(now)]
    return [...new Set([...before.keys(), ...after.keys()])].filter(number => before.get(number) !== after.get(number))
  })
  const others = { b2cs: 'sales to consumers', hsn: 'the HSN summary', doc_issue: 'the documents issued' }
  const [consumers, ...summaries] = Object.entries(others).map(([name, words]) =>
    asText(uploaded[name as keyof typeof others]) === asText(now[name as keyof typeof others]) ? [] : [words],
  )
  const found = [...papers, ...consumers!]
  return found.length > 0 ? found : summaries.flat()
}

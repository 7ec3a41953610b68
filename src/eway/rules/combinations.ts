// What the e-way bill system allows together: for each supply type the sub supply types, and for each of these the types of documents.

export const supplies = { O: 'Outward', I: 'Inward' }
export type Supply = keyof typeof supplies

export const subSupplies: Record<number, string> = {
  1: 'Supply',
  2: 'Import',
  3: 'Export',
  4: 'Job Work',
  5: 'For Own Use',
  12: 'Exhibition/Job Fair',
  10: 'Line Sales',
  11: 'Recipient Not Known',
  8: 'Others',
}
/** Sub supply types in the order in which users see them. */
const order = [1, 2, 3, 4, 5, 12, 10, 11, 8]

export const documentTypes = {
  INV: 'Tax Invoice (INV)',
  BIL: 'Bill of Supply (BIL)',
  BOE: 'Bill of Entry (BOE)',
  CHL: 'Delivery Challan (CHL)',
  CNT: 'Credit Note (CNT)',
  OTH: 'Other (OTH)',
}
export type DocumentType = keyof typeof documentTypes

/** By supply type and sub supply type the documents that are allowed. */
export type Combinations = Record<Supply, Record<number, DocumentType[]>>

const invoices: DocumentType[] = ['INV', 'BIL']
const challan: DocumentType[] = ['CHL']
const loose: DocumentType[] = ['CHL', 'OTH']
const any: DocumentType[] = ['INV', 'BIL', 'CHL', 'OTH']

export const allCombinations: Combinations = {
  O: { 1: invoices, 3: invoices, 4: challan, 5: challan, 12: challan, 10: challan, 11: loose, 8: any },
  I: { 1: invoices, 2: ['BOE'], 5: challan, 12: challan, 8: any },
}
/** The combinations for goods that stay within the business: without a sale there is no invoice. */
export const ownCombinations: Combinations = {
  O: { 5: challan, 12: challan, 10: challan, 11: loose, 8: loose },
  I: { 5: challan, 12: challan, 8: loose },
}

export interface Chosen {
  supply: string
  sub: number
  doc: string
}

/**
 * Returns the sub supply types (`subs`) and document types (`docs`) that the portal allows with a supply type. The returned `sub` and `doc` are the given types
 * if they are allowed, else the first allowed types.
 */
export function allowedTypes(combinations: Combinations, { supply, sub, doc }: Chosen) {
  const rows = combinations[supply as Supply] ?? combinations.O
  const subs = order.filter(code => rows[code])
  const chosen = subs.includes(Number(sub)) ? Number(sub) : subs[0]!
  const docs = rows[chosen]!
  return { subs, sub: chosen, docs, doc: docs.find(code => code === doc) ?? docs[0]! }
}

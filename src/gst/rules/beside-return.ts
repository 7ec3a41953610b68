// Finds what the books hold and the GST return lacks or has otherwise, with a way out for each. It is shown where a return is prepared, and stops nobody.
import type { TaxEntry, Taxes } from '../../books/beside-return.ts'
import type { GstWorkbook, TaxedDocument } from '../../books/gst.ts'
import { isServedHere } from '../../masters/rules/product.ts'
import { isTooLong, parseInvStartText, shortNumber } from '../../organisation/rules/numbering.ts'
import { type Day, shownDay } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { roundMoney, rupees, sumOf } from '../../toolkit/rules/inr.ts'

interface Reason {
  title: string
  /** What the user can do about it. */
  way: string
  /** Set where the other return is not concerned: GSTR-3B has only sums. */
  only?: 'GSTR1'
}
/** In the order in which they are shown. */
export const reasons = {
  unpaid: {
    title: 'Bills whose payment was never finished',
    way: 'They are in no ledger and no return. Open each of them, and pay or cancel it.',
  },
  income: {
    title: 'Other income with GST',
    way: 'It has no invoice number and no HSN code, so no return takes it. Bill it on the Sales page as a service instead.',
  },
  place: {
    title: 'IGST charged within the state',
    way: 'The customer’s card names your own state, so the return has CGST and SGST. Correct the card, then the bill. For an SEZ unit change the type at the GST portal. A buyer abroad belongs to Other Territory.',
  },
  served: {
    title: 'Rooms and meals with IGST',
    way: 'They have CGST and SGST, wherever the guest lives. Change the tax type on the customer’s card, then open the bill and save it.',
  },
  abroad: {
    title: 'Sold to Other Territory',
    way: 'The return has them as sales to consumers. If they are exports, take them out there at the GST portal, and enter them as exports (GSTR-1: Table 6A, GSTR-3B: 3.1(b)).',
  },
  large: {
    title: 'Sold to consumers in other states for more than ₹1,00,000',
    way: 'The return adds these bills to the other sales to consumers. GST wants each by itself: take them out there at the GST portal, and enter them in Table 5, and what came back of them in Table 9B.',
    only: 'GSTR1',
  },
  entry: {
    title: 'Entries on the tax heads',
    way: 'A return is made of bills. What such an entry corrects must be corrected on the bill, or entered at the GST portal.',
  },
  unlike: {
    title: 'In the ledgers otherwise than in the return',
    way: 'Open each of them and save it again.',
  },
  supplier: {
    title: 'Bought from suppliers without GSTIN',
    way: 'This tax is no credit. If the supplier has a GSTIN, enter it on his card.',
  },
  long: {
    title: 'Numbers of more than 16 characters',
    way: 'GST takes no longer ones, so the return has them short. With a shorter prefix under Organisation new ones stay whole.',
    only: 'GSTR1',
  },
  twice: {
    title: 'Numbers that stand twice',
    way: 'The GST portal takes a number for one document only: give one of them another.',
    only: 'GSTR1',
  },
  code: {
    title: 'Sold without HSN code',
    way: 'Table 12 lacks it. Enter the code in Product Master; sold assets are added to Table 12 at the GST portal.',
    only: 'GSTR1',
  },
} satisfies Record<string, Reason>
const reasonOf: Record<keyof typeof reasons, Reason> = reasons

/** Something in the books that the return lacks or has otherwise. */
export interface Beside {
  reason: keyof typeof reasons
  /** The document's number, or the name of the goods. */
  what: string
  day?: Day
  name?: string
  /** The tax on the document. */
  tax?: Taxes
  /** The tax in the return, where it differs. */
  returned?: Taxes
  /** For goods: what they were sold for, without tax. */
  taxable?: number
  /** For a bill that may have no tax: its total. */
  value?: number
  /** True for tax on purchases, which is about credit. */
  isInput?: boolean
  /** The document to open. */
  record?: Pick<TaxEntry, 'kind' | 'id'>
}

const taxOf = ({ lines }: TaxedDocument, sign = 1): Taxes => ({
  igst: sign * sumOf(lines.map(({ igst }) => igst)),
  cgst: sign * sumOf(lines.map(({ cgst }) => cgst)),
  sgst: sign * sumOf(lines.map(({ sgst }) => sgst)),
})
/** The state's code for places outside every state. */
const OTHER_TERRITORY = '97'
const asNamed = ({ number: what, day, name }: TaxedDocument) => ({ what, day, name })

/** Documents with IGST whose place of supply is the own state. The return goes by that place, and has CGST and SGST. */
const placed = (documents: readonly TaxedDocument[], ownState: string, sign: 1 | -1) =>
  documents.flatMap((document): Beside[] => {
    const tax = taxOf(document, sign)
    if (tax.igst === 0 || document.pos.slice(0, 2) !== ownState) return []
    const half = roundMoney(tax.igst / 2)
    return [{ reason: 'place', ...asNamed(document), tax, returned: { igst: 0, cgst: half, sgst: half } }]
  })

/** Documents with IGST on rooms or meals. CGST and SGST are due on these, wherever the guest lives. */
const served = (documents: readonly TaxedDocument[], ownState: string, sign: 1 | -1) =>
  documents.flatMap((document): Beside[] => {
    const tax = taxOf({ ...document, lines: document.lines.filter(({ hsn }) => isServedHere(hsn)) }, sign)
    return tax.igst === 0 || document.pos.slice(0, 2) === ownState ? [] : [{ reason: 'served', ...asNamed(document), tax }]
  })

/** Documents for places outside every state. They may be exports or, say, sales to a rig at sea: only the user knows. */
const abroad = (documents: readonly TaxedDocument[], sign: 1 | -1) =>
  documents.flatMap((document): Beside[] =>
    document.gstin || document.pos.slice(0, 2) !== OTHER_TERRITORY ? [] : [{ reason: 'abroad', ...asNamed(document), value: sign * document.value }],
  )

/** Bills with IGST to buyers without a GSTIN, of more than a lakh. */
const large = (bills: readonly TaxedDocument[], ownState: string) =>
  bills.flatMap((bill): Beside[] => {
    const isLarge = !bill.gstin && bill.value > 100_000 && taxOf(bill).igst > 0 && ![ownState, OTHER_TERRITORY].includes(bill.pos.slice(0, 2))
    return isLarge ? [{ reason: 'large', ...asNamed(bill), value: bill.value }] : []
  })

const textOf = (number: string) => parseInvStartText(number)?.prefix ?? number
/** The numbers that the return has to shorten: the first and the last of each series. */
const shortened = (documents: readonly TaxedDocument[]) =>
  [
    ...groupsOf(
      documents.filter(({ gstin, number }) => gstin && isTooLong(number)),
      ({ number }) => `${textOf(number)} ${textOf(shortNumber(number))}`,
    ).values(),
  ].map((own): Beside => {
    const ends = [...new Set([own[0], own.at(-1)!].map(({ number }) => number))]
    return { reason: 'long', what: `${ends.join(' to ')} → ${ends.map(shortNumber).join(' to ')}`, name: counted(own.length, 'document') }
  })

const twice = (documents: readonly TaxedDocument[]) =>
  [...groupsOf(documents, ({ number }) => shortNumber(number)).values()].flatMap((own): Beside[] =>
    own.length > 1 ? own.map(document => ({ reason: 'twice', ...asNamed(document) })) : [],
  )

function withoutCode({ sales, returns }: GstWorkbook) {
  const lines = [sales, returns].flatMap((documents, place) =>
    documents.flatMap(({ lines }) => lines.filter(({ hsn }) => !hsn).map(({ product, taxable }) => ({ product, taxable: place ? -taxable : taxable }))),
  )
  return [...groupsOf(lines, ({ product }) => product)].flatMap(([what, own]): Beside[] => {
    const taxable = sumOf(own.map(({ taxable }) => taxable))
    return taxable ? [{ reason: 'code', what, taxable }] : []
  })
}

function inputs({ inputs }: GstWorkbook) {
  return inputs.flatMap(({ type, gst_num, inv_num, inv_date: day, cus_name: name, igst, cgst, sgst }): Beside[] => {
    const tax = { igst, cgst, sgst }
    if (type === 'Other Income') return [{ reason: 'income', what: `${type} ${inv_num}`, day, name, tax }]
    const isCredit = gst_num || igst + cgst + sgst === 0
    return isCredit ? [] : [{ reason: 'supplier', what: type === 'Expense' ? `${type} ${inv_num}` : inv_num, day, name, tax, isInput: true }]
  })
}

const asBeside = ({ reason, kind, id, number, day, name, isInput, ...tax }: TaxEntry): Beside => ({
  reason,
  what: number,
  day,
  name,
  tax,
  isInput,
  record: { kind, id },
})

/**
 * Compares the books with a period's GST return. Returns a row for each document or amount that the return lacks or has with another value. `entries`: the
 * answer of `getTaxEntries`. `gstin`: the company's GSTIN.
 */
export const besideReturn = (workbook: GstWorkbook, entries: readonly TaxEntry[], gstin: string): Beside[] => [
  ...entries.map(asBeside),
  ...inputs(workbook),
  ...placed(workbook.sales, gstin.slice(0, 2), 1),
  ...placed(workbook.returns, gstin.slice(0, 2), -1),
  ...served(workbook.sales, gstin.slice(0, 2), 1),
  ...served(workbook.returns, gstin.slice(0, 2), -1),
  ...abroad(workbook.sales, 1),
  ...abroad(workbook.returns, -1),
  ...large(workbook.sales, gstin.slice(0, 2)),
  ...shortened(workbook.sales),
  ...shortened(workbook.returns),
  ...twice(workbook.sales),
  ...twice(workbook.returns),
  ...withoutCode(workbook),
]

/**
 * Returns the rows of `found` that concern one return, GSTR-1 or GSTR-3B. Rows about tax on purchases are left out unless the return takes its credit from the
 * books (`takesCredit`).
 */
export const besideOf = (found: readonly Beside[], name: 'GSTR1' | 'GSTR3B', takesCredit = false) =>
  found.filter(({ reason, isInput }) => (isInput ? takesCredit : !reasonOf[reason].only || name === 'GSTR1'))

const taxNames = { igst: 'IGST', cgst: 'CGST', sgst: 'SGST' } as const
/** Returns the taxes that aren't 0 as a text: "CGST ₹540.00 · SGST ₹540.00". */
export const taxesText = (taxes: Taxes) =>
  Object.entries(taxNames)
    .flatMap(([tax, name]) => (taxes[tax as keyof Taxes] ? `${name} ${rupees(taxes[tax as keyof Taxes])}` : []))
    .join(' · ')

/** Returns a row in one line: "Other Income 12, 24 Dec 2026, CGST ₹540.00 · SGST ₹540.00: Other income with GST". */
export const besideText = ({ reason, what, day, tax, taxable, value = taxable }: Beside) =>
  `${[what, day && shownDay(day), tax ? taxesText(tax) : value && rupees(value)].filter(Boolean).join(', ')}: ${reasons[reason].title}`

// Fills the form of GSTR-3B: with the portal's own values, with the sales in the books, and with credit from GSTR-2B or from purchases.
import type { GstInputRow } from '../../gst/rules/excel-report.ts'
import { type Gstr1Return, suppliesIn, suppliesTotal } from '../../gst/rules/return-json.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { roundMoney, rupees } from '../../toolkit/rules/inr.ts'
import type { creditOf } from './gstr2b.ts'
import {
  type Amounts,
  type Column,
  type Gstr3bForm,
  type Gstr3bPayload,
  headings,
  type PlaceList,
  pathOf,
  placeLists,
  type Source,
  type Taxes,
  tables,
} from './gstr3b.ts'

type Values = Partial<Record<Column, number>>

/** Writes values into the boxes of a row, and returns how many boxes it has filled. Values from the books only go into empty boxes. */
function fill(form: Gstr3bForm, path: string, values: Values, source: Source) {
  let filled = 0
  for (const [column, value] of Object.entries(values)) {
    const box = `${path}.${column}`
    const held = form.boxes[box]
    const isKept = source === 'nivra' && (held !== 0 || roundMoney(value) === 0)
    if (held === undefined || isKept) continue
    form.boxes[box] = roundMoney(value)
    form.from[box] = source
    filled++
  }
  return filled
}

// ---- the portal's values

type Node = Record<string, unknown>
const isNode = (value: unknown): value is Node => typeof value === 'object' && value !== null

/** Finds the object that has one of these names, the least deep first. */
function findNode(answer: unknown, names: readonly string[]): Node | undefined {
  const queue = isNode(answer) ? [answer] : []
  const seen = new Set(queue)
  for (const node of queue)
    for (const [name, value] of Object.entries(node)) {
      if (!isNode(value)) continue
      if (names.includes(name.toLowerCase())) return value
      if (!seen.has(value)) queue.push(value)
      seen.add(value)
    }
}

const isNumber = (value: unknown) => (typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')) && Number.isFinite(Number(value))
function amountsOf(node: Node | undefined): Values | undefined {
  const from = [node?.subtotal, node?.total, node].find(isNode)
  const held = Object.keys(headings).filter(column => isNumber(from?.[column]))
  return held.length > 0 ? Object.fromEntries(held.map(column => [column, Number(from![column])])) : undefined
}

/** Writes all values of the portal's `answer` into the form, also over typed values. Returns how many values were written. */
export function fillFromPortal(form: Gstr3bForm, answer: unknown) {
  let filled = 0
  const { outward, operators, credit } = tables
  for (const part of [...outward.parts, ...operators.parts, ...credit.parts]) {
    const group = part.listed && findNode(answer, [part.name])
    const listed = Array.isArray(group) ? group.filter(isNode) : []
    for (const row of part.rows) {
      const own = findNode(answer, [...(row.portal ?? []), ...(part.listed ? [] : [row.code])])
      const values = amountsOf(own) ?? amountsOf(listed.find(({ ty }) => ty === row.code))
      if (values) filled += fill(form, pathOf(part, row), values, 'portal')
    }
  }
  for (const [name, { sent }] of Object.entries(placeLists)) {
    const list = findNode(answer, [sent])
    if (!Array.isArray(list) || list.length === 0) continue
    form[name as PlaceList] = list
      .filter(place => place?.pos)
      .map(({ pos, txval, iamt }) => ({
        pos: String(pos).padStart(2, '0'),
        txval: Number(txval) || 0,
        iamt: Number(iamt) || 0,
        from: { txval: 'portal', iamt: 'portal' },
      }))
    filled += list.length
  }
  return filled
}

// ---- the books

/** Returns the sales of a GSTR-1, added up for GSTR-3B: with tax (`taxed`), without tax (`free`), and to consumers in other states (`places`). */
export function soldIn(file: Gstr1Return) {
  const supplies = suppliesIn(file)
  const taxed = (file.b2cs ?? []).filter(({ sply_ty, rt }) => sply_ty === 'INTER' && rt > 0)
  return {
    taxed: suppliesTotal(supplies.filter(({ rt }) => rt > 0)) satisfies Amounts,
    /** The value of sales without tax. */
    free: suppliesTotal(supplies.filter(({ rt }) => rt <= 0)).txval,
    /** Taxed sales to consumers in each other state. */
    places: [...groupsOf(taxed, ({ pos }) => pos)].map(([pos, rows]) => {
      const { txval, iamt } = suppliesTotal(rows.map(row => ({ ...row, sign: 1 })))
      return { pos, txval, iamt }
    }),
    /** True when anything was sold, even if all of it came back. */
    any: supplies.length > 0,
  }
}

/** Writes the sales from the books into the form where it is empty, and returns how many values were filled. */
export function fillSales(form: Gstr3bForm, { taxed, free, places }: ReturnType<typeof soldIn>) {
  const filled = fill(form, 'osup_det', taxed, 'nivra') + fill(form, 'osup_nil_exmp', { txval: free }, 'nivra')
  if (form.unreg.length > 0) return filled
  form.unreg = places.map(place => ({ ...place, from: { txval: 'nivra', iamt: 'nivra' } }))
  return filled + places.length
}

/**
 * Returns a text for each figure of the sales that differs from a saved GSTR-3B by a rupee or more: "taxable sales ₹500.00 instead of ₹400.00". The books'
 * figure comes first. Without any sales in the books the list is empty.
 */
export function salesDifferences({ sup_details: { osup_det, osup_zero, osup_nil_exmp } }: Pick<Gstr3bPayload, 'sup_details'>, sold: ReturnType<typeof soldIn>) {
  if (!sold.any) return [] // this company doesn't keep its sales in Nivra
  const tax = ({ iamt = 0, camt = 0, samt = 0, csamt = 0 }: Partial<Amounts>) => iamt + camt + samt + csamt
  const compared = [
    ['taxable sales', (osup_det.txval ?? 0) + (osup_zero.txval ?? 0), sold.taxed.txval], // the books don't tell exports apart
    ['tax on them', tax(osup_det) + tax(osup_zero), tax(sold.taxed)],
    ['sales without tax', osup_nil_exmp.txval ?? 0, sold.free],
  ] as const
  return compared.flatMap(([name, saved, now]) => (Math.abs(saved - now) >= 1 ? `${name} ${rupees(now)} instead of ${rupees(saved)}` : []))
}

/**
 * Writes the credit of a GSTR-2B (`itc`) and its purchases with reverse charge (`reverse`) into the form where it is empty. Returns how many values were
 * filled.
 */
export function fillCredit(form: Gstr3bForm, { itc, reverse }: Pick<ReturnType<typeof creditOf>, 'itc' | 'reverse'>) {
  const rows = Object.entries(itc).map(([type, taxes]) => fill(form, `itc_avl.${type}`, taxes, 'nivra'))
  return rows.reduce((sum, filled) => sum + filled, fill(form, 'isup_rev', reverse, 'nivra'))
}

/**
 * Returns the tax on purchases and expenses from suppliers with a GSTIN, less returned goods, and the number of these rows. This tax is the credit of a month
 * without a GSTR-2B.
 */
export function boughtIn(rows: readonly GstInputRow[]): { taxes: Taxes; count: number } {
  const bought = rows.filter(({ gst_num, type }) => hasGst(gst_num) && ['Purchase', 'Expense', 'Purchase Return'].includes(type))
  const sum = (tax: 'igst' | 'cgst' | 'sgst') => roundMoney(bought.reduce((all, row) => all + row[tax], 0))
  return { taxes: { iamt: sum('igst'), camt: sum('cgst'), samt: sum('sgst'), csamt: 0 }, count: bought.length }
}
/** Writes the tax on purchases into the form as credit where it is empty, and returns how many values were filled. */
export const fillBought = (form: Gstr3bForm, taxes: Taxes) => fill(form, 'itc_avl.OTH', taxes, 'nivra')

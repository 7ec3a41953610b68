// Describes the rows of GSTR-3B once. The form on the page, the portal's names, the data that are sent and the tax owed all follow from these tables.
import { roundMoney } from '../../toolkit/rules/inr.ts'

const taxes = ['iamt', 'camt', 'samt', 'csamt'] as const
const amounts = ['txval', ...taxes] as const
const values = ['inter', 'intra'] as const
export type Tax = (typeof taxes)[number]
export type Amount = (typeof amounts)[number]
export type Column = Amount | (typeof values)[number]
export type Taxes = Record<Tax, number>
export type Amounts = Record<Amount, number>

/** The heading of each column. */
export const headings: Record<Column, string> = {
  txval: 'Taxable value',
  iamt: 'IGST',
  camt: 'CGST',
  samt: 'SGST',
  csamt: 'Cess',
  inter: 'Inter-State',
  intra: 'Intra-State',
}

interface FormRow {
  /** Its code at the portal. */
  code: string
  label: string
  columns: readonly Column[]
  /** Further names that the row has in the portal's own values. */
  portal?: readonly string[]
  /** Set for a tax to pay: from credit first, or only in cash. */
  owed?: 'credit' | 'cash'
}

interface Part {
  /** Its name in the paths of the form, and in the data that are sent. Empty: its rows are sent without a group. */
  name: string
  within: 'sup_details' | 'eco_dtls' | 'itc_elg' | 'inward_sup' | 'intr_ltfee'
  /** Its rows are sent as a list, each with its code and all of these columns. */
  listed?: readonly Column[]
  heading?: string
  rows: readonly FormRow[]
}

export interface FormTable {
  title: string
  note?: string
  columns: readonly Column[]
  parts: readonly Part[]
}

const row = (code: string, label: string, columns: readonly Column[], more: Omit<FormRow, 'code' | 'label' | 'columns'> = {}): FormRow => ({
  code,
  label,
  columns,
  ...more,
})
/** Customs take no CGST and SGST. */
const imported = ['iamt', 'csamt'] as const

const outward: FormTable = {
  title: '3.1 Outward supplies and inward supplies liable to reverse charge',
  columns: amounts,
  parts: [
    {
      name: '',
      within: 'sup_details',
      rows: [
        row('osup_det', '(a) Outward taxable supplies (other than zero-rated, nil-rated and exempted)', amounts, { portal: ['osup_3_1a'], owed: 'credit' }),
        row('osup_zero', '(b) Outward taxable supplies (zero-rated)', ['txval', 'iamt', 'csamt'], { portal: ['osup_3_1b'], owed: 'credit' }),
        row('osup_nil_exmp', '(c) Other outward supplies (nil-rated, exempted)', ['txval'], { portal: ['osup_3_1c'] }),
        row('isup_rev', '(d) Inward supplies (liable to reverse charge)', amounts, { portal: ['isup_3_1d', 'osup_3_1d'], owed: 'cash' }),
        row('osup_nongst', '(e) Non-GST outward supplies', ['txval'], { portal: ['osup_3_1e'] }),
      ],
    },
  ],
}
const operators: FormTable = {
  title: '3.1.1 Supplies notified under section 9(5)',
  note: 'required — leave 0 if none',
  columns: amounts,
  parts: [
    {
      name: '',
      within: 'eco_dtls',
      rows: [
        row('eco_sup', '(i) Taxable supplies on which the e-commerce operator pays tax', amounts, {
          portal: ['osup_3_1_1a', 'osup_3_1_1_i'],
          owed: 'cash',
        }),
        row('eco_reg_sup', '(ii) Taxable supplies made through an e-commerce operator', ['txval'], { portal: ['osup_3_1_1b', 'osup_3_1_1_ii'] }),
      ],
    },
  ],
}
const credit: FormTable = {
  title: '4 Eligible ITC',
  note: 'only ITC that appears in your GSTR-2B',
  columns: taxes,
  parts: [
    {
      name: 'itc_avl',
      within: 'itc_elg',
      listed: taxes,
      heading: '(A) ITC available (whether in full or part)',
      rows: [
        row('IMPG', '(1) Import of goods', imported, { portal: ['itc4a1'] }),
        row('IMPS', '(2) Import of services', imported, { portal: ['itc4a2'] }),
        row('ISRC', '(3) Inward supplies liable to reverse charge (other than 1 and 2 above)', taxes, { portal: ['itc4a3'] }),
        row('ISD', '(4) Inward supplies from ISD', taxes, { portal: ['itc4a4'] }),
        row('OTH', '(5) All other ITC', taxes, { portal: ['itc4a5'] }),
      ],
    },
    {
      name: 'itc_rev',
      within: 'itc_elg',
      listed: taxes,
      heading: '(B) ITC reversed',
      rows: [
        row('RUL', '(1) As per rules 38, 42 and 43 of CGST Rules and section 17(5)', taxes, { portal: ['itc4b1'] }),
        row('OTH', '(2) Others', taxes, { portal: ['itc4b2'] }),
      ],
    },
    {
      name: 'itc_inelg',
      within: 'itc_elg',
      listed: taxes,
      heading: '(D) Other details',
      rows: [
        row('RUL', '(1) ITC reclaimed which was reversed under 4(B)(2) earlier', taxes, { portal: ['itc4d1'] }),
        row('OTH', '(2) Ineligible ITC under section 16(4) and ITC restricted by place of supply', taxes, { portal: ['itc4d2'] }),
      ],
    },
  ],
}
const inward: FormTable = {
  title: '5 Values of exempt, nil-rated and non-GST inward supplies',
  columns: values,
  parts: [
    {
      name: 'inward',
      within: 'inward_sup',
      listed: values,
      rows: [row('GST', 'From composition dealers, exempt and nil-rated supply', values), row('NONGST', 'Non-GST supply', values)],
    },
  ],
}
const late: FormTable = {
  title: '5.1 Interest and late fee',
  note: 'only if filing late',
  columns: taxes,
  parts: [{ name: '', within: 'intr_ltfee', rows: [row('intr', 'Interest', taxes), row('ltfee', 'Late fee', ['camt', 'samt'])] }],
}
/** The tables in the order of the form. The places of supply come after the second. */
export const tables = { outward, operators, credit, inward, late }
const parts = Object.values(tables).flatMap(table => table.parts)

/** The lists of Table 3.2: sales to other states, by place of supply. */
export const placeLists = {
  unreg: { label: 'unregistered persons', sent: 'unreg_details' },
  comp: { label: 'composition taxable persons', sent: 'comp_details' },
  uin: { label: 'UIN holders', sent: 'uin_details' },
} as const
export type PlaceList = keyof typeof placeLists

// ---- the form

/** Who filled a box: the portal, or Nivra from the books. A typed amount has no source. */
export type Source = 'portal' | 'nivra'

export interface Place {
  /** The state's two digits. */
  pos: string
  txval: number
  iamt: number
  from: { txval?: Source; iamt?: Source }
}

export interface Gstr3bForm extends Record<PlaceList, Place[]> {
  /** The amounts by path: "osup_det.txval", "itc_avl.OTH.iamt". Only the boxes that the form has. */
  boxes: Record<string, number>
  from: Record<string, Source>
}

/** The path of a row in the form: "osup_det", "itc_avl.OTH". */
export const pathOf = ({ name }: Pick<Part, 'name'>, { code }: Pick<FormRow, 'code'>) => (name ? `${name}.${code}` : code)

/** Returns a form with 0 in each box, and without any places of supply. */
export const emptyForm = (): Gstr3bForm => ({
  boxes: Object.fromEntries(
    parts.flatMap(part => part.rows.flatMap(own => own.columns.map((column): [string, number] => [`${pathOf(part, own)}.${column}`, 0]))),
  ),
  from: {},
  unreg: [],
  comp: [],
  uin: [],
})

/** The amounts of a row in these columns; 0 where the row has no such box. */
const heldIn = <Name extends Column>({ boxes }: Gstr3bForm, path: string, columns: readonly Name[]) =>
  Object.fromEntries(columns.map(column => [column, roundMoney(boxes[`${path}.${column}`] ?? 0)])) as Record<Name, number>

/** Returns the net credit of each tax, Table 4(C): the available credit less the reversed credit. */
export function netItc(form: Gstr3bForm): Taxes {
  const sum = (part: Part, tax: Tax) => part.rows.reduce((all, own) => all + (form.boxes[`${pathOf(part, own)}.${tax}`] ?? 0), 0)
  const [available, reversed] = credit.parts
  return Object.fromEntries(taxes.map(tax => [tax, roundMoney(sum(available!, tax) - sum(reversed!, tax))])) as Taxes
}

/** "7" → "07"; empty for a text that is no state. */
const stateOf = (pos: string) => (Number(pos) > 0 ? pos.trim().padStart(2, '0') : '')
const hasAmounts = ({ txval, iamt }: Place) => roundMoney(txval) !== 0 || roundMoney(iamt) !== 0

// ---- what is sent

export interface PlaceSent {
  pos: string
  txval: number
  iamt: number
}
export type CreditSent = { ty: string } & Taxes

/** A return in the form that the GST Network publishes for saving one. */
export interface Gstr3bPayload {
  gstin: string
  /** MMYYYY */
  ret_period: string
  sup_details: Record<'osup_det' | 'osup_zero' | 'osup_nil_exmp' | 'isup_rev' | 'osup_nongst', Partial<Amounts>>
  inter_sup: Record<(typeof placeLists)[PlaceList]['sent'], PlaceSent[]>
  eco_dtls: { eco_sup: Amounts; eco_reg_sup: { txval: number } }
  itc_elg: Record<'itc_avl' | 'itc_rev' | 'itc_inelg', CreditSent[]> & { itc_net: Taxes }
  inward_sup: { isup_details: { ty: string; inter: number; intra: number }[] }
  intr_ltfee: { intr_details: Taxes; ltfee_details: { camt: number; samt: number } }
}

/** Names that differ in the data that are sent. */
const sentAs: Record<string, string> = { inward: 'isup_details', intr: 'intr_details', ltfee: 'ltfee_details' }

/** Returns the form as the data that the GST portal takes. `ret_period` is MMYYYY. Lines of Table 3.2 without a state or an amount are left out. */
export function buildPayload(form: Gstr3bForm, gstin: string, ret_period: string): Gstr3bPayload {
  const sent: Record<string, Record<string, unknown>> = { sup_details: {}, inter_sup: {}, eco_dtls: {}, itc_elg: {}, inward_sup: {}, intr_ltfee: {} }
  for (const [name, list] of Object.entries(placeLists))
    sent.inter_sup![list.sent] = form[name as PlaceList]
      .filter(place => stateOf(place.pos) && hasAmounts(place))
      .map(({ pos, txval, iamt }): PlaceSent => ({ pos: stateOf(pos), txval: roundMoney(txval), iamt: roundMoney(iamt) }))
  for (const part of parts) {
    const within = sent[part.within]!
    const { listed } = part
    if (listed) within[sentAs[part.name] ?? part.name] = part.rows.map(own => ({ ty: own.code, ...heldIn(form, pathOf(part, own), listed) }))
    else for (const own of part.rows) within[sentAs[own.code] ?? own.code] = heldIn(form, pathOf(part, own), own.columns)
  }
  sent.itc_elg!.itc_net = netItc(form)
  return { gstin, ret_period, ...sent } as unknown as Gstr3bPayload
}

/** Returns the paths of all negative numbers in `value`, such as "itc_elg.itc_avl.4.iamt". `path`: the path of `value` itself. */
export const negatives = (value: unknown, path = ''): string[] => {
  if (typeof value === 'number') return value < 0 ? [path] : []
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, part]) => negatives(part, path ? `${path}.${name}` : name))
}

/**
 * Returns the lines of Table 3.2 that have an amount but no state. The user must correct them, because the data for the portal leave them out. `at`: the line's
 * place in its `list`. `label`: the line's name for the user.
 */
export const withoutState = (form: Gstr3bForm) =>
  Object.entries(placeLists).flatMap(([name, { label }]) =>
    form[name as PlaceList].flatMap((place, at) =>
      hasAmounts(place) && !stateOf(place.pos) ? [{ list: name as PlaceList, at, label: `Supplies to ${label}, line ${at + 1}` }] : [],
    ),
  )

/**
 * Returns the taxes owed on a return. `credit`: the taxes that may be paid from credit. `cash`: the taxes that must be paid in cash, such as reverse charge.
 */
export function owedOn(payload: Gstr3bPayload): Record<'credit' | 'cash', Taxes> {
  const owed = { credit: { iamt: 0, camt: 0, samt: 0, csamt: 0 }, cash: { iamt: 0, camt: 0, samt: 0, csamt: 0 } }
  for (const { within, rows } of [...outward.parts, ...operators.parts])
    for (const { code, owed: from } of rows) {
      const held = (payload[within] as Record<string, Partial<Amounts>>)[code]
      if (from) for (const tax of taxes) owed[from][tax] = roundMoney(owed[from][tax] + (held?.[tax] ?? 0))
    }
  return owed
}

/** A figure of the portal's summary, which has no type; 0 when it is missing or no number. */
const num = (value: unknown) => Number(value) || 0
const taxIn = (held: Partial<Taxes> | undefined) => roundMoney(taxes.reduce((sum, tax) => sum + num(held?.[tax]), 0))

/** Returns the main figures of a GSTR-3B: taxable sales (`outward`), reverse charge (`reverse`) and net credit (`credit`). Each has a `label` and a `value`. */
export const figuresOf = ({ sup_details, itc_elg }: Partial<Pick<Gstr3bPayload, 'sup_details' | 'itc_elg'>>) => ({
  /** Taxable sales. */
  outward: { label: '3.1(a) Taxable value', value: num(sup_details?.osup_det?.txval), tax: taxIn(sup_details?.osup_det) },
  reverse: { label: '3.1(d) Reverse charge', value: num(sup_details?.isup_rev?.txval), tax: taxIn(sup_details?.isup_rev) },
  credit: { label: '4(C) Net ITC', value: taxIn(itc_elg?.itc_net), taxes: itc_elg?.itc_net },
})

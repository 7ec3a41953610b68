// Reads parties from a workbook: its columns, which the template is made from too, and the checks of each row.
import type { State } from '../../core/operations.ts'
import { gstin, pan, phone, pin } from '../../toolkit/rules/fields.ts'
import type { Sheet, SheetCell, SheetField, SheetLine, SheetRecord } from '../../toolkit/rules/sheet-import.ts'
import type { Party, PartyImportRow } from '../operations.ts'
import { priceTypes, student } from './party.ts'

/** The texts for `tax_type` (0 and 1). */
export const TAX_TYPES = ['Intra State - CGST / SGST', 'Inter State - IGST'] as const
/** The texts for `cus_pr_type` (0 to 2). */
export const PARTY_TYPES = priceTypes

type Key =
  | 'cus_name'
  | 'cus_phone'
  | 'cus_addr'
  | 'cus_pin'
  | 'cus_city'
  | 'gst_num'
  | 'cus_email'
  | 'cus_pan'
  | 'state_name'
  | 'tax_type'
  | 'cus_pr_type'
  | 'opening_debit'
  | 'opening_credit'

export interface PartyField {
  key: Key
  header: string
  required?: true
  gstOnly?: true
  /** Left out for schools and other education. */
  notEdu?: true
  list?: 'states' | readonly string[]
  kind?: 'amount'
  rule: string
  example: string
  /** The width of the column, in characters. */
  width: number
}

export const FIELDS: readonly PartyField[] = [
  { key: 'cus_name', header: 'Name', required: true, width: 30, example: 'ABC Traders', rule: 'Customer / supplier name.' },
  {
    key: 'cus_phone',
    header: 'Phone',
    required: true,
    width: 16,
    example: '9845012345',
    rule: '10-digit mobile number starting with 6, 7, 8 or 9. Must not already exist.',
  },
  { key: 'cus_addr', header: 'Address', required: true, width: 38, example: '12, MG Road', rule: 'Full address.' },
  { key: 'cus_pin', header: 'PIN Code', width: 12, example: '570001', rule: '6 digits, first digit 1-9. Leave blank if not known.' },
  { key: 'cus_city', header: 'City', width: 18, example: 'Mysuru', rule: 'City / town.' },
  {
    key: 'gst_num',
    header: 'GST Number',
    gstOnly: true,
    width: 20,
    example: '29ABCDE1234F1Z5',
    rule: '15-character GSTIN. Leave blank for unregistered parties. Must not already exist.',
  },
  { key: 'cus_email', header: 'Email', width: 28, example: 'accounts@abctraders.in', rule: 'Valid email address. Must not already exist.' },
  { key: 'cus_pan', header: 'PAN Number', gstOnly: true, width: 15, example: 'ABCDE1234F', rule: 'Format ABCDE1234F.' },
  {
    key: 'state_name',
    header: 'State',
    required: true,
    gstOnly: true,
    list: 'states',
    width: 24,
    example: 'Karnataka',
    rule: 'Pick from the dropdown — must match the state list exactly.',
  },
  {
    key: 'tax_type',
    header: 'Tax Type',
    required: true,
    gstOnly: true,
    list: TAX_TYPES,
    width: 28,
    example: 'Intra State - CGST / SGST',
    rule: 'Intra State (same state as you) or Inter State (other state).',
  },
  {
    key: 'cus_pr_type',
    header: 'Party Type',
    notEdu: true,
    list: PARTY_TYPES,
    width: 16,
    example: 'Retailer',
    rule: 'Retailer, Distributor or Wholesaler. Blank = Retailer.',
  },
  {
    key: 'opening_debit',
    header: 'Opening Debit (Dr)',
    kind: 'amount',
    width: 20,
    example: '5000',
    rule: 'Opening balance the party has to PAY YOU (old amount pending). Fill either Debit or Credit, not both. Posted as on the start of the active financial year.',
  },
  {
    key: 'opening_credit',
    header: 'Opening Credit (Cr)',
    kind: 'amount',
    width: 20,
    example: '0',
    rule: 'Amount the party already PAID YOU IN ADVANCE — adjusted in the next bills. Fill either Debit or Credit, not both.',
  },
]

/** Columns of older templates. They are still read. */
export const LEGACY_COLUMNS = [{ key: 'p_class', header: 'Potentiality Class', width: 0 }] as const

/** Returns a heading in small letters, without stars and double blanks: "Phone *" → "phone". */
export const normHeader = (heading: unknown) =>
  String(heading ?? '')
    .replaceAll('*', '')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase()

/** Returns the columns of a company's party workbook: `hasGST` adds those for GST, and `isEdu`, for schools, leaves out the price type. */
export const fieldsFor = (hasGST: boolean, isEdu = false) => FIELDS.filter(({ gstOnly, notEdu }) => (hasGST || !gstOnly) && !(isEdu && notEdu))

type Column = Key | 'p_class'

export const partySheet: Sheet<Column> = {
  name: 'Import',
  notes: [],
  fields: Object.fromEntries(
    [...FIELDS, ...LEGACY_COLUMNS].map(({ key, header: head, width }): [Column, SheetField] => [
      key,
      { head, width, known: heading => normHeader(heading) === normHeader(head) },
    ]),
  ) as Record<Column, SheetField>,
  loose: true,
  isHead: found => found.has('cus_name') && found.has('cus_phone'),
}

export interface PartyLine extends SheetLine {
  party: PartyImportRow
}

const textOf = (cell: SheetCell) => String(cell).trim()
const small = (text: unknown) => textOf(String(text ?? '')).toLowerCase()
const placeIn = (list: readonly string[], text: string) => list.findIndex(entry => small(entry) === small(text))

/**
 * Returns a check for one column: its faults are that a saved party or an earlier row has the same text. `read` takes the text from a saved party, `called`
 * names it in the faults.
 */
function uses(parties: readonly Party[], read: (party: Party) => unknown, called: string) {
  const saved = new Set(parties.map(party => small(read(party))))
  const seen = new Set<string>()
  return (text: string) => {
    if (!text) return []
    const faults = [saved.has(small(text)) && `${called} Already Exists`, seen.has(small(text)) && `Duplicate ${called} In Excel`]
    seen.add(small(text))
    return faults
  }
}

/**
 * Returns a line for each filled row of a workbook, with the party to save and the row's `faults`. `parties`: the saved parties. No row may repeat their phone,
 * e-mail or GSTIN. `isEdu`: there is no column for price types. `pupils`: the rows are students, who may share a phone number.
 */
export function partyLines(
  records: readonly SheetRecord<Column>[],
  { hasGST, isEdu }: { hasGST: boolean; isEdu: boolean },
  { states, parties }: { states: readonly State[]; parties: readonly Party[] },
  pupils = false,
): PartyLine[] {
  /** What tells students apart: brothers and sisters have the same phone number, so the name belongs to it. */
  const pupil = ({ cus_name, cus_phone }: Pick<Party, 'cus_name' | 'cus_phone'>) => `${cus_name}\n${cus_phone}`
  const usedPupil = uses(parties, pupil, 'Student')
  const usedPhone = uses(parties, ({ cus_phone }) => cus_phone, 'Phone')
  const usedEmail = uses(parties, ({ cus_email }) => cus_email, 'Email')
  const usedGstin = uses(parties, ({ gst_num }) => gst_num, 'GST')
  return records
    .filter(({ cells }) => textOf(cells.cus_name) || textOf(cells.cus_phone) || textOf(cells.cus_addr))
    .map(({ row, cells }) => {
      const text = (name: Column) => textOf(cells[name])
      const ifGst = (name: Column) => (hasGST ? text(name) : '')
      const [email, number, tax] = [text('cus_email').toLowerCase(), ifGst('gst_num').toUpperCase(), ifGst('tax_type')]
      const panNumber = ifGst('cus_pan').toUpperCase()
      const kind = isEdu ? '' : text('cus_pr_type')
      const state = states.find(({ st_name }) => ifGst('state_name') && small(st_name) === small(ifGst('state_name')))
      const [debit, credit] = [text('opening_debit'), text('opening_credit')].map(amount => Number(amount.replaceAll(',', ''))) as [number, number]
      const faults = [
        !text('cus_name') && 'Enter Name',
        !text('cus_phone') ? 'Enter Phone' : !phone.complete(text('cus_phone')) && 'Invalid Phone (10 digits, starts 6-9)',
        !text('cus_addr') && 'Enter Address',
        text('cus_pin') && !pin.complete(text('cus_pin')) && 'Invalid PIN Code (6 digits)',
        email && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) && 'Invalid Email',
        kind && placeIn(PARTY_TYPES, kind) < 0 && 'Party Type Must Be Retailer / Distributor / Wholesaler',
        !Number.isFinite(debit + credit)
          ? 'Invalid Opening Amount'
          : debit < 0 || credit < 0
            ? 'Opening Amount Cannot Be Negative'
            : debit > 0 && credit > 0 && 'Fill Only One Of Opening Debit / Credit',
        hasGST && !text('state_name') && 'Enter State',
        hasGST && !tax && 'Enter Tax Type',
        number && !gstin.complete(number) && 'Invalid GST Number',
        panNumber && !pan.complete(panNumber) && 'Invalid PAN Number',
        ifGst('p_class') && !['A', 'B'].includes(text('p_class')) && 'Potentiality Class Must Be A or B',
        ifGst('state_name') && !state && 'State Name Not Matched',
        tax && placeIn(TAX_TYPES, tax) < 0 && 'Invalid Tax Type',
        ...(pupils
          ? usedPupil(pupil({ cus_name: text('cus_name'), cus_phone: text('cus_phone') }))
          : [...usedPhone(text('cus_phone')), ...usedEmail(email), ...usedGstin(number)]),
      ].filter((fault): fault is string => Boolean(fault))
      return {
        row,
        faults,
        party: {
          cus_cat: pupils ? student : 0,
          cus_name: text('cus_name'),
          cus_phone: text('cus_phone'),
          cus_addr: text('cus_addr'),
          cus_pin: text('cus_pin'),
          cus_city: text('cus_city'),
          gst_num: number,
          cus_email: email,
          cus_pan: panNumber,
          p_class: ifGst('p_class'),
          state_name: state?.st_name ?? '',
          state_code: state?.st_code ?? '',
          st_id: state?.id ?? 0,
          tax_type: Math.max(placeIn(TAX_TYPES, tax), 0),
          cus_pr_type: Math.max(placeIn(PARTY_TYPES, kind), 0),
          opening_debit: Math.max(debit, 0) || 0,
          opening_credit: Math.max(credit, 0) || 0,
          error_description: faults.join(', '),
        },
      }
    })
}

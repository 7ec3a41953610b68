// Facts about parties: the walk-in customer, what tells two of one name apart, price types, and the state that decides between CGST and IGST.
import type { State } from '../../core/operations.ts'
import type { ListFile } from '../../toolkit/rules/columns.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import type { Party, ToldApartBy } from '../operations.ts'

/** The walk-in customer: no credit, no advance, no price history. */
export const walkIn = 1000

export const isWalkIn = (party: Pick<Party, 'id'> | null) => Number(party?.id) === walkIn

/** Returns the party's phone number, or "" when there is none. */
export function phoneOf({ cus_phone }: { cus_phone?: string | null }) {
  const phone = (cus_phone ?? '').trim()
  return phone === '0' ? '' : phone
}
/** Returns the party's GSTIN, or "" when there is none. */
export const partyGstin = ({ gst_num }: { gst_num?: string | null }) => (hasGst(gst_num) ? gst_num!.trim() : '')

/** Returns what tells students of one name apart: "Class 5 · Roll No 12". */
export const classAndRoll = ({ roll_no, class_name }: Pick<Party, 'roll_no' | 'class_name'>) =>
  [class_name, roll_no && `Roll No ${roll_no}`].filter(Boolean).join(' · ')

/** Returns what tells parties of one name apart: class and roll number of a student, phone and town of anybody else. */
export const besideName = (party: ToldApartBy) => classAndRoll(party) || [phoneOf(party), party.cus_city].filter(Boolean).join(' · ')

/** The `cus_cat` of a school's students. They may share names. */
export const student = 3
/** The `cus_cat` of suppliers. */
export const supplier = 1

export const priceTypes = ['Retailer', 'Distributor', 'Wholesaler'] as const

/** Returns a GST state code as the two digits that a GSTIN begins with: 7 → "07". Without a code "00". */
export const stateDigits = (code: string | number | null | undefined) =>
  String(code ?? '')
    .trim()
    .padStart(2, '0')
    .slice(0, 2)

/** Returns the `tax_type` for trade between two states: 0 within one state (CGST and SGST), 1 between two (IGST). */
export const taxTypeBetween = (ours: string | number, theirs: string | number) => (stateDigits(ours) === stateDigits(theirs) ? 0 : 1)

/** Returns the state whose code a GSTIN begins with; undefined when none is listed. Several rows may share a code: the last one counts. */
export const stateOfGstin = (gstin: string, states: readonly State[]) => states.findLast(({ st_code }) => stateDigits(st_code) === gstin.slice(0, 2))

/** The id of the state in which new parties start when the company's own state isn't known. */
export const usualState = 28

const inFile = (name: keyof Party, head: string, width: number) => ({ name, head, width })

/** Returns title, file name and columns for the export of parties to a workbook. `gst`: with the columns for GST. `school`: the parties are students. */
export const partyFile = ({ gst, school }: { gst: boolean; school: boolean }): ListFile<Party> => ({
  title: school ? 'Student Master' : 'Customer / Supplier Master',
  base: school ? 'Student_Master' : 'Customer_Supplier_Master',
  columns: [
    inFile('cus_name', school ? 'Student Name' : 'Name', 28),
    ...(school ? [inFile('roll_no', 'Roll No', 10), inFile('class_name', 'Class', 12), inFile('father_name', 'Father Name', 22)] : []),
    inFile('cus_phone', 'Phone', 14),
    inFile('cus_addr', 'Address', 30),
    inFile('cus_city', 'City', 14),
    inFile('cus_pin', 'PIN', 9),
    ...(gst ? [inFile('gst_num', 'GSTIN', 18)] : []),
    inFile('cus_email', 'Email', 24),
    ...(gst ? [inFile('cus_pan', 'PAN', 12)] : []),
    ...(gst && school ? [inFile('p_class', 'Potentiality', 14)] : []),
    ...(gst ? [inFile('state_code', 'State Code', 8), inFile('state_name', 'State', 16)] : []),
    ...(school ? [] : [{ ...inFile('cus_pr_type', 'Type', 12), words: ({ cus_pr_type }: Party) => priceTypes[cus_pr_type] ?? '' }]),
  ],
})

import type { State } from '../../core/operations.ts'
import type { Party } from '../operations.ts'

/** The walk-in customer: no credit, no advance, no price history. */
export const walkIn = 1000

export const isWalkIn = (party: Pick<Party, 'id'> | null) => Number(party?.id) === walkIn

/** The `cus_cat` of a school's students. They may share names. */
export const student = 3

export const priceTypes = ['Retailer', 'Distributor', 'Wholesaler'] as const

/** A GST state code as the two digits that a GSTIN begins with. */
export const stateDigits = (code: string | number | null | undefined) =>
  String(code ?? '')
    .trim()
    .padStart(2, '0')
    .slice(0, 2)

/** 0 within the state: CGST and SGST; 1 between states: IGST. */
export const taxTypeBetween = (ours: string | number, theirs: string | number) => (stateDigits(ours) === stateDigits(theirs) ? 0 : 1)

/** The state that a GSTIN begins with; several rows may share a code, and the last one counts. */
export const stateOfGstin = (gstin: string, states: readonly State[]) => states.findLast(({ st_code }) => stateDigits(st_code) === gstin.slice(0, 2))

/** New parties start in this row of the state master. */
export const usualState = 28

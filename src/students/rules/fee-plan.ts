// The plan of what each student of a class pays in a period. A plan posts nothing.
import { roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { withOthersChanges, withOthersRows } from '../../toolkit/rules/others-changes.ts'
import { partOf, percentOf } from './fee-sheet.ts'

export interface PlannedFee {
  /** The id of its saved line; 0 for a new one. */
  detail_id: number
  /** 0 until a fee is picked from the list. */
  product_id: number
  product_name: string
  amount: number | string
}
export interface PlannedStudent {
  edu_stud_id: number
  /** 0 for a student who was only typed. */
  student_id: number
  student_name: string
  fees: PlannedFee[]
  concession_amt: number | string
  concession_per: number | string
  note: string
}

export const newFee = (): PlannedFee => ({ detail_id: 0, product_id: 0, product_name: '', amount: 0 })
export const newStudent = (): PlannedStudent => ({
  edu_stud_id: 0,
  student_id: 0,
  student_name: '',
  fees: [newFee()],
  concession_amt: 0,
  concession_per: 0,
  note: '',
})
/** True for a fee that was typed but not picked from the list. */
export const isUnpicked = ({ product_id, product_name, amount }: PlannedFee) => !Number(product_id) && (product_name.trim() !== '' || Number(amount) > 0)
export const grossOf = ({ fees }: Pick<PlannedStudent, 'fees'>) => sumOf(fees.map(({ amount }) => Number(amount) || 0))

/**
 * Returns a student's concession in rupees and in percent, and the `total` to pay. With `typed`, the rupees follow from the percentage. Without it, the
 * percentage follows from the rupees. A concession is never more than the fees.
 */
export function concessionOf(student: PlannedStudent, typed?: 'per'): Pick<PlannedStudent, 'concession_amt' | 'concession_per'> & { total: number } {
  const gross = grossOf(student)
  const wanted = typed ? partOf(gross, Number(student.concession_per) || 0) : Number(student.concession_amt) || 0
  const concession_amt = Math.min(roundMoney(wanted), gross)
  const isCut = wanted > gross
  return {
    concession_amt,
    concession_per: typed && !isCut ? student.concession_per : percentOf(gross, concession_amt),
    total: roundMoney(gross - concession_amt),
  }
}

/** Returns the students, all with the fees, the concession and the note of the first one. */
export const copyFirstToAll = ([first, ...others]: readonly PlannedStudent[]): PlannedStudent[] =>
  first
    ? [
        first,
        ...others.map(other => {
          const student = { ...other, fees: first.fees.map(fee => ({ ...fee, detail_id: 0 })), note: first.note, concession_amt: first.concession_amt }
          return { ...student, concession_per: concessionOf(student).concession_per }
        }),
      ]
    : []

/**
 * Returns the students to save: as they were `typed`, with the fees, concessions and notes that another PC has changed meanwhile where the user has left them
 * as they were. `before`: the plan as it was opened. `now`: the plan as the server has it.
 */
export function withOthersPlan(typed: readonly PlannedStudent[], before: readonly PlannedStudent[], now: readonly PlannedStudent[]): PlannedStudent[] {
  const keyOf = ({ student_id, student_name }: PlannedStudent) => student_id || `typed ${student_name.trim()}`
  return withOthersRows({ typed, before, now }, keyOf, newStudent(), (student, was, is) => ({
    ...withOthersChanges(student, was, is),
    fees: withOthersRows({ typed: student.fees, before: was.fees, now: is.fees }, ({ product_id }) => product_id, newFee()),
  }))
}

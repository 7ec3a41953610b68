// Students of one name are told apart by class and roll number. Some servers leave these out of their lists of fees.

import { ask } from '../../toolkit/page/ask.ts'
import type { Party } from '../operations.ts'

/**
 * Returns the rows of a list of students, with class and roll number where two students have the same name. `idOf` returns the id of a row's student. Only
 * where the list itself lacks them are they read from the school's students.
 */
export async function toldApart<Row extends Pick<Party, 'cus_name' | 'roll_no'>>(rows: Row[], idOf: (row: Row) => number): Promise<Row[]> {
  const unknown = rows.filter(({ roll_no }) => roll_no === undefined)
  const [names, ids] = [new Set(unknown.map(({ cus_name }) => cus_name)), new Set(unknown.map(idOf))]
  if (names.size === ids.size) return rows
  const students = new Map((await ask('getCustomers_stud')).map(student => [student.id, student]))
  return rows.map(row => {
    const { roll_no, class_name } = students.get(idOf(row)) ?? {}
    return { roll_no, class_name, ...row }
  })
}

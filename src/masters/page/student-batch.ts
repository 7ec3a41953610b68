// The choices and the check of students' forms, under the names by which add-ons of other makers call them.
import { ask } from '../../toolkit/page/ask.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Party } from '../operations.ts'
import { alreadyThere, sameStudent, studentLike } from '../rules/student.ts'

function fill(select: HTMLSelectElement, none: string, choices: readonly { id: number; text: string }[], chosen: string) {
  select.innerHTML = html`<option value="">${none}</option>${choices.map(({ id, text }) => html`<option value="${id}">${text}</option>`)}`.text
  select.value = chosen
  if (select.selectedIndex < 0) select.value = ''
}

export const StudentBatch = {
  /** Offers the batches. `id`: the one to choose; without it the choice stays. */
  async fillBatchSelect(select?: HTMLSelectElement | null, id?: number | string) {
    if (!select) return
    const batches = await ask('getBatches')
    const choices = batches.map(({ id, batch_name }) => ({ id, text: batch_name }))
    fill(select, 'Select Batch', choices, String(id ?? select.value))
  },
  /** Offers the academic years. The choice stays; without one the active year is chosen. */
  async fillYearSelect(select?: HTMLSelectElement | null) {
    if (!select) return
    const years = await ask('getAcademicYears')
    const choices = years.map(({ id, academic_year, active }) => ({ id, text: `${academic_year}${active === 1 ? ' (Active)' : ''}` }))
    fill(select, 'Select Academic Year', choices, select.value || String(years.findLast(({ active }) => active === 1)?.id ?? ''))
  },
  /** Returns another student with this name, roll number and class; undefined when there is none, or one of the three is missing. */
  async findDuplicate({ id, name, roll, classId }: { id?: number | string; name: string; roll: string; classId: number | string }) {
    const wanted = { id: Number(id), cus_name: name, roll_no: roll, class_id: Number(classId) }
    return sameStudent(wanted, wanted) ? studentLike(await ask('getCustomers_stud'), wanted) : undefined
  },
  duplicateText: (student?: Party) => (student ? alreadyThere(student) : 'A student with the same Name, Roll No. and Class already exists.'),
}

// The boxes for class, batch and academic year, on every page that sets up a school's fees.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'

const kinds = {
  class: {
    id: 'classSelect',
    label: 'Class',
    none: 'Select Class',
    read: async () => (await must('getClasses')).map(({ id, class_name }) => ({ id, text: class_name, usual: false })),
  },
  batch: {
    id: 'batchSelect',
    label: 'Batch',
    none: 'Select Batch',
    read: async () => (await must('getBatches')).map(({ id, batch_name }) => ({ id, text: batch_name, usual: false })),
  },
  year: {
    id: 'yearSelect',
    label: 'Academic Year',
    none: 'Select Academic Year',
    read: async () => (await must('getAcademicYears')).map(({ id, academic_year, active }) => ({ id, text: academic_year, usual: active === 1 })),
  },
}
type Choice = keyof typeof kinds

/** Returns the markup of the boxes for class, batch or academic year. They offer nothing until `fillChoice` is called for each. */
export const choiceBoxes = (choices: readonly Choice[]) =>
  html`${choices.map(choice => html`<div><label for="${kinds[choice].id}">${kinds[choice].label}</label><select class="form-select" id="${kinds[choice].id}"><option value="">${kinds[choice].none}</option></select></div>`)}`

export const selectOf = (choice: Choice) => the<HTMLSelectElement>(`#${kinds[choice].id}`)

/**
 * Fills the box for class, batch or academic year with choices from the server. Throws when they can't be read. The chosen entry stays if it still exists.
 * Otherwise, or with `anew`, the active academic year is chosen, but no class or batch. Returns true when the choice is the same as before. `none`: the text
 * of the first entry, where it isn't the usual one. `begins`: false where the user chooses the year.
 */
export async function fillChoice(choice: Choice, { anew = false, none = kinds[choice].none, begins = true } = {}) {
  const { read } = kinds[choice]
  const select = selectOf(choice)
  const rows = (await read()).map(row => ({ ...row, usual: begins && row.usual }))
  const before = anew ? '' : select.value
  select.innerHTML =
    html`<option value="">${none}</option>${rows.map(({ id, text, usual }) => html`<option value="${id}">${text}${usual && ' (Active)'}</option>`)}`.text
  const kept = rows.some(({ id }) => String(id) === before) ? before : ''
  select.value = kept || String(rows.findLast(({ usual }) => usual)?.id ?? '')
  return select.value === before
}

/** Returns the id of the entry that is chosen in a box; 0 when none is. */
export const idOf = (choice: Choice) => Number(selectOf(choice).value)
/** Returns the text of the entry that is chosen in a box. */
export const textOf = (choice: Choice) => selectOf(choice).selectedOptions[0]?.text ?? ''

// The boxes above a list of names, in which the user types a new one: the name, perhaps a figure such as a rate, and a hint about what Enter does.
import { html, type Markup } from '../rules/html.ts'
import { type NameRow, plainName, sameName } from '../rules/name-master.ts'
import { the } from './dom.ts'
import type { NameMaster, Typed } from './name-master.ts'

/** Returns the box for a figure, such as a rate in %. `marks` are its other attributes. */
export const figureBox = (value: string, marks: Markup) =>
  html`<input class="form-control amount" inputmode="decimal" autocomplete="off" maxlength="6" data-no-unsaved data-keep-zero data-inr-skip value="${value}" ${marks}>`

/** Removes wrong characters, such as letters, from the box for a figure, such as a tax rate. */
export function cleanFigure(box: HTMLInputElement, figure: { clean: (typed: string) => string }) {
  const plain = figure.clean(box.value)
  if (plain !== box.value) box.value = plain
}

/**
 * Returns the markup of the form for a new name, above the list. The form is hidden until the user's rights are known, unless its box also searches the list.
 */
export function addingForm<Row extends NameRow, Rows>({ words: [one], id, add = `Add ${one}`, figure, searches, longest }: NameMaster<Row, Rows>) {
  return html`<form class="names-add" id="${id}Form" autocomplete="off" data-enter-saves${!searches && html` hidden`}>
      <div><label for="${id}Name"${searches && html` class="visually-hidden"`}>${searches ? `Search or add ${one}` : 'Name'}</label><input class="form-control" id="${id}Name" maxlength="${longest ?? 60}" data-no-unsaved
        placeholder="${searches && `Type to search or add a new ${one}…`}"></div>
      ${figure && html`<div class="figure"><label for="${id}Value">${figure.label}</label>${figureBox('', html`id="${id}Value"`)}</div>`}
      <button class="btn btn-primary" title="Add (Enter)"${searches ? html` disabled` : html` data-hint="ALT+S"`}>${searches ? 'Add' : add}</button><div class="names-hint" aria-live="polite"></div></form>`
}

/**
 * Returns functions that read and empty the boxes for a new name, and show the hint below them. `changed`: called at each key. Some lists fill in the name from
 * the figure, until the user types a name.
 */
export function addingBoxes<Row extends NameRow, Rows>(form: HTMLFormElement, master: NameMaster<Row, Rows>, changed: () => void) {
  const { id, name, figure, searches } = master
  const boxes = { name: the<HTMLInputElement>(`#${id}Name`, form), figure: form.querySelector<HTMLInputElement>(`#${id}Value`) }
  let isNamed = false
  boxes.name.addEventListener('input', () => {
    isNamed = boxes.name.value !== ''
    changed()
  })
  boxes.figure?.addEventListener('input', () => {
    cleanFigure(boxes.figure!, figure!)
    if (!isNamed && figure!.names) boxes.name.value = figure!.names(boxes.figure!.value)
    changed()
  })
  const typed = (): Typed => ({ name: plainName(boxes.name.value), figure: boxes.figure?.value.trim() ?? '' })
  /** True when a name is typed that none of the `rows` has. */
  const isNew = (rows: readonly Row[]) => typed().name !== '' && !rows.some(row => sameName(name(row), boxes.name.value))
  return {
    boxes,
    typed,
    isNew,
    /** Says below the boxes what Enter does with the typed name. `rows`: the names that exist. */
    tellHint(rows: readonly Row[]) {
      const { text, warns } = master.hint(typed(), rows)
      const hint = the('.names-hint', form)
      hint.innerHTML = html`${text}`.text
      hint.classList.toggle('warns', warns === true)
      if (searches) the<HTMLButtonElement>('.btn-primary', form).disabled = !isNew(rows)
    },
    /** Empties the boxes for the next name. */
    clear() {
      boxes.name.value = ''
      if (boxes.figure) boxes.figure.value = ''
      isNamed = false
      changed()
    },
  }
}

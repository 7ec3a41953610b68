// Lists of names that users keep themselves, such as rates of tax or kinds of income. A name is added in the boxes above the list, changed in its row, and
// switched off where old entries need it. The server holds the rules, and answers every change with the whole list. Such a list has a page of its own
// (`namesPage`), or a pop-up from which a name is picked (`namePopup`).
//
//   const master: NameMaster<KeptType> = {
//     words: ['deposit type', 'deposit types'], id: 'depositType',
//     rows: ({ types }) => types, name: ({ name }) => name,
//     read: () => ask('getDepositTypeMaster'), save: (id, { name }) => ask('saveDepositType', id ? { id, name } : { name }), …
//   }
import type { Column } from '../rules/columns.ts'
import { counted } from '../rules/counted.ts'
import { html, lineText, type Markup } from '../rules/html.ts'
import { type Hint, isOff, type NameAnswer, type NameRow, plainName, sameName, usageOf } from '../rules/name-master.ts'
import { show, the } from './dom.ts'
import { ignoreSecondClick } from './double-tap.ts'
import { tellFault } from './fault.ts'
import { addKeys } from './keys.ts'
import { type ListTable, listTable } from './list-table.ts'
import { topModal } from './modals.ts'
import { addingBoxes, addingForm, cleanFigure, figureBox } from './name-boxes.ts'
import { closeModal, openModal } from './open-modal.ts'
import { type SavedNames, savedNames } from './saved-names.ts'
import { keysWaitFor } from './type-ahead.ts'
import { ui } from './ui.ts'
import './name-master.css'

/** The texts in the boxes above the list. */
export interface Typed {
  name: string
  figure: string
}

const usual = {
  added: 'added',
  revived: 'switched back on',
  updated: 'updated',
  deleted: 'deleted',
  notAdded: 'Could not add',
  notSaved: 'Could not save',
  notDeleted: 'Could not delete',
}

const capital = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

/** What a list of names says about itself. */
export interface NameMaster<Row extends NameRow, Rows = { types: Row[] }> {
  /** "income type", "income types". */
  words: readonly [one: string, many: string]
  /** The first part of the ids of its boxes and rows; it also names its records. */
  id: string
  rows: (answer: Rows) => Row[]
  name: (row: Row) => string
  longest?: number
  /** For names that belong to the system: why they can't be changed, and the word on their mark. */
  system?: readonly [why: string, mark: string]
  /** The text below the boxes. */
  hint: (typed: Typed, rows: readonly Row[]) => Omit<Hint, 'text'> & { text: string | Markup }
  /** A second box beside the name, such as for a rate. `of` reads a saved name's figure, where it can be changed together with the name. */
  figure?: {
    label: string
    clean: (typed: string) => string
    of?: (row: Row) => string
    /** Why the figure can't be changed; false when it can. */
    locked?: (row: Row) => string | false
    /** The name that follows from the figure, until the user types one. */
    names?: (figure: string) => string
  }
  /** What is still missing, and in which box. Without this only a name is needed. */
  lacks?: (typed: Typed, isNew: boolean) => readonly [keyof Typed, says: string] | undefined
  /** Columns of its own, between the name and how much it is used. */
  columns?: Column<Row>[]
  /** The text under "Used"; in the row that is being changed it says why the figure can't be. */
  used?: (row: Row, isEdited: boolean) => string | Markup
  /** The box for new names also searches the list, and takes no name that exists. */
  searches?: true
  /** A changed name is typed into a message, because the row has other boxes. Only unused names that are switched on can be changed. */
  asksName?: true
  read: () => Promise<NameAnswer<Rows>>
  save: (id: number | null, typed: Typed) => Promise<NameAnswer<Rows>>
  remove: (id: number) => Promise<NameAnswer<Rows>>
  /** Switches a name on or off. `asks` returns the question to ask before, if any. */
  turn?: { send: (id: number, active: boolean) => Promise<NameAnswer<Rows>>; asks: (row: Row, on: boolean) => string | undefined }
  /** The label of the button that adds a name: "Save Department". Without it "Add department". */
  add?: string
  /**
   * The label of the same button while a name is changed: "Update Department". With it a name is changed in the box above the list, and not in its row. The
   * server says which names can't be deleted, and a refusal has the sign of a warning.
   */
  update?: string
  /** The title of the question before a name is deleted: "Delete this department?". Without it the title has the name. */
  asks?: string
  /** The text of the question before a name is deleted; `keeps` says why one can't be. */
  loses: (row: Row) => string
  keeps?: (row: Row) => string
  /** Checks whether a new name may be sent; false stops it. */
  mayAdd?: () => Promise<boolean>
  /** Shown when there are no names yet. */
  empty?: string
  /** Why a name may be deleted, under the mouse; "" for no reason. */
  unused?: string
  /** Words for what was done, where they aren't the usual ones, as in "Tax added". */
  says?: Partial<typeof usual>
  /** How many milliseconds the note about a change stays, where it isn't the usual time. */
  lasts?: number
}

/** How a page or pop-up uses the list. */
export interface NameMasterUse<Row> {
  /** The list's name on a page, where it can be filtered and saved as a file. `tools` is the element for the buttons that save it. */
  title?: string
  tools?: HTMLElement
  /** Called after each change, with all names and the id of a new one. */
  onChange?: (rows: Row[], savedId?: number) => unknown
  /** Called with the name that the user picks. Without this none can be picked. */
  onPick?: (row: Row) => unknown
  /** Called with the names that the server has sent, before they are drawn. */
  onStats?: (rows: Row[]) => unknown
}

/** Returns the columns of a list of names. A row has boxes while `isEdited`; its switch can't be moved unless `mayChange`. */
function columnsOf<Row extends NameRow, Rows>(master: NameMaster<Row, Rows>, isEdited: (row: Row) => boolean, mayChange: (row: Row) => boolean): Column<Row>[] {
  const { name, figure, longest = 60, system: [systemWhy, systemMark] = ['', 'Fixed'], used = usageOf } = master
  const shownName = (row: Row) =>
    isEdited(row)
      ? html`<input class="form-control" data-edit="name" aria-label="${master.searches ? 'New' : capital(master.words[0])} name" maxlength="${longest}" data-no-unsaved value="${name(row)}">`
      : html`${name(row)}${Boolean(row.system) && html` <span class="badge-soft" title="${systemWhy}"><i class="bi bi-lock"></i> ${systemMark}</span>`}`
  function shownFigure(row: Row) {
    const value = figure!.of!(row)
    if (!isEdited(row)) return value
    const why = figure!.locked?.(row)
    return figureBox(value, html`data-edit="figure" aria-label="${figure!.label}"${why && html` disabled title="${why}"`}`)
  }
  const state = (row: Row) => (isOff(row) ? 'Inactive' : 'Active')
  const shownState = (row: Row) =>
    isEdited(row)
      ? ''
      : html`<label class="form-check form-switch"><input class="form-check-input" type="checkbox" role="switch" tabindex="-1" data-no-unsaved aria-label="${name(row)}"${
          !isOff(row) && html` checked`
        }${!mayChange(row) && html` disabled`}>${state(row)}</label>`
  return [
    { name: 'name', head: 'Name', rest: true, value: name, words: name, show: shownName },
    ...(figure?.of ? [{ name: 'figure', head: figure.label, kind: 'count' as const, value: (row: Row) => Number(figure.of!(row)), show: shownFigure }] : []),
    ...(master.columns ?? []),
    {
      name: 'used',
      head: 'Used',
      words: row => lineText(html`${used(row, false)}`),
      show: row => html`<span class="muted">${used(row, isEdited(row))}</span>`,
    },
    ...(master.turn ? [{ name: 'active', head: 'Status', words: state, show: shownState }] : []),
  ]
}

/** Tells the user what is missing in the typed texts, and puts the cursor into its box. False when nothing is. */
async function tellLack<Row extends NameRow, Rows>(
  { lacks, words: [one], update }: NameMaster<Row, Rows>,
  typed: Typed,
  isNew: boolean,
  boxes: Record<keyof Typed, HTMLInputElement | null>,
) {
  const lack = lacks ? lacks(typed, isNew) : typed.name ? undefined : (['name', `Enter the ${one} name`] as const)
  if (!lack) return false
  const [where, text] = lack
  await tellFault({ ...(update ? { title: 'Error', text, icon: 'error' } : { title: text }), at: boxes[where] ?? undefined })
  return true
}

/** Returns the note after a change: "Tax added". */
const doneText = <Row extends NameRow, Rows>({ words: [one], says }: NameMaster<Row, Rows>, what: 'added' | 'revived' | 'updated' | 'deleted') =>
  `${capital(one)} ${says?.[what] ?? usual[what]}`

/** Switches a name on or off, once the user agrees. False when it stays as it was. */
async function switchName<Row extends NameRow, Rows>({ turn, name }: NameMaster<Row, Rows>, names: SavedNames<Row, Rows>, row: Row, on: boolean) {
  if (!turn || !names.mayChange(row) || names.isBusy()) return false
  const text = turn.asks(row, on)
  const state = on ? 'active' : 'inactive'
  if (text !== undefined && !(await ui.ask({ title: `Make "${name(row)}" ${state}?`, text, yes: `Yes, ${capital(state)}`, no: 'Cancel' }))) return false
  return names.change({ id: row.id, send: () => turn.send(row.id, on), refused: 'Could not change', told: `${name(row)} is ${state}` })
}

/** Deletes a name, once the user agrees. A name that is in use stays, and he reads why. Returns true when the name is deleted. */
async function removeName<Row extends NameRow, Rows>(master: NameMaster<Row, Rows>, names: SavedNames<Row, Rows>, row: Row) {
  const { name, keeps, loses, asks } = master
  if (!names.mayDelete(row) || names.isBusy()) return false
  if (row.used && !master.update) {
    if (keeps) await ui.alert("Can't delete", keeps(row), 'info')
    return false
  }
  const title = asks ? { title: asks, about: name(row) } : { title: `Delete "${name(row)}"?` }
  if (!(await ui.ask({ ...title, text: loses(row), yes: master.update ? 'Yes, delete' : 'Yes, Delete', no: 'Cancel', loses: true }))) return false
  const change = {
    id: row.id,
    send: () => master.remove(row.id),
    refused: master.says?.notDeleted ?? usual.notDeleted,
    told: doneText(master, 'deleted'),
    doing: 'Deleting…',
  }
  return keysWaitFor(names.change(change), { ignoresRepeat: true })
}

/** Puts a list of names that users keep, and the boxes for new ones, into `root`. Call the returned `reload` to read the names. */
export function mountNames<Row extends NameRow, Rows>(root: HTMLElement, master: NameMaster<Row, Rows>, use: NameMasterUse<Row> = {}) {
  const { id, name, figure, searches, unused = 'never used' } = master
  const [one, many] = master.words
  const { notAdded, notSaved } = { ...usual, ...master.says }

  root.innerHTML = html`${addingForm(master)}<section class="names"></section>`.text
  const form = the<HTMLFormElement>('form', root)
  const names = savedNames(master, use, show)
  const { isBusy, isEdited, mayChange } = names
  const mayRename = (row: Row) => mayChange(row) && !(master.asksName && (isOff(row) || row.used))
  const mayRemove = (row: Row) => names.mayDelete(row) && (!row.used || master.update !== undefined)
  /** The name that is being changed in the box above the list. */
  let above: Row | undefined
  const tellHint = () => above || adding.tellHint(names.rows())
  const adding = addingBoxes(form, master, () => {
    if (searches) list.search()
    tellHint()
  })

  const list: ListTable<Row> = listTable<Row>({
    into: the('.names', root),
    title: use.title,
    tools: use.tools,
    bodyId: `${id}Rows`,
    number: false,
    grows: true,
    record: row => `${id}:${row.id}`,
    ...(searches && { search: adding.boxes.name, unfound: 'No match — press Enter to add it.', words: (row: Row) => plainName(name(row)).toLowerCase() }),
    columns: columnsOf(master, isEdited, mayChange),
    actions: [
      ...(use.onPick ? [{ name: 'pick', label: 'Use', says: 'Use this type', when: (row: Row) => !isEdited(row), act: use.onPick }] : []),
      {
        name: 'edit',
        label: figure?.of || master.update ? 'Edit' : 'Rename',
        icon: 'bi-pencil',
        when: row => (searches || mayRename(row)) && !isEdited(row),
        locked: row => !mayRename(row) && 'Rename', // not shown, but Rename stays below Rename
        act: edit,
      },
      {
        name: 'delete',
        label: 'Delete',
        says: unused ? `Delete (${unused})` : 'Delete',
        icon: 'bi-trash',
        look: 'danger',
        when: row => (searches || mayRemove(row)) && !isEdited(row),
        locked: row => !mayRemove(row) && (row.used ? 'Used in entries — cannot delete' : 'Delete'),
        act: remove,
      },
      { name: 'save', label: 'Save', says: 'Save (Enter)', icon: 'bi-check-lg', when: isEdited, act: save },
      { name: 'cancel', label: 'Cancel', says: 'Cancel (Esc)', icon: 'bi-x-lg', when: isEdited, act: cancel },
    ],
    empty: master.empty ?? `No ${many} yet.`,
    notRead: '', // the server's reason is enough
    look: row => [isOff(row) && 'inactive', isEdited(row) && 'current'].filter(Boolean).join(' '),
    built(built) {
      for (const line of built) line.tabIndex = isEdited(list.rowOf(line)) ? -1 : 0
    },
  })
  const lineOf = (id: number) => list.reveal(list.record({ id } as Row))

  /** Draws the names, and marks the one that was just saved. */
  function show(savedId?: number) {
    form.hidden = !searches && !names.mayManage()
    list.show(names.rows())
    tellHint()
    if (!savedId) return
    for (const box of list.body.querySelectorAll<HTMLInputElement>('[data-edit]')) box.value = box.defaultValue // a row that is still being changed begins anew
    const line = lineOf(savedId)
    if (!line) return
    line.classList.add('fresh')
    line.addEventListener('animationend', () => line.classList.remove('fresh'), { once: true }) // so that the next change marks it again
    line.scrollIntoView({ block: 'nearest' })
  }

  // ---- what the user does

  /** Lets the user change a name in the box above the list. Without a name the box is for a new one again. */
  function editAbove(row?: Row) {
    above = undefined
    adding.clear()
    above = row
    const button = the('.btn-primary', form)
    button.firstChild!.textContent = (row ? master.update : master.add)!
    button.title = row ? 'Save (Enter)' : 'Add (Enter)'
    adding.boxes.name.value = row ? name(row) : ''
    adding.boxes.name.focus()
  }
  async function addNow() {
    const typed = adding.typed()
    if (isBusy() || (searches ? !adding.isNew(names.rows()) : !names.mayManage()) || (await tellLack(master, typed, true, adding.boxes))) return
    if (master.mayAdd && !(await master.mayAdd())) return
    const told = ({ revived }: { revived?: boolean }) => doneText(master, above ? 'updated' : revived ? 'revived' : 'added')
    if (!(await names.change({ id: above?.id, send: () => master.save(above?.id ?? null, typed), refused: notAdded, at: adding.boxes.name, told }))) return
    if (above) return editAbove()
    adding.clear()
    adding.boxes.name.focus()
  }
  /** Adds the typed name. What is typed meanwhile is meant for the next one. */
  function add() {
    return keysWaitFor(addNow(), { ignoresRepeat: true })
  }

  const rename = (row: Row, typed: Typed, refused: string) =>
    names.change({ id: row.id, send: () => master.save(row.id, typed), refused, at: '[data-edit=name]', told: doneText(master, 'updated') })
  /** Lets the user change a name, in its row or in a message. */
  async function edit(row: Row) {
    if (!mayRename(row) || isBusy()) return
    if (master.asksName) {
      const given = await ui.name({ title: `Rename ${one}`, label: capital(one), value: name(row), missing: `Enter the ${one} name` })
      return given && rename(row, { name: plainName(given), figure: '' }, 'Could not rename')
    }
    if (master.update) return editAbove(row)
    names.edit(row)
    list.draw()
    ignoreSecondClick() // Save and Cancel now stand where Edit was
    const named = the<HTMLInputElement>('[data-edit=name]', list.body)
    named.focus()
    named.select()
  }
  function cancel() {
    const was = names.edited()
    names.edit()
    list.draw()
    if (was) lineOf(was.id)?.focus()
  }
  async function saveNow(row: Row) {
    const boxes = { name: the<HTMLInputElement>('[data-edit=name]', list.body), figure: list.body.querySelector<HTMLInputElement>('[data-edit=figure]') }
    const typed = { name: plainName(boxes.name.value), figure: boxes.figure?.[boxes.figure.disabled ? 'defaultValue' : 'value'] ?? '' }
    if (isBusy() || (searches && !typed.name) || (await tellLack(master, typed, false, boxes))) return
    if (await rename(row, typed, notSaved)) (lineOf(row.id) ?? adding.boxes.name).focus() // a search may not find the new name
  }
  function save(row: Row) {
    return keysWaitFor(saveNow(row), { ignoresRepeat: true })
  }

  /** Deletes a name. The cursor goes on to the one that takes its place. */
  async function remove(row: Row) {
    const line = lineOf(row.id)
    line?.focus() // it has the keys, also when its button was clicked and the answer is no
    const beside = line && (list.beside(line, 1) ?? list.beside(line, -1))
    const other = beside && list.rowOf(beside)
    if (!(await removeName(master, names, row))) return
    if (above?.id === row.id) editAbove()
    else ((other && lineOf(other.id)) ?? adding.boxes.name).focus()
  }

  form.addEventListener('submit', event => {
    event.preventDefault()
    void add()
  })
  list.body.addEventListener('input', ({ target }) => (target as HTMLElement).dataset.edit === 'figure' && cleanFigure(target as HTMLInputElement, figure!))
  list.body.addEventListener('change', ({ target }) => {
    const row = list.rowOf(target as Element)
    const box = target as HTMLInputElement
    if (!row || box.type !== 'checkbox') return
    const on = box.checked
    box.checked = !on // the switch shows what is stored
    lineOf(row.id)?.focus() // the row has the keys
    void switchName(master, names, row, on)
  })

  /** Returns what keys do while the cursor is in this element. */
  function keysAt(element: HTMLElement): Record<string, () => unknown> {
    if (Object.values(adding.boxes).includes(element as HTMLInputElement))
      return { ArrowDown: () => list.body.querySelector<HTMLElement>('tr[data-rk]')?.focus() }
    const row = list.rowOf(element)
    if (!row) return {}
    if (isEdited(row) && !element.matches('button')) return { Enter: () => save(row), Escape: cancel }
    if (!element.matches('tr')) return {}
    return {
      ArrowDown: () => list.beside(element, 1)?.focus(),
      ArrowUp: () => (list.beside(element, -1) ?? adding.boxes.name).focus(),
      Delete: () => remove(row),
      Enter: () => (use.onPick ?? edit)(row),
    }
  }
  root.addEventListener(
    'keydown',
    event => {
      const act = event.altKey || event.ctrlKey || event.metaKey ? undefined : keysAt(event.target as HTMLElement)[event.key]
      if (!act) return
      void act()
      event.preventDefault()
      event.stopPropagation()
    },
    true,
  )

  return {
    list,
    /** Sends a change that only this list has, such as all figures at once. False when nothing was changed. */
    change: names.change,
    mayManage: names.mayManage,
    /** Saves the name that is being changed, or adds the typed one. Without a row on the page, a filter may have hidden it. */
    save: () => (list.body.querySelector('[data-edit]') ? save(names.edited()!) : add()),
    /** Reads and shows the names. */
    async reload() {
      if (names.rows().length === 0) list.show([], { empty: use.title && !searches ? 'Please wait...' : 'Loading…' })
      const why = await names.read()
      if (why === undefined) return
      if (searches) list.show([]) // old names would look like today's
      list.showUnread(why || `Could not load ${many}`)
    },
    focus: () => adding.boxes.name.focus(),
    setQuery(text = '') {
      adding.boxes.name.value = text
      list.search()
      tellHint()
    },
    isEditing: () => names.edited() !== undefined,
  }
}
export type Names<Row extends NameRow, Rows = { types: Row[] }> = ReturnType<typeof mountNames<Row, Rows>>

/**
 * Shows a page with a list of names that users keep, such as expense types. Once the names are read, returns the functions of the list, such as `save`.
 * `onStats`: gets all names whenever they were read or changed. `below`: markup under the list.
 */
export async function namesPage<Row extends NameRow, Rows>(
  title: string,
  master: NameMaster<Row, Rows>,
  { onStats, below }: Pick<NameMasterUse<Row>, 'onStats'> & { below?: Markup } = {},
) {
  show(html`<div class="page-head"><h1>${title}</h1><span class="badge-soft" id="activeNames"></span><span class="muted" id="inactiveNames"></span><div class="head-tools"></div></div>
    <div class="names-page"></div>${below}`)
  const names = mountNames(the('.names-page'), master, {
    title,
    tools: the('.head-tools'),
    onStats(rows) {
      const off = rows.filter(isOff).length
      the('#activeNames').textContent = `${rows.length - off} active`
      the('#inactiveNames').textContent = `${off} inactive`
      onStats?.(rows)
    },
  })
  const mayManage = () => names.mayManage()
  addKeys([
    { key: 'Alt+N', label: `New ${master.words[0]}`, group: 'Go to', when: mayManage, act: names.focus },
    { key: 'Alt+S', label: 'Save', when: () => mayManage() && !topModal(), act: () => void names.save() },
  ])
  await names.reload()
  if (mayManage()) names.focus()
  return names
}

export interface NamePopup<Row> extends Omit<NameMasterUse<Row>, 'title'> {
  query?: string
  returnFocus?: HTMLElement
}

/**
 * Returns a function that opens a pop-up, in which the user picks a name or adds one: `await pickName({ query: 'rent', onPick })`. `onPick` gets the picked
 * row. `query`: the text to search for at first. The function resolves when the pop-up has closed.
 */
export function namePopup<Row extends NameRow, Rows>(master: NameMaster<Row, Rows>, title: string, subtitle: string) {
  let use: NamePopup<Row> = {}
  let popup: { modal: HTMLElement; names: Names<Row, Rows> } | undefined

  function build() {
    document.body.insertAdjacentHTML(
      'beforeend',
      html`<div class="modal names-popup" id="namesModal" tabindex="-1" aria-label="${title}"><div class="modal-dialog modal-dialog-centered"><div class="modal-content">
        <div class="modal-header"><i class="bi bi-coin"></i><div><h2 class="modal-title">${title}</h2><small class="muted">${subtitle}</small></div>
        <button type="button" class="btn-close" data-bs-dismiss="modal" title="Close (Esc)"></button></div><div class="modal-body"></div></div></div></div>`
        .text,
    )
    const modal = the('#namesModal')
    const names = mountNames(the('.modal-body', modal), master, {
      onChange: (rows, saved) => use.onChange?.(rows, saved),
      onPick(row) {
        use.onPick?.(row)
        closeModal(modal)
      },
    })
    return { modal, names }
  }

  return async (asked: NamePopup<Row> = {}) => {
    use = asked
    popup ??= build()
    popup.names.setQuery(asked.query ?? '')
    void popup.names.reload()
    await openModal(popup.modal)
    use = {}
    asked.returnFocus?.focus()
  }
}

/**
 * Returns the `hint` for a list whose box also searches. While the box is empty, the hint is "12 income types". Otherwise it says whether the typed name
 * exists, or that Enter adds the name. `name`: returns the name in a row.
 */
export function searchHint<Row extends NameRow>([one, many]: NameMaster<Row>['words'], name: (row: Row) => string): NameMaster<Row>['hint'] {
  return ({ name: typed }: Typed, rows: readonly Row[]) => {
    const known = rows.find(row => sameName(name(row), typed))
    if (!typed) return { text: counted(rows.length, one, many) }
    return { text: known ? `"${name(known)}" already exists.` : html`Press <b>Enter</b> to add "<b>${typed}</b>" as a new ${one}.` }
  }
}

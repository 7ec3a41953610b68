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
import { html, type Markup } from '../rules/html.ts'
import { type Hint, isOff, type NameAnswer, type NameRow, plainName, sameName, usageOf } from '../rules/name-master.ts'
import { show, the } from './dom.ts'
import { addKeys } from './keys.ts'
import { type ListTable, listTable } from './list-table.ts'
import { topModal } from './modals.ts'
import { addingBoxes, addingForm, cleanFigure, figureBox } from './name-boxes.ts'
import { closeModal, openModal } from './open-modal.ts'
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
}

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
  /** A changed name is typed into a message, because the row has other boxes. */
  asksName?: true
  read: () => Promise<NameAnswer<Rows>>
  save: (id: number | null, typed: Typed) => Promise<NameAnswer<Rows>>
  remove: (id: number) => Promise<NameAnswer<Rows>>
  /** Switches a name on or off. `asks` returns the question to ask before, if any. */
  turn?: { send: (id: number, active: boolean) => Promise<NameAnswer<Rows>>; asks: (row: Row, on: boolean) => string | undefined }
  /** The text of the question before a name is deleted; `keeps` says why one can't be. */
  loses: (row: Row) => string
  keeps?: (row: Row) => string
  /** Checks whether a new name may be sent; false stops it. */
  mayAdd?: () => Promise<boolean>
  /** Shown when there are no names yet. */
  empty?: string
  /** Why a name may be deleted, under the mouse. */
  unused?: string
  /** Words for what was done, where they aren't the usual ones, as in "Tax added". */
  says?: Partial<typeof usual>
}

/** How a page or pop-up uses the list. */
export interface NameMasterUse<Row> {
  /** The list's name on a page of its own, where it can be filtered and saved as a file. */
  title?: string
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
      ? html`<input class="form-control" data-edit="name" aria-label="New name" maxlength="${longest}" data-no-unsaved value="${name(row)}">`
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
    { name: 'used', head: 'Used', words: usageOf, show: row => html`<span class="muted">${used(row, isEdited(row))}</span>` },
    ...(master.turn ? [{ name: 'active', head: 'Status', words: state, show: shownState }] : []),
  ]
}

/** Puts a list of names that users keep, and the boxes for new ones, into `root`. Call `reload` first. */
export function mountNames<Row extends NameRow, Rows>(root: HTMLElement, master: NameMaster<Row, Rows>, use: NameMasterUse<Row> = {}) {
  const { words, id, name, figure, turn, searches } = master
  const [one, many] = words
  const says = { ...usual, ...master.says }
  const capital = one.charAt(0).toUpperCase() + one.slice(1)
  /** "Tax added" */
  const done = (what: 'added' | 'revived' | 'updated' | 'deleted') => `${capital} ${says[what]}`
  let rows: Row[] = []
  /** The last answer, as a text to compare. */
  let answered = ''
  let rights = { manage: false, delete: false }
  let renamed: number | undefined
  let isBusy = false
  root.innerHTML = html`${addingForm(master)}<section class="names"></section>`.text
  const form = the<HTMLFormElement>('form', root)
  const adding = addingBoxes(form, master, () => {
    if (searches) list.search()
    tellHint()
  })

  const isEdited = (row: Row) => row.id === renamed
  const mayChange = (row: Row) => rights.manage && !row.system
  const mayDelete = (row: Row) => rights.delete && !row.system

  const list: ListTable<Row> = listTable<Row>({
    into: the('.names', root),
    title: use.title,
    tools: use.title ? the('.head-tools') : undefined,
    bodyId: `${id}Rows`,
    number: false,
    grows: true,
    record: row => `${id}:${row.id}`,
    ...(searches && { search: adding.boxes.name, unfound: 'No match — press Enter to add it.', words: (row: Row) => name(row).toLowerCase() }),
    columns: columnsOf(master, isEdited, mayChange),
    actions: [
      ...(use.onPick ? [{ name: 'pick', label: 'Use', says: 'Use this type', act: use.onPick }] : []),
      {
        name: 'edit',
        label: figure?.of ? 'Edit' : 'Rename',
        when: row => mayChange(row) && !isEdited(row) && !(master.asksName && (isOff(row) || row.used)),
        act: edit,
      },
      {
        name: 'delete',
        label: 'Delete',
        says: `Delete (${master.unused ?? 'never used'})`,
        look: 'danger',
        when: row => mayDelete(row) && !row.used && !isEdited(row),
        act: remove,
      },
      { name: 'save', label: 'Save', says: 'Save (Enter)', when: isEdited, act: save },
      { name: 'cancel', label: 'Cancel', says: 'Cancel (Esc)', when: isEdited, act: () => cancel() },
    ],
    empty: master.empty ?? `No ${many} yet.`,
    notRead: `Could not load ${many}`,
    look: row => [isOff(row) && 'inactive', isEdited(row) && 'current'].filter(Boolean).join(' '),
    built(built) {
      for (const line of built) line.tabIndex = list.rowOf(line)?.id === renamed ? -1 : 0
    },
  })
  const lineOf = (id: number) => list.reveal(list.record({ id } as Row))

  const tellHint = () => adding.tellHint(rows)

  function take(answer: Rows, saved?: number) {
    rows = master.rows(answer)
    answered = JSON.stringify(rows)
    if (searches) rows = rows.toSorted((one, other) => name(one).localeCompare(name(other)))
    if (!rows.some(isEdited)) renamed = undefined // somebody else has deleted it
    use.onStats?.(rows)
    list.show(rows)
    tellHint()
    if (saved) point(saved)
  }
  function point(id: number) {
    const line = lineOf(id)
    line?.classList.add('fresh')
    line?.scrollIntoView({ block: 'nearest' })
    return line
  }

  /**
   * Reads the list again after a refusal: another PC may have changed it, or an earlier try whose answer got lost. If nothing has changed, the page stays as
   * it is.
   */
  async function follow() {
    const before = answered
    const { data } = await master.read()
    if (data && answered === before && JSON.stringify(master.rows(data)) !== before) take(data)
  }

  /**
   * Sends a change, one at a time. A refusal leaves everything as it was; after a success the server's list replaces the page's. False when nothing was
   * changed.
   */
  async function change(send: () => Promise<NameAnswer<Rows>>, refused: string, told: string | ((answer: { revived?: boolean }) => string), changed?: number) {
    if (isBusy) return false
    isBusy = true
    const { success, message, data } = await ui.busy(refused === notDeleted ? 'Deleting…' : 'Saving…', send).finally(() => (isBusy = false))
    if (!success || !data) {
      void follow()
      await ui.alert(refused, message, 'error')
      return false
    }
    if (isRow(changed)) renamed = undefined
    take(data, data.id ?? changed)
    ui.toast(typeof told === 'string' ? told : told(data))
    use.onChange?.(rows, data.id)
    return true
  }
  const isRow = (id: number | undefined) => id !== undefined && id === renamed

  async function lacks(given: Typed, isNew: boolean, boxes: Record<keyof Typed, HTMLInputElement | null>) {
    const [where, text] = (master.lacks ?? (({ name }) => (name ? undefined : (['name', `Enter the ${one} name`] as const))))(given, isNew) ?? []
    if (!where) return false
    await ui.alert(text!)
    boxes[where]?.focus()
    return true
  }

  async function addTyped() {
    const given = adding.typed()
    if (isBusy || (searches ? !adding.isNew(rows) : !rights.manage) || (await lacks(given, true, adding.boxes))) return
    if (master.mayAdd && !(await master.mayAdd())) return
    if (
      !(await change(
        () => master.save(null, given),
        says.notAdded,
        ({ revived }) => done(revived ? 'revived' : 'added'),
      ))
    )
      return
    adding.clear()
    adding.boxes.name.focus()
  }

  async function edit(row: Row) {
    if (!mayChange(row) || isBusy) return
    if (master.asksName) {
      const given = await ui.name({ title: `Rename ${one}`, label: capital, value: name(row), missing: `Enter the ${one} name` })
      if (given) await change(() => master.save(row.id, { name: plainName(given), figure: '' }), 'Could not rename', done('updated'), row.id)
      return
    }
    renamed = row.id
    list.draw()
    const named = the<HTMLInputElement>('[data-edit=name]', list.body)
    named.focus()
    named.select()
  }
  function cancel() {
    const was = renamed
    renamed = undefined
    list.draw()
    if (was) lineOf(was)?.focus()
  }
  async function save(row: Row) {
    const boxes = { name: the<HTMLInputElement>('[data-edit=name]', list.body), figure: list.body.querySelector<HTMLInputElement>('[data-edit=figure]') }
    const given = { name: plainName(boxes.name.value), figure: boxes.figure?.value ?? '' }
    if (isBusy || (await lacks(given, false, boxes))) return
    if (await change(() => master.save(row.id, given), says.notSaved, done('updated'), row.id)) lineOf(row.id)?.focus()
  }

  async function switched(row: Row, on: boolean) {
    if (!turn || !mayChange(row) || isBusy) return false
    const text = turn.asks(row, on)
    const state = on ? 'active' : 'inactive'
    const yes = `Yes, ${on ? 'Active' : 'Inactive'}`
    if (text !== undefined && !(await ui.ask({ title: `Make "${name(row)}" ${state}?`, text, yes, no: 'Cancel' }))) return false
    return change(() => turn.send(row.id, on), 'Could not change', `${name(row)} is ${state}`, row.id)
  }

  const notDeleted = 'Could not delete'
  async function remove(row: Row) {
    if (!mayDelete(row) || isBusy) return
    if (row.used) return master.keeps && ui.alert("Can't delete", master.keeps(row), 'info')
    if (!(await ui.ask({ title: `Delete "${name(row)}"?`, text: master.loses(row), yes: 'Yes, Delete', no: 'Cancel', loses: true }))) return
    await change(() => master.remove(row.id), notDeleted, done('deleted'))
  }

  form.addEventListener('submit', event => {
    event.preventDefault()
    void addTyped()
  })
  list.body.addEventListener('input', ({ target }) => (target as HTMLElement).dataset.edit === 'figure' && cleanFigure(target as HTMLInputElement, figure!))
  list.body.addEventListener('change', async ({ target }) => {
    const row = list.rowOf(target as Element)
    const box = target as HTMLInputElement
    if (row && box.type === 'checkbox' && !(await switched(row, box.checked))) box.checked = !isOff(row) // the switch shows what is stored
  })

  /** Handles a key; true when it was for the list. */
  function pressed({ key, target }: KeyboardEvent) {
    const element = target as HTMLElement
    if (Object.values(adding.boxes).includes(element as HTMLInputElement)) {
      if (key !== 'ArrowDown') return false
      list.body.querySelector<HTMLElement>('tr[data-rk]')?.focus()
      return true
    }
    const row = list.rowOf(element)
    if (!row) return false
    if (element.dataset.edit) {
      if (key === 'Enter') void save(row)
      else if (key === 'Escape') cancel()
      else return false
      return true
    }
    if (!element.matches('tr')) return false
    if (key === 'ArrowDown') list.beside(element, 1)?.focus()
    else if (key === 'ArrowUp') (list.beside(element, -1) ?? adding.boxes.name).focus()
    else if (key === 'Delete') void remove(row)
    else if (key === 'Enter') use.onPick ? use.onPick(row) : void edit(row)
    else return false
    return true
  }
  root.addEventListener(
    'keydown',
    event => {
      if (event.altKey || event.ctrlKey || event.metaKey || !pressed(event)) return
      event.preventDefault()
      event.stopPropagation()
    },
    true,
  )

  return {
    list,
    /** Sends a change that only this list has, such as all figures at once. */
    change,
    tellHint,
    mayManage: () => rights.manage,
    /** Saves the name that is being changed, or adds the typed one. Without a row on the page, a filter may have hidden it. */
    save: () => (list.body.querySelector('[data-edit]') ? save(rows.find(isEdited)!) : addTyped()),
    /** Reads and shows the names. */
    async reload() {
      const { success, message, data } = await master.read()
      if (!success || !data) return list.showUnread(message)
      const { can_manage = false, can_delete = can_manage } = data
      rights = { manage: can_manage, delete: can_delete }
      form.hidden = !searches && !rights.manage
      take(data)
    },
    focus: () => adding.boxes.name.focus(),
    setQuery(text: string) {
      adding.boxes.name.value = text
      list.search()
      tellHint()
    },
    isEditing: () => renamed !== undefined,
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
 * Returns a function that opens a pop-up, in which the user picks a name or adds one. Call that function with `onPick`, which gets the picked row, and `query`,
 * the text to search for at first. The function resolves when the pop-up has closed.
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

  return async (asked: NamePopup<Row>) => {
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
 * Returns the `hint` for a list whose box also searches. While the box is empty, the hint is "12 income types". Then it says whether the typed name exists, or
 * that Enter adds it. `name`: returns the name in a row.
 */
export function searchHint<Row extends NameRow>([one, many]: NameMaster<Row>['words'], name: (row: Row) => string): NameMaster<Row>['hint'] {
  return ({ name: typed }: Typed, rows: readonly Row[]) => {
    const known = rows.find(row => sameName(name(row), typed))
    if (!typed) return { text: counted(rows.length, one, many) }
    return { text: known ? `"${name(known)}" already exists.` : html`Press <b>Enter</b> to add "<b>${typed}</b>" as a new ${one}.` }
  }
}

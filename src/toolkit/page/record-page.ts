// The screen of a master, such as products: one tab with the form, and one or more with lists. Saving, editing and deleting go the same way on all of them.
import { html, type Markup } from '../rules/html.ts'
import type { Entry } from '../rules/list-lines.ts'
import { Unanswered } from './ask.ts'
import { show, the } from './dom.ts'
import { along, focusFlow, formStops } from './focus-flow.ts'
import { addKeys } from './keys.ts'
import { type ListPane, type ListTool, listPane } from './list-pane.ts'
import type { ListTableOptions } from './list-table.ts'
import { topModal } from './modals.ts'
import { tellOpenRecord } from './open-record.ts'
import type { Fault } from './record-form.ts'
import { formSaver } from './record-life.ts'
import type { RowAction } from './row-menu.ts'
import { dropTypedAhead } from './type-ahead.ts'
import { ui } from './ui.ts'
import { mayReplace } from './unsaved.ts'

/** Runs an edit or a deletion after the company's password for it, where it has one. */
export type Gate = (action: () => unknown) => Promise<unknown>

/** The form, as the page needs it. `recordForm` makes one, and a master may add rules of its own. `Entry` is what is sent to be saved. */
export interface Editor<R, Entry = R> {
  markup: Markup
  /** Called once the boxes are on the page. */
  placed?(): void
  fill(record: R): void
  reset(): void
  /** Resolves when it is known which records the typed names stand for; throws when that can't be found out. `collect` is called only then. */
  known?(): Promise<unknown>
  collect(): Entry
  /** False when something is wrong; the user was told. */
  approved(entry: Entry): Promise<boolean>
  focus(): void
}

/** A tab with something else than the records, such as names that the form offers. */
export interface OtherPane {
  tab: string
  pane: string
  opened: () => unknown
}

type Doing = 'edit' | 'delete'

interface Texts {
  create: string
  /** What a record is called on the save button: "Add Product". */
  record?: string
  /** The label of the button that empties the form, where that keeps what was entered for the next record. */
  clear?: string
  empty: string
  notSaved: string | ((isNew: boolean) => string)
  deleting: string
  /** Shown when a record that is to be edited is deleted by now. */
  missing?: Fault
  /** The text of the question before a deletion; without it nothing is asked. */
  delete?: string
  /** Shown when a deletion is refused without a reason. */
  notDeleted?: string
  deleted: string
  /** The titles of questions and messages, where they aren't the usual ones. */
  titles?: Partial<typeof usualTitles>
}
const usualTitles = { delete: 'Are you sure?', agree: 'Yes, delete it!', deleted: 'Deleted', notSaved: 'Not saved', notDeleted: 'Delete Failed' }

export interface RecordPageOptions<R extends { id?: number | string }, Saved> {
  title: string
  /** The ids of the form, its pane and its buttons, where others look for them. */
  ids: { form: string; create: string; save: string; cancel: string }
  texts: Texts
  form: Editor<R, Saved>
  /** Boxes of the form that are shown at the end of the first line. */
  boxes?: Markup
  /** Shown below the form. */
  more?: Markup
  lists: ListPane<R>[]
  others?: OtherPane[]
  list: Omit<ListTableOptions<R>, 'into' | 'title' | 'tools' | 'file' | 'bodyId' | 'search' | 'empty'>
  /** A list opens with the cursor in its search box, and Enter on a row edits its record. */
  searchedFirst?: true
  /** Adds headings between the records of a list. */
  listed?: (records: readonly R[]) => readonly Entry<R>[]
  gate: Gate
  /** Reads the records; throws when they can't be read, and the lists stay as they were. */
  load: () => Promise<readonly R[]>
  /** Reads the whole record, where the list has only a part; throws when it can't be read, and nothing is edited. */
  whole?: (listed: R) => Promise<R>
  /** Reads a record by its id, where the list has only those of a period; null when it is deleted. */
  read?: (id: number) => Promise<R | null>
  /** Returns true, or why the record was refused, which may have a title of its own. */
  save: (entry: Saved, isNew: boolean) => Promise<true | string | Fault>
  /** After a save the form stays open for the next record. */
  staysInForm?: true
  /** What to do after a save. When it returns false, the list opens as usual. */
  saved?: (entry: Saved, isNew: boolean) => unknown
  /** False for records that are listed, but can be changed only on another page. */
  isOwn?: (record: R) => boolean
  /** Why a record can't be changed or deleted, as far as its row shows that: said before the password is asked for. `hint`: a few words under the mouse. */
  fixed?: (record: R, doing: Doing) => (Fault & { hint?: string }) | undefined
  /** The same, where the server must be asked. Without an answer the record stays as it is. */
  keep?: (record: R, doing: Doing) => Promise<Fault | undefined>
  /** What is deleted together with a record, for the question before. */
  loses?: (record: R) => Promise<Markup | undefined>
  /** Deletes a record, and returns true or why not. Without it the rows have no Edit and Delete. */
  remove?: (record: R) => Promise<true | string>
  /** Called after the form was filled with a record, or emptied. */
  filled?: (record: R | undefined) => void
}

/** The head with the tabs, the form, and an empty section for each other tab. */
function pageMarkup<R extends { id?: number | string }, Saved>({ title, ids, texts, form, lists, others = [], boxes, more }: RecordPageOptions<R, Saved>) {
  const tab = (pane: string, text: Markup) => html`<a class="tab" role="tab" href="#${pane}" data-pane="${pane}">${text}</a>`
  return html`<div class="page-head"><h1 id="pageTitle">${title}</h1>
      <div class="tabs" role="tablist">${tab(ids.create, html`${texts.create}`)}${lists.map(({ pane, tab: text, tabId }) =>
        tab(pane, html`<span id="${tabId}">${text}</span> <span class="muted count"></span>`),
      )}${others.map(({ pane, tab: text }) => tab(pane, html`${text}`))}</div>${boxes && html`<div class="head-boxes" data-boxes="${ids.create}">${boxes}</div>`}
      ${lists.map(
        ({ search, pane, boxes, hint = 'Search this list' }) =>
          html`${boxes && html`<div class="head-boxes" data-boxes="${pane}" hidden>${boxes}</div>`}<input type="search" id="${search}" class="form-control list-search" placeholder="${hint}" autocomplete="off" hidden><span class="head-tools" hidden></span>`,
      )}</div>
    <section id="${ids.create}"><form id="${ids.form}" class="sheet" autocomplete="off"><div class="inner">${form.markup}</div>
      <div class="form-foot"><button type="button" class="btn btn-quiet" id="${ids.cancel}"></button><button class="btn btn-primary" id="${ids.save}" data-hint="ALT+S"></button></div></form>${more}</section>
    ${[...lists, ...others].map(({ pane }) => html`<section id="${pane}" hidden></section>`)}`
}

/** Shows the section `pane` with its tab and its boxes in the first line, and hides the others. */
function showPane(tabs: readonly HTMLElement[], pane: string) {
  for (const tab of tabs) {
    const on = tab.dataset.pane === pane
    tab.classList.toggle('active', on)
    tab.setAttribute('aria-selected', String(on))
    the(`#${tab.dataset.pane}`).hidden = !on
  }
  for (const boxes of document.querySelectorAll<HTMLElement>('[data-boxes]')) boxes.hidden = boxes.dataset.boxes !== pane
}

/** Lets a click, Enter and ↓ open a tab, and ← and → the one beside it. */
function openByTabs(tabs: readonly HTMLElement[], open: (pane: string) => unknown) {
  for (const [index, tab] of tabs.entries()) {
    const pane = tab.dataset.pane!
    tab.addEventListener('click', event => {
      event.preventDefault()
      open(pane)
    })
    tab.addEventListener('keydown', event => {
      const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
      if (by) {
        const next = tabs.at((index + by) % tabs.length)!
        next.click()
        next.focus()
      } else if (event.key === 'ArrowDown' || event.key === 'Enter') open(pane)
      else return
      event.preventDefault()
      event.stopPropagation()
    })
  }
}

export type RecordPage<R extends { id?: number | string }> = ReturnType<typeof recordPage<R>>

/**
 * Shows the screen of a master, such as products: a tab with the form, and tabs with lists of the saved records. Call the returned `reload` first, which reads
 * the records, or `showRecords`, which is given them. `edit` opens a record in the form; other functions open a tab, add a button to the lists, and change the
 * title.
 */
export function recordPage<R extends { id?: number | string }, Saved = R>(options: RecordPageOptions<R, Saved>) {
  const { title, ids, texts, form, gate, others = [] } = options
  const titles = { ...usualTitles, ...texts.titles }
  show(pageMarkup(options))
  const tabs = [...document.querySelectorAll<HTMLAnchorElement>('.tab[data-pane]')]
  const usualActions: RowAction<R>[] = [
    { name: 'edit', label: 'Edit', says: row => options.fixed?.(row, 'edit')?.hint, when: options.isOwn, act: row => free(row, 'edit', () => edit(row)) },
    {
      name: 'delete',
      label: 'Delete',
      look: 'danger',
      says: row => options.fixed?.(row, 'delete')?.hint,
      when: options.isOwn,
      act: row => free(row, 'delete', () => remove(row)),
    },
  ]
  const lists = options.lists.map(shown =>
    listPane(
      shown,
      tabs.find(({ dataset }) => dataset.pane === shown.pane)!,
      {
        ...options.list,
        title: options.lists.length > 1 ? shown.tab : title,
        empty: texts.empty,
        actions: [...(options.remove ? usualActions : []), ...(options.list.actions ?? [])],
      },
      options.searchedFirst && { label: 'Edit', act: usualActions[0]!.act },
    ),
  )
  let editing: R | undefined
  const tell = async (fault: Fault) => ui.alert(fault.title, fault.text, fault.icon)
  function free(record: R, doing: Doing, act: () => unknown) {
    const fault = options.fixed?.(record, doing)
    return fault ? tell(fault) : gate(act)
  }

  /** Opens a tab; a list at the row of the record `rk`. */
  function open(pane: string, rk?: string) {
    showPane(tabs, pane)
    for (const list of lists) list.refresh()
    if (pane === ids.create) return form.focus()
    const other = others.find(other => other.pane === pane)
    if (other) return other.opened()
    ;(document.activeElement as HTMLElement | null)?.blur()
    const opened = lists.find(({ isOpen }) => isOpen())!
    options.searchedFirst && !rk ? opened.search.focus() : opened.markRow(rk)
  }
  const openForm = () => open(ids.create)
  const openList = (rk?: string) => open((lists.find(({ list }) => rk && list.holds(rk)) ?? lists[0]!).id, rk)

  /** Fills the form with a record, or begins a new one. */
  function begin(record?: R) {
    editing = record
    tellOpenRecord(record && options.list.record(record))
    record ? form.fill(record) : form.reset()
    tabs[0]!.textContent = record ? texts.create.replace(/^New /, 'Edit ') : texts.create
    the(`#${ids.save}`).textContent = [record ? 'Update' : 'Add', texts.record].filter(Boolean).join(' ')
    the(`#${ids.cancel}`).textContent = record ? 'Cancel' : (texts.clear ?? '')
    the(`#${ids.cancel}`).hidden = !record && !texts.clear
    options.filled?.(record)
  }

  const { listed = (records: readonly R[]) => records } = options
  const entriesOf = ({ holds }: (typeof lists)[number], records: readonly R[]) => listed(holds ? records.filter(holds) : records)
  function showRecords(records: readonly R[]) {
    for (const pane of lists) pane.list.show(entriesOf(pane, records))
  }

  /** Reads the records and shows them. Undefined when they can't be read; the user was told. */
  async function reload() {
    const reading = options.load()
    await Promise.all(lists.map(pane => pane.list.read(reading.then(records => entriesOf(pane, records)))))
    return reading.catch(() => undefined)
  }

  const send = formSaver(form, options.save)

  async function save() {
    const isNew = !editing
    const sent = await send(isNew)
    if (!sent) return
    const { entry, outcome } = sent
    if (outcome !== true) {
      const { notSaved } = texts
      void reload() // what stands in the way may be new there
      return tell(
        typeof outcome === 'string'
          ? { title: titles.notSaved, text: outcome || (typeof notSaved === 'string' ? notSaved : notSaved(isNew)), icon: 'error' }
          : outcome,
      )
    }
    if (options.saved && (await options.saved(entry, isNew)) !== false) return
    const changed = editing && options.list.record(editing)
    begin()
    if (options.staysInForm) {
      void reload()
      return openForm()
    }
    await reload()
    openList(changed)
    dropTypedAhead()
  }

  /** Asks before typed texts are lost. False when the user keeps them: then the form opens. */
  async function isFree() {
    const may = await mayReplace(formElement)
    if (!may) openForm()
    return may
  }

  /** Opens a record in the form. It is read again, for others may have changed it since the list was read. */
  async function edit({ id }: { id?: number | string }) {
    if (!(await isFree())) return
    const read = async () => {
      if (options.read) return (await options.read(Number(id))) ?? undefined
      const records = await reload()
      const listed = records?.find(record => String(record.id) === String(id))
      if (!records) return null
      return listed && options.whole ? options.whole(listed) : listed
    }
    try {
      const record = await ui.busy('Opening…', read)
      if (record === null) return
      if (!record) return texts.missing ? await tell(texts.missing) : ui.toast('This record no longer exists', 'warning')
      const fault = options.fixed?.(record, 'edit') ?? (await options.keep?.(record, 'edit'))
      if (fault) return await tell(fault)
      openForm()
      begin(record)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      await ui.alert('Error', error.message, 'error')
    }
  }

  async function remove(record: R) {
    try {
      const fault = await ui.busy(texts.deleting, async () => options.keep?.(record, 'delete'))
      if (fault) return await tell(fault)
      const text = (await options.loses?.(record)) ?? texts.delete
      if (text !== undefined && !(await ui.ask({ title: titles.delete, text, yes: titles.agree, no: 'Cancel', loses: true }))) return
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      return ui.alert('Not deleted', `It could not be checked whether this is still in use. ${error.message}`, 'error')
    }
    const removed = await ui.busy(texts.deleting, () => options.remove!(record))
    if (removed !== true) await ui.alert(titles.notDeleted, removed || texts.notDeleted || 'Unable to delete', 'error')
    else if (editing && String(editing.id) === String(record.id)) begin() // it was open in the form
    await reload()
    if (removed === true) ui.toast(titles.deleted, 'success', texts.deleted)
  }

  openByTabs(tabs, open)
  const formElement = the<HTMLFormElement>(`#${ids.form}`)
  formElement.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  the(`#${ids.cancel}`).addEventListener('click', () => {
    begin()
    form.focus()
  })
  addKeys([
    { key: 'Alt+N', label: 'New', group: 'Go to', act: openForm },
    {
      key: 'Alt+L',
      label: 'List',
      group: 'Go to',
      act: () => {
        openList()
        lists[0]!.search.focus()
      },
    },
    { key: 'Alt+S', label: 'Save', when: () => formElement.checkVisibility() && !topModal(), act: () => formElement.requestSubmit() },
  ])

  form.placed?.()
  focusFlow(`#${ids.form}`, [{ at: 'input, select', Enter: along(formStops) }]) // after the form's own way
  begin()
  openForm()
  return {
    lists: lists.map(({ list }) => list),
    /** Adds a button to every list, beside Import and Template. */
    addTool(tool: ListTool) {
      for (const list of lists) list.addTool(tool)
    },
    showRecords,
    reload,
    openForm,
    openList,
    /**
     * Edits the record that the address names as `edit`, if any. `guard` takes the place of the question for the password, where the screen that led here has
     * asked it already.
     */
    async openNamed(guard: Gate = gate) {
      const id = new URLSearchParams(location.search).get('edit')
      if (id) await guard(() => edit({ id }))
    },
    edit,
    /** Puts a record into the form that is not itself in the list, unless the user keeps what he has typed there. */
    async change(record: R) {
      if (!(await isFree())) return
      openForm()
      begin(record)
    },
    title(text: string) {
      the('#pageTitle').textContent = text
      if (lists.length === 1) lists[0]!.list.title = text
    },
  }
}

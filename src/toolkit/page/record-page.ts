// The screen of a master, such as products: one tab with the form, and one or more with lists. Saving, editing and deleting go the same way on all of them.
import { rowInWords } from '../rules/columns.ts'
import { html, type Markup } from '../rules/html.ts'
import { inTurn } from '../rules/in-turn.ts'
import type { Entry } from '../rules/list-lines.ts'
import { withOthersChanges } from '../rules/others-changes.ts'
import { Unanswered } from './ask.ts'
import { enterValue, show, the } from './dom.ts'
import { viewChanged } from './double-tap.ts'
import { type Fault, tellFault } from './fault.ts'
import { along, focusFlow, formStops } from './focus-flow.ts'
import { addKeys } from './keys.ts'
import type { ListTableOptions } from './list-table.ts'
import { topModal } from './modals.ts'
import { isOld } from './old.ts'
import { once } from './once.ts'
import { nameNoRecord, tellOpenRecord } from './open-record.ts'
import { formSaver, tellRefusal } from './record-life.ts'
import { type ListPane, recordTabs } from './record-tabs.ts'
import type { RowAction } from './row-menu.ts'
import { dropTypedAhead, keysWaitFor } from './type-ahead.ts'
import { ui } from './ui.ts'
import { mayReplace } from './unsaved.ts'

/** Runs an edit or a deletion after the company's password for it, where it has one. */
export type Gate = (action: () => unknown) => Promise<unknown>

/** The form, as the page needs it. `recordForm` makes one, and a master may add rules of its own. `Entry` is what is sent to be saved. */
export interface Editor<R, Entry = R> {
  markup: Markup
  /** Called once the boxes are on the page. */
  placed?(): void
  /** Shows a saved record. May return a promise: what the user types until then waits. */
  fill(record: R): unknown
  reset(): void
  /** Resolves when it is known which records the typed names stand for; throws when that can't be found out. `collect` is called only then. */
  known?(): Promise<unknown>
  collect(): Entry
  /** False when something is wrong; the user was told. */
  approved(entry: Entry): Promise<boolean>
  focus(): void
  /** Called after `focus` when the user has asked for a new record by Alt+N. */
  begun?(): void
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
  /** The save button's labels for a new and for a saved record, where they aren't "Add Product" and "Update Product". */
  save?: [add: string, update: string]
  /** The label of the button that empties the form, where that keeps what was entered for the next record. */
  clear?: string
  empty: string
  notSaved: string | ((isNew: boolean) => string)
  deleting: string
  /** Covers the page while a record is saved; without it "Saving…". */
  saving?: string
  /** Covers the page while a record is read for the form; without it "Opening…". */
  opening?: string
  /** Shown when a record that is to be edited is deleted by now. */
  missing?: Fault
  /** The text of the question before a deletion; without it nothing is asked. */
  delete?: string
  /** Shown when a deletion is refused without a reason. */
  notDeleted?: string
  /** Shown after a deletion, unless it is empty. */
  deleted: string
  /** How many milliseconds the notes of a save and a deletion stay, where it isn't 1500. 0: a deletion is told in a message that the user closes. */
  lasts?: number
  /** The titles of questions and messages, where they aren't the usual ones. */
  titles?: Partial<typeof usualTitles>
}
const usualTitles = {
  delete: 'Are you sure?',
  agree: 'Yes, delete it!',
  deleted: 'Deleted',
  saved: 'Saved',
  notSaved: 'Not saved',
  notDeleted: 'Delete Failed',
}

export interface RecordPageOptions<R extends { id?: number | string }, Saved> {
  title: string
  /** A Bootstrap icon before the title: "bi-people". */
  sign?: string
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
  /** A row's button Delete stands after those of `list.actions`, not before them. */
  deleteLast?: true
  /** A list opens with the cursor in its search box, and Enter on a row edits its record. */
  searchedFirst?: true
  /** Alt+L leads to the first row of the list, as a click on its tab does, and not to its search box. */
  keyMarksRow?: true
  /** A saved record stays in the form when Alt+N is pressed, and with 'deleted' also after it was deleted. */
  keepsEditing?: true | 'deleted'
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
  /** Deletes a record. Returns true, or why it was refused, which may have a title of its own. Without it the rows have no Edit and Delete. */
  remove?: (record: R) => Promise<true | string | Fault>
  /** Called after the form was filled with a record, or emptied. */
  filled?: (record: R | undefined) => void
}

/** The head with the tabs, the form, and an empty section for each other tab. */
function pageMarkup<R extends { id?: number | string }, Saved>({
  title,
  sign,
  ids,
  texts,
  form,
  lists,
  others = [],
  boxes,
  more,
}: RecordPageOptions<R, Saved>) {
  const tab = (pane: string, text: Markup) => html`<a class="tab" role="tab" href="#${pane}" data-pane="${pane}">${text}</a>`
  return html`<div class="page-head"><h1>${sign && html`<i class="bi ${sign}"></i> `}<span id="pageTitle">${title}</span></h1>
      <div class="tabs" role="tablist">${tab(ids.create, html`${texts.create}`)}${lists.map(({ pane, tab: text, tabId, body }) =>
        tab(pane, html`<span id="${tabId}">${text}</span> <span class="muted count" data-ml-count="${body}"></span>`),
      )}${others.map(({ pane, tab: text }) => tab(pane, html`${text}`))}</div>${boxes && html`<div class="head-boxes" data-boxes="${ids.create}">${boxes}</div>`}
      ${lists.map(
        ({ search, pane, boxes, hint = 'Search this list' }) =>
          html`${boxes && html`<div class="head-boxes" data-boxes="${pane}" hidden>${boxes}</div>`}<input type="search" id="${search}" class="form-control list-search" placeholder="${hint}" autocomplete="off" hidden><span class="head-tools" hidden></span>`,
      )}</div>
    <section id="${ids.create}"><form id="${ids.form}" class="sheet" autocomplete="off"><div class="inner">${form.markup}</div>
      <div class="form-foot"><button class="btn btn-primary" id="${ids.save}" data-hint="ALT+S"></button><button type="button" class="btn btn-quiet gives-up" id="${ids.cancel}"></button></div></form>${more}</section>
    ${[...lists, ...others].map(({ pane }) => html`<section id="${pane}" hidden></section>`)}`
}

/** Says on the tab and the buttons of the form whether it has a saved record or a new one. */
function labelForm<R extends { id?: number | string }, Saved>({ ids, texts }: RecordPageOptions<R, Saved>, isSaved: boolean) {
  the(`.tab[data-pane="${ids.create}"]`).textContent = isSaved ? texts.create.replace(/^New /, 'Edit ') : texts.create
  const [add, update] = texts.save ?? ['Add', 'Update'].map(doing => [doing, texts.record].filter(Boolean).join(' '))
  the(`#${ids.save}`).textContent = isSaved ? update! : add!
  the(`#${ids.cancel}`).textContent = isSaved ? 'Cancel' : (texts.clear ?? '')
  the(`#${ids.cancel}`).hidden = !isSaved && !texts.clear
}

const unread = 'The saved record could not be read. Please try again.'

/** Asks the server and then the user whether a record may be deleted. When something still needs it, the user is told. */
async function mayDelete<R extends { id?: number | string }, Saved>({ texts, keep, loses, list }: RecordPageOptions<R, Saved>, record: R) {
  const { delete: title, agree } = { ...usualTitles, ...texts.titles }
  try {
    const [fault, lost] = await ui.busy(texts.deleting, async () => {
      const fault = await keep?.(record, 'delete')
      return [fault, fault ? undefined : await loses?.(record)]
    })
    if (fault) return void (await tellFault(fault))
    const text = lost ?? texts.delete
    return (
      text === undefined ||
      (await ui.ask({ title, about: list.name?.(record) || rowInWords(list.columns, record), text, yes: agree, no: 'Cancel', loses: true }))
    )
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Not deleted', `It could not be checked whether this is still in use. ${error.message}`, 'error')
  }
}

export type RecordPage<R extends { id?: number | string }> = ReturnType<typeof recordPage<R>>

/**
 * Shows the screen of a master, such as products: a tab with the form, and tabs with lists of the saved records. Fill the lists with the returned `reload`, or
 * with `showRecords(records)`. Then call `openNamed`: it opens the record whose id is in the page's address. `edit` opens a record in the form.
 */
export function recordPage<R extends { id?: number | string }, Saved = R>(options: RecordPageOptions<R, Saved>) {
  const { ids, texts, form, gate } = options
  const titles = { ...usualTitles, ...texts.titles }
  show(pageMarkup(options))
  const formElement = the<HTMLFormElement>(`#${ids.form}`)
  /** Returns a button of each row. Before it acts, the user is told if the record is fixed, or asked for the password. */
  const rowAction = (name: Doing, label: string, act: (record: R) => unknown): RowAction<R> => ({
    name,
    label,
    says: row => options.fixed?.(row, name)?.hint,
    when: options.isOwn,
    act(row) {
      const fault = options.fixed?.(row, name)
      return fault ? tellFault(fault) : gate(() => act(row))
    },
  })
  const tabs = recordTabs(options, [rowAction('edit', 'Edit', edit), { ...rowAction('delete', 'Delete', remove), look: 'danger' }])
  const { reload, openForm, openList } = tabs
  /** The saved record in the form, and when it was opened there. */
  let editing: R | undefined
  let openedAt = 0

  /** Fills the form with a record, or begins a new one. */
  function begin(record?: R) {
    editing = record
    openedAt = Date.now()
    tellOpenRecord(record && options.list.record(record))
    if (record) void keysWaitFor(form.fill(record))
    else form.reset()
    labelForm(options, record !== undefined)
    options.filled?.(record)
  }
  /** Opens the form with this record. */
  function openIn(record: R) {
    openForm()
    begin(record)
  }
  /** Asks before typed texts are lost, also those below the form. False when the user keeps them: then the form opens. */
  async function isFree() {
    const may = await mayReplace(the(`#${ids.create}`))
    if (!may) openForm()
    return may
  }

  /** Opens the form for a new record. A saved record leaves the form first, or what is typed next would change that. */
  async function openNew() {
    if (editing && !options.keepsEditing) {
      if (!(await isFree())) return
      begin()
    }
    openForm()
    form.begun?.()
  }

  /** Empties the search boxes: an earlier search would hide new records. */
  const forgetSearch = () => options.lists.forEach(({ search }) => void (the<HTMLInputElement>(`#${search}`).value = ''))

  /** Returns what is to be saved of a record that was open for a while. Pages with a `read` of their own ask the user before they replace another PC's changes. */
  async function keepingOthersChanges(entry: Saved) {
    if (!editing || options.read || !isOld(openedAt)) return entry
    const now = await readAgain(editing.id)
    if (now === null) throw new Unanswered(unread) // else another PC's changes would be lost
    return now ? withOthersChanges(entry, editing, now) : entry
  }
  const send = formSaver(form, async (entry, isNew: boolean) => options.save(await keepingOthersChanges(entry), isNew), texts.saving)
  const keys = () => tabs.lists.flatMap(list => list.rows().map(row => [list.record(row), Number(row.id)] as const))
  /** Returns the newest record that isn't among the `known` ones; undefined when there is none. */
  const addedTo = (known: ReadonlySet<string>) =>
    keys()
      .filter(([key]) => !known.has(key))
      .sort(([, id], [, other]) => other - id)[0]?.[0]

  async function saveNow() {
    const isNew = !editing
    const known = new Set(keys().map(([key]) => key))
    const sent = await send(isNew)
    if (!sent) return
    const { entry, outcome } = sent
    if (outcome !== true) {
      void reload() // what stands in the way may be new there
      const { notSaved } = texts
      return tellRefusal(outcome, titles.notSaved, typeof notSaved === 'string' ? notSaved : notSaved(isNew))
    }
    if (options.saved && (await options.saved(entry, isNew)) !== false) return
    const changed = editing && options.list.record(editing)
    if (!changed) forgetSearch()
    begin()
    if (options.staysInForm) {
      void reload()
      return openForm()
    }
    await reload()
    const opensAtNew = !options.searchedFirst && !options.listed // groups stay folded
    openList(changed ?? (opensAtNew ? addedTo(known) : undefined))
    dropTypedAhead()
  }
  /** The save that began last, for add-ons that wait for it. */
  let saving: Promise<unknown> | undefined
  /**
   * Saves what is in the form. Another press does nothing until the list is there: the form is empty by then. What is typed meanwhile is meant for the next
   * record.
   */
  const save = once(() => {
    saving = keysWaitFor(saveNow(), { ignoresRepeat: true })
    return saving
  })

  /** Reads a record again, for others may have changed it since the list was read. Undefined when it is deleted, null when the list can't be read. */
  async function readAgain(id: number | string | undefined) {
    if (options.read) return (await options.read(Number(id))) ?? undefined
    const records = await reload()
    const listed = records?.find(record => String(record.id) === String(id))
    if (!records) return null
    return listed && options.whole ? options.whole(listed) : listed
  }
  /** Opens a record in the form. */
  async function edit({ id }: { id?: number | string }): Promise<unknown> {
    if (!(await isFree())) return
    try {
      const [record, fault] = await ui.busy(texts.opening ?? 'Opening…', async () => {
        const found = await readAgain(id)
        return [found, found ? (options.fixed?.(found, 'edit') ?? (await options.keep?.(found, 'edit'))) : undefined]
      })
      if (record === null) return
      if (!record) return texts.missing ? await tellFault(texts.missing) : ui.toast('This record no longer exists', 'warning')
      if (fault) return await tellFault(fault)
      openIn(record)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      await ui.alert('Error', error.message || unread, 'error')
    }
  }

  async function remove(record: R) {
    if (!(await mayDelete(options, record))) return
    const removed = await ui.busy(texts.deleting, () => options.remove!(record))
    if (removed !== true) await tellRefusal(removed, titles.notDeleted, texts.notDeleted || 'Unable to delete')
    else if (editing && String(editing.id) === String(record.id) && options.keepsEditing !== 'deleted') begin() // it was open in the form
    await reload()
    if (removed !== true) return
    viewChanged() // the next record stands now where the deleted one did
    if (texts.deleted && texts.lasts === 0) await ui.alert(titles.deleted, texts.deleted, 'success')
    else if (texts.deleted) ui.toast(titles.deleted, 'success', texts.deleted, texts.lasts ?? 1500)
  }

  formElement.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  the(`#${ids.cancel}`).addEventListener('click', () => {
    begin()
    form.focus()
  })
  /** True while → leads from the form to the list: on pages where ← leads back from a row. */
  const leadsToList = () =>
    options.lists.some(({ keys }) => keys?.back) &&
    !topModal() &&
    !the(`#${ids.create}`).hidden &&
    !document.activeElement?.matches('input, select, textarea, .tab')
  addKeys([
    { key: 'ArrowRight', when: leadsToList, act: () => openList() },
    { key: 'Alt+N', label: 'New', group: 'Go to', act: openNew },
    { key: 'Alt+L', label: 'List', group: 'Go to', act: () => (options.keyMarksRow ? openList() : tabs.search(true)) },
    { key: 'Alt+F', layer: 'last', when: () => !topModal(), act: () => tabs.search() }, // from a form without a search box of its own
    { key: 'Alt+S', label: 'Save', when: () => formElement.checkVisibility() && !topModal(), act: () => formElement.requestSubmit() },
  ])

  const turn = inTurn()
  form.placed?.()
  focusFlow(`#${ids.form}`, [{ at: 'input, select', Enter: along(formStops) }]) // after the form's own way
  begin()
  openForm()
  return {
    ...tabs,
    /**
     * Edits the record that the address names as `edit`, if any. `guard` takes the place of the question for the password, where the screen that led here has
     * asked it already.
     */
    async openNamed(guard: Gate = gate) {
      const id = new URLSearchParams(location.search).get('edit')
      if (!id) return
      await guard(() => edit({ id }))
      if (!editing) nameNoRecord() // the form is for a new entry, which is kept within the financial year
    },
    edit,
    /** What add-ons of other makers can do on this page. A screen publishes these under its own names. */
    forAddOns: {
      async save(event?: Event) {
        event?.preventDefault()
        formElement.requestSubmit()
        await saving
      },
      edit: (id: number) => edit({ id }),
      cancel: () => the(`#${ids.cancel}`).click(),
      /**
       * Deletes the record with this id, after the questions before a deletion. It needn't be among those that are listed now. Several are asked about one after
       * the other.
       */
      remove: (id: number | string) =>
        turn(async () => {
          const listed = tabs.lists.flatMap(list => list.rows()).find(row => String(row.id) === String(id))
          const record = listed ?? (Number(id) ? await options.read?.(Number(id)) : undefined)
          if (record) await remove(record)
        }),
      /** Searches one of the lists. `body`: the id of its table's body. */
      search(body: string, query: string) {
        const list = options.lists.find(list => list.body === body)
        if (list) enterValue(the<HTMLInputElement>(`#${list.search}`), query)
      },
    },
    /** Shows the records after some of them were imported. */
    imported() {
      forgetSearch()
      return reload()
    },
    /** Puts a record into the form that is not itself in the list, unless the user keeps what he has typed there. */
    async change(record: R) {
      if (await isFree()) openIn(record)
    },
  }
}

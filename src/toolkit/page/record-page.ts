// A master's screen: one tab with the form, one with the list; saving, editing and deleting go the same way on all of them.
import { html, type Markup } from '../rules/html.ts'
import { Unanswered } from './ask.ts'
import { show, the } from './dom.ts'
import { addKeys } from './keys.ts'
import { listCursor } from './list-cursor.ts'
import { type ListTableOptions, listTable } from './list-table.ts'
import { ui } from './ui.ts'

/** Runs an edit or a deletion once the company's password for it was given, where it has one. */
export type Gate = (action: () => unknown) => Promise<unknown>

/** What the page needs of a form; `recordForm` makes one, and a master may put its own rules around it. */
export interface Editor<R> {
  markup: Markup
  fill(record: R): void
  reset(): void
  collect(): R
  /** False when something is wrong, which the user was told. */
  approved(record: R): Promise<boolean>
  focus(): void
}

export interface RecordPageOptions<R extends { id?: number | string }> {
  title: string
  /** Of the form element, the panes and the buttons, where others look for them. */
  ids: { form: string; create: string; list: string; save: string; cancel: string; search: string; body: string }
  texts: { create: string; list: string; deleting: string; notSaved: string; delete: string; deleted: string; empty: string }
  form: Editor<R>
  /** Below the boxes of the form. */
  more?: Markup
  list: Pick<ListTableOptions<R>, 'columns' | 'record'>
  gate: Gate
  /** Reads the rows; throws when they can't be read, and the list stays as it was. */
  load: () => Promise<R[]>
  /** Answers true, or the words of a refusal. */
  save: (record: R, isNew: boolean) => Promise<true | string>
  /** Words that tell why a record must stay, or nothing. */
  keep?: (record: R) => Promise<string | undefined>
  remove: (record: R) => Promise<true | string>
  /** After the boxes were filled or emptied. */
  filled?: (record: R | undefined) => void
}

export function recordPage<R extends { id?: number | string }>(options: RecordPageOptions<R>) {
  const { title, ids, texts, form, gate } = options
  show(html`<div class="page-head"><h1 id="pageTitle">${title}</h1>
      <div class="tabs" role="tablist">
        <a class="tab" role="tab" href="#create" data-pane="${ids.create}">${texts.create}</a>
        <a class="tab" role="tab" href="#list" data-pane="${ids.list}"><span id="listTabText">${texts.list}</span> <span class="muted" id="recordCount"></span></a>
      </div>
      <input type="search" id="${ids.search}" class="form-control list-search" placeholder="Search this list" autocomplete="off"></div>
    <section id="${ids.create}"><form id="${ids.form}" class="sheet" autocomplete="off"><div class="inner">${form.markup}${options.more}</div>
      <div class="form-foot"><button type="button" class="btn btn-quiet" id="${ids.cancel}">Cancel</button><button class="btn btn-primary" id="${ids.save}">Add</button></div></form></section>
    <section id="${ids.list}"></section>`)

  const tabs = [...document.querySelectorAll<HTMLAnchorElement>('.tab')]
  const search = the<HTMLInputElement>(`#${ids.search}`)
  const saveButton = the<HTMLButtonElement>(`#${ids.save}`)
  const list = listTable<R>({
    ...options.list,
    into: the(`#${ids.list}`),
    bodyId: ids.body,
    search,
    empty: texts.empty,
    actions: [
      { name: 'edit', label: 'Edit', act: record => gate(() => edit(record)) },
      { name: 'delete', label: 'Delete', look: 'danger', act: record => gate(() => remove(record)) },
    ],
  })
  const listShown = () => !the(`#${ids.list}`).hidden
  const cursor = listCursor(list, { active: listShown, leave: () => tabs[1]!.focus() })
  let editing: R | undefined

  function open(tab: 'create' | 'list') {
    for (const link of tabs) {
      const on = link.dataset.pane === ids[tab]
      link.classList.toggle('active', on)
      link.setAttribute('aria-selected', String(on))
      the(`#${link.dataset.pane}`).hidden = !on
    }
    search.hidden = tab === 'create'
    if (tab === 'create') form.focus()
    else {
      ;(document.activeElement as HTMLElement | null)?.blur()
      cursor.start()
    }
  }

  function begin(record?: R) {
    editing = record
    record ? form.fill(record) : form.reset()
    saveButton.textContent = record ? 'Update' : 'Add'
    the(`#${ids.cancel}`).hidden = !record
    options.filled?.(record)
  }

  async function reload() {
    try {
      const rows = await options.load()
      list.show(rows)
      the('#recordCount').textContent = String(rows.length)
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      void ui.toast(`The list could not be read: ${error.message}`, 'error')
    }
  }

  async function save() {
    const record = form.collect()
    if (!(await form.approved(record))) return
    const saved = await ui.busy('Saving…', () => options.save(record, !editing))
    if (saved !== true) return ui.alert('Not saved', saved || texts.notSaved, 'error')
    begin()
    await reload()
    open('list')
  }

  function edit(record: R) {
    open('create')
    begin(record)
  }

  async function remove(record: R) {
    const why = await ui.busy(texts.deleting, async () => options.keep?.(record))
    if (why) return ui.alert('Not Allowed', why)
    if (!(await ui.ask({ title: 'Are you sure?', text: texts.delete, yes: 'Yes, delete', no: 'Cancel', icon: 'warning' }))) return
    const removed = await ui.busy(texts.deleting, () => options.remove(record))
    await reload()
    if (removed === true) return ui.toast(texts.deleted)
    return ui.alert('Error', removed, 'error')
  }

  for (const [index, tab] of tabs.entries()) {
    const name = index === 0 ? 'create' : 'list'
    tab.addEventListener('click', event => {
      event.preventDefault()
      open(name)
    })
    tab.addEventListener('keydown', event => {
      if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
        const next = tabs[1 - index]!
        next.click()
        next.focus()
      } else if (event.key === 'ArrowDown' || event.key === 'Enter') open(name)
      else return
      event.preventDefault()
      event.stopPropagation()
    })
  }
  the(`#${ids.form}`).addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  the(`#${ids.cancel}`).addEventListener('click', () => begin())
  addKeys([
    { key: 'Alt+N', label: 'New', group: 'Go to', act: () => open('create') },
    {
      key: 'Alt+L',
      label: 'List',
      group: 'Go to',
      act: () => {
        open('list')
        search.focus()
      },
    },
    { key: 'Alt+S', label: 'Save', act: `#${ids.save}` },
  ])

  begin()
  open('create')
  return { list, reload, open, begin, edit, remove, save, title: (text: string) => void (the('#pageTitle').textContent = text) }
}

// A list of names that users keep themselves, such as the types of other income: typed, found or added in one box, renamed in their row. It stands on
// a page of its own, or in a pop-up from which one is picked.
import { html, type Markup } from '../rules/html.ts'
import { canDelete, canRename, type Named, plainName, sameName } from '../rules/name-master.ts'
import { the } from './dom.ts'
import { closeModal, openModal } from './open-modal.ts'
import { ui } from './ui.ts'
import './name-master.css'

export interface NameAnswer<Row> {
  success: boolean
  message: string
  data: { types: Row[]; id?: number; can_manage?: boolean } | null
}

export interface NameMaster<Row extends Named> {
  /** "income type", "income types". */
  words: readonly [one: string, many: string]
  name: (row: Row) => string
  /** Why the system's own stay as they are. */
  system: string
  read: () => Promise<NameAnswer<Row>>
  save: (id: number | null, name: string) => Promise<NameAnswer<Row>>
  remove: (id: number) => Promise<NameAnswer<Row>>
}

export interface NameMasterUse<Row> {
  onChange?: (rows: Row[], savedId?: number) => unknown
  /** Makes each row one to be picked. */
  onPick?: (row: Row) => unknown
  onStats?: (rows: Row[]) => unknown
}

const sign = (name: string, icon: string, title: string, off = false): Markup =>
  html`<button type="button" class="icon-row given" data-do="${name}" title="${title}" tabindex="-1"${off && html` disabled`}><i class="bi ${icon}"></i></button>`

export function mountNames<Row extends Named>(root: HTMLElement, master: NameMaster<Row>, use: NameMasterUse<Row>) {
  const { words, name } = master
  const [one, many] = words
  const capital = one.charAt(0).toUpperCase() + one.slice(1)
  let rows: Row[] = []
  let mayManage = false
  let renamed: number | undefined
  let isBusy = false

  root.innerHTML = html`<div class="names"><div class="names-add"><input class="form-control" maxlength="100" autocomplete="off" data-no-unsaved
      placeholder="Type to search or add a new ${one}…" aria-label="Search or add ${one}"><button type="button" class="btn btn-primary" title="Add (Enter)">Add</button></div>
    <p class="muted"></p><div class="names-list" role="list">Loading…</div></div>`.text
  const box = the<HTMLInputElement>('input', root)
  const add = the<HTMLButtonElement>('.btn-primary', root)
  const list = the('.names-list', root)
  const rowOf = (element: EventTarget | null) =>
    rows.find(({ id }) => String(id) === (element as Element).closest<HTMLElement>('[data-name-id]')?.dataset.nameId)
  const lineOf = (id: number) => list.querySelector<HTMLElement>(`[data-name-id="${id}"]`)
  const typed = () => plainName(box.value)

  function shownRow(row: Row) {
    if (row.id === renamed)
      return html`<div role="listitem" data-name-id="${row.id}"><input class="form-control" maxlength="100" aria-label="New name" value="${name(row)}" data-no-unsaved>
        ${sign('save', 'bi-check-lg', 'Save (Enter)')}${sign('cancel', 'bi-x-lg', 'Cancel (Esc)')}</div>`
    return html`<div role="listitem" data-name-id="${row.id}" tabindex="0"><span class="name" title="${name(row)}">${name(row)}</span>
      ${Boolean(row.system) && html`<span class="badge-soft" title="${master.system}">System</span>`}${row.used > 0 && html`<span class="badge-soft off" title="Entries using this type">${row.used} used</span>`}
      ${use.onPick && sign('pick', 'bi-check2-circle', 'Use this type')}${sign('rename', 'bi-pencil', 'Rename', !canRename(row, mayManage))}${sign(
        'delete',
        'bi-trash',
        row.used ? 'Used in entries — cannot delete' : 'Delete',
        !canDelete(row, mayManage),
      )}</div>`
  }

  function draw() {
    const text = typed()
    const found = rows.filter(row => name(row).toLowerCase().includes(text.toLowerCase()))
    list.innerHTML = (found.length > 0 ? html`${found.map(shownRow)}` : html`${rows.length > 0 ? 'No match — press Enter to add it.' : `No ${many} yet.`}`).text
    const known = rows.find(row => sameName(name(row), text))
    add.disabled = text === '' || known !== undefined
    the('p', root).innerHTML = (
      text === ''
        ? html`${rows.length} ${rows.length === 1 ? one : many}`
        : known
          ? html`"${name(known)}" already exists.`
          : html`Press <b>Enter</b> to add "<b>${text}</b>" as a new ${one}.`
    ).text
    const edited = list.querySelector('input')
    edited?.focus()
    edited?.select()
  }

  function take({ types }: { types: Row[] }, saved?: number) {
    rows = types.toSorted((a, b) => name(a).localeCompare(name(b)))
    draw()
    use.onStats?.(rows)
    const line = saved && lineOf(saved)
    if (!line) return
    line.classList.add('fresh')
    line.scrollIntoView({ block: 'nearest' })
  }

  /** One change at a time. */
  async function change(send: () => Promise<NameAnswer<Row>>, refused: string, done: string, before?: () => void) {
    if (isBusy) return false
    isBusy = true
    const { success, message, data } = await send().finally(() => (isBusy = false))
    if (!success || !data) {
      await ui.alert(refused, message, 'error')
      return false
    }
    before?.()
    ui.toast(`${capital} ${done}`, 'success', '', 2000)
    take(data, data.id)
    use.onChange?.(rows, data.id)
    return true
  }

  async function save(id: number | null, text: string) {
    const named = plainName(text)
    if (!named) return false
    return change(
      () => master.save(id, named),
      'Could not save',
      id ? 'renamed' : 'added',
      () => {
        renamed = undefined
        if (!id) box.value = ''
      },
    )
  }
  async function addTyped() {
    if (!add.disabled && (await save(null, typed()))) box.focus()
  }
  function rename(row: Row | undefined) {
    if (row && !canRename(row, mayManage)) return
    const was = renamed
    renamed = row?.id
    draw()
    if (!row && was) lineOf(was)?.focus()
  }
  async function remove(row: Row) {
    if (!canDelete(row, mayManage) || isBusy) return
    const question = { title: `Delete "${name(row)}"?`, text: `It will no longer be listed as an ${one}.`, yes: 'Yes, Delete', no: 'Cancel', loses: true }
    if (await ui.ask(question)) await change(() => master.remove(row.id), 'Could not delete', 'deleted')
  }

  const acts: Record<string, (row: Row) => unknown> = {
    pick: row => use.onPick?.(row),
    rename,
    delete: remove,
    save: row => save(row.id, the<HTMLInputElement>('input', list).value),
    cancel: () => rename(undefined),
  }
  add.addEventListener('click', addTyped)
  box.addEventListener('input', draw)
  list.addEventListener('click', ({ target }) => {
    const act = (target as Element).closest<HTMLElement>('[data-do]')?.dataset.do
    const row = rowOf(target)
    if (act && row) void acts[act]!(row)
  })

  /** True: the key was for the list. */
  function pressed({ key, target }: KeyboardEvent) {
    const lines = [...list.querySelectorAll<HTMLElement>('[tabindex]')]
    if (target === box) {
      if (key === 'Enter') void addTyped()
      else if (key === 'ArrowDown') lines[0]?.focus()
      else return false
      return true
    }
    const row = rowOf(target)
    if (!row) return false
    if (row.id === renamed) {
      if (key === 'Enter') void acts.save!(row)
      else if (key === 'Escape') rename(undefined)
      else return false
      return true
    }
    const place = lines.indexOf(target as HTMLElement)
    if (key === 'ArrowDown') lines[place + 1]?.focus()
    else if (key === 'ArrowUp') (lines[place - 1] ?? box).focus()
    else if (key === 'Delete') void remove(row)
    else if (key === 'Enter') use.onPick ? use.onPick(row) : rename(row)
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

  const handle = {
    async reload() {
      const { success, message, data } = await master.read()
      if (!success || !data) return void (list.textContent = message || `Could not load ${many}`)
      mayManage = Boolean(data.can_manage)
      take(data)
    },
    focus: () => box.focus(),
    setQuery(text: string) {
      box.value = text
      draw()
    },
    isEditing: () => renamed !== undefined,
  }
  void handle.reload()
  return handle
}

export interface NamePopup<Row> extends NameMasterUse<Row> {
  query?: string
  returnFocus?: HTMLElement
}

/** The same list in a pop-up, from which a press or Enter takes one. It is built when it is first opened. */
export function namePopup<Row extends Named>(master: NameMaster<Row>, title: string, subtitle: string) {
  let use: NamePopup<Row> = {}
  let popup: { modal: HTMLElement; names: ReturnType<typeof mountNames<Row>> } | undefined

  function build() {
    document.body.insertAdjacentHTML(
      'beforeend',
      html`<div class="modal names-popup" id="namesModal" tabindex="-1" aria-label="${title}"><div class="modal-dialog modal-dialog-centered"><div class="modal-content">
        <div class="modal-header"><i class="bi bi-coin"></i><div><h5 class="modal-title">${title}</h5><small class="muted">${subtitle}</small></div>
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

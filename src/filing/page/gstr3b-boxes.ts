// The boxes of GSTR-3B, in the rows of the printed form. They show a form, and change it as the user types.
import { the } from '../../toolkit/page/dom.ts'
import { type GridCursor, gridCursor } from '../../toolkit/page/grid-cursor.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { parseCurrency } from '../../toolkit/rules/read-amount.ts'
import {
  type Amount,
  type Column,
  emptyForm,
  type FormTable,
  type Gstr3bForm,
  headings,
  netItc,
  type Place,
  type PlaceList,
  pathOf,
  placeLists,
  type Source,
  tables,
} from '../rules/gstr3b.ts'
import '../../toolkit/page/grid.css'
import './gstr3b.css'

const columns: readonly Amount[] = ['txval', 'iamt', 'camt', 'samt', 'csamt']
/** The column of the page in which a column of the form is shown: Table 5 has columns of its own. */
const standsAt = (column: Column): Amount => (column === 'inter' ? 'txval' : column === 'intra' ? 'iamt' : column)
const shown = (amount: number) => (roundMoney(amount) ? roundMoney(amount).toFixed(2) : '')

const box = (path: string, column: Amount, label: string, value: number, source: Source | undefined) =>
  html`<input type="number" step="0.01" placeholder="0" class="cell ${source && `src-${source}`}" data-allow-blank data-path="${path}" data-box="${column}" aria-label="${label}" value="${shown(value)}">`
const none = html`<td class="amount muted">—</td>`
const line = (text: string | Markup, look = 'head', cells?: Markup) =>
  html`<tr class="line ${look}"><th scope="row" class="nature" colspan="${cells ? 1 : 7}">${text}</th>${cells}</tr>`

/** The title of a table, with headings where its columns are its own. */
const title = ({ title, note, columns: own }: Pick<FormTable, 'title' | 'note' | 'columns'>) =>
  line(
    html`${title}${note && html` <small>${note}</small>`}`,
    'title',
    own.some(column => standsAt(column) !== column)
      ? html`${own.map(column => html`<td class="amount">${headings[column]}</td>`)}<td colspan="${6 - own.length}"></td>`
      : undefined,
  )

const tableRows = (table: FormTable, form: Gstr3bForm) =>
  table.parts.map((part, at) => [
    // 4(C) comes below the rows of which it is the sum, and above the other details.
    table === tables.credit && at === 2 && html`<tr class="line sum" id="netItc">${netCells(form)}</tr>`,
    part.heading && line(part.heading),
    part.rows.map(row => {
      const path = pathOf(part, row)
      const cells = columns.map(at => {
        const column = row.columns.find(own => standsAt(own) === at)
        if (!column) return table.columns.some(own => standsAt(own) === at) ? none : html`<td></td>`
        const named = `${path}.${column}`
        return html`<td class="amount">${box(named, at, `${row.label}: ${headings[column]}`, form.boxes[named]!, form.from[named])}</td>`
      })
      return html`<tr data-rk="${path}"><th scope="row" class="nature">${row.label}</th>${cells}<td></td></tr>`
    }),
  ])

function netCells(form: Gstr3bForm) {
  const net = netItc(form)
  return html`<th scope="row" class="nature">(C) Net ITC available (A) − (B)</th><td></td>${columns
    .slice(1)
    .map(column => html`<td class="amount"><output data-net="${column}">${net[column as keyof typeof net].toFixed(2)}</output></td>`)}<td></td>`
}

/** The rows of Table 3.2 for one kind of buyer: a row for each place of supply, and a button for one more. */
const placeRows = (name: PlaceList, places: readonly Place[]) => {
  const { label } = placeLists[name]
  return html`${title({ title: `3.2 Inter-State supplies — ${label}`, note: 'place of supply wise', columns: ['txval', 'iamt'] })}${line('Place of supply')}${places.map(
    ({ pos, txval, iamt, from }, at) =>
      html`<tr data-rk="${name}.${at}"><th scope="row" class="nature"><input class="cell state" maxlength="2" inputmode="numeric" autocomplete="off" data-inr-skip placeholder="State code e.g. 27" data-path="${name}.${at}.pos" data-box="pos" aria-label="Place of supply of line ${at + 1}, ${label}" value="${pos}"></th>
<td class="amount">${box(`${name}.${at}.txval`, 'txval', `Taxable value of line ${at + 1}, ${label}`, txval, from.txval)}</td><td class="amount">${box(`${name}.${at}.iamt`, 'iamt', `IGST of line ${at + 1}, ${label}`, iamt, from.iamt)}</td><td colspan="3"></td><td><button type="button" class="icon-row" title="Remove row" aria-label="Remove row" data-remove="${name}.${at}"><i class="bi bi-x-lg"></i></button></td></tr>`,
  )}<tr class="add"><td colspan="7"><button type="button" class="new-one" data-add="${name}">Add place of supply</button></td></tr>`
}

/** Lets the keys move the cursor over the boxes. After the last box Enter goes to the button that opens the next step. */
function addWays(body: HTMLElement) {
  const rows = () => [...body.querySelectorAll<HTMLElement>('tr[data-rk]')]
  const cursor: GridCursor = gridCursor(
    {
      body,
      beside(row: Element, by: number) {
        const all = rows()
        const at = all.indexOf(row as HTMLElement)
        return all[Number.isFinite(by) ? at + by : by > 0 ? all.length - 1 : 0]
      },
    },
    'input[data-box]',
  )
  const ways: Record<string, () => unknown> = {
    Enter: () => cursor.moveInRow(1, true) || body.closest('.step-panel')?.querySelector<HTMLElement>('[data-next]')?.focus(),
    ArrowUp: () => cursor.moveRows(-1),
    ArrowDown: () => cursor.moveRows(1),
    'Ctrl+Home': () => cursor.toListEnd(false),
    'Ctrl+End': () => cursor.toListEnd(true),
  }
  addKeys(Object.entries(ways).map(([key, act]) => ({ key, when: cursor.isHere, act })))
}

/**
 * Draws the tables of GSTR-3B at the end of `place`, with empty boxes. Change the amounts in `form` only with `fill`. `entered` runs when the user has changed
 * something.
 */
export function openGstr3bBoxes(place: HTMLElement, entered: () => void) {
  let form = emptyForm()
  place.insertAdjacentHTML(
    'beforeend',
    html`<table class="list"><thead><tr><th>Nature</th>${columns.map(column => html`<th class="amount" data-column="${column}">${headings[column]}</th>`)}<th class="tool"><span class="visually-hidden">Remove</span></th></tr></thead><tbody id="formRows"></tbody>${Object.keys(placeLists).map(name => html`<tbody data-list="${name}"></tbody>`)}<tbody></tbody></table>`
      .text,
  )
  const body = the('.list', place)

  const drawPlaces = (name: PlaceList) => void (the(`[data-list=${name}]`, body).innerHTML = placeRows(name, form[name]).text)
  function draw() {
    const { outward, operators, credit, inward, late } = tables
    const drawn = (table: FormTable) => html`${title(table)}${tableRows(table, form).flat(2)}`
    the('tbody', body).innerHTML = html`${drawn(outward)}${drawn(operators)}`.text
    for (const name in placeLists) drawPlaces(name as PlaceList)
    the('tbody:last-child', body).innerHTML = html`${drawn(credit)}${drawn(inward)}${drawn(late)}`.text
  }

  /** The line of Table 3.2 and its box that a path names; undefined for boxes of other tables. */
  const listed = (path: string) => {
    const [name, at, field] = path.split('.')
    return name! in placeLists && field ? { line: form[name as PlaceList][Number(at)]!, field: field as 'pos' | 'txval' | 'iamt' } : undefined
  }

  function typed(field: HTMLInputElement) {
    const path = field.dataset.path!
    const { line, field: name } = listed(path) ?? {}
    if (name === 'pos') {
      const digits = field.value.replace(/\D/g, '').slice(0, 2)
      if (field.value !== digits) field.value = digits
      line!.pos = digits
    } else if (name) {
      line![name] = parseCurrency(field.value, true)
      delete line!.from[name]
    } else {
      form.boxes[path] = parseCurrency(field.value, true)
      delete form.from[path]
    }
    field.classList.remove('src-portal', 'src-nivra')
    sayNet()
    entered()
  }
  function sayNet() {
    const net = netItc(form)
    for (const output of body.querySelectorAll<HTMLOutputElement>('[data-net]')) {
      const text = net[output.dataset.net as keyof typeof net].toFixed(2)
      if (output.textContent !== text) output.textContent = text
    }
  }
  /** Shows the form's amount in its box, in the colour of its source. */
  function say(field: HTMLInputElement) {
    const path = field.dataset.path!
    const { line, field: name } = listed(path) ?? {}
    if (name === 'pos' || (name && !line)) return // the box of a state, or of a line that was just removed
    const source = line && name ? line.from[name] : form.from[path]
    field.value = shown(line && name ? line[name] : form.boxes[path]!)
    for (const each of ['portal', 'nivra']) field.classList.toggle(`src-${each}`, each === source)
  }
  /**
   * Lets `by` change the form, and shows the result. Returns what `by` returns: how many values it has filled. The box with the cursor changes only when the
   * cursor leaves it, so that users can go on typing.
   */
  function fill(by: (form: Gstr3bForm) => number) {
    const before = { ...form }
    const filled = by(form)
    for (const name of Object.keys(placeLists) as PlaceList[]) if (form[name] !== before[name]) drawPlaces(name)
    for (const field of body.querySelectorAll<HTMLInputElement>('[data-path]')) if (field !== document.activeElement) say(field)
    sayNet()
    return filled
  }

  body.addEventListener('input', ({ target }) => typed(target as HTMLInputElement))
  /** Highlights the heading of the cursor's column. */
  const at = (column: string | undefined) => {
    for (const head of body.querySelectorAll<HTMLElement>('th[data-column]')) head.classList.toggle('here', head.dataset.column === column)
  }
  body.addEventListener('focusin', ({ target }) => {
    const field = target as HTMLInputElement
    if (field.dataset.box) field.select()
    at(field.dataset.box)
  })
  body.addEventListener('focusout', ({ target }) => {
    at(undefined)
    if ((target as HTMLElement).dataset.path && (target as HTMLElement).isConnected) say(target as HTMLInputElement)
  })
  body.addEventListener('click', ({ target }) => {
    const { add, remove } = (target as Element).closest<HTMLElement>('[data-add], [data-remove]')?.dataset ?? {}
    if (add) {
      const places = form[add as PlaceList]
      places.push({ pos: '', txval: 0, iamt: 0, from: {} } satisfies Place)
      drawPlaces(add as PlaceList)
      the(`[data-path="${add}.${places.length - 1}.pos"]`, body).focus()
    }
    if (remove) {
      const [name, at] = remove.split('.') as [PlaceList, string]
      form[name].splice(Number(at), 1)
      drawPlaces(name)
      ;(body.querySelector<HTMLElement>(`[data-path="${name}.${at}.pos"]`) ?? the(`[data-add="${name}"]`, body)).focus() // the next line
      entered()
    }
  })

  addWays(body)
  draw()

  return {
    /** The amounts in the boxes. Only `fill` may change them. */
    get form() {
      return form
    },
    fill,
    /** Empties all boxes. */
    reset() {
      form = emptyForm()
      draw()
    },
  }
}

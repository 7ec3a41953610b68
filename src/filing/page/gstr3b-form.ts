// The tables of GSTR-3B, as the printed form has them. They are filled from the portal and from the books, and typed over.
import { the } from '../../toolkit/page/dom.ts'
import { type GridCursor, gridCursor } from '../../toolkit/page/grid-cursor.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { saveFirst } from '../../toolkit/page/unsaved.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import { parseCurrency } from '../../toolkit/rules/read-amount.ts'
import {
  type Amount,
  buildPayload,
  type Column,
  emptyForm,
  type FormTable,
  type Gstr3bPayload,
  headings,
  negatives,
  netItc,
  type Place,
  type PlaceList,
  pathOf,
  placeLists,
  type Source,
  tables,
  withoutState,
} from '../rules/gstr3b.ts'
import { fillBought, fillCredit, fillFromPortal, fillSales } from '../rules/gstr3b-fill.ts'
import { spanOf } from '../rules/portal.ts'
import { type MonthOf, monthReader } from './month-reader.ts'
import { busy, type Portal, showError } from './portal.ts'
import '../../toolkit/page/grid.css'
import './gstr3b.css'

export interface Gstr3bOptions {
  gstin: string
  call: Portal
  /** The month that is open. */
  month: MonthOf
  isConnected: () => boolean
  /** Called when an amount has changed. */
  changed: () => void
  /** Called when the form was filled from the books. `takesCredit`: the credit, too, for want of a GSTR-2B. */
  filled?: (takesCredit: boolean) => void
  /** Called when the portal was asked, which the log then has. */
  onStep: () => void
  /** Opens the step of the tables, when something there must be corrected. */
  reveal?: () => void
}

const columns: readonly Amount[] = ['txval', 'iamt', 'camt', 'samt', 'csamt']
/** The column of the page in which a column of the form is shown: Table 5 has columns of its own. */
const standsAt = (column: Column): Amount => (column === 'inter' ? 'txval' : column === 'intra' ? 'iamt' : column)
const shown = (amount: number) => (toPaise(amount) ? toPaise(amount).toFixed(2) : '')

/**
 * Draws the tables of GSTR-3B into `place`, for the user to fill in. `payload` returns the entered data. `toSend` checks them first, and returns undefined when
 * the user must correct something. `isPrepared` is true once something was entered. `saved` notes that the portal has the data, and `reset` empties all tables.
 */
export function openGstr3bForm(
  place: HTMLElement,
  { gstin, call, month, isConnected, changed, filled: whenFilled = () => {}, onStep, reveal = () => {} }: Gstr3bOptions,
) {
  let form = emptyForm()
  let isPrepared = false
  /** Typed or filled, and not at the portal yet. */
  let isOpen = false
  let answer: unknown
  /** Counts the months that were opened: what was read for an earlier one fills nothing. */
  let months = 0
  const reader = monthReader({ call, month })

  place.innerHTML = html`<div class="gstr3b grid" data-no-unsaved>
  <div class="fill-tools"><button type="button" class="btn btn-quiet" id="btnAutoLiab">Get values from GST portal <span class="key">ALT+G</span></button><button type="button" class="btn btn-quiet" id="btnFillNivra">Fill from Nivra + GSTR-2B <span class="key">ALT+F</span></button><button type="button" class="btn btn-quiet" id="btnClearForm">Clear</button></div>
  <div class="form-scroll"><div class="fill-says" id="prepMsg" role="status"></div><table class="list"><thead><tr><th>Nature</th>${columns.map(column => html`<th class="amount" data-column="${column}">${headings[column]}</th>`)}<th class="tool"><span class="visually-hidden">Remove</span></th></tr></thead><tbody id="formRows"></tbody>${Object.keys(placeLists).map(name => html`<tbody data-list="${name}"></tbody>`)}<tbody></tbody></table></div></div>`.text
  const body = the('.list', place)

  // ---- drawing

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

  const tableRows = (table: FormTable) =>
    table.parts.map((part, at) => [
      // 4(C) comes below the rows of which it is the sum, and above the other details.
      table === tables.credit && at === 2 && html`<tr class="line sum" id="netItc">${netCells()}</tr>`,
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

  function netCells() {
    const net = netItc(form)
    return html`<th scope="row" class="nature">(C) Net ITC available (A) − (B)</th><td></td>${columns
      .slice(1)
      .map(column => html`<td class="amount"><output data-net="${column}">${net[column as keyof typeof net].toFixed(2)}</output></td>`)}<td></td>`
  }

  const placeRows = (name: PlaceList) => {
    const { label } = placeLists[name]
    return html`${title({ title: `3.2 Inter-State supplies — ${label}`, note: 'place of supply wise', columns: ['txval', 'iamt'] })}${form[name].map(
      ({ pos, txval, iamt, from }, at) =>
        html`<tr data-rk="${name}.${at}"><th scope="row" class="nature"><input class="cell state" maxlength="2" inputmode="numeric" autocomplete="off" data-inr-skip placeholder="State code e.g. 27" data-path="${name}.${at}.pos" data-box="pos" aria-label="Place of supply of line ${at + 1}, ${label}" value="${pos}"></th>
<td class="amount">${box(`${name}.${at}.txval`, 'txval', `Taxable value of line ${at + 1}, ${label}`, txval, from.txval)}</td><td class="amount">${box(`${name}.${at}.iamt`, 'iamt', `IGST of line ${at + 1}, ${label}`, iamt, from.iamt)}</td><td colspan="3"></td><td><button type="button" class="icon-row" title="Remove row" aria-label="Remove row" data-remove="${name}.${at}"><i class="bi bi-x-lg"></i></button></td></tr>`,
    )}<tr class="add"><td colspan="7"><button type="button" class="new-one" data-add="${name}">Add place of supply</button></td></tr>`
  }

  const drawPlaces = (name: PlaceList) => void (the(`[data-list=${name}]`, place).innerHTML = placeRows(name).text)
  function draw() {
    const { outward, operators, credit, inward, late } = tables
    const drawn = (table: FormTable) => html`${title(table)}${tableRows(table).flat(2)}`
    the('tbody', body).innerHTML = html`${drawn(outward)}${drawn(operators)}`.text
    for (const name in placeLists) drawPlaces(name as PlaceList)
    the('tbody:last-child', body).innerHTML = html`${drawn(credit)}${drawn(inward)}${drawn(late)}`.text
  }

  // ---- typing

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
      if (line!.pos !== digits) Object.assign(line!, { pos: digits, from: {} })
      for (const amount of field.closest('tr')!.querySelectorAll('.cell')) amount.classList.remove('src-portal', 'src-nivra')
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
    if (name === 'pos') return
    const source = line && name ? line.from[name] : form.from[path]
    field.value = shown(line && name ? line[name] : form.boxes[path]!)
    for (const each of ['portal', 'nivra']) field.classList.toggle(`src-${each}`, each === source)
  }
  /**
   * Fills the form and returns what `by` returns: how many values it has filled. The box with the cursor changes only when the cursor leaves it, so that users
   * can go on typing.
   */
  function fill(by: () => number) {
    const before = { ...form }
    const filled = by()
    for (const name of Object.keys(placeLists) as PlaceList[]) if (form[name] !== before[name]) drawPlaces(name)
    for (const field of body.querySelectorAll<HTMLInputElement>('[data-path]')) if (field !== document.activeElement) say(field)
    sayNet()
    return filled
  }
  function entered() {
    isPrepared = true
    isOpen = true
    changed()
  }

  body.addEventListener('input', ({ target }) => typed(target as HTMLInputElement))
  /** Highlights the heading of the cursor's column. */
  const at = (column: string | undefined) => {
    for (const head of place.querySelectorAll<HTMLElement>('th[data-column]')) head.classList.toggle('here', head.dataset.column === column)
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
      the(`[data-path="${add}.${places.length - 1}.pos"]`, place).focus()
    }
    if (remove) {
      const [name, at] = remove.split('.') as [PlaceList, string]
      form[name].splice(Number(at), 1)
      drawPlaces(name)
      entered()
    }
  })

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
    Enter: () => cursor.along(1, true) || place.closest('.step-panel')?.querySelector<HTMLElement>('[data-next]')?.focus(),
    ArrowUp: () => cursor.rows(-1),
    ArrowDown: () => cursor.rows(1),
    'Ctrl+Home': () => cursor.end(false),
    'Ctrl+End': () => cursor.end(true),
  }
  addKeys([
    ...Object.entries(ways).map(([key, act]) => ({ key, when: cursor.isHere, act })),
    { key: 'Alt+G', label: 'Portal’s values', group: 'This return', act: '#btnAutoLiab' },
    { key: 'Alt+F', label: 'Fill from Nivra', group: 'This return', act: '#btnFillNivra' },
  ])

  // ---- filling

  const says = (look: 'good' | 'warn' | 'bad' | '', text: Markup | string) => {
    const area = the('#prepMsg', place)
    area.className = `fill-says ${look}`
    area.innerHTML = html`${text}`.text
    area.parentElement!.scrollTop = 0
  }
  const fillButton = html`<b>Fill from Nivra + GSTR-2B</b>`

  async function fromPortal() {
    if (!isConnected()) return showError({ message: 'Not connected to the GST portal.', hint: 'Do Step 1 first: Send OTP → Verify OTP.' }, 'Connect first')
    const turn = months
    const reply = await call('gstr3bAutoLiab', { ret_period: month().period })
    if (turn !== months) return
    onStep()
    if (!reply.success) return showError(reply, 'Could not get the portal’s values')
    answer = reply.data ?? {}
    const filled = fill(() => fillFromPortal(form, answer))
    if (filled > 0) {
      entered()
      return says(
        'good',
        html`<b>${filled}</b> value(s) filled from the GST portal (green). Click ${fillButton} to fill boxes the portal left empty, then review.`,
      )
    }
    says(
      '',
      html`The GST portal returned no values Nivra could place in the tables (GSTR-1 / GSTR-2B may not be ready yet). Use ${fillButton} and review every box. <button type="button" class="new-one" id="btnPortalAnswer">View portal answer</button>`,
    )
  }

  async function fromBooks() {
    const turn = months
    const [sales, credit] = await Promise.all([reader.sales(), reader.credit()])
    if (turn !== months) return
    const filled = fill(
      () => ('why' in sales ? 0 : fillSales(form, sales)) + ('why' in credit ? 0 : 'itc' in credit ? fillCredit(form, credit) : fillBought(form, credit.taxes)),
    )
    const notes = [
      'why' in sales
        ? html`<li class="bad">Sales could not be read: ${sales.why}</li>`
        : html`<li>${sales.any ? '3.1(a) and 3.2 from your sales in Nivra (same as GSTR-1).' : `No sales found in Nivra for this ${spanOf(month())}.`}</li>`,
      'why' in credit
        ? html`<li class="bad">${credit.what} could not be read: ${credit.why}</li>`
        : 'itc' in credit
          ? html`<li>ITC (Table 4A) and reverse charge (3.1(d)) from your saved <b>GSTR-2B</b> (${credit.count} document(s)).</li>`
          : html`<li class="warn"><b>GSTR-2B not downloaded</b> for this ${spanOf(month())} — ITC 4(A)(5) taken from ${credit.count} purchase / expense document(s) in Nivra. <a href="/gstr2b_download">Download GSTR-2B</a> for the correct ITC.</li>`,
    ]
    const list = html`<ul>${notes}</ul>`
    if ('why' in sales && 'why' in credit) return says('bad', html`Nothing could be read, and nothing was filled.${list}`)
    entered()
    says('good', html`<b>${filled}</b> value(s) filled from Nivra (blue); boxes that already had a value were kept.${list}`)
    whenFilled('taxes' in credit)
  }

  async function clear() {
    if (!(await ui.ask({ title: 'Clear all GSTR-3B boxes?', yes: 'Clear', no: 'Cancel', loses: true }))) return
    reset()
    changed()
  }
  function reset() {
    form = emptyForm()
    isPrepared = isOpen = false
    answer = undefined
    months++
    says('', '')
    draw()
  }

  place.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('button')
    if (button?.id === 'btnAutoLiab') void busy(button, 'Loading…', fromPortal)
    if (button?.id === 'btnFillNivra') void busy(button, 'Reading Nivra…', fromBooks)
    if (button?.id === 'btnClearForm') void clear()
    if (button?.id === 'btnPortalAnswer')
      void ui.alert('GST portal answer', html`<div class="log-entry"><pre tabindex="0">${JSON.stringify(answer, null, 2)}</pre></div>`, 'info')
  })
  saveFirst(() => isOpen && 'ask')
  draw()

  const payload = () => buildPayload(form, gstin, month().period)
  return {
    /** True when the tables count as filled. */
    get isPrepared() {
      return isPrepared
    },
    /** Notes that the portal has the tables. */
    saved() {
      isPrepared = true
      isOpen = false
    },
    /** Empties the tables, for another month or to begin again. */
    reset,
    payload,
    /** Returns the data to send; undefined when the user must correct something first. He is told, and the cursor is there. */
    async toSend(): Promise<Gstr3bPayload | undefined> {
      const [missing] = withoutState(form)
      if (missing) {
        const all = withoutState(form).map(({ label }) => label)
        await ui.alert('State missing', html`These lines of Table 3.2 have amounts and no state code:<br><small>${all.join(', ')}</small>`, 'error')
        reveal()
        the(`[data-path="${missing.list}.${missing.at}.pos"]`, place).focus()
        return
      }
      const sent = payload()
      const below = negatives(sent)
      if (below.length === 0) return sent
      await ui.alert(
        'Negative values',
        html`GSTR-3B boxes cannot be negative. Check:<br><small>${below.slice(0, 8).join(', ')}</small><br>Credit notes more than sales? Enter 0 and adjust in the next month.`,
        'error',
      )
      reveal()
    },
  }
}

// Checks that what a user types stays: in its box while he fills the others, and in the record when he has saved it and opens it again. Each form is filled in
// its order, and then from below. Forms in pop-ups are found by their buttons, such as "New claim".
import type { Page } from 'puppeteer-core'
import type { Database } from '../src/books/database.ts'
import { press, wait } from '../src/test/press.ts'
import { recordKinds } from '../src/toolkit/rules/records.ts'
import type { ScreenName } from '../src/toolkit/rules/screens.ts'
import { fillHere } from './fill.ts'

/** The texts in boxes, by the boxes' names. */
type Values = Record<string, string>

/** Findings that are intended. */
const intended = [
  /^(Discount|Price|MRP).* becomes .* when (Discount|Price|MRP|Rate|Quantity)/, // one figure of a line follows from the others
  /^(org_state_code|investor_name|mobile_no|h_tax_id|q_dep_rate) .* becomes/, // chosen together with a GSTIN, an investor, a customer or a kind of asset
  /^\w+Transfer .* becomes “” when transDate/, // another day has other goods
  /^(opening_(debit|credit)|fromDate|toDate|deposit_id|lock_sales_uom|table_sort_order) shows/, // the balance is a text then, the days belong to the list, the others follow from what is saved
  /^(Quantity|Price|MRP|quantityInput|customerSearch|inv_start_from).* was emptied/, // a line can't be without these; 0 is the number before the first
  /: tax_id 1 → 0$/, // both say that there is no GST
]
/** Boxes that aren't filled one by one: what follows from a GSTIN, and the line for the next product. */
const leftOut = /^(state_id|tax_type|salesTypeToggle|skipStockCheck|customerSearch|productSearch|quantityInput)$/
/** The ways to pay: the page makes them add up. */
const payment = /cash|bank|credit(?!_)|provision/i
const popup = '.modal.show'

const settles = async (page: Page) => {
  await page.waitForNetworkIdle({ idleTime: 200, timeout: 5000 }).catch(() => {})
  await wait(200)
}

declare global {
  interface Window {
    /** Returns the boxes of the form on show; with `alsoFixed` those that can't be filled now, too. */
    formBoxes(alsoFixed?: boolean): Map<string, HTMLInputElement>
    /** The names of the boxes that were filled already. */
    filled: Set<string>
  }
}

/** Runs in each opened page, and makes `formBoxes` there. Of a form in steps it shows all at once. */
function prepare() {
  const names = new Map<Element, string>()
  const isHidden = (box: HTMLElement) => !box.checkVisibility({ visibilityProperty: true })
  const isNoEntry = (box: HTMLElement) =>
    box.matches('[type=search], [type=file], [type=radio], [type=color]') ||
    (box.dataset.for === undefined ? box : box.parentElement!).closest('[data-no-unsaved], tr[data-rk]') !== null
  document.head.insertAdjacentHTML('beforeend', '<style>.q-step-hide { display: flex !important }</style>')
  window.filled = new Set()
  window.formBoxes = (alsoFixed = false) => {
    const form = [...document.querySelectorAll('.modal.show')].at(-1) ?? document.querySelector('#page')!
    const found = new Map<string, HTMLInputElement>()
    for (const box of form.querySelectorAll<HTMLInputElement>('input, select, textarea')) {
      if (isHidden(box) || isNoEntry(box) || (!alsoFixed && (box.disabled || box.readOnly))) continue
      const name = (box.id || box.dataset.for || box.name || box.ariaLabel || box.placeholder || box.className).replace(/^pf\d+-/, '')
      const others = [...names.values()].filter(other => other.replace(/ \d+$/, '') === name).length
      if (!names.has(box)) names.set(box, others ? `${name} ${others + 1}` : name)
      found.set(names.get(box)!, box)
    }
    return found
  }
}

const valuesNow = (page: Page): Promise<Values> =>
  page.evaluate(() => {
    const boxes = [...window.formBoxes(true)].map(([name, box]) => [name, box.type === 'checkbox' ? String(box.checked) : box.value])
    const references = [...document.querySelectorAll<HTMLElement>('select[data-bank-ref]')].map(({ id, dataset }) => [`reference of ${id}`, dataset.bankRef!])
    return Object.fromEntries([...boxes, ...references])
  })

/** True for texts that say the same: 1,500 and 1500.00, or nothing and 0. */
function isSame(one: string, other: string) {
  const [first, second] = [one, other].map(text => text.replace(/[₹,\s]/g, ''))
  return one === other || Number(first) === Number(second)
}

/** Puts the cursor into the next box that wasn't filled yet, and returns what it is. */
function goOn(isUpwards: boolean) {
  const boxes = [...window.formBoxes()]
  const [name, box] = (isUpwards ? boxes.reverse() : boxes).find(([name]) => !window.filled.has(name)) ?? []
  if (!name || !box) return
  window.filled.add(name)
  box.focus()
  const isNumber = box.type === 'number' || /decimal|numeric/.test(box.inputMode)
  if (isNumber) box.select()
  return { name, was: box.value, kind: box.dataset.for !== undefined ? 'choice' : isNumber ? 'number' : box.type }
}

let place = 11
/** Fills all boxes. Returns those whose text another box has changed. */
async function fillBoxes(page: Page, isUpwards: boolean) {
  const found: string[] = []
  const typed: Values = {}
  for (let box = await page.evaluate(goOn, isUpwards); box; box = await page.evaluate(goOn, isUpwards)) {
    const { name, was, kind } = box
    if (leftOut.test(name) || (kind === 'number' && payment.test(name))) continue
    if (kind === 'checkbox') await page.keyboard.press('Space')
    else if (kind === 'choice' && was) for (const key of ['ArrowDown', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key, { delay: 80 })
    else if (kind === 'date' && was) await page.keyboard.type('22122026', { delay: 110 })
    else if (kind === 'number') await page.keyboard.press('Delete')
    await fillHere(page, place++)
    await page.evaluate(() => (document.activeElement as HTMLElement).blur())
    const now = await valuesNow(page)
    for (const [other, text] of Object.entries(typed)) {
      const is = now[other]
      if (is === undefined || isSame(text, is)) continue
      found.push(`${other} “${text}” becomes “${is}” when ${name} is filled`)
      typed[other] = is
    }
    if (now[name] && now[name] !== was) typed[name] = now[name]
  }
  return found
}

/** Chooses a party and adds two products, where the page enters a bill or an order. */
async function addLines(page: Page) {
  if (!(await page.$('#productSearch'))) return
  for (const [box, typed] of [
    ['customer', 'ga'],
    ['product', 'tata'],
    ['product', 'maggi'],
  ]) {
    await page.click(`#${box}Search`, { clickCount: 3 })
    await page.keyboard.type(typed!, { delay: 110 })
    await page.locator(`#${box}Dropdown [role=option]`).click()
    await wait(400)
    if (box === 'product') await page.focus('#quantityInput').then(() => page.keyboard.press('Enter'))
    await wait(400)
  }
}

/** Pays by bank where the entry says how it is paid, with a reference. */
async function payByBank(page: Page) {
  const hasBank = await page.evaluate(() => {
    const [, box] = [...window.formBoxes()].find(([name, { inputMode }]) => /bank/i.test(name) && inputMode === 'decimal') ?? []
    box?.focus()
    return box !== undefined
  })
  if (!hasBank) return
  await press(page, 'Control+F')
  await page.evaluate(() => [...document.querySelectorAll<HTMLElement>('.bank-ref-add')].find(button => button.checkVisibility())?.click())
  if (!(await page.$('.bank-ref-box'))) return
  await page.keyboard.type(`UTR${place++}`, { delay: 110 })
  await page.keyboard.press('Enter')
}

/** Presses the button or key that saves, and agrees to every question. Returns the key of the saved record, '' for one without a key; undefined when nothing was saved. */
async function save(page: Page, db: Database, screen: ScreenName, isNew: boolean) {
  const latest = async (table: string) => (await db.query<{ id: number | null }>(`SELECT MAX(id) AS id FROM ${table}`))[0]!.id ?? 0
  const [written, version] = [await latest('audit'), await latest('version')]
  const isPressed = await page.evaluate(popup => {
    const button = document.querySelector<HTMLElement>(`${popup} .btn-primary, #generateInvoiceBtn`)
    button?.click()
    return button !== null
  }, popup)
  if (!isPressed) await press(page, 'Alt+S')
  for (let turn = 0; turn < 8; turn++) {
    await settles(page)
    const isAsked = await page.$('.swal2-popup:not(.swal2-toast, .swal2-hide)').catch(() => null)
    const isPaid = !isAsked && (await page.$('#accountingModal.show').catch(() => null))
    if (!isAsked && !isPaid) break
    if (isPaid && isNew) await press(page, 'Control+D')
    await press(page, isPaid ? 'Control+S' : 'Enter')
  }
  if ((await latest('audit')) === written) return
  const saved = await db.query<{ kind: string; row_id: number }>('SELECT kind, row_id FROM version WHERE id > ?', version)
  const own = saved.find(({ kind }) => Object.values(recordKinds).some(({ rk, screen: its }) => rk === kind && its === screen))
  return own ? `${own.kind}:${own.row_id}` : ''
}

/** Opens a saved record by its address or, without a key, from the row of the list that has one of the typed texts. False when it can't be found. */
async function reopen(page: Page, open: (address?: string) => Promise<unknown>, screen: ScreenName, key: string, typed: Values) {
  const [kind, id] = key.split(':')
  const { opensWith = 'edit' } = Object.values(recordKinds).find(({ rk }) => rk === kind) ?? {}
  await open(key ? `${screen}?${opensWith}=${id}` : screen)
  if (!key) {
    await press(page, 'Alt+L')
    await settles(page)
    const texts = Object.values(typed).filter(text => /^asha \d/.test(text))
    const isFound = await page.evaluate(texts => {
      const isOwn = (element: Element | null) => texts.some(text => element?.textContent.includes(text))
      const buttons = [...document.querySelectorAll<HTMLElement>('#page button')].filter(({ textContent, title }) =>
        /^\s*edit/i.test(textContent.trim() || title),
      )
      const edit = buttons.find(button => isOwn(button.closest('tr, li, article, [class*=card]')))
      edit?.click()
      return edit !== undefined
    }, texts)
    if (!isFound) return false
  }
  await settles(page)
  await page.evaluate(prepare)
  for (let turn = 0; turn < 20 && lost(typed, await valuesNow(page)).length > 0; turn++) await wait(200)
  return (await page.evaluate(() => window.formBoxes().size)) > 0
}

/** Returns what an opened record doesn't show as it was typed. Its lines may be in another order. */
function lost(typed: Values, shown: Values) {
  const plain = (name: string) => name.replace(/ \d+$/, '')
  return Object.entries(typed).flatMap(([name, text]) => {
    const there = Object.keys(shown).flatMap(other => (plain(other) === plain(name) ? [shown[other]!] : []))
    return isSame(text, '') || text === 'false' || there.some(is => isSame(text, is)) ? [] : [`${name} shows “${there}” instead of “${text}”`]
  })
}

/** Returns the company's rows as texts, by table, without ids and times. */
async function rowsNow(db: Database) {
  const rows = new Map<string, string[]>()
  const isOwn = (key: string, value: unknown) => !/^(id|v|life|created_usr)$/.test(key) && !/\d\d:\d\d:\d\d/.test(String(value))
  for (const { name } of await db.query<{ name: string }>(`SELECT name FROM sqlite_master WHERE type = 'table'`))
    if (!/^(given_answer|stock_worth|audit|version|harlo_notif|sqlite_.*)$/.test(name))
      rows.set(
        name,
        (await db.query(`SELECT * FROM ${name}`)).map(row => JSON.stringify(row, (key, value) => (isOwn(key, value) ? (value ?? '') : undefined))).sort(),
      )
  return rows
}
/** Returns what differs between two states of the books: "exp_mas: tax_id 1 → 0". */
function differences(before: Map<string, string[]>, after: Map<string, string[]>) {
  return [...after].flatMap(([table, rows]) => {
    const old = before.get(table)!
    const gone = old.filter(row => !rows.includes(row)).map(row => JSON.parse(row) as Values)
    const come = rows.filter(row => !old.includes(row)).map(row => JSON.parse(row) as Values)
    return (come.length > gone.length ? come : gone).map((_, at) => {
      const [was, is] = [gone[at] ?? {}, come[at] ?? {}]
      const changed = Object.keys({ ...was, ...is }).filter(key => was[key] !== is[key])
      return `${table}: ${changed.map(key => `${key} ${was[key]} → ${is[key]}`).join(', ')}`
    })
  })
}

/** Empties the boxes of an opened record that it can do without, and returns their names. */
async function emptyBoxes(page: Page) {
  const names = await page.evaluate(() =>
    [...window.formBoxes()].flatMap(([name, box]) => (box.matches('[required], select, [data-for], [type=checkbox], [type=date]') || !box.value ? [] : [name])),
  )
  const optional = names.filter(name => !payment.test(name) && !/name|amount|amt/i.test(name))
  for (const name of optional) {
    await page.evaluate(name => window.formBoxes().get(name)?.select(), name)
    await page.keyboard.press('Delete')
  }
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  return optional
}

/** Fills one form, saves it, opens it again, saves it unchanged, and saves it with empty boxes. */
async function tryForm(page: Page, openForm: () => Promise<unknown>, open: (address?: string) => Promise<unknown>, screen: ScreenName, db: Database) {
  const found: string[] = []
  for (const isUpwards of [false, true]) {
    await openForm()
    await page.evaluate(prepare)
    await addLines(page)
    found.push(...(await fillBoxes(page, isUpwards)))
    await page.evaluate(() => {
      for (const [name, { value }] of window.formBoxes()) if (!value) window.filled.delete(name)
    })
    await fillBoxes(page, false) // some had nothing to offer before another was filled
    await payByBank(page)
    const typed = await valuesNow(page)
    const key = await save(page, db, screen, true)
    if (key === undefined || !(await reopen(page, open, screen, key, typed))) continue
    found.push(...lost(typed, await valuesNow(page)))
    const before = await rowsNow(db)
    await save(page, db, screen, false)
    found.push(...differences(before, await rowsNow(db)).map(change => `Saved again without a change, ${change}`))
    if (isUpwards || !(await reopen(page, open, screen, key, typed))) continue
    const emptied = await emptyBoxes(page)
    if ((await save(page, db, screen, false)) === undefined || !(await reopen(page, open, screen, key, {}))) continue
    const shown = await valuesNow(page)
    found.push(...emptied.filter(name => shown[name]).map(name => `${name} was emptied, and shows “${shown[name]}” again`))
  }
  return found
}

/** Returns a look that fills and saves all forms of a screen, and finds what was lost or changed on the way. */
export const byTyped = (screen: ScreenName, db: Database) => async (page: Page, open: (address?: string) => Promise<unknown>) => {
  const found: string[] = []
  const begin = () => open().then(() => page.evaluate(prepare))
  await page.evaluate(() => localStorage.clear()) // a key of an earlier check has left bills at the counter by touch
  await begin()
  if ((await page.evaluate(() => window.formBoxes().size)) > 0) found.push(...(await tryForm(page, open, open, screen, db)))
  await begin()
  const isForm = await page.$('#page form .form-foot, #generateInvoiceBtn')
  const labels = isForm ? [] : await page.$$eval('#page .btn-primary', buttons => buttons.map(button => button.textContent))
  for (const label of labels.filter(label => /^\s*(new|add|apply|request)\b/i.test(label))) {
    const openPopup = async () => {
      await open()
      await page.$$eval('#page .btn-primary', (buttons, label) => (buttons as HTMLElement[]).find(({ textContent }) => textContent === label)?.click(), label)
      await settles(page)
    }
    await openPopup()
    if (await page.$(popup)) found.push(...(await tryForm(page, openPopup, open, screen, db)))
  }
  await open() // what is typed by now must not disturb the next check
  return [...new Set(found)].filter(fault => !intended.some(kind => kind.test(fault)))
}

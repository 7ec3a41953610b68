// Deletes and edits a record of each list, and checks what a user would notice: the question, the cursor afterwards, and what the form keeps of the record.
import type { Page } from 'puppeteer-core'
import type { Database } from '../src/books/database.ts'
import { wait } from '../src/test/press.ts'

/** An action of a list's rows: the list's place on the page, what the button says, and its entry in the menu that the button opens. */
interface Action {
  list: number
  label: string
  item?: string
}

/** Returns the actions of the lists on show. The first group of each list is opened for that. */
function actionsOnShow() {
  const found: Action[] = []
  for (const [list, table] of document.querySelectorAll('#page table').entries()) {
    const head = table.querySelector<HTMLElement>('[data-fold][aria-expanded=false]')
    if (head?.checkVisibility() && !table.querySelector('[data-fold][aria-expanded=true]')) head.click()
    for (const button of table.querySelectorAll<HTMLElement>('tr[data-rk] .row-actions button')) {
      const label = button.textContent!.trim() || button.title
      if (button.checkVisibility() && !found.some(known => known.list === list && known.label === label)) found.push({ list, label })
    }
  }
  return found
}

/** Returns where an action's button is, and its record. `nth`: in which of the rows that have the button; -1: in the last one. */
function findAction({ list, label }: Action, nth: number) {
  const buttons = [...document.querySelectorAll('#page table')[list]!.querySelectorAll<HTMLElement>('tr[data-rk] .row-actions button')]
  const button = buttons.filter(button => (button.textContent!.trim() || button.title) === label && button.checkVisibility()).at(nth)
  if (!button) return
  button.scrollIntoView({ block: 'center', inline: 'center' })
  const { left, top, width, height } = button.getBoundingClientRect()
  const row = button.closest('tr')!
  const texts = [...row.querySelectorAll('td:not(.muted, .row-actions), td:not(.muted, .row-actions) *')].flatMap(({ childNodes }) =>
    [...childNodes].flatMap(node => (node instanceof Text ? node.data.trim() : [])),
  )
  return { x: left + width / 2, y: top + height / 2, rk: row.dataset.rk, texts: texts.filter(text => text.length > 2) }
}

/** Returns what the buttons of a record's row say. */
const buttonsOf = (rk: string) => [...document.querySelectorAll(`#page tr[data-rk="${rk}"] .row-actions button`)].map(({ textContent }) => textContent)

/** Returns the open message; undefined when there is none. */
function messageNow() {
  const popup = document.querySelector<HTMLElement>('.swal2-popup:not(.swal2-hide)')
  const no = popup?.querySelector('.swal2-cancel')
  if (!popup) return
  const text = ['title', 'html-container'].map(part => popup.querySelector(`.swal2-${part}`)!.textContent).join(': ')
  return { text, isQuestion: no!.checkVisibility() }
}

/** Returns where the cursor is, if no key leads on from there, or Enter would delete another record. */
function lostCursor() {
  const at = document.activeElement as HTMLElement
  const rows = [...document.querySelectorAll('#page tr[data-place]')].filter(row => row.checkVisibility())
  if (at.matches('body, .modal')) return rows.length === 0 || rows.some(row => row.matches('.current')) ? undefined : 'nowhere'
  if (at.matches('.btn-danger-quiet')) return `on “${at.textContent}”`
}

/** Returns what is in the boxes on show, by their ids. */
const boxesNow = () =>
  Object.fromEntries(
    [...document.querySelectorAll<HTMLInputElement>('#page form :is(input:not([type=checkbox], [type=radio]), select, textarea)')]
      .filter(box => box.id && box.checkVisibility())
      .map(box => [box.id, box.value]),
  )

/** Returns the check for the company with these books. What it deletes is there again afterwards. */
export const byRow = (books: Database) => async (page: Page, open: () => Promise<unknown>) => {
  const found = new Set<string>()
  const settled = async () => {
    await wait(150)
    await page.waitForNetworkIdle({ idleTime: 150, timeout: 3000 }).catch(() => {})
    await page.waitForFunction(() => !document.querySelector('.swal2-loader')?.checkVisibility(), { timeout: 3000 }).catch(() => {})
  }
  async function press(action: Action, nth = 0) {
    const at = await page.evaluate(findAction, action, nth)
    if (!at) return
    await page.mouse.click(at.x, at.y)
    const { item } = action
    if (item) await page.evaluate(item => [...document.querySelectorAll<HTMLElement>('[role=menuitem]')].find(one => one.textContent === item)?.click(), item)
    await settled()
    return at
  }
  async function answer(key: 'Escape' | 'Enter' | 'y') {
    await wait(450) // a message takes no key as long as the user may still be typing
    await page.keyboard.press(key)
    await settled()
  }
  const message = () => page.evaluate(messageNow).catch(() => undefined) // the button has led to another page

  /** Deletes the first record that may be deleted: the last one of the list, or one of the first. */
  async function checkDeletion(action: Action, says: (fault: string) => unknown) {
    for (const nth of [-1, 0, 1, 2]) {
      const at = await press(action, nth)
      const asked = await message()
      if (!at || !asked) return
      if (!asked.isQuestion) {
        await answer('Enter') // this record is still needed
        continue
      }
      if (at.texts.length > 0 && !at.texts.some(text => asked.text.includes(text))) says(`“${asked.text}” doesn't name the record`)
      await answer('Escape')
      const again = await press(action, nth)
      if (again?.rk !== at.rk) return says('after Esc the list has changed')
      await answer('y')
      if (await message()) return // refused
      if ((await page.evaluate(buttonsOf, at.rk!)).includes(action.label)) says('the record can be deleted again')
      const where = await page.evaluate(lostCursor)
      if (where) says(`afterwards the cursor is ${where}`)
      await answer('Enter')
      const next = await message()
      if (next && !next.text.startsWith('Rename')) says(`another Enter asks “${next.text}”`)
      return
    }
  }

  /** Opens a record in the form above the list, and gives it up again. */
  async function checkEdit(action: Action, says: (fault: string) => unknown) {
    const address = page.url()
    await press(action)
    if (page.url() !== address || (await message())) return
    if (!(await page.evaluate(() => document.activeElement!.matches('input, select, textarea')))) says('the cursor is in no box')
    const filled = await page.evaluate(boxesNow)
    const isGivenUp = await page.evaluate(() => {
      const button = [...document.querySelectorAll<HTMLElement>('#page .gives-up')].find(button => button.checkVisibility())
      button?.click()
      return button !== undefined
    })
    if (!isGivenUp) return
    await settled()
    const left = await page.evaluate(boxesNow)
    const kept = Object.keys(filled).filter(id => filled[id] && left[id] === filled[id] && fresh[id] !== undefined && left[id] !== fresh[id])
    if (kept.length > 0) says(`the form keeps ${kept}`)
  }

  await open()
  const fresh = await page.evaluate(boxesNow)
  const tabs = await page.$$eval('#page [role=tab]', all => all.length)
  const tried = new Set<string>()
  let before: Map<string, string> | undefined
  const tables = async () => {
    const names = await books.query<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%'")
    return new Map(await Promise.all(names.map(async ({ name }) => [name, JSON.stringify(await books.query(`SELECT * FROM "${name}"`))] as const)))
  }
  for (let tab = -1; tab < tabs; tab++) {
    const actions = async () => {
      await open()
      await page.evaluate(tab => document.querySelectorAll<HTMLElement>('#page [role=tab]')[tab]?.click(), tab)
      await settled()
      return page.evaluate(actionsOnShow)
    }
    for (const action of await actions()) {
      const says = (fault: string) => void found.add(`${action.item ?? action.label}: ${fault}`)
      if (tried.has(JSON.stringify(action))) continue
      tried.add(JSON.stringify(action))
      before ??= await tables()
      await actions()
      if (/^(Delete|Cancel|Remove)/.test(action.label)) await checkDeletion(action, says)
      if (/^Edit/.test(action.label)) await checkEdit(action, says)
      if (action.label !== 'Actions') continue
      await press(action)
      const item = await page.$$eval('[role=menuitem]', all => all.map(one => one.textContent!).find(text => /^(Delete|Cancel)/.test(text)))
      await actions()
      if (item) await checkDeletion({ ...action, item }, says)
    }
  }
  if (before)
    for (const [table, rows] of await tables()) {
      if (rows === before.get(table)) continue
      await books.remove(table, {})
      await books.insertAll(table, JSON.parse(before.get(table)!))
    }
  await open()
  return [...found]
}
